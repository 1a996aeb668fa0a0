import type { SourceTime } from '#contracts/base/time-axes';
import { describeMoment } from '#render-model/compose/describe-moment';
import type { FrameMoment } from '#render-model/compose/frame-scene';
import { continuesFootage } from '#render-model/timeline/continues-footage';
import { getSegmentSourceIndex } from '#render-model/timeline/segment-sources';
import { type ExportFrameTiming, getExportFrameTiming } from '#render-model/timeline/timeline-projection';
import type { RenderPlan } from './render-plan';

/** One frame of a segment: which picture it shows and how that is composed. */
export interface PlannedFrame extends FrameMoment, ExportFrameTiming {
  sourceIndex: number;
  /** Where the segment ends in its source. */
  clipEndTime: SourceTime;
}

/** A frame of a planned segment, counted from that segment's first. */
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
