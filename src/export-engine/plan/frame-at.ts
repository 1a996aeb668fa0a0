import type { SourceTime } from '#contracts/base/time-axes';
import { describeMoment } from '#render-model/compose/describe-moment';
import type { FrameMoment } from '#render-model/compose/frame-scene';
import { getSegmentSourceIndex } from '#render-model/timeline/segment-sources';
import { type ExportFrameTiming, getExportFrameTiming } from '#render-model/timeline/timeline-projection';
import type { RenderPlan } from './render-plan';

const CUT_TOLERANCE_SECONDS = 0.0005;

/** One frame of a segment: which picture it shows and how that is composed. */
export interface PlannedFrame extends FrameMoment, ExportFrameTiming {
  sourceIndex: number;
  /** Where the segment ends in its source. */
  clipEndTime: SourceTime;
}

/** Whether a segment goes on in the same recording where the one before it stopped: the split must not show. */
const continuesFootage = ({ projection }: RenderPlan, segmentIndex: number): boolean => {
  const [before, entry] = [projection[segmentIndex - 1], projection[segmentIndex]!];
  if (!before || getSegmentSourceIndex(before.segment) !== getSegmentSourceIndex(entry.segment)) return false;
  const gaps = [
    entry.effectSourceStartTime - before.effectSourceEndTime,
    entry.sourceStartTime - before.sourceEndTime,
    // A title card.
    entry.outputStartTime - before.outputEndTime,
  ];
  return gaps.every((gap) => Math.abs(gap) <= CUT_TOLERANCE_SECONDS);
};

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
    snapCamera: frameInSegment === 0 && !continuesFootage(plan, segmentIndex),
    padding: moment.padding * layoutScale,
    borderRadius: moment.borderRadius * layoutScale,
  };
};
