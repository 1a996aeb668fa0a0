import type { OutputTime, RecordingTime, SourceTime, VideoTime } from '#contracts/base/time-axes';
import type { VideoSegment } from '#contracts/project/video-segment';
import { rememberFor } from '#render-model/base/remember';
import type { FrameMoment } from '#render-model/compose/frame-scene';
import { getCursorSegmentVisibilityTransition } from '#render-model/cursor/cursor-segment-visibility';
import {
  getSegmentSourceIndex,
  getSegmentSourceTimelineStartTime,
  sortByStartTime,
} from '#render-model/timeline/segment-sources';
import { getSegmentBorderRadiusAtTime, getSegmentPaddingAtTime } from '#render-model/timeline/segment-style';
import { getCursorEndEffectTiming, getExportFrameTiming } from '#render-model/timeline/timeline-projection';
import { getSegmentSourceTimelineRange } from '#render-model/timeline/timeline-time';
import { type CanConnectZooms, getZoomStateAtTime } from '#render-model/zoom/zoom-state';
import type { PlannedScene, RenderPlan } from './render-plan';

const CUT_TOLERANCE_SECONDS = 0.0005;

/** One frame of a segment: which picture it shows and how that is composed. */
export interface PlannedFrame extends FrameMoment {
  sourceIndex: number;
  mediaSourceTime: SourceTime;
  sequenceTime: VideoTime;
  outputTime: OutputTime;
  snapCamera: boolean;
}

/** Tells whether a span of the recording plays without a cut. After a move, the segments' own times wouldn't tell. */
export const createCutFreeTest = (segments: readonly VideoSegment[], toleranceSeconds: number): CanConnectZooms => {
  const ranges = sortByStartTime(segments.map(getSegmentSourceTimelineRange));
  const lastIndex = ranges.length - 1;
  return (from, to) => {
    const earliest = Math.min(from, to) - toleranceSeconds;
    const latest = Math.max(from, to) + toleranceSeconds;
    const isCut = (time: RecordingTime) => time >= earliest && time <= latest;
    return !ranges.some(
      ({ startTime, endTime }, index) => (index > 0 && isCut(startTime)) || (index < lastIndex && isCut(endTime)),
    );
  };
};

/** Padding and corner radius in pixels of the reference canvas. */
export const getSegmentStyleAtTime = (
  { segmentPaddingById, settings }: Pick<PlannedScene, 'segmentPaddingById' | 'settings'>,
  segments: readonly VideoSegment[],
  time: VideoTime,
): { padding: number; borderRadius: number } => ({
  padding: getSegmentPaddingAtTime({ segments, segmentPaddingById, defaultPadding: settings.video.padding, time }),
  borderRadius: getSegmentBorderRadiusAtTime({
    segments,
    segmentPaddingById,
    defaultBorderRadius: settings.video.borderRadius,
    time,
  }),
});

export const getSegmentStartMs = (segment: VideoSegment): number => 1000 * getSegmentSourceTimelineStartTime(segment);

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

const getLookups = rememberFor(({ scene, segments }: RenderPlan) => ({
  isCutFree: createCutFreeTest(segments, CUT_TOLERANCE_SECONDS),
  hiddenCursorIds: new Set(scene.hiddenCursorSegmentIds),
}));

/** A frame of a planned segment, counted from that segment's first. */
export const frameAt = (plan: RenderPlan, segmentIndex: number, frameInSegment: number): PlannedFrame => {
  const { scene, segments, projection, layoutScale } = plan;
  const { zoomPoints, cursorData, cursorSettings, cropRegion } = scene;
  const { isCutFree, hiddenCursorIds } = getLookups(plan);
  const entry = projection[segmentIndex]!;
  const { effectSourceTime, ...times } = getExportFrameTiming(entry, frameInSegment / plan.fps);
  const timeMs = 1000 * times.sequenceTime;
  // Zooms and the cursor track are both in recording time, so no time map lies between them.
  const zoomState = getZoomStateAtTime(
    zoomPoints,
    effectSourceTime,
    cursorData,
    undefined,
    false,
    isCutFree,
    cursorSettings,
    cropRegion,
  );
  const { padding, borderRadius } = getSegmentStyleAtTime(scene, segments, times.sequenceTime);
  return {
    ...times,
    ...getCursorSegmentVisibilityTransition(segments, hiddenCursorIds, timeMs, getSegmentStartMs),
    sourceIndex: getSegmentSourceIndex(entry.segment),
    timeMs,
    effectTimeMs: 1000 * effectSourceTime,
    zoomState,
    isAutoZoom: zoomState.zoomMode === 'auto',
    snapCamera: frameInSegment === 0 && !continuesFootage(plan, segmentIndex),
    cursorEndEffectTiming: getCursorEndEffectTiming(projection, 1000 * times.outputTime, cursorSettings) ?? null,
    padding: padding * layoutScale,
    borderRadius: borderRadius * layoutScale,
  };
};
