/* What is kept for a segment that is gone, such as its padding, is dropped by the consistency step. */
import type { VideoTime } from '#contracts/base/time-axes';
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
import { TIME_TOLERANCE_SECONDS } from '#render-model/timeline/timeline-time';
import { cutOutOfCameraTrack, shiftCameraSegment, splitCameraTrack, trimCameraTrack } from './camera-edits';
import { changeCardSlots } from './card-edits';
import { getTimeMaps } from './derived';
import { moveBlurs } from './overlay-edits';
import { changeById, changeEach, findById, merge, type Patch, removeById, setMember } from './pieces';
import type { ById, RecordingProjectState as Project } from './recording-project';

const getSegmentIndex = (document: Project, id: string) =>
  getTimeMaps(document).sortedSegments.findIndex((segment) => segment.id === id);

/** Gives new segments the sound, the padding and the cursor of the one that they replace. */
export function inheritSegmentEntries(document: Project, fromId: string, toIds: readonly string[]): Project {
  const inheritEntry = <Value>(record: ById<Value>) =>
    merge(record, Object.fromEntries(toIds.map((id) => [id, record[fromId]])));
  const inheritMark = (ids: readonly string[]) => (ids.includes(fromId) ? [...ids, ...toIds] : ids);
  return merge(document, {
    videoAudioSegmentSettingsById: inheritEntry(document.videoAudioSegmentSettingsById),
    segmentPaddingById: inheritEntry(document.segmentPaddingById),
    removedVideoAudioSegmentIds: inheritMark(document.removedVideoAudioSegmentIds),
    deletedVideoAudioSegmentIds: inheritMark(document.deletedVideoAudioSegmentIds),
    hiddenCursorSegmentIds: inheritMark(document.hiddenCursorSegmentIds),
  });
}

/** The index of the segment that a cut at this time would divide, or -1. A rounding error from an edge is no cut. */
export const findSplitIndex = (document: Project, time: VideoTime): number =>
  getTimeMaps(document).sortedSegments.findIndex(
    ({ startTime, endTime }) => time > startTime + TIME_TOLERANCE_SECONDS && time < endTime - TIME_TOLERANCE_SECONDS,
  );

export function splitSegment(document: Project, time: VideoTime, boundaryId: string = crypto.randomUUID()): Project {
  const { sortedSegments } = getTimeMaps(document);
  const index = findSplitIndex(document, time);
  const segment = sortedSegments[index];
  if (!segment) return document;
  const [first, second] = splitSegmentPreservingSource(segment, time);
  const left = merge(first, { splitBoundaryLeft: segment.splitBoundaryLeft, splitBoundaryRight: boundaryId });
  const right = merge(second, { splitBoundaryLeft: boundaryId, splitBoundaryRight: segment.splitBoundaryRight });
  const split = merge(inheritSegmentEntries(document, segment.id, [left.id, right.id]), {
    videoSegments: sortedSegments.toSpliced(index, 1, left, right),
    fillerBlocks: changeCardSlots(document.fillerBlocks, ({ sequenceIndex: slot }) => (slot > index ? slot + 1 : slot)),
  });
  return splitCameraTrack(split, time, boundaryId);
}

/** A segment reaches no further than its file, which a moved one doesn't have around it as the recording does. */
function limitToSource({ sourceDurations }: Project, segment: VideoSegment, range: Span<VideoTime>): Span<VideoTime> {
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

/** Sets a segment's extent as far as its neighbours leave room: after a move, what was trimmed away lies under them. */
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
  const baseline = document.segmentTrimBaselines[id];
  return baseline ? trimSegment(document, id, baseline) : document;
}

export function widenTrimBaseline(document: Project, id: string, range: Span<VideoTime>): Project {
  const baseline = document.segmentTrimBaselines[id];
  if (!baseline) return document;
  const widened = merge(baseline, {
    startTime: Math.min(baseline.startTime, range.startTime),
    endTime: Math.max(baseline.endTime, range.endTime),
  });
  return merge(document, { segmentTrimBaselines: merge(document.segmentTrimBaselines, { [id]: widened }) });
}

/** Without a value the segment has the project's padding again. */
export const setSegmentPadding = (document: Project, id: string, padding: number | undefined): Project =>
  merge(document, { segmentPaddingById: merge(document.segmentPaddingById, { [id]: padding }) });

/** Only a cursor that the editor draws can be hidden. */
export const setSegmentCursorHidden = (document: Project, id: string, isHidden: boolean): Project =>
  document.cursorSettings.mode === 'smooth'
    ? merge(document, { hiddenCursorSegmentIds: setMember(document.hiddenCursorSegmentIds, id, isHidden) })
    : document;

/** The last segment can't be deleted. The others keep their times. */
export function deleteSegment(document: Project, id: string): Project {
  const index = getSegmentIndex(document, id);
  const segment = getTimeMaps(document).sortedSegments[index];
  if (!segment || document.videoSegments.length < 2) return document;
  return merge(cutOutOfCameraTrack(document, segment), {
    videoSegments: removeById(document.videoSegments, id),
    fillerBlocks: changeCardSlots(document.fillerBlocks, ({ sequenceIndex: slot }) => (slot > index ? slot - 1 : slot)),
  });
}

/** The segments one after the other from 0. Each names its footage, which its own times no longer tell. */
function layEndToEnd(segments: readonly VideoSegment[]): VideoSegment[] {
  let endTime = 0;
  return segments.map((segment) => {
    const startTime = endTime;
    endTime += getSegmentSourceLength(segment);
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

export interface SegmentMove {
  id: string;
  toIndex: number;
  /** The title card that the segment was dropped just before, or just after. */
  beforeCardId?: string | undefined;
  afterCardId?: string | undefined;
}

export function moveSegment(document: Project, { id, toIndex, beforeCardId, afterCardId }: SegmentMove): Project {
  const before = getTimeMaps(document).sortedSegments;
  const moved = findById(before, id);
  if (!moved) return document;
  const position = clamp(toIndex, 0, before.length - 1);
  const after = layEndToEnd(removeById(before, id).toSpliced(position, 0, moved));
  const places = new Map(after.map((segment, index) => [segment.id, { index, startTime: segment.startTime }]));
  const getShift = (segment: VideoSegment) => places.get(segment.id)!.startTime - segment.startTime;

  const dropSlot = findById(document.fillerBlocks, beforeCardId ?? afterCardId ?? null)?.sequenceIndex;
  const getSlot = ({ sequenceIndex: slot }: FillerBlock) => {
    if (slot === dropSlot) return beforeCardId === undefined ? position : position + 1;
    const following = before[slot];
    return following ? places.get(following.id)!.index : places.get(before.at(-1)!.id)!.index + 1;
  };

  const baselines = before.map((segment) => {
    const { startTime, endTime } = document.segmentTrimBaselines[segment.id] ?? segment;
    return [segment.id, { startTime: startTime + getShift(segment), endTime: endTime + getShift(segment) }];
  });
  return merge(document, {
    videoSegments: after,
    segmentTrimBaselines: Object.fromEntries(baselines),
    fillerBlocks: changeCardSlots(document.fillerBlocks, getSlot),
    blurOverlays: moveBlurs(
      document,
      after.map((segment) => findById(before, segment.id)!),
      getShift,
    ),
    cameraSegments: changeEach(document.cameraSegments, (camera) => {
      const host = before.find(
        ({ startTime, endTime }) =>
          camera.startTime >= startTime - TIME_TOLERANCE_SECONDS && camera.endTime <= endTime + TIME_TOLERANCE_SECONDS,
      );
      return host && !camera.voiceoverSegmentId ? shiftCameraSegment(camera, getShift(host)) : camera;
    }),
  });
}
