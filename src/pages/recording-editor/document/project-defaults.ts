/*
 * Holds the starting values for project settings, audio, zooms, presets and title cards with their
 * text and image layers. The values are plain constants, and the larger objects refer to the
 * smaller ones instead of copying them. The default preset therefore shares its settings with the
 * project defaults, and the text layer shares its animation settings with the card. Code that
 * changes such a value must copy the nested object first, or the change shows up in the other
 * places too.
 */
import { type CameraSettings, DEFAULT_CAMERA_SETTINGS } from '#contracts/capture/camera-bubble';
import type { AudioSettings } from '#contracts/project/audio-settings';
import { UNTOUCHED_BACKGROUND } from '#contracts/project/background-settings';
import type { CursorSettings } from '#contracts/project/cursor-settings';
import type { FillerBlock, FillerImageLayer, FillerTextLayer } from '#contracts/project/filler-block';
import type { ProjectSettings } from '#contracts/project/project-settings';
import type { ZoomPresetSettings } from '#contracts/project/zoom-point';
import { DEFAULT_CURSOR_SETTINGS } from '#render-model/cursor/cursor-settings';
import { DEFAULT_SHADOW_SIZE } from '#render-model/frame/shadow-geometry';
import { TEXT_OVERLAY_PLACEHOLDER } from '#render-model/text/text-overlay-style';
import {
  DEFAULT_AUTO_ZOOM_SNAP_TO_VIDEO_EDGE,
  DEFAULT_ZOOM_TRANSITION_SECONDS,
} from '#render-model/zoom/zoom-settings';

export const DEFAULT_PROJECT_SETTINGS: ProjectSettings = {
  video: {
    aspectRatio: 'fit',
    exportFps: 30,
    padding: 64,
    borderRadius: 32,
    customCanvasWidth: 1280,
    customCanvasHeight: 720,
    verticalAlignment: 'middle',
    horizontalAlignment: 'center',
    videoScale: 100,
    stroke: { enabled: false, width: 2, color: '#000000', opacity: 100, position: 'outside' },
    shadow: { enabled: false, color: '#000000', opacity: 32, size: DEFAULT_SHADOW_SIZE },
  },
  background: UNTOUCHED_BACKGROUND,
};

export const DEFAULT_AUDIO_SETTINGS: Readonly<AudioSettings> = {
  volume: 100,
  fadeOutEnabled: false,
  endVolume: 0,
  fadeDuration: 3,
};

/**
 * Takes the transition length and the snapping from the render model, so a change there reaches
 * new presets without an edit here.
 */
export const DEFAULT_ZOOM_PRESET_SETTINGS: Readonly<ZoomPresetSettings> = {
  mode: 'auto',
  zoomLevel: 1.5,
  animationDuration: DEFAULT_ZOOM_TRANSITION_SECONDS,
  snapToVideoEdge: DEFAULT_AUTO_ZOOM_SNAP_TO_VIDEO_EDGE,
};

/** A named look: frame, background, cursor, camera and the defaults of new zooms. */
export interface RecordingPreset {
  id: string;
  name: string;
  isDefault: boolean;
  settings: ProjectSettings;
  cursorSettings: CursorSettings;
  cameraSettings: CameraSettings;
  zoomSettings: ZoomPresetSettings;
}

/**
 * Refers to the same objects as the constants above, so a change to one of those also changes this
 * preset.
 */
export const DEFAULT_RECORDING_PRESET: RecordingPreset = {
  id: 'default',
  name: 'Default',
  isDefault: true,
  settings: DEFAULT_PROJECT_SETTINGS,
  cursorSettings: DEFAULT_CURSOR_SETTINGS,
  cameraSettings: DEFAULT_CAMERA_SETTINGS,
  zoomSettings: DEFAULT_ZOOM_PRESET_SETTINGS,
};

/**
 * The image layer uses these as they are, and the text settings below extend them.
 */
const imageAnimationSettings = {
  delay: 0,
  duration: 0.4,
  blur: 12,
  offsetY: 24,
  scaleFrom: 0.92,
  shakeIntensity: 10,
  shakeFrequency: 4,
};
/**
 * `as const` keeps the type of `unit` as the literal 'word'. Without it the type would widen to
 * string.
 */
const textAnimationSettings = { ...imageAnimationSettings, unit: 'word', stagger: 0.05 } as const;

/**
 * `satisfies` checks the values against FillerBlock but keeps the exact type, so readers know
 * which fields are present. The block has no id and no place in the sequence, which whoever
 * creates a card must add.
 */
export const DEFAULT_FILLER_BLOCK = {
  duration: 5,
  backgroundMode: 'fill',
  backgroundColor: '#161616',
  animationStyle: 'fade',
  animationDuration: 1,
  text: TEXT_OVERLAY_PLACEHOLDER,
  padding: 24,
  textVerticalAlignment: 'middle',
  textHorizontalAlignment: 'center',
  textAlign: 'center',
  textColor: '#FFFFFF',
  textOpacity: 100,
  textFontFamily: 'Inter',
  textFontWeight: 400,
  textFontSize: 48,
  textAnimation: 'none',
  textAnimationDuration: 0.4,
  textAnimationSettings,
} as const satisfies Partial<FillerBlock>;

/**
 * Repeats the text values of the card above, such as size 48 and weight 400, as separate literals.
 * A change to one doesn't reach the other.
 */
export const DEFAULT_FILLER_TEXT_LAYER: Omit<FillerTextLayer, 'id'> = {
  type: 'text',
  text: TEXT_OVERLAY_PLACEHOLDER,
  verticalAlignment: 'middle',
  horizontalAlignment: 'center',
  textAlign: 'center',
  color: '#FFFFFF',
  opacity: 100,
  fontFamily: 'Inter',
  fontWeight: 400,
  fontSize: 48,
  animation: 'none',
  animationDuration: 0.4,
  animationSettings: textAnimationSettings,
};

/**
 * Has no id, so each new layer needs one of its own. Its animation settings lack the `unit` and
 * `stagger` of texts.
 */
export const DEFAULT_FILLER_IMAGE_LAYER: Omit<FillerImageLayer, 'id'> = {
  type: 'image',
  src: '',
  width: 200,
  height: 200,
  animation: 'none',
  animationDuration: 0.4,
  animationSettings: imageAnimationSettings,
  verticalAlignment: 'middle',
  horizontalAlignment: 'center',
};
