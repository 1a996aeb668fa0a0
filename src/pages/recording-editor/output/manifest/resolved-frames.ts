/** Samples the zoom, the padding and the cursor of a whole export for the native helper. */
import type { Size } from '#contracts/base/geometry';
import type { ExportScene } from '#contracts/export/export-scene';
import type {
  ResolvedCursorFrame,
  ResolvedVideoStyleFrame,
  ResolvedZoomFrame,
} from '#contracts/export/native-export-manifest';
import { computeLayoutScaleFactor, resolveExportOutputSize } from '#export-engine/plan/output-size';
import { describeCursor, describeMargin, describeZoom, getCursorAtMoment } from '#render-model/compose/describe-moment';
import { toCropped } from '#render-model/compose/stage-frame';
import { aimZoomCamera, computeExportVideoLayout } from '#render-model/compose/video-layout';
import { continuesFootage } from '#render-model/timeline/continues-footage';
import {
  type ExportFrameTiming,
  type ExportTimelineProjectionEntry,
  getExportFrameTiming,
} from '#render-model/timeline/timeline-projection';
import { createCameraControllerState, stepCameraController } from '#render-model/zoom/camera-controller';
import { getCroppedReferenceSize, getCroppedSegmentSize } from '../start/export-scene';

type Projection = readonly ExportTimelineProjectionEntry[];

const CURSOR_FPS = 60;
/**
 * Where two segments meet, the last time of the first and the first time of the second differ by
 * less than this. `sampleTimeline` then drops the earlier one, so the join takes its values from
 * the segment that begins there. Across a title card both times stay, since they lie further
 * apart.
 */
const SAME_TIME_SECONDS = 0.000001;
/**
 * Counted in frames, not seconds. Two seconds at 30 fps may come out as 60.0000000001 frames,
 * which `Math.ceil` would turn into 61 steps, with two nearly equal times at the end.
 */
const ROUNDING_ERROR = 1e-9;

/** Returns times of every segment at the given frame rate, including both of its ends. */
function sampleSegments(projection: Projection, fps: number): ExportFrameTiming[] {
  // A rate below 1 counts as 1, so that the division below cannot be by zero.
  const rate = Math.max(1, fps);
  return projection.flatMap((entry) => {
    const length = Math.max(0, entry.outputEndTime - entry.outputStartTime);
    // A length of 0.11 s at 30 fps is 3.3 frames, hence 4 steps and 5 times: 0, 0.033, 0.067, 0.1
    // and, cut to the length, 0.11. An empty segment still gets one step, and so its start and its
    // end.
    const steps = Math.max(1, Math.ceil(length * rate - ROUNDING_ERROR));
    return Array.from({ length: steps + 1 }, (_, step) => getExportFrameTiming(entry, Math.min(length, step / rate)));
  });
}

/** Returns times of the whole video at the given frame rate, with a single time where two segments meet. */
const sampleTimeline = (projection: Projection, fps: number): ExportFrameTiming[] =>
  sampleSegments(projection, fps).filter(
    ({ outputTime }, index, all) => (all[index + 1]?.outputTime ?? Infinity) - outputTime > SAME_TIME_SECONDS,
  );

export function resolveZoomFrames(scene: ExportScene, projection: Projection): ResolvedZoomFrame[] | null {
  const { zoomPoints, exportSettings, settings } = scene;
  // Null stands for a video without zoom, unlike an empty list.
  if (zoomPoints.length === 0 || projection.length === 0) return null;
  const largest = getCroppedReferenceSize(scene);
  const canvas = resolveExportOutputSize(settings.video, exportSettings.resolution, largest);
  const scale = computeLayoutScaleFactor(canvas, settings.video, largest);
  // This one state goes through every sample of the export, as each camera position follows from
  // the one before. The samples must therefore be visited in output order.
  const camera = createCameraControllerState();
  const segments = projection.map(({ segment }) => segment);
  const resolveFrame =
    (source: Size, isCut: boolean) =>
    (timing: ExportFrameTiming, frameInSegment: number): ResolvedZoomFrame[] => {
      // Padding can change from one moment to the next, so the layout is computed anew for each
      // sample. A sample without a layout is left out and does not move the camera.
      const { padding, borderRadius } = describeMargin(scene, timing.sequenceTime);
      const video = computeExportVideoLayout(source, canvas, settings.video, padding * scale);
      if (!video) return [];
      const sourceTime = timing.effectSourceTime;
      const zoomState = describeZoom(scene, sourceTime);
      const target = { sourceTime, ...aimZoomCamera(zoomState, canvas, video, { borderRadius, layoutScale: scale }) };
      // At a cut to other footage the camera jumps to its target on the first sample. Otherwise it
      // would glide there from where the previous clip left it. Where the footage goes on, it
      // keeps moving smoothly.
      const { centerX, centerY, zoom } = stepCameraController(camera, target, { snap: isCut && frameInSegment === 0 });
      const frame = {
        timestamp: 1000 * timing.outputTime,
        centerX,
        centerY,
        zoom,
        cameraOverlayBlend: zoomState.cameraOverlayBlend,
        isAutoZoom: zoomState.zoomMode === 'auto',
        snapToVideoEdge: zoomState.snapToVideoEdge,
        snapToVideoEdgePadding: zoomState.snapToVideoEdgePadding,
      };
      return [frame];
    };
  // Sampling each segment by itself keeps both times at a join, because the two sides may differ
  // in source size. It also makes the index that `flatMap` passes restart at 0 in each segment, on
  // which the snap relies.
  return projection.flatMap((entry) =>
    sampleSegments([entry], exportSettings.frameRate).flatMap(
      resolveFrame(
        getCroppedSegmentSize(scene, entry.segment),
        !continuesFootage(segments, scene.fillerBlocks, entry.sequenceIndex),
      ),
    ),
  );
}

export function resolveStyleFrames(scene: ExportScene, projection: Projection): ResolvedVideoStyleFrame[] | null {
  // Frames are needed only if at least one segment has a padding of its own.
  if (!Object.values(scene.segmentPaddingById).some(Number.isFinite) || projection.length === 0) return null;
  return sampleTimeline(projection, scene.exportSettings.frameRate).map(({ outputTime, sequenceTime }) => ({
    timestamp: 1000 * outputTime,
    ...describeMargin(scene, sequenceTime),
  }));
}

export function resolveCursorFrames(scene: ExportScene, projection: Projection): ResolvedCursorFrame[] | null {
  const { cursorData, cursorSettings } = scene;
  if (!cursorData?.positions.length || projection.length === 0) return null;
  // Any other cursor mode, or a cursor that is turned off, gets no resolved frames.
  if (!cursorSettings.enabled || cursorSettings.mode !== 'smooth') return null;
  // The cursor is sampled at its own fixed rate, whatever the frame rate of the export.
  return sampleTimeline(projection, CURSOR_FPS).map((timing) => {
    const cursor = getCursorAtMoment(cursorData, cursorSettings, describeCursor(scene, timing));
    // A cursor in the part that was cropped away keeps its position in the list and is only marked
    // as invisible.
    const isInside = toCropped(cursor, scene.cropRegion) !== null;
    return { timestamp: 1000 * timing.outputTime, ...cursor, visible: cursor.visible && isInside };
  });
}
