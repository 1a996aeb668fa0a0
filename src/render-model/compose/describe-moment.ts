/*
 * Turns the times of one output frame into the values that drawing needs: zoom, margins and the
 * state of the cursor. Three time axes meet here. Zoom and cursor effects follow the recording,
 * margins and hidden segments follow the edited sequence, and the cursor's end effects follow the
 * output. Times come in as seconds and leave as milliseconds. The cursor values are later passed
 * to the lookup of the cursor itself, which needs them unchanged. Costly results are remembered by
 * the identity of their lists, so an edit must replace a list instead of changing it in place.
 */
import type { RecordingTime, VideoTime } from '#contracts/base/time-axes';
import type { CursorData } from '#contracts/capture/cursor-data';
import type { CursorSettings } from '#contracts/project/cursor-settings';
import type { FillerBlock } from '#contracts/project/filler-block';
import type { VideoSegment } from '#contracts/project/video-segment';
import type { ZoomPoint } from '#contracts/project/zoom-point';
import { rememberFor, rememberRecent } from '../base/remember';
import type { CursorFrameState } from '../cursor/cursor-frame-state';
import { getCursorAtTime } from '../cursor/cursor-interpolation';
import {
  applyCursorSegmentVisibilityTransition,
  getCursorSegmentVisibilityTransition,
} from '../cursor/cursor-segment-visibility';
import { continuesFootage } from '../timeline/continues-footage';
import { getSegmentSourceTimelineStartTime, sortByStartTime } from '../timeline/segment-sources';
import { getSegmentBorderRadiusAtTime, getSegmentPaddingAtTime } from '../timeline/segment-style';
import { createTimeMaps, type TimeMaps } from '../timeline/time-maps';
import {
  buildExportTimelineProjection,
  type ExportFrameTiming,
  getCursorEndEffectTiming,
} from '../timeline/timeline-projection';
import { getSegmentSourceTimelineRange } from '../timeline/timeline-time';
import { type CanConnectZooms, getZoomStateAtTime, type ZoomState } from '../zoom/zoom-state';
import type { CursorMoment, FrameMoment, FrameScene } from './frame-scene';

/**
 * Widens a tested range by half a millisecond on both sides, so that a cut exactly at its end
 * isn't missed through rounding.
 */
const NEAR_CUT_SECONDS = 0.0005;

/** The part of a project that determines how a frame shows its video. Caches depend on the identity of its lists. */
export interface MomentScene extends Pick<FrameScene, 'settings' | 'cropRegion' | 'cursorData' | 'cursorSettings'> {
  videoSegments: readonly VideoSegment[];
  fillerBlocks: readonly FillerBlock[];
  segmentPaddingById: Readonly<Record<string, number>>;
  hiddenCursorSegmentIds: readonly string[];
  zoomPoints: readonly ZoomPoint[];
  prefersReducedMotion?: boolean;
}

type MomentTimes = Omit<ExportFrameTiming, 'mediaSourceTime'>;

/**
 * Remembered for a list, so that the set isn't built again for each frame.
 */
const toSet = rememberFor((ids: readonly string[]) => new Set(ids));

/**
 * Returns a function that tells whether a range of the recording plays without a cut. It uses recording times, because
 * moved segments have other times.
 */
const getCutFreeTest = rememberRecent((segments: readonly VideoSegment[]): CanConnectZooms => {
  // Sorted by recording time, so that the first start and the last end are the outer limits of the
  // footage, whatever order the segments play in.
  const ranges = sortByStartTime(segments.map(getSegmentSourceTimelineRange));
  const lastIndex = ranges.length - 1;
  return (from, to) => {
    const earliest = Math.min(from, to) - NEAR_CUT_SECONDS;
    const latest = Math.max(from, to) + NEAR_CUT_SECONDS;
    const isCut = (time: RecordingTime) => time >= earliest && time <= latest;
    // The outer limits don't count as cuts, but all inner boundaries do, even where two segments
    // touch. With segments at 0–5 and 8–12, the range 1 to 4 passes, while 4 to 9 fails because it
    // contains 5 and 8. With one segment or none, each range passes.
    return !ranges.some(
      ({ startTime, endTime }, index) => (index > 0 && isCut(startTime)) || (index < lastIndex && isCut(endTime)),
    );
  };
});

/**
 * Remembers in two steps: the projection for the time maps, then the timing for the cursor
 * settings. A changed setting thus reuses the projection, which is the part that grows with the
 * project.
 */
const getEndEffects = rememberRecent(({ sortedSegments, validFillerBlocks }: TimeMaps) => {
  const projection = buildExportTimelineProjection(sortedSegments, validFillerBlocks);
  return rememberRecent((settings: CursorSettings) => getCursorEndEffectTiming(projection, 0, settings));
});

const getSegmentStartMs = (segment: VideoSegment): number => 1000 * getSegmentSourceTimelineStartTime(segment);

/**
 * Gives the zoom calculation the test for cuts, so that it can refuse to connect two zooms when a
 * cut lies between them.
 */
export const describeZoom = (scene: MomentScene, time: RecordingTime): ZoomState =>
  getZoomStateAtTime(scene.zoomPoints, time, { ...scene, canConnect: getCutFreeTest(scene.videoSegments) });

/**
 * Segments can have their own padding, and the project's values serve as defaults. The time is
 * that of the edited sequence, unlike the recording time used for zooms.
 */
export const describeMargin = (
  { videoSegments: segments, segmentPaddingById, settings }: MomentScene,
  time: VideoTime,
): Pick<FrameMoment, 'padding' | 'borderRadius'> => {
  const { padding: defaultPadding, borderRadius: defaultBorderRadius } = settings.video;
  return {
    padding: getSegmentPaddingAtTime({ segments, segmentPaddingById, defaultPadding, time }),
    borderRadius: getSegmentBorderRadiusAtTime({ segments, segmentPaddingById, defaultBorderRadius, time }),
  };
};

export const describeCursor = (scene: MomentScene, times: MomentTimes): CursorMoment => {
  const { hiddenCursorSegmentIds, cursorSettings } = scene;
  const maps = createTimeMaps(scene.videoSegments, scene.fillerBlocks);
  const segments = maps.sortedSegments;
  // Calculates the cursor's end effects only if one is switched on: laying out a long project would delay the frame
  // after each edit.
  const hasEndEffect = cursorSettings.loopCursorPosition || cursorSettings.freezeAtEnd;
  const endEffects = hasEndEffect && getEndEffects(maps)(cursorSettings);
  // Visibility is judged in the edited sequence, because one place in the recording may belong to
  // a segment that has been moved.
  const timeMs = 1000 * times.sequenceTime;
  // Without segments the loop target stays undefined, and without an end effect the timing is
  // null. The transition's fields are spread in beside them.
  return {
    effectTimeMs: 1000 * times.effectSourceTime,
    cursorLoopTargetMs: segments[0] && getSegmentStartMs(segments[0]),
    cursorEndEffectTiming: endEffects ? { ...endEffects, currentTimeMs: 1000 * times.outputTime } : null,
    ...getCursorSegmentVisibilityTransition(
      segments,
      toSet(hiddenCursorSegmentIds),
      timeMs,
      getSegmentStartMs,
      (index) => continuesFootage(segments, maps.validFillerBlocks, index),
    ),
  };
};

/**
 * Describes a moment of the output, for the preview and all exports. Lengths are in pixels of the reference canvas,
 * which fits into 1920 × 1080.
 */
export const describeMoment = (scene: MomentScene, times: MomentTimes): FrameMoment => {
  // Calculated first, since the flag for automatic zooms is read from it.
  const zoomState = describeZoom(scene, times.effectSourceTime);
  return {
    timeMs: 1000 * times.sequenceTime,
    zoomState,
    isAutoZoom: zoomState.zoomMode === 'auto',
    ...describeMargin(scene, times.sequenceTime),
    ...describeCursor(scene, times),
  };
};

/** Returns the cursor at a moment, in fractions of the recorded area. */
export const getCursorAtMoment = (
  cursorData: CursorData,
  settings: CursorSettings,
  moment: CursorMoment,
): CursorFrameState => {
  // The moment also serves as the options of the lookup, which carries the loop target and the end
  // effect. Visibility is applied afterwards, to the finished state.
  const state = getCursorAtTime(cursorData, moment.effectTimeMs, settings, moment);
  return applyCursorSegmentVisibilityTransition(state, moment.effectTimeMs, moment);
};
