import type { ProjectSettings } from '#contracts/project/project-settings';
import type { ZoomPoint, ZoomPresetSettings } from '#contracts/project/zoom-point';
import { normalizeCursorSettings } from '#render-model/cursor/cursor-settings';
import { sortByStartTime } from '#render-model/timeline/segment-sources';
import {
  DEFAULT_ZOOM_TRANSITION_SECONDS,
  resolveAutoZoomEdgePaddingPx,
  resolveAutoZoomSnapToVideoEdge,
} from '#render-model/zoom/zoom-settings';
import { keepBlurStrength } from './blur-strength';
import { squareOnScreen } from './camera-edits';
import { keepCanvasCrop } from './canvas-crop';
import { getCameraSettings } from './derived';
import { findById, merge } from './pieces';
import type { RecordingPreset } from './project-defaults';
import type { RecordingProjectState as Project } from './recording-project';

/** The settings in a preset. */
export type Look = Pick<RecordingPreset, 'settings' | 'cursorSettings' | 'cameraSettings' | 'zoomSettings'>;

/** A part of a preset that can be applied alone. */
export type LookPart = keyof ProjectSettings | Exclude<keyof Look, 'settings'>;
const LOOK_PARTS: readonly LookPart[] = ['video', 'background', 'cursorSettings', 'cameraSettings', 'zoomSettings'];

const toZoomSettings = (zoom: ZoomPoint | ZoomPresetSettings, cornerRadius: number): ZoomPresetSettings => ({
  mode: zoom.mode,
  zoomLevel: zoom.zoomLevel,
  animationDuration: zoom.animationDuration ?? DEFAULT_ZOOM_TRANSITION_SECONDS,
  snapToVideoEdge: resolveAutoZoomSnapToVideoEdge(zoom),
  snapToVideoEdgePadding: resolveAutoZoomEdgePaddingPx(zoom, cornerRadius),
});

const keepCropAndBlurs = (before: Project, after: Project): Project =>
  keepCanvasCrop(before, keepBlurStrength(before, after));

/**
 * Removes the padding of a clip that has become the only one. The user couldn't change it, because the panel of a
 * single clip has no padding.
 */
const removeSegmentPadding = (document: Project): Project =>
  document.videoSegments.length > 1 ? document : merge(document, { segmentPaddingById: {} });

export function changeSettings(document: Project, patch: Partial<ProjectSettings>): Project {
  const changed = merge(document, { settings: merge(document.settings, patch) });
  const isPadded = changed.settings.video.padding !== document.settings.video.padding;
  return keepCropAndBlurs(document, isPadded ? removeSegmentPadding(changed) : changed);
}

/** Hides the drawn cursor, for videos that already contain one. */
export const HIDDEN_CURSOR = { enabled: false, mode: 'disable' } as const;

function getPresetCursorSettings(
  { cursorData, cursorSettings }: Project,
  preset: RecordingPreset,
): Project['cursorSettings'] {
  const isKeptHidden = cursorData?.isInVideo && !cursorSettings.enabled;
  return normalizeCursorSettings({ ...preset.cursorSettings, ...(isKeptHidden && HIDDEN_CURSOR) });
}

/** Applies a preset, or only some of its parts. All cameras get its settings, but existing zooms keep theirs. */
export function applyPreset(document: Project, preset: RecordingPreset, parts = LOOK_PARTS): Project {
  const { settings, zoomSettings } = preset;
  const { video, background } = settings;
  const has = (part: LookPart) => parts.includes(part);
  const cameraSettings = squareOnScreen(preset.cameraSettings);
  const styled = merge(document, {
    activePresetId: preset.id,
    settings: merge(document.settings, { ...(has('video') && { video }), ...(has('background') && { background }) }),
    ...(has('cursorSettings') && { cursorSettings: getPresetCursorSettings(document, preset) }),
    ...(has('cameraSettings') && {
      cameraPresetSettings: cameraSettings,
      cameraSettingsById: Object.fromEntries(document.cameraSegments.map(({ id }) => [id, cameraSettings])),
    }),
    ...(has('zoomSettings') && { zoomPresetSettings: toZoomSettings(zoomSettings, video.borderRadius) }),
  });
  return keepCropAndBlurs(document, has('video') ? removeSegmentPadding(styled) : styled);
}

/**
 * Returns the project's look for a preset, with the settings of the selected zoom and of the selected or first camera.
 */
export function getCurrentLook(document: Project, selectedCameraId: string | null, zoomId: string | null): Look {
  const { settings, cursorSettings } = document;
  const cameraId = selectedCameraId ?? sortByStartTime(document.cameraSegments)[0]?.id;
  const zoom = findById(document.zoomPoints, zoomId);
  return {
    settings,
    cursorSettings,
    cameraSettings: cameraId === undefined ? document.cameraPresetSettings : getCameraSettings(document, cameraId),
    zoomSettings: zoom ? toZoomSettings(zoom, settings.video.borderRadius) : document.zoomPresetSettings,
  };
}
