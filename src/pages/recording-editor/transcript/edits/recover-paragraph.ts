import { getOwn } from '#contracts/base/get-own';
import type { VideoTime } from '#contracts/base/time-axes';
import type { FillerBlock } from '#contracts/project/filler-block';
import type { VideoSegment } from '#contracts/project/video-segment';
import { clamp } from '#render-model/base/numbers';
import {
  getSegmentSourceEndTime,
  getSegmentSourceIndex,
  getSegmentSourceStartTime,
  getSegmentSourceTimelineStartTime,
  sortByStartTime,
} from '#render-model/timeline/segment-sources';
import type { Span } from '#render-model/timeline/timeline-spans';
import { spansOverlap, TIME_TOLERANCE_SECONDS } from '#render-model/timeline/timeline-time';
import { shiftCameraSegment } from '../../document/camera-edits';
import { changeCardSlots } from '../../document/card-edits';
import { getTimeMaps, segmentsKeepAudio } from '../../document/derived';
import { keepConsistent } from '../../document/keep-consistent';
import { changeOverlays } from '../../document/overlay-edits';
import { changeEach, findById, merge, shiftSpan, uniteSpans } from '../../document/pieces';
import type {
  ById,
  ParagraphRecoverySnapshot,
  RecordingProjectState as Project,
} from '../../document/recording-project';
import { isPlaceTaken, restoreBlurs } from '../../document/recovered-blurs';
import { divideTrimBaseline, getTrimBaseline } from '../../document/segment-edits';
import { uniteEntries } from '../../document/segment-entries';
import { connectSegments, getConnectableCuts } from '../../document/segment-joins';
import { getVoiceoverPlace } from '../../document/voiceover-places';
import { removeSegmentsInside } from './range-edits';
import { splitAtTimes } from './split-at-times';

type Snapshot = ParagraphRecoverySnapshot;

/** Moves a segment on the video track. Stores its times in the video file, which the new times no longer determine. */
const shiftSegment = (segment: VideoSegment, seconds: number): VideoSegment => ({
  ...shiftSpan(segment, seconds),
  sourceIndex: getSegmentSourceIndex(segment),
  sourceStartTime: getSegmentSourceStartTime(segment),
  sourceEndTime: getSegmentSourceEndTime(segment),
  sourceTimelineStartTime: getSegmentSourceTimelineStartTime(segment),
});

/**
 * Returns the place behind the footage that was recorded before the paragraph, or else in front of what was recorded
 * after it.
 */
function findNewPlace(document: Project, first: VideoSegment): VideoTime {
  const extentOf = (segment: VideoSegment | undefined) => segment && getTrimBaseline(document, segment);
  const sameSource = document.videoSegments
    .filter((segment) => getSegmentSourceIndex(segment) === getSegmentSourceIndex(first))
    .sort((a, b) => getSegmentSourceStartTime(a) - getSegmentSourceStartTime(b));
  const before = sameSource.findLast(
    (segment) => getSegmentSourceStartTime(segment) < getSegmentSourceStartTime(first),
  );
  const last = getTimeMaps(document).sortedSegments.at(-1);
  return extentOf(before)?.endTime ?? extentOf(sameSource[0])?.startTime ?? extentOf(last)!.endTime;
}

function openGap(document: Project, time: VideoTime, seconds: number): Project {
  const shiftLater = <Item extends Span<VideoTime>>(items: readonly Item[], shift: (item: Item, by: number) => Item) =>
    changeEach(items, (item) => (item.startTime >= time - TIME_TOLERANCE_SECONDS ? shift(item, seconds) : item));
  /** Moves later overlays. An overlay that spans the place of the gap is extended over the new footage. */
  const moveOverlays = <Item extends Span<VideoTime>>(overlays: readonly Item[]) =>
    changeEach(shiftLater(overlays, shiftSpan), (overlay) =>
      spansOverlap(overlay, { startTime: time, endTime: time })
        ? { ...overlay, endTime: overlay.endTime + seconds }
        : overlay,
    );
  const videoSegments = shiftLater(document.videoSegments, shiftSegment);
  const baselines = videoSegments
    .filter((segment, index) => segment !== document.videoSegments[index])
    .map(({ id }) => {
      const baseline = getOwn(document.segmentTrimBaselines, id);
      return [id, baseline && shiftSpan(baseline, seconds)];
    });
  const voiceoverSegments = changeEach(document.voiceoverSegments, (clip) => {
    const place = getVoiceoverPlace(document, clip);
    const isLater = 'videoTime' in place && place.videoTime >= time - TIME_TOLERANCE_SECONDS;
    return isLater ? { ...clip, placedAt: { videoTime: place.videoTime + seconds } } : clip;
  });
  const segmentTrimBaselines = merge(document.segmentTrimBaselines, Object.fromEntries(baselines));
  return merge(changeOverlays(document, moveOverlays), {
    videoSegments,
    voiceoverSegments,
    segmentTrimBaselines,
    cameraSegments: shiftLater(document.cameraSegments, shiftCameraSegment),
    // Latest time to which the last clip can be extended.
    duration: videoSegments.reduce(
      (end, segment) => Math.max(end, getTrimBaseline({ segmentTrimBaselines }, segment).endTime),
      Math.max(document.duration, time + seconds),
    ),
  });
}

/** Returns the project with room for the paragraph, and the paragraph's snapshot with times that fit there. */
function makeRoom(document: Project, snapshot: Snapshot): [Project, Snapshot] {
  const { timelineStart, timelineEnd, startBoundaryId, endBoundaryId, videoSegments, cameraSegments } = snapshot;
  if (!isPlaceTaken(document, snapshot)) {
    // Clears the paragraph's place, because a neighbour may have been extended over a part of the gap.
    const split = splitAtTimes(document, [
      { time: timelineStart, boundaryId: startBoundaryId ?? crypto.randomUUID() },
      { time: timelineEnd, boundaryId: endBoundaryId ?? crypto.randomUUID() },
    ]);
    const cleared = keepConsistent(document, removeSegmentsInside(split, [snapshot]));
    // Keeps the zooms over the place, because their footage returns with the paragraph.
    return [merge(cleared, { zoomPoints: document.zoomPoints }), snapshot];
  }
  const [first, last] = [videoSegments[0]!, videoSegments.at(-1)!];
  const time = findNewPlace(document, first);
  const shift = time - first.startTime;
  return [
    openGap(document, time, last.endTime - first.startTime),
    {
      ...snapshot,
      videoSegments: videoSegments.map((segment) => shiftSegment(segment, shift)),
      cameraSegments: cameraSegments.map((camera) => shiftCameraSegment(camera, shift)),
      blurOverlays: snapshot.blurOverlays.map((overlay) => shiftSpan(overlay, shift)),
    },
  ];
}

/**
 * Returns the trim baselines (the longest range of each segment) after a recovery. Hidden footage that the recovered
 * segments now cover is moved from the baselines of their neighbours to their own.
 */
function divideHiddenFootage(document: Project, segments: readonly VideoSegment[]): ById<Span<VideoTime>> {
  const place = { startTime: segments[0]!.startTime, endTime: segments.at(-1)!.endTime };
  let extent: Span<VideoTime> = place;
  const baselines = document.videoSegments
    .map((segment) => ({ segment, baseline: getTrimBaseline(document, segment) }))
    .filter(({ baseline }) => spansOverlap(baseline, place))
    .map(({ segment, baseline }) => {
      const isBefore = segment.startTime < place.startTime;
      extent = uniteSpans(
        extent,
        isBefore ? { ...place, endTime: baseline.endTime } : { ...place, startTime: baseline.startTime },
      );
      return [
        segment.id,
        isBefore ? { ...baseline, endTime: place.startTime } : { ...baseline, startTime: place.endTime },
      ];
    });
  return Object.fromEntries([...baselines, ...divideTrimBaseline(extent, segments)]);
}

function insertSnapshot(document: Project, snapshot: Snapshot): Project {
  const { videoSegments, fillerPlacements } = snapshot;
  const index = document.videoSegments.filter(({ startTime }) => startTime < videoSegments[0]!.startTime).length;
  const count = videoSegments.length;
  /**
   * Returns the new slot (place between segments) of a title card. Cards where the paragraph was deleted return to
   * their side of the recovered segments.
   */
  const getSlot = ({ id, sequenceIndex: slot }: FillerBlock) => {
    if (slot !== index) return slot > index ? slot + count : slot;
    const placement = findById(fillerPlacements, id);
    if (placement) return index + clamp(placement.sequenceIndex - (snapshot.firstSegmentIndex ?? index), 0, count);
    return index === document.videoSegments.length ? slot + count : slot;
  };
  return merge(document, {
    videoSegments: sortByStartTime([...document.videoSegments, ...videoSegments]),
    segmentTrimBaselines: { ...document.segmentTrimBaselines, ...divideHiddenFootage(document, videoSegments) },
    fillerBlocks: changeCardSlots(document.fillerBlocks, getSlot),
    ...uniteEntries(document, snapshot),
    cameraSegments: sortByStartTime([...document.cameraSegments, ...snapshot.cameraSegments]),
    cameraSettingsById: { ...document.cameraSettingsById, ...snapshot.cameraSettingsById },
    hiddenCameraSegmentIds: [...document.hiddenCameraSegmentIds, ...snapshot.hiddenCameraSegmentIds],
    blurOverlays: restoreBlurs(document, snapshot.blurOverlays),
  });
}

/** Joins the segments at a former cut, unless there is a title card, which would be deleted. */
function joinAtFormerCut(document: Project, boundaryId: string | undefined): Project {
  const cut = [...getConnectableCuts(document).values()].find(
    ({ segments: [left] }) => left.splitBoundaryRight === boundaryId,
  );
  if (!cut) return document;
  const [left, right] = cut.segments;
  const slot = getTimeMaps(document).sortedSegments.indexOf(right);
  const holdsCard = document.fillerBlocks.some(({ sequenceIndex }) => sequenceIndex === slot);
  return holdsCard ? document : connectSegments(document, left.id, right.id);
}

/** Restores a deleted paragraph, and joins it with its neighbours if they have the same settings. */
export function recoverDeletedTranscriptParagraph(document: Project, paragraphId: string): Project {
  const markers = document.deletedTranscriptMarkers;
  const snapshot = markers.findLast((marker) => marker.paragraphId === paragraphId)?.recoverySnapshot;
  if (!snapshot?.videoSegments.length || !(snapshot.timelineEnd > snapshot.timelineStart)) return document;
  const ids = snapshot.videoSegments.map(({ id }) => id);
  // Keeps the paragraph silent if all sound was removed after its deletion.
  const silenced = segmentsKeepAudio(document)
    ? snapshot
    : { ...snapshot, removedVideoAudioSegmentIds: ids, deletedVideoAudioSegmentIds: ids };
  // Restores the camera of a voiceover only if it is still missing. Earlier versions deleted the camera with the
  // paragraph.
  const cameraSegments = snapshot.cameraSegments.filter(
    ({ voiceoverSegmentId: id }) =>
      !id ||
      (findById(document.voiceoverSegments, id) &&
        !document.cameraSegments.some(({ voiceoverSegmentId }) => voiceoverSegmentId === id)),
  );
  const restored = insertSnapshot(...makeRoom(document, { ...silenced, cameraSegments }));
  return merge([snapshot.startBoundaryId, snapshot.endBoundaryId].reduce(joinAtFormerCut, restored), {
    deletedTranscriptMarkers: markers.filter((marker) => marker.paragraphId !== paragraphId),
  });
}
