/* Edits of video segments. The settings of deleted segments are removed automatically after each edit. */

import { getOwn } from '#contracts/base/get-own';
import type { Patch } from '#contracts/base/patch';
import type { OutputTime, VideoTime } from '#contracts/base/time-axes';
import type { FillerBlock } from '#contracts/project/filler-block';
import type { VideoSegment } from '#contracts/project/video-segment';
import { clamp } from '#render-model/base/numbers';
import {
  applySegmentBoundsPreservingSource,
  getSegmentSourceEndTime,
  getSegmentSourceIndex,
  getSegmentSourceLength,
  getSegmentSourceStartTime,
  getSegmentSourceTimelineStartTime,
  splitSegmentPreservingSource,
} from '#render-model/timeline/segment-sources';
import type { Span } from '#render-model/timeline/timeline-spans';
import { getSegmentSpeed, TIME_TOLERANCE_SECONDS } from '#render-model/timeline/timeline-time';
import { keepBlurStrength } from './blur-strength';
import { cutOutOfCameraTrack, shiftCameraSegment, splitCameraTrack, trimCameraTrack } from './camera-edits';
import { changeCardSlots } from './card-edits';
import { getTimeMaps } from './derived';
import { keepOverlayTimes, moveBlurs } from './overlay-places';
import {
  changeById,
  changeEach,
  findById,
  indexById,
  isSameTime,
  merge,
  removeById,
  setMember,
  shiftSpan,
  uniteSpans,
} from './pieces';
import type { RecordingProjectState as Project } from './recording-project';
import { inheritEntries } from './segment-entries';
import { keepVoiceoverTimes } from './voiceover-places';

const getSegmentIndex = (document: Project, id: string) =>
  getTimeMaps(document).sortedSegments.findIndex((segment) => segment.id === id);

/** Returns the longest range to which the user can extend a segment by dragging its edges. */
export const getTrimBaseline = (
  { segmentTrimBaselines }: Pick<Project, 'segmentTrimBaselines'>,
  segment: VideoSegment,
): Span<VideoTime> => getOwn(segmentTrimBaselines, segment.id) ?? segment;

/**
 * Returns the range to which each piece of a divided segment can be extended. Only the outer edges can be pulled out.
 */
export const divideTrimBaseline = (
  { startTime, endTime }: Span<VideoTime>,
  pieces: readonly VideoSegment[],
): [id: string, Span<VideoTime>][] =>
  pieces.map((piece, index) => [
    piece.id,
    {
      startTime: index === 0 ? startTime : piece.startTime,
      endTime: index === pieces.length - 1 ? endTime : piece.endTime,
    },
  ]);

/** Shortest length that an edit may give a clip. */
export const SHORTEST_CLIP_SECONDS = 0.1;

/** Distance from the end of a segment at which the playhead may stop after playback or a trim. */
const EDGE_SECONDS = 0.002;

const findSegmentAround = (document: Project, time: VideoTime, leastSeconds: number): number =>
  getTimeMaps(document).sortedSegments.findIndex(
    ({ startTime, endTime }) => time > startTime + leastSeconds && time < endTime - leastSeconds,
  );

/** Returns the index of the segment that can be split at a time, or -1. Near an edge, one part would only flash up. */
export const findSplitIndex = (document: Project, time: VideoTime): number =>
  findSegmentAround(document, time, SHORTEST_CLIP_SECONDS - TIME_TOLERANCE_SECONDS);

/**
 * Returns the edge of a clip where the user wants a title card, or null inside a clip. A click may miss the cut by
 * `reachSeconds`.
 */
export function findCardEdge(document: Project, time: VideoTime, reachSeconds: OutputTime): VideoTime | null {
  const segment = getTimeMaps(document).sortedSegments.find(
    ({ startTime, endTime }) => time >= startTime && time <= endTime,
  );
  if (!segment) return null;
  const { startTime, endTime } = segment;
  const edge = time - startTime < endTime - time ? startTime : endTime;
  const reach = Math.max(SHORTEST_CLIP_SECONDS - TIME_TOLERANCE_SECONDS, reachSeconds * getSegmentSpeed(segment));
  return Math.abs(time - edge) <= reach ? edge : null;
}

export function splitSegment(document: Project, time: VideoTime): Project {
  const { sortedSegments } = getTimeMaps(document);
  const index = findSegmentAround(document, time, EDGE_SECONDS);
  const segment = sortedSegments[index];
  if (!segment) return document;
  const boundaryId = crypto.randomUUID();
  const [first, second] = splitSegmentPreservingSource(segment, time);
  const left = merge(first, { splitBoundaryLeft: segment.splitBoundaryLeft, splitBoundaryRight: boundaryId });
  const right = merge(second, { splitBoundaryLeft: boundaryId, splitBoundaryRight: segment.splitBoundaryRight });
  const split = merge(document, {
    ...inheritEntries(document, new Map([left, right].map(({ id }) => [id, segment.id]))),
    videoSegments: sortedSegments.toSpliced(index, 1, left, right),
    segmentTrimBaselines: merge(
      document.segmentTrimBaselines,
      Object.fromEntries(divideTrimBaseline(getTrimBaseline(document, segment), [left, right])),
    ),
    fillerBlocks: changeCardSlots(document.fillerBlocks, ({ sequenceIndex: slot }) => (slot > index ? slot + 1 : slot)),
  });
  return splitCameraTrack(split, time, boundaryId);
}

/**
 * Limits the range of a segment to the footage in its file, because the footage beside a moved segment may come from
 * elsewhere.
 */
export function limitToSource(
  { sourceDurations }: Pick<Project, 'sourceDurations'>,
  segment: VideoSegment,
  range: Span<VideoTime>,
): Span<VideoTime> {
  const sourceEnd = sourceDurations[getSegmentSourceIndex(segment)] || Number.POSITIVE_INFINITY;
  return {
    startTime: Math.max(range.startTime, segment.startTime - getSegmentSourceStartTime(segment)),
    endTime: Math.min(range.endTime, segment.endTime + Math.max(0, sourceEnd - getSegmentSourceEndTime(segment))),
  };
}

export function updateSegment(document: Project, id: string, patch: Patch<VideoSegment>): Project {
  const segment = findById(document.videoSegments, id);
  if (!segment) return document;
  const range = limitToSource(document, segment, {
    startTime: patch.startTime ?? segment.startTime,
    endTime: patch.endTime ?? segment.endTime,
  });
  if (!(range.endTime - range.startTime > TIME_TOLERANCE_SECONDS)) return document;
  const isTrim = range.startTime !== segment.startTime || range.endTime !== segment.endTime;
  const updated = merge(isTrim ? applySegmentBoundsPreservingSource(segment, range) : segment, { ...patch, ...range });
  const next = merge(document, { videoSegments: changeById(document.videoSegments, id, () => updated) });
  return isTrim ? trimCameraTrack(next, segment, range) : next;
}

/** Changes the range of a segment as far as its neighbours leave room. */
export function trimSegment(document: Project, id: string, { startTime, endTime }: Span<VideoTime>): Project {
  const { sortedSegments } = getTimeMaps(document);
  const index = getSegmentIndex(document, id);
  const segment = sortedSegments[index];
  if (!segment) return document;
  return updateSegment(document, id, {
    startTime: Math.max(startTime, sortedSegments[index - 1]?.endTime ?? 0),
    endTime: Math.min(endTime, sortedSegments[index + 1]?.startTime ?? Math.max(document.duration, segment.endTime)),
  });
}

export function resetSegmentTrim(document: Project, id: string): Project {
  const baseline = getOwn(document.segmentTrimBaselines, id);
  return baseline ? trimSegment(document, id, baseline) : document;
}

export function widenTrimBaseline(document: Project, id: string, range: Span<VideoTime>): Project {
  const baseline = getOwn(document.segmentTrimBaselines, id);
  if (!baseline) return document;
  const widened = merge(baseline, uniteSpans(baseline, range));
  return merge(document, { segmentTrimBaselines: merge(document.segmentTrimBaselines, { [id]: widened }) });
}

/** Sets the padding of a segment. `undefined` restores the project's padding. */
export const setSegmentPadding = (document: Project, id: string, padding: number | undefined): Project =>
  keepBlurStrength(
    document,
    merge(document, { segmentPaddingById: merge(document.segmentPaddingById, { [id]: padding }) }),
  );

/** Hides the cursor in a segment, if the editor draws the cursor. */
export const setSegmentCursorHidden = (document: Project, id: string, isHidden: boolean): Project =>
  document.cursorSettings.mode === 'smooth'
    ? merge(document, { hiddenCursorSegmentIds: setMember(document.hiddenCursorSegmentIds, id, isHidden) })
    : document;

/** Deletes a segment, unless it is the only one. The others keep their times. */
export function deleteSegment(document: Project, id: string): Project {
  const index = getSegmentIndex(document, id);
  const segment = getTimeMaps(document).sortedSegments[index];
  if (!segment || document.videoSegments.length < 2) return document;
  return merge(cutOutOfCameraTrack(document, segment), {
    videoSegments: removeById(document.videoSegments, id),
    fillerBlocks: changeCardSlots(document.fillerBlocks, ({ sequenceIndex: slot }) => (slot > index ? slot - 1 : slot)),
  });
}

/** Places segments one after another, starting at 0. Leaves room for trimmed footage, which the user can restore. */
function layEndToEnd(document: Project, segments: readonly VideoSegment[]): VideoSegment[] {
  let nextStart = 0;
  return segments.map((segment) => {
    const baseline = getTrimBaseline(document, segment);
    const startTime = nextStart + segment.startTime - baseline.startTime;
    const endTime = startTime + getSegmentSourceLength(segment);
    nextStart = endTime + baseline.endTime - segment.endTime;
    return merge(segment, {
      startTime,
      endTime,
      sourceIndex: segment.sourceIndex ?? 0,
      sourceStartTime: getSegmentSourceStartTime(segment),
      sourceEndTime: getSegmentSourceEndTime(segment),
      sourceTimelineStartTime: getSegmentSourceTimelineStartTime(segment),
    });
  });
}

const getFootageShift = (segment: VideoSegment) => segment.startTime - getSegmentSourceStartTime(segment);

/** Whether a clip's footage plays at other times after an edit or undo. */
export function isRearranged(before: Project, after: Project): boolean {
  if (before.videoSegments === after.videoSegments) return false;
  const segmentsBefore = indexById(before.videoSegments);
  return after.videoSegments.some((segment) => {
    const earlier = segmentsBefore.get(segment.id);
    return earlier !== undefined && !isSameTime(getFootageShift(earlier), getFootageShift(segment));
  });
}

interface SegmentMove {
  id: string;
  toIndex: number;
  /** Title card that the segment was dropped in front of or behind. */
  beforeCardId?: string | undefined;
  afterCardId?: string | undefined;
}

export function moveSegment(document: Project, { id, toIndex, beforeCardId, afterCardId }: SegmentMove): Project {
  const before = getTimeMaps(document).sortedSegments;
  const moved = findById(before, id);
  if (!moved) return document;
  const position = clamp(toIndex, 0, before.length - 1);
  const after = layEndToEnd(document, removeById(before, id).toSpliced(position, 0, moved));
  const places = new Map(
    after.map(({ id, startTime }, index) => [id, { index, shift: startTime - findById(before, id)!.startTime }]),
  );
  const getShift = ({ id }: { id: string }) => places.get(id)!.shift;

  const dropSlot = findById(document.fillerBlocks, beforeCardId ?? afterCardId ?? null)?.sequenceIndex;
  const getSlot = ({ sequenceIndex: slot }: FillerBlock) => {
    if (slot === dropSlot) return beforeCardId === undefined ? position : position + 1;
    const following = before[slot];
    return following ? places.get(following.id)!.index : places.get(before.at(-1)!.id)!.index + 1;
  };

  // Old ranges of the segments in their new order. They include trimmed footage, because its blurred areas must move
  // too.
  const extents = after.map(({ id }) => {
    const { startTime, endTime } = getTrimBaseline(document, findById(before, id)!);
    return { id, startTime, endTime };
  });
  const arranged = merge(document, {
    videoSegments: after,
    segmentTrimBaselines: Object.fromEntries(
      extents.map(({ id, ...extent }) => [id, shiftSpan(extent, getShift({ id }))]),
    ),
    fillerBlocks: changeCardSlots(document.fillerBlocks, getSlot),
    blurOverlays: moveBlurs(document, extents, getShift),
    cameraSegments: changeEach(document.cameraSegments, (camera) => {
      const host = before.find(
        ({ startTime, endTime }) =>
          camera.startTime >= startTime - TIME_TOLERANCE_SECONDS && camera.endTime <= endTime + TIME_TOLERANCE_SECONDS,
      );
      return host && !camera.voiceoverSegmentId ? shiftCameraSegment(camera, getShift(host)) : camera;
    }),
  });
  return keepVoiceoverTimes(keepOverlayTimes(arranged, document));
}
