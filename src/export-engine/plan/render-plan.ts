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

/** What the plan reads of a scene. */
export type PlannedScene = MomentScene &
  Pick<ExportScene, 'exportSettings' | 'canvasReferenceDimensions' | 'canvasCropRegion'>;

/** The geometry and timing of a whole export, fixed before its first frame. */
export interface RenderPlan extends FrameAlignment {
  scene: PlannedScene;
  fps: number;
  /** The canvas that frames are composed on. */
  outputSize: Size;
  /** The part of that canvas that is encoded; null for all of it. */
  canvasCrop: Rectangle | null;
  encodedSize: Size;
  layoutScale: number;
  /** The segments that have frames, in the order of play, as in `frameAlignedSegments` and `projection`. */
  segments: VideoSegment[];
  projection: ExportTimelineProjectionEntry[];
  /** The title cards in the order of play. */
  fillers: FillerBlock[];
  /** One more than segments: the cards before each, and those after the last. */
  fillersBySlot: FillerBlock[][];
  titleCardFrames: number;
  /** Seconds, with title cards. */
  outputDuration: number;
}

export const countOutputFrames = ({ totalFrames, titleCardFrames }: RenderPlan): number =>
  totalFrames + titleCardFrames;

/** `videoSize` is that of the first source. A scene without a segment that plays gives a plan without frames. */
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
