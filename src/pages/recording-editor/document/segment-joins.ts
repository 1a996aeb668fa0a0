/*
 * Joins clips that were split. Both sides of the cut must have the same settings, and no footage may be missing between
 * them.
 */
import type { CameraSegment } from '#contracts/capture/camera-bubble';
import type { VideoSegment } from '#contracts/project/video-segment';
import { getCameraTime } from '#render-model/frame/camera-bubble-track';
import {
  getSegmentSourceEndTime,
  getSegmentSourceStartTime,
  getSegmentSourceTimelineStartTime,
  isSourceBound,
  sortByStartTime,
} from '#render-model/timeline/segment-sources';
import { getSegmentSpeed, TIME_TOLERANCE_SECONDS } from '#render-model/timeline/timeline-time';
import { cameraSettingsEqual, replaceCameraSegments } from './camera-edits';
import { changeCardSlots } from './card-edits';
import { derive, getCameraSettings, getTimeMaps } from './derived';
import { groupBy, isSameSpan, isSameTime, merge } from './pieces';
import { type RecordingProjectState as Project, SEGMENT_MARKS, SEGMENT_SETTINGS } from './recording-project';
import { getTrimBaseline } from './segment-edits';
import { haveSameEntries, inheritEntries } from './segment-entries';

/**
 * Names both what `canJoinSegments` may read, through the type below, and what `getKnownCuts` is
 * derived from. A check that needs another part of the project must add it here, or the stored
 * answers wouldn't depend on that part.
 */
const SEGMENT_PIECES = ['segmentTrimBaselines', ...SEGMENT_SETTINGS, ...SEGMENT_MARKS] as const;
const CAMERA_PIECES = [
  'cameraSegments',
  'cameraSettingsById',
  'cameraPresetSettings',
  'hiddenCameraSegmentIds',
] as const;

type SegmentPieces = Pick<Project, (typeof SEGMENT_PIECES)[number]>;
type CameraPieces = Pick<Project, (typeof CAMERA_PIECES)[number]>;
type Pair<Item> = readonly [left: Item, right: Item];

export interface ConnectableCut {
  segments: Pair<VideoSegment>;
  /** Camera segments on both sides of the cut, or null in a project without a camera. */
  cameraPair: Pair<CameraSegment> | null;
}

export const getCutKey = (leftId: string, rightId: string): string => `${leftId}::${rightId}`;

/**
 * The `Boolean` test matters for items that were never split: both boundaries are then undefined,
 * and would count as equal.
 */
const areFromOneSplit = <Item extends VideoSegment | CameraSegment>(left: Item, right: Item): boolean =>
  Boolean(left.splitBoundaryRight) && left.splitBoundaryRight === right.splitBoundaryLeft;

/**
 * Only direct neighbours in time can form a pair. Another camera segment between two halves of a
 * split therefore keeps them apart.
 */
const findCameraPairs = (cameras: readonly CameraSegment[]): Pair<CameraSegment>[] =>
  sortByStartTime(cameras).flatMap((left, index, ordered) => {
    const right = ordered[index + 1];
    return right && areFromOneSplit(left, right) ? [[left, right] as const] : [];
  });

const areMarkedAlike = (ids: readonly string[], [left, right]: Pair<{ id: string }>) =>
  ids.includes(left.id) === ids.includes(right.id);

/**
 * Compares only the two ends at the cut with their trim baselines. The outer ends, the start of
 * the left and the end of the right segment, may be trimmed and don't prevent a join.
 */
function canJoinSegments(pieces: SegmentPieces, pair: Pair<VideoSegment>): boolean {
  const [left, right] = pair;
  return (
    areFromOneSplit(left, right) &&
    isSameTime(getSegmentSpeed(left), getSegmentSpeed(right)) &&
    left.endTime >= getTrimBaseline(pieces, left).endTime - TIME_TOLERANCE_SECONDS &&
    right.startTime <= getTrimBaseline(pieces, right).startTime + TIME_TOLERANCE_SECONDS &&
    // Also checks that no footage is missing at the cut, because older projects don't store how far a segment was
    // trimmed.
    isSameTime(getSegmentSourceEndTime(left), getSegmentSourceStartTime(right)) &&
    isSameTime(left.endTime, right.startTime) &&
    haveSameEntries(pieces, left.id, right.id)
  );
}

function canJoinCameras(pieces: CameraPieces, pair: Pair<CameraSegment>, segments: Pair<VideoSegment>): boolean {
  const [left, right] = pair;
  // Whether the left piece begins with the first frame of the camera's file. It may then begin later than its video
  // segment, because cameras start slightly later than the screen.
  const startsWithItsFile = left.recordingStartTime === 0 && left.startTime > segments[0].startTime;
  // Each camera piece must fill its own video segment, apart from a late start of the file. The
  // frame that the left piece reaches at its end must also be the first frame of the right piece,
  // so that the joined camera plays on without a jump.
  return (
    (startsWithItsFile || isSameSpan(left, segments[0])) &&
    isSameSpan(right, segments[1]) &&
    left.videoUrl === right.videoUrl &&
    isSameTime(left.endTime, right.startTime) &&
    isSameTime(left.originalEndTime, right.originalStartTime) &&
    isSameTime(getCameraTime(left, left.endTime, segments), right.recordingStartTime) &&
    cameraSettingsEqual(getCameraSettings(pieces, left.id), getCameraSettings(pieces, right.id)) &&
    areMarkedAlike(pieces.hiddenCameraSegmentIds, pair)
  );
}

interface KnownCut {
  right: VideoSegment;
  key: string;
  canJoin: boolean;
}

/**
 * Caches for each cut whether its two segments can be joined, by the segment on the left. Every edit checks all cuts.
 */
const getKnownCuts = derive(SEGMENT_PIECES, () => new WeakMap<VideoSegment, KnownCut>());

/**
 * Maps cut keys to the cuts that can be joined. The check of the video segments comes from the
 * cache where possible, but the cameras are checked again each time, because `KnownCut` doesn't
 * cover them.
 */
export const getConnectableCuts = derive(
  ['videoSegments', ...SEGMENT_PIECES, ...CAMERA_PIECES],
  (pieces): ReadonlyMap<string, ConnectableCut> => {
    const cuts = new Map<string, ConnectableCut>();
    const cameraPairs = groupBy(findCameraPairs(pieces.cameraSegments), ([left]) => left.splitBoundaryRight);
    const knownCuts = getKnownCuts(pieces);
    sortByStartTime(pieces.videoSegments).forEach((right, index, ordered) => {
      const left = ordered[index - 1];
      if (!left) return;
      let known = knownCuts.get(left);
      // The entry only counts for the same right segment object. If the right neighbour was
      // replaced or deleted, `left` has a new neighbour and the pair is checked again.
      if (known?.right !== right) {
        known = { right, key: getCutKey(left.id, right.id), canJoin: canJoinSegments(pieces, [left, right]) };
        knownCuts.set(left, known);
      }
      if (!known.canJoin) return;
      const segments = [left, right] as const;
      const matches = cameraPairs
        .get(left.splitBoundaryRight)
        ?.filter((pair) => canJoinCameras(pieces, pair, segments));
      // With cameras in the project, exactly one camera pair must fit. None means that the camera
      // can't be joined along with the video, and several would leave open which pair to join.
      if (pieces.cameraSegments.length > 0 && matches?.length !== 1) return;
      cuts.set(known.key, { segments, cameraPair: matches?.[0] ?? null });
    });
    return cuts;
  },
);

/**
 * Keeps the start, file and first frame of the left piece, and takes the end from the right one.
 * The pieces are found by object identity, so the pair must come from the camera list of this
 * document.
 */
function joinCameras(document: Project, [left, right]: Pair<CameraSegment>): Project {
  const joined = merge(left, {
    id: crypto.randomUUID(),
    endTime: right.endTime,
    originalEndTime: right.originalEndTime,
    splitBoundaryRight: right.splitBoundaryRight,
  });
  return replaceCameraSegments(document, (camera) => (camera === left ? [joined] : camera === right ? [] : null));
}

/** Joins two segments, and removes the title cards between them. */
export function connectSegments(document: Project, leftId: string, rightId: string): Project {
  const cut = getConnectableCuts(document).get(getCutKey(leftId, rightId));
  if (!cut) return document;
  const [left, right] = cut.segments;
  // Takes the right boundary of the right segment, so that the result still matches a neighbour
  // from a later split. After A, B and C were split from one clip, joining A and B leaves a
  // segment that can be joined with C.
  const joined = merge(left, {
    id: crypto.randomUUID(),
    endTime: right.endTime,
    splitBoundaryRight: right.splitBoundaryRight,
    ...((isSourceBound(left) || isSourceBound(right)) && {
      sourceStartTime: getSegmentSourceStartTime(left),
      sourceEndTime: getSegmentSourceEndTime(right),
      sourceTimelineStartTime: getSegmentSourceTimelineStartTime(left),
    }),
  });
  const { sortedSegments } = getTimeMaps(document);
  // Cards use the same numbering as segments: a card in slot 2 stands before segment 2. With
  // `cutSlot` 2, segments 1 and 2 become one, cards in slot 2 disappear, a card in slot 3 moves to
  // slot 2, and one in slot 1 stays.
  const cutSlot = sortedSegments.indexOf(right);
  // Copying the settings and marks of the left segment is enough, because only segments with equal
  // entries get this far. The new trim baseline spans from the left start to the right end, so
  // footage trimmed at the outer ends stays known.
  const next = merge(document, {
    ...inheritEntries(document, new Map([[joined.id, leftId]])),
    videoSegments: sortedSegments.toSpliced(cutSlot - 1, 2, joined),
    segmentTrimBaselines: {
      ...document.segmentTrimBaselines,
      [joined.id]: {
        startTime: getTrimBaseline(document, left).startTime,
        endTime: getTrimBaseline(document, right).endTime,
      },
    },
    fillerBlocks: changeCardSlots(
      document.fillerBlocks.filter(({ sequenceIndex }) => sequenceIndex !== cutSlot),
      ({ sequenceIndex: slot }) => (slot > cutSlot ? slot - 1 : slot),
    ),
  });
  return cut.cameraPair ? joinCameras(next, cut.cameraPair) : next;
}
