/** The camera, the padding and the cursor of a whole export, sampled for the native helper. */
import type { ExportScene } from '#contracts/export/export-scene';
import type {
  ResolvedCursorFrame,
  ResolvedVideoStyleFrame,
  ResolvedZoomFrame,
} from '#contracts/export/native-export-manifest';
import { createCutFreeTest, getSegmentStartMs, getSegmentStyleAtTime } from '#export-engine/plan/frame-at';
import { computeLayoutScaleFactor, resolveExportOutputSize } from '#export-engine/plan/output-size';
import { aimZoomCamera, computeExportVideoLayout } from '#render-model/compose/video-layout';
import { getCursorAtTime } from '#render-model/cursor/cursor-interpolation';
import {
  applyCursorSegmentVisibilityTransition,
  getCursorSegmentVisibilityTransition,
} from '#render-model/cursor/cursor-segment-visibility';
import {
  type ExportFrameTiming,
  type ExportTimelineProjectionEntry,
  getCursorEndEffectTiming,
  getExportFrameTiming,
} from '#render-model/timeline/timeline-projection';
import { createCameraControllerState, stepCameraController } from '#render-model/zoom/camera-controller';
import { getZoomStateAtTime } from '#render-model/zoom/zoom-state';
import { getCroppedReferenceSize } from '../start/export-scene';

type Projection = readonly ExportTimelineProjectionEntry[];

const CURSOR_FPS = 60;
const SAME_TIME_MS = 0.001;
const CUT_TOLERANCE_SECONDS = 0.000001;
const ROUNDING_ERROR = 1e-9;

/** Visits every segment at a frame rate, at both of its ends too. */
function sampleSegments(
  projection: Projection,
  fps: number,
  visit: (timing: ExportFrameTiming, timestamp: number) => void,
): void {
  const rate = Math.max(1, fps);
  for (const entry of projection) {
    const length = Math.max(0, entry.outputEndTime - entry.outputStartTime);
    const steps = Math.max(1, Math.ceil(length * rate - ROUNDING_ERROR));
    for (let step = 0; step <= steps; step++) {
      const timing = getExportFrameTiming(entry, Math.min(length, step / rate));
      visit(timing, 1000 * timing.outputTime);
    }
  }
}

/** Where two segments meet, the later one's frame counts. */
function addOrReplace<Frame extends { timestamp: number }>(frames: Frame[], frame: Frame): void {
  if (Math.abs((frames.at(-1)?.timestamp ?? Number.NaN) - frame.timestamp) <= SAME_TIME_MS) frames.pop();
  frames.push(frame);
}

export function resolveZoomFrames(scene: ExportScene, projection: Projection): ResolvedZoomFrame[] | null {
  const { zoomPoints, cursorData, cursorSettings, cropRegion, exportSettings, settings } = scene;
  if (zoomPoints.length === 0 || projection.length === 0) return null;
  const source = getCroppedReferenceSize(scene);
  const canvas = resolveExportOutputSize(settings.video, exportSettings.resolution, source);
  const scale = computeLayoutScaleFactor(canvas, settings.video, source);
  const segments = projection.map(({ segment }) => segment);
  const isCutFree = createCutFreeTest(segments, CUT_TOLERANCE_SECONDS);
  const camera = createCameraControllerState();
  const frames: ResolvedZoomFrame[] = [];
  sampleSegments(projection, exportSettings.frameRate, ({ sequenceTime, effectSourceTime }, timestamp) => {
    const { padding, borderRadius } = getSegmentStyleAtTime(scene, segments, sequenceTime);
    const video = computeExportVideoLayout(source, canvas, settings.video, padding * scale);
    if (!video) return;
    const state = getZoomStateAtTime(
      zoomPoints,
      effectSourceTime,
      cursorData,
      undefined,
      false,
      isCutFree,
      cursorSettings,
      cropRegion,
    );
    const target = { ...aimZoomCamera(state, canvas, video, borderRadius, scale), sourceTime: effectSourceTime };
    const { centerX, centerY, zoom } = stepCameraController(camera, target);
    const { cameraOverlayBlend, snapToVideoEdge, snapToVideoEdgePadding } = state;
    const isAutoZoom = state.zoomMode === 'auto';
    frames.push({
      timestamp,
      centerX,
      centerY,
      zoom,
      cameraOverlayBlend,
      isAutoZoom,
      snapToVideoEdge,
      snapToVideoEdgePadding,
    });
  });
  return frames;
}

export function resolveStyleFrames(scene: ExportScene, projection: Projection): ResolvedVideoStyleFrame[] | null {
  if (!Object.values(scene.segmentPaddingById).some(Number.isFinite) || projection.length === 0) return null;
  const segments = projection.map(({ segment }) => segment);
  const frames: ResolvedVideoStyleFrame[] = [];
  sampleSegments(projection, scene.exportSettings.frameRate, ({ sequenceTime }, timestamp) =>
    addOrReplace(frames, { timestamp, ...getSegmentStyleAtTime(scene, segments, sequenceTime) }),
  );
  return frames;
}

export function resolveCursorFrames(scene: ExportScene, projection: Projection): ResolvedCursorFrame[] | null {
  const { cursorData, cursorSettings } = scene;
  const [first] = projection;
  const endEffects = getCursorEndEffectTiming(projection, 0, cursorSettings);
  if (!first || !endEffects || !cursorData?.positions.length) return null;
  if (!cursorSettings.enabled || cursorSettings.mode !== 'smooth') return null;
  const segments = projection.map(({ segment }) => segment);
  const hiddenIds = new Set(scene.hiddenCursorSegmentIds);
  const loopTargetMs = 1000 * first.effectSourceStartTime;
  const frames: ResolvedCursorFrame[] = [];
  sampleSegments(projection, CURSOR_FPS, ({ sequenceTime, effectSourceTime }, timestamp) => {
    const timeMs = 1000 * effectSourceTime;
    const cursor = getCursorAtTime(cursorData, timeMs, cursorSettings, loopTargetMs, {
      ...endEffects,
      currentTimeMs: timestamp,
    });
    const visibility = getCursorSegmentVisibilityTransition(
      segments,
      hiddenIds,
      1000 * sequenceTime,
      getSegmentStartMs,
    );
    addOrReplace(frames, { timestamp, ...applyCursorSegmentVisibilityTransition(cursor, timeMs, visibility) });
  });
  return frames;
}
