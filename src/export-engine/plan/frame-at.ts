import type { SourceTime } from '#contracts/base/time-axes';
import { describeMoment } from '#render-model/compose/describe-moment';
import type { FrameMoment } from '#render-model/compose/frame-scene';
import { continuesFootage } from '#render-model/timeline/continues-footage';
import { getSegmentSourceIndex } from '#render-model/timeline/segment-sources';
import { type ExportFrameTiming, getExportFrameTiming } from '#render-model/timeline/timeline-projection';
import type { RenderPlan } from './render-plan';

/** A frame of a segment: its source picture and how it is composed. */
export interface PlannedFrame extends FrameMoment, ExportFrameTiming {
  sourceIndex: number;
  /** End of the segment in its media file. */
  clipEndTime: SourceTime;
}

/** Describes a frame of a segment. The index counts from the segment's first frame. */
export const frameAt = (plan: RenderPlan, segmentIndex: number, frameInSegment: number): PlannedFrame => {
  const { scene, segments, fillers, projection, layoutScale } = plan;
  const entry = projection[segmentIndex]!;
  const timing = getExportFrameTiming(entry, frameInSegment / plan.fps);
  const moment = describeMoment({ ...scene, videoSegments: segments, fillerBlocks: fillers }, timing);
  return {
    ...moment,
    ...timing,
    clipEndTime: entry.sourceEndTime,
    sourceIndex: getSegmentSourceIndex(entry.segment),
    snapCamera: frameInSegment === 0 && !continuesFootage(segments, fillers, segmentIndex),
    padding: moment.padding * layoutScale,
    borderRadius: moment.borderRadius * layoutScale,
  };
};
