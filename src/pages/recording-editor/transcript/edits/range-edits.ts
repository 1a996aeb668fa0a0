/* Edits of the video by words. They split the video at the ends of ranges, then change the segments inside. */
import type { VideoTime } from '#contracts/base/time-axes';
import { firstIndexWhere } from '#render-model/base/search';
import { mergeTimelineRanges, type Span } from '#render-model/timeline/timeline-spans';
import { TIME_TOLERANCE_SECONDS } from '#render-model/timeline/timeline-time';
import { changeCardSlots } from '../../document/card-edits';
import { getTimeMaps } from '../../document/derived';
import { changeEach, idsOf, isSameTime, keepEntries, keepMembers, merge } from '../../document/pieces';
import type { ParagraphRecoverySnapshot, RecordingProjectState as Project } from '../../document/recording-project';
import { copyBlursOver } from '../../document/recovered-blurs';
import { pickEntries } from '../../document/segment-entries';
import type { VideoRange } from '../text/source-to-timeline';
import type { TextRow } from '../text/transcript-view';
import { splitAtTimes } from './split-at-times';

/**
 * Returns a function that checks whether a span is inside the ranges. It tolerates rounding errors, because a split
 * makes no cut that close to an edge.
 */
function liesInside(ranges: readonly VideoRange[]): (span: Span<VideoTime>) => boolean {
  const merged = mergeTimelineRanges(ranges);
  return ({ startTime, endTime }) => {
    const range = merged[firstIndexWhere(merged, ({ timelineEnd }) => timelineEnd >= endTime - TIME_TOLERANCE_SECONDS)];
    return range !== undefined && range.timelineStart <= startTime + TIME_TOLERANCE_SECONDS;
  };
}

export const splitAtRanges = (document: Project, ranges: readonly VideoRange[]): Project =>
  splitAtTimes(
    document,
    mergeTimelineRanges(ranges)
      .flatMap(({ timelineStart, timelineEnd }) => [timelineStart, timelineEnd])
      .map((time) => ({ time, boundaryId: crypto.randomUUID() })),
  );

export function setRangesMuted(document: Project, ranges: readonly VideoRange[], isMuted: boolean): Project {
  const split = splitAtRanges(document, ranges);
  const ids = idsOf(split.videoSegments.filter(liesInside(ranges)));
  if (ids.size === 0) return document;
  const muted = split.removedVideoAudioSegmentIds;
  if (isMuted) return merge(split, { removedVideoAudioSegmentIds: [...new Set([...muted, ...ids])] });
  const without = (members: readonly string[]) => changeEach(members, (id) => (ids.has(id) ? null : id));
  return merge(split, {
    removedVideoAudioSegmentIds: without(muted),
    // Brings unmuted sound back to the audio row, from which it may have been removed.
    deletedVideoAudioSegmentIds: without(split.deletedVideoAudioSegmentIds),
  });
}

/** Removes the segments inside the ranges. The others keep their times, since the finished video skips the gaps. */
export function removeSegmentsInside(document: Project, ranges: readonly VideoRange[]): Project {
  const isInside = liesInside(ranges);
  const newSlots = [0];
  for (const segment of getTimeMaps(document).sortedSegments)
    newSlots.push(newSlots.at(-1)! + Number(!isInside(segment)));
  return merge(document, {
    videoSegments: changeEach(document.videoSegments, (segment) => (isInside(segment) ? null : segment)),
    cameraSegments: changeEach(document.cameraSegments, (camera) =>
      !camera.voiceoverSegmentId && isInside(camera) ? null : camera,
    ),
    fillerBlocks: changeCardSlots(document.fillerBlocks, ({ sequenceIndex: slot }) => newSlots[slot] ?? slot),
  });
}

function takeRecoverySnapshot(split: Project, range: VideoRange): ParagraphRecoverySnapshot {
  const isInside = liesInside([range]);
  const { sortedSegments } = getTimeMaps(split);
  const videoSegments = sortedSegments.filter(isInside);
  const cameraSegments = split.cameraSegments.filter((camera) => !camera.voiceoverSegmentId && isInside(camera));
  const cameraIds = idsOf(cameraSegments);
  const findBoundaryId = (time: VideoTime) =>
    sortedSegments.find(
      ({ endTime, splitBoundaryRight }, index) =>
        isSameTime(endTime, time) && splitBoundaryRight === sortedSegments[index + 1]?.splitBoundaryLeft,
    )?.splitBoundaryRight;
  const [startBoundaryId, endBoundaryId] = [findBoundaryId(range.timelineStart), findBoundaryId(range.timelineEnd)];
  return {
    timelineStart: range.timelineStart,
    timelineEnd: range.timelineEnd,
    ...(startBoundaryId && { startBoundaryId }),
    ...(endBoundaryId && { endBoundaryId }),
    firstSegmentIndex: sortedSegments.findIndex(isInside),
    videoSegments,
    ...pickEntries(split, idsOf(videoSegments)),
    cameraSegments,
    cameraSettingsById: keepEntries(split.cameraSettingsById, cameraIds),
    hiddenCameraSegmentIds: keepMembers(split.hiddenCameraSegmentIds, cameraIds),
    fillerPlacements: split.fillerBlocks.map(({ id, sequenceIndex }) => ({ id, sequenceIndex })),
    blurOverlays: copyBlursOver(split, { startTime: range.timelineStart, endTime: range.timelineEnd }),
  };
}

/**
 * Cuts the ranges out of the video, unless nothing would remain.
 * @param paragraph row with the words in the ranges. A single range leaves a marker, from which the paragraph can be
 * recovered.
 */
export function deleteRanges(document: Project, ranges: readonly VideoRange[], paragraph?: TextRow): Project {
  const split = splitAtRanges(document, ranges);
  const next = removeSegmentsInside(split, ranges);
  if (next.videoSegments.length === 0 || next.videoSegments === split.videoSegments) return document;
  if (!paragraph || ranges.length !== 1) return next;
  const { id: paragraphId, orderIndex, wordIds, anchors } = paragraph;
  const recoverySnapshot = takeRecoverySnapshot(split, ranges[0]!);
  return merge(next, {
    deletedTranscriptMarkers: [
      // Drops an older marker of the paragraph. A trim has brought the paragraph back since, and the video may have
      // changed.
      ...next.deletedTranscriptMarkers.filter((marker) => marker.paragraphId !== paragraphId),
      { id: crypto.randomUUID(), paragraphId, orderIndex, wordIds, anchors, recoverySnapshot },
    ],
  });
}
