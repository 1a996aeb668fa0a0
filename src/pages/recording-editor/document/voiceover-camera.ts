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

/** What is left of a span around another one. */
const cutOut = ({ startTime, endTime }: Span, gone: Span): Span[] =>
  [
    { startTime, endTime: Math.min(endTime, gone.startTime) },
    { startTime: Math.max(startTime, gone.endTime), endTime },
  ].filter((rest) => rest.endTime - rest.startTime > TIME_TOLERANCE_SECONDS);

/**
 * The camera that was recorded with a voiceover, on the camera track. The voice runs on through cuts and title cards
 * while video time jumps or stands, so a new piece begins behind each of them, at the frame that fits the voice.
 * `deleted` is in seconds of the take. Where nothing else lies, a piece waits unseen, since the clip may be moved.
 */
export function layOutVoiceoverCamera(
  document: Project,
  clip: VoiceoverSegment,
  { id, videoUrl }: Pick<CameraSegment, 'id' | 'videoUrl'>,
  deleted: readonly Span[] = [],
): CameraSegment[] {
  const maps = getTimeMaps(document);
  const offset = clip.sourceOffset ?? 0;
  const toTakeTime = (time: number) => offset + time - clip.startTime;
  const pieces: Piece[] = [];
  let waiting: Omit<Piece, 'endTime'> | undefined;
  for (const segment of maps.sortedSegments) {
    const shown = maps.mapSourceRangeToTimelineRange(segment.startTime, segment.endTime);
    const [from, to] = [Math.max(shown.timelineStart, clip.startTime), Math.min(shown.timelineEnd, clip.endTime)];
    if (to - from <= TIME_TOLERANCE_SECONDS) continue;
    // The voice keeps its speed over a clip that has another one.
    const toVideoTime = (time: number) =>
      segment.startTime + (time - toTakeTime(shown.timelineStart)) * getSegmentSpeed(segment);
    const part = { startTime: toTakeTime(from), endTime: toTakeTime(to) };
    waiting ??= { startTime: toVideoTime(part.startTime), recordingStartTime: part.startTime };
    const kept = deleted.reduce((parts, gone) => parts.flatMap((each) => cutOut(each, gone)), [part]);
    for (const { startTime, endTime } of kept) {
      pieces.push({
        startTime: toVideoTime(startTime),
        endTime: toVideoTime(endTime),
        recordingStartTime: startTime,
      });
    }
  }
  if (pieces.length === 0) {
    waiting ??= { startTime: maps.timelineToSourceTime(clip.startTime), recordingStartTime: offset };
    pieces.push({ ...waiting, endTime: waiting.startTime + WAITING_CAMERA_SECONDS });
  }
  return joinPieces(pieces).map((piece, index) => ({
    ...piece,
    id: index === 0 ? id : crypto.randomUUID(),
    videoUrl,
    originalStartTime: piece.startTime,
    originalEndTime: piece.endTime,
    voiceoverSegmentId: clip.id,
  }));
}

/** The pieces of the camera that was recorded with a clip, in the order of time. */
export const getVoiceoverCameras = (document: Project, clip: VoiceoverSegment): readonly CameraSegment[] =>
  sortByStartTime(document.cameraSegments.filter(({ voiceoverSegmentId }) => voiceoverSegmentId === clip.id));

const looksLike = (document: Project, one: CameraSegment, other: CameraSegment): boolean =>
  document.hiddenCameraSegmentIds.includes(one.id) === document.hiddenCameraSegmentIds.includes(other.id) &&
  isSameValue(getCameraSettings(document, one.id), getCameraSettings(document, other.id));

/** What a camera segment shows of its file from one time up to another. */
function keepRecorded(camera: CameraSegment, from: number, to: number): CameraSegment[] {
  const toVideoTime = (time: number) => camera.startTime + time - camera.recordingStartTime;
  return cutOutOfCamera(camera, { startTime: -Infinity, endTime: toVideoTime(from) }).flatMap((rest) =>
    cutOutOfCamera(rest, { startTime: toVideoTime(to), endTime: Infinity }),
  );
}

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
 * What the user has deleted of a clip's camera, in seconds of the take. Null for a camera that lies elsewhere, or that
 * there isn't.
 */
export function findDeletedParts(document: Project, clip: VoiceoverSegment): readonly Span[] | null {
  const cameras = getVoiceoverCameras(document, clip);
  if (!cameras[0]) return null;
  const whole = layOutVoiceoverCamera(document, clip, cameras[0]);
  if (showSame(cameras, whole)) return [];
  if (isElsewhere(document, clip)) return null;
  const toTakeTime = (time: number) => (clip.sourceOffset ?? 0) + time - clip.startTime;
  return cameras
    .reduce((left, camera) => left.flatMap((piece) => cutOutOfCamera(piece, camera)), whole)
    .map(({ startTime, endTime }) => {
      const { timelineStart, timelineEnd } = getTimeMaps(document).mapSourceRangeToTimelineRange(startTime, endTime);
      return { startTime: toTakeTime(timelineStart), endTime: toTakeTime(timelineEnd) };
    });
}

/** Lays a clip's camera out afresh, without what was deleted of it. Each part of the take keeps its look, or stays hidden. */
export function followVoiceover(document: Project, clip: VoiceoverSegment, deleted: readonly Span[] = []): Project {
  const cameras = getVoiceoverCameras(document, clip);
  if (!cameras[0]) return document;
  const wanted = layOutVoiceoverCamera(document, clip, cameras[0], deleted);
  if (showSame(cameras, wanted)) return document;

  // In the order of the take, since a part may have been pasted elsewhere.
  const parts = cameras
    .toSorted((one, other) => one.recordingStartTime - other.recordingStartTime)
    .filter((camera, index, all) => index === 0 || !looksLike(document, camera, all[index - 1]!));
  return replaceCameraSegments(document, (camera) => {
    if (camera.voiceoverSegmentId !== clip.id) return null;
    const index = parts.indexOf(camera);
    if (index < 0) return [];
    const from = index === 0 ? -Infinity : camera.recordingStartTime;
    const to = parts[index + 1]?.recordingStartTime ?? Infinity;
    return wanted
      .flatMap((piece) => keepRecorded(piece, from, to))
      .map((piece, at) => ({ ...piece, id: at === 0 ? camera.id : crypto.randomUUID() }));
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
