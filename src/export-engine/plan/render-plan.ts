import type { Rectangle, Size } from '#contracts/base/geometry';
import type { ExportScene } from '#contracts/export/export-scene';
import type { FillerBlock } from '#contracts/project/filler-block';
import type { VideoSegment } from '#contracts/project/video-segment';
import type { MomentScene } from '#render-model/compose/describe-moment';
import { resolveCanvasCropRect } from '#render-model/frame/canvas-crop';
import { applyCropToCanvasReferenceDimensions } from '#render-model/frame/canvas-reference';
import { sortByStartTime } from '#render-model/timeline/segment-sources';
import {
  buildExportTimelineProjection,
  type ExportTimelineProjectionEntry,
} from '#render-model/timeline/timeline-projection';
import { countTitleCardFrames } from '#render-model/title-cards/title-card-drawing';
import { planFillers } from './export-fillers';
import { type FrameAlignment, isPlayable, planFrameAlignedSegments } from './frame-aligned-segments';
import { computeLayoutScaleFactor, resolveExportFrameRate, resolveExportOutputSize } from './output-size';

/** The part of a scene that is needed for planning an export. */
export type PlannedScene = MomentScene &
  Pick<ExportScene, 'exportSettings' | 'canvasReferenceDimensions' | 'canvasCropRegion'>;

/** Sizes and times of a whole export, calculated before its first frame. */
export interface RenderPlan extends FrameAlignment {
  scene: PlannedScene;
  fps: number;
  /** Size of the canvas on which frames are composed. */
  outputSize: Size;
  /** The part of the canvas that is encoded; null for all of it. */
  canvasCrop: Rectangle | null;
  encodedSize: Size;
  layoutScale: number;
  /** Segments that have frames, in playing order. */
  segments: VideoSegment[];
  projection: ExportTimelineProjectionEntry[];
  /** Title cards in playing order. */
  fillers: FillerBlock[];
  /** Title cards before each segment, and as the last item those after the last segment. */
  fillersBySlot: FillerBlock[][];
  titleCardFrames: number;
  /** Duration of the finished video in seconds, including title cards. */
  outputDuration: number;
}

export const countOutputFrames = ({ totalFrames, titleCardFrames }: RenderPlan): number =>
  totalFrames + titleCardFrames;

/**
 * Creates the plan. `videoSize` is the size of the first source. Without a playable segment, the plan has no frames.
 */
export const createRenderPlan = (scene: PlannedScene, videoSize: Size): RenderPlan => {
  const { video } = scene.settings;
  const fps = resolveExportFrameRate(scene.exportSettings.frameRate ?? video.exportFps);
  const source = applyCropToCanvasReferenceDimensions(scene.canvasReferenceDimensions ?? videoSize, scene.cropRegion);
  const outputSize = resolveExportOutputSize(video, scene.exportSettings.resolution, source);
  const canvasCrop = resolveCanvasCropRect(scene.canvasCropRegion, outputSize.width, outputSize.height);
  const segments = sortByStartTime(scene.videoSegments).filter(isPlayable);
  const alignment = planFrameAlignedSegments(segments, fps);
  const fillers = planFillers(scene.fillerBlocks, segments.length);
  return {
    ...alignment,
    scene,
    fps,
    outputSize,
    canvasCrop,
    encodedSize: canvasCrop ? { width: canvasCrop.width, height: canvasCrop.height } : outputSize,
    layoutScale: computeLayoutScaleFactor(outputSize, video, source),
    segments,
    projection: buildExportTimelineProjection(segments, fillers),
    fillers,
    fillersBySlot: Array.from({ length: segments.length + 1 }, (_, slot) =>
      fillers.filter(({ sequenceIndex }) => sequenceIndex === slot),
    ),
    titleCardFrames: fillers.reduce((frames, filler) => frames + countTitleCardFrames(filler, fps), 0),
    outputDuration: fillers.reduce((seconds, { duration }) => seconds + duration, alignment.outputTimelineDuration),
  };
};
