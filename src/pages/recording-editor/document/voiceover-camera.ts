import { getOwn } from '#contracts/base/get-own';
import { isSameValue } from '#contracts/base/is-same-value';
import type { CameraSegment, CameraSettings } from '#contracts/capture/camera-bubble';
import type { VoiceoverSegment } from '#contracts/project/audio-settings';
import { continuesCameraTake } from '#render-model/frame/camera-bubble-track';
import { sortByStartTime } from '#render-model/timeline/segment-sources';
import type { Span } from '#render-model/timeline/timeline-spans';
import { getSegmentSpeed, spansOverlap, TIME_TOLERANCE_SECONDS } from '#render-model/timeline/timeline-time';
import { cutOutOfCamera, replaceCameraSegments } from './camera-edits';
import { derive, getCameraSettings, getTimeMaps } from './derived';
import { findById, isSameTime } from './pieces';
import type { ById, RecordingProjectState as Project } from './recording-project';

/** Title cards take no video time, and a clip may lie wholly on one. Its camera waits there for the clip to be moved. */
const WAITING_CAMERA_SECONDS = 0.05;
const WHOLE_TAKE: Span = { startTime: -Infinity, endTime: Infinity };
/** By how much a camera's first picture may come after the screen's: a few frames. */
const LATE_PICTURE_SECONDS = 0.1;

type Piece = Pick<CameraSegment, 'startTime' | 'endTime' | 'recordingStartTime'>;

/** Makes one of those that run on into each other. */
function joinPieces(pieces: readonly Piece[]): Piece[] {
  const joined: Piece[] = [];
  for (const { startTime, endTime, recordingStartTime } of pieces) {
    const last = joined.at(-1);
    const runsOn =
      last &&
      isSameTime(last.endTime, startTime) &&
      isSameTime(last.recordingStartTime + last.endTime - last.startTime, recordingStartTime);
    if (runsOn) last.endTime = endTime;
    else joined.push({ startTime, endTime, recordingStartTime });
  }
  return joined;
}

/** Where parts of a clip's take lie on the camera track. They are in seconds of the take's file. */
function layOutParts(document: Project, clip: VoiceoverSegment, parts: readonly Span[]): Piece[] {
  const offset = clip.sourceOffset ?? 0;
  const maps = getTimeMaps(document);
  const pieces: Piece[] = [];
  for (const segment of maps.sortedSegments) {
    const shown = maps.mapSourceRangeToTimelineRange(segment.startTime, segment.endTime);
    const [start, end] = [Math.max(shown.timelineStart, clip.startTime), Math.min(shown.timelineEnd, clip.endTime)];
    if (end - start <= TIME_TOLERANCE_SECONDS) continue;
    const toVideoTime = (time: number) => segment.startTime + (time - shown.timelineStart) * getSegmentSpeed(segment);
    for (const part of parts) {
      const from = Math.max(start, clip.startTime + part.startTime - offset);
      const to = Math.min(end, clip.startTime + part.endTime - offset);
      if (to - from <= TIME_TOLERANCE_SECONDS) continue;
      const recordingStartTime = offset + from - clip.startTime;
      pieces.push({ startTime: toVideoTime(from), endTime: toVideoTime(to), recordingStartTime });
    }
  }
  return pieces;
}

const toCameras = (
  clip: VoiceoverSegment,
  { id, videoUrl }: Pick<CameraSegment, 'id' | 'videoUrl'>,
  pieces: readonly Piece[],
): CameraSegment[] =>
  joinPieces(pieces).map((piece, index) => ({
    ...piece,
    id: index === 0 ? id : crypto.randomUUID(),
    videoUrl,
    originalStartTime: piece.startTime,
    originalEndTime: piece.endTime,
    voiceoverSegmentId: clip.id,
  }));

/**
 * The camera that was recorded with a voiceover, on the camera track. The voice runs on through cuts and title cards
 * while video time jumps or stands, so a new piece begins behind each of them, at the frame that fits the voice.
 */
export function layOutVoiceoverCamera(
  document: Project,
  clip: VoiceoverSegment,
  camera: Pick<CameraSegment, 'id' | 'videoUrl'>,
): CameraSegment[] {
  const pieces = layOutParts(document, clip, [WHOLE_TAKE]);
  if (pieces.length === 0) {
    const startTime = getTimeMaps(document).timelineToSourceTime(clip.startTime);
    const endTime = startTime + WAITING_CAMERA_SECONDS;
    pieces.push({ startTime, endTime, recordingStartTime: clip.sourceOffset ?? 0 });
  }
  return toCameras(clip, camera, pieces);
}

/** The pieces of the camera that was recorded with a clip, in the order of time. */
export const getVoiceoverCameras = (document: Project, clip: VoiceoverSegment): readonly CameraSegment[] =>
  sortByStartTime(document.cameraSegments.filter(({ voiceoverSegmentId }) => voiceoverSegmentId === clip.id));

const looksLike = (document: Project, one: CameraSegment, other: CameraSegment): boolean =>
  document.hiddenCameraSegmentIds.includes(one.id) === document.hiddenCameraSegmentIds.includes(other.id) &&
  isSameValue(getCameraSettings(document, one.id), getCameraSettings(document, other.id));

const intersect = (one: Span, other: Span): Span[] => {
  const startTime = Math.max(one.startTime, other.startTime);
  const endTime = Math.min(one.endTime, other.endTime);
  return endTime - startTime > TIME_TOLERANCE_SECONDS ? [{ startTime, endTime }] : [];
};

/** What is left of a span around another one. */
const cutOut = (span: Span, gone: Span): Span[] => [
  ...intersect(span, { startTime: -Infinity, endTime: gone.startTime }),
  ...intersect(span, { startTime: gone.endTime, endTime: Infinity }),
];

/** Whether pieces that lie in the order of time show the same. A cut in the video under them makes no difference. */
function showSame(pieces: readonly Piece[], others: readonly Piece[]): boolean {
  const [joined, wanted] = [joinPieces(pieces), joinPieces(others)];
  return (
    joined.length === wanted.length &&
    joined.every(
      (piece, index) =>
        isSameTime(piece.startTime, wanted[index]!.startTime) &&
        isSameTime(piece.endTime, wanted[index]!.endTime) &&
        isSameTime(piece.recordingStartTime, wanted[index]!.recordingStartTime),
    )
  );
}

/** Whether a part of a clip's camera lies beside the words with which it was recorded. */
function isElsewhere(document: Project, clip: VoiceoverSegment): boolean {
  const { videoToTimelineTime } = getTimeMaps(document);
  return getVoiceoverCameras(document, clip).some(
    ({ startTime, recordingStartTime }) =>
      !isSameTime(videoToTimelineTime(startTime) - recordingStartTime, clip.startTime - (clip.sourceOffset ?? 0)),
  );
}

/**
 * What the user has deleted of a clip's camera, in seconds of its file. Null for a camera that lies elsewhere, or that
 * there isn't.
 */
export function findDeletedParts(document: Project, clip: VoiceoverSegment): readonly Span[] | null {
  const cameras = getVoiceoverCameras(document, clip);
  if (!cameras[0]) return null;
  const whole = layOutVoiceoverCamera(document, clip, cameras[0]);
  if (showSame(cameras, whole)) return [];
  if (isElsewhere(document, clip)) return null;
  // Not by the length of the pieces: the voice keeps its speed over a clip that has another one.
  const toFileTime = (time: number) => time - clip.startTime + (clip.sourceOffset ?? 0);
  return cameras
    .reduce((left, camera) => left.flatMap((piece) => cutOutOfCamera(piece, camera)), whole)
    .map(({ startTime, endTime }) => {
      const { timelineStart, timelineEnd } = getTimeMaps(document).mapSourceRangeToTimelineRange(startTime, endTime);
      return { startTime: toFileTime(timelineStart), endTime: toFileTime(timelineEnd) };
    });
}

/** Lays a clip's camera out afresh, without what was deleted of it. Each part of the take keeps its look, or stays hidden. */
export function followVoiceover(document: Project, clip: VoiceoverSegment, deleted: readonly Span[] = []): Project {
  const cameras = getVoiceoverCameras(document, clip);
  if (!cameras[0]) return document;
  const kept = deleted.reduce<Span[]>((parts, gone) => parts.flatMap((part) => cutOut(part, gone)), [WHOLE_TAKE]);
  const wanted = layOutParts(document, clip, kept);
  // Only a deleted part may lie here, but the rest of the take may come back. Until then, a piece waits unseen.
  const [first] = layOutVoiceoverCamera(document, clip, cameras[0]);
  const waiting = wanted[0]
    ? []
    : [{ ...first!, endTime: Math.min(first!.endTime, first!.startTime + WAITING_CAMERA_SECONDS) }];
  if (showSame(cameras, [...wanted, ...waiting])) return document;

  // In the order of the take, since a part may have been pasted elsewhere.
  const ordered = cameras.toSorted((one, other) => one.recordingStartTime - other.recordingStartTime);
  const listRanges = (looks: readonly CameraSegment[]): Span[] =>
    looks.map(({ recordingStartTime }, index) => ({
      startTime: index === 0 ? -Infinity : recordingStartTime,
      endTime: looks[index + 1]?.recordingStartTime ?? Infinity,
    }));
  const layOutRanges = (ranges: readonly Span[]) =>
    layOutParts(
      document,
      clip,
      ranges.flatMap((range) => kept.flatMap((part) => intersect(part, range))),
    );
  // Over a clip of another speed, pieces that were hidden and shown again don't run on into each other.
  if (showSame(cameras, layOutRanges(listRanges(ordered)))) return document;

  const looks = ordered.filter((camera, index) => index === 0 || !looksLike(document, camera, ordered[index - 1]!));
  const ranges = listRanges(looks);
  return replaceCameraSegments(document, (camera) => {
    if (camera.voiceoverSegmentId !== clip.id) return null;
    const range = ranges[looks.indexOf(camera)];
    if (!range) return [];
    const isWithin = ({ recordingStartTime: time }: Piece) => time >= range.startTime && time < range.endTime;
    return toCameras(clip, camera, [...layOutRanges([range]), ...waiting.filter(isWithin)]);
  });
}

/** A recording's camera begins a moment after the screen. Its first picture also shows before, and the rest keeps its time. */
const fillBeginning = (camera: CameraSegment): CameraSegment[] => {
  const { startTime, recordingStartTime } = camera;
  const isLate = recordingStartTime === 0 && startTime > 0 && startTime <= LATE_PICTURE_SECONDS;
  return isLate ? [camera, { ...camera, startTime: 0, endTime: startTime }] : [camera];
};

/** The camera of a voiceover fades at its ends. Where the video under it was only split, it must not. */
function joinSplitTakes(cameras: readonly CameraSegment[], settingsById: ById<CameraSettings>): CameraSegment[] {
  const joined: CameraSegment[] = [];
  for (const camera of sortByStartTime(cameras)) {
    const last = joined.at(-1);
    const runsOn =
      last !== undefined &&
      last.voiceoverSegmentId === camera.voiceoverSegmentId &&
      continuesCameraTake(last, camera) &&
      isSameValue(getOwn(settingsById, last.id), getOwn(settingsById, camera.id));
    if (runsOn) joined[joined.length - 1] = { ...last, endTime: camera.endTime };
    else joined.push(camera);
  }
  return joined;
}

/**
 * The camera track as it shows, in the order of time. The camera of a voiceover stands in front of the others, which are
 * cut around it. Their pieces have the same ids each time, as an export is recognised by all that its scene holds.
 */
export const getShownCameras = derive(
  ['cameraSegments', 'cameraSettingsById', 'hiddenCameraSegmentIds'],
  ({ cameraSegments, cameraSettingsById, hiddenCameraSegmentIds }) => {
    const hiddenIds = new Set(hiddenCameraSegmentIds);
    const isShown = ({ id }: CameraSegment) =>
      !hiddenIds.has(id) && getOwn(cameraSettingsById, id)?.showCamera !== false;
    // It would interrupt the recorded camera behind the title card.
    const isWaiting = ({ startTime, endTime, voiceoverSegmentId }: CameraSegment) =>
      voiceoverSegmentId !== undefined && endTime - startTime <= WAITING_CAMERA_SECONDS + TIME_TOLERANCE_SECONDS;
    const played = cameraSegments.filter((camera) => !isWaiting(camera));
    const isInFront = (camera: CameraSegment) => camera.voiceoverSegmentId !== undefined && isShown(camera);
    const inFront = joinSplitTakes(played.filter(isInFront), cameraSettingsById);
    const settingsById = { ...cameraSettingsById };
    const cutAround = (camera: CameraSegment): CameraSegment[] => {
      if (camera.voiceoverSegmentId || !isShown(camera)) return [camera];
      const pieces = inFront
        .filter((front) => spansOverlap(front, camera))
        .reduce((left, front) => left.flatMap((piece) => cutOutOfCamera(piece, front)), fillBeginning(camera));
      return pieces.map((piece, index) => {
        if (index === 0) return piece;
        const id = `${camera.id}-${index + 1}`;
        settingsById[id] = settingsById[camera.id]!;
        return { ...piece, id };
      });
    };
    return {
      cameraSegments: sortByStartTime([
        ...played.filter((camera) => !isInFront(camera)).flatMap(cutAround),
        ...inFront,
      ]),
      cameraSettingsById: settingsById,
      hiddenCameraSegmentIds,
    };
  },
);

/**
 * A voiceover runs on when something under it is cut, or is moved by the edit, and its camera has to stay with it. One
 * that was pasted elsewhere stays there.
 */
export function keepCamerasWithVoiceovers(document: Project, previous: Project): Project {
  // A project that is opened keeps its cameras as they were saved.
  if (previous.voiceoverSegments.length === 0) return document;
  return document.voiceoverSegments.reduce((next, clip) => {
    const before = findById(previous.voiceoverSegments, clip.id);
    const deleted = before && findDeletedParts(previous, before);
    const hadCamera = before !== null && getVoiceoverCameras(previous, before).length > 0;
    const isNewElsewhere = !deleted && !hadCamera && isElsewhere(document, clip);
    return deleted || isNewElsewhere ? followVoiceover(next, clip, deleted ?? []) : next;
  }, document);
}
