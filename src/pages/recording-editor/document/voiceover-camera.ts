import { getOwn } from '#contracts/base/get-own';
import { isSameValue } from '#contracts/base/is-same-value';
import type { CameraSegment } from '#contracts/capture/camera-bubble';
import type { VoiceoverSegment } from '#contracts/project/audio-settings';
import { continuesCameraTake, LATE_PICTURE_SECONDS } from '#render-model/frame/camera-bubble-track';
import { sortByStartTime } from '#render-model/timeline/segment-sources';
import type { Span } from '#render-model/timeline/timeline-spans';
import {
  getPlayedSeconds,
  getSegmentSpeed,
  spansOverlap,
  TIME_TOLERANCE_SECONDS,
} from '#render-model/timeline/timeline-time';
import { cutOutOfCamera, replaceCameraSegments } from './camera-edits';
import { derive, getCameraSettings, getTimeMaps } from './derived';
import { findById, isSameTime } from './pieces';
import type { RecordingProjectState as Project } from './recording-project';

/**
 * Length of a camera segment for a voiceover that plays entirely on a title card, which has no video time. The segment
 * is invisible, and only keeps the camera until the voiceover is moved.
 */
const WAITING_CAMERA_SECONDS = 0.05;
const WHOLE_TAKE: Span = { startTime: -Infinity, endTime: Infinity };

type Piece = Pick<CameraSegment, 'startTime' | 'endTime' | 'recordingStartTime'>;

/** Joins pieces of a voiceover's camera recording that play on without a jump. */
function joinPieces({ videoSegments }: Project, pieces: readonly Piece[]): Piece[] {
  const joined: Piece[] = [];
  for (const { startTime, endTime, recordingStartTime } of pieces) {
    const last = joined.at(-1);
    const continuesLast =
      last &&
      isSameTime(last.endTime, startTime) &&
      isSameTime(last.recordingStartTime + getPlayedSeconds(videoSegments, last), recordingStartTime);
    if (continuesLast) last.endTime = endTime;
    else joined.push({ startTime, endTime, recordingStartTime });
  }
  return joined;
}

/**
 * Returns where parts of a voiceover's camera recording belong on the camera track. `parts` are in seconds of the
 * camera's file.
 */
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
  document: Project,
  clip: VoiceoverSegment,
  { id, videoUrl }: Pick<CameraSegment, 'id' | 'videoUrl'>,
  pieces: readonly Piece[],
): CameraSegment[] =>
  joinPieces(document, pieces).map((piece, index) => ({
    ...piece,
    id: index === 0 ? id : crypto.randomUUID(),
    videoUrl,
    originalStartTime: piece.startTime,
    originalEndTime: piece.endTime,
    voiceoverSegmentId: clip.id,
  }));

/**
 * Returns the segments for the camera of a voiceover. At cuts and title cards, the voice continues, but video time
 * jumps or stands still. A new segment therefore begins behind each of them, with the frame that fits the voice.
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
  return toCameras(document, clip, camera, pieces);
}

/** Returns the camera segments of a voiceover, sorted by time. */
export const getVoiceoverCameras = (document: Project, clip: VoiceoverSegment): readonly CameraSegment[] =>
  sortByStartTime(document.cameraSegments.filter(({ voiceoverSegmentId }) => voiceoverSegmentId === clip.id));

const haveSameLook = (document: Project, one: CameraSegment, other: CameraSegment): boolean =>
  document.hiddenCameraSegmentIds.includes(one.id) === document.hiddenCameraSegmentIds.includes(other.id) &&
  isSameValue(getCameraSettings(document, one.id), getCameraSettings(document, other.id));

const intersect = (one: Span, other: Span): Span[] => {
  const startTime = Math.max(one.startTime, other.startTime);
  const endTime = Math.min(one.endTime, other.endTime);
  return endTime - startTime > TIME_TOLERANCE_SECONDS ? [{ startTime, endTime }] : [];
};

/** Returns the parts of a span outside another span. */
const subtractSpan = (span: Span, gone: Span): Span[] => [
  ...intersect(span, { startTime: -Infinity, endTime: gone.startTime }),
  ...intersect(span, { startTime: gone.endTime, endTime: Infinity }),
];

/**
 * Whether two sorted lists of pieces show the same frames at the same times. Ignores cuts between pieces that continue
 * each other.
 */
function showSameFrames(document: Project, pieces: readonly Piece[], others: readonly Piece[]): boolean {
  const [joined, wanted] = [joinPieces(document, pieces), joinPieces(document, others)];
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

/** Whether a part of a voiceover's camera was moved away from the words that it was recorded with. */
function isCameraOutOfSync(document: Project, clip: VoiceoverSegment): boolean {
  const { videoToTimelineTime } = getTimeMaps(document);
  return getVoiceoverCameras(document, clip).some(
    ({ startTime, recordingStartTime }) =>
      !isSameTime(videoToTimelineTime(startTime) - recordingStartTime, clip.startTime - (clip.sourceOffset ?? 0)),
  );
}

/**
 * Returns the parts of a voiceover's camera that the user has deleted, in seconds of its file. Null if the camera was
 * moved elsewhere or doesn't exist.
 */
export function findDeletedParts(document: Project, clip: VoiceoverSegment): readonly Span[] | null {
  const cameras = getVoiceoverCameras(document, clip);
  if (!cameras[0]) return null;
  const whole = layOutVoiceoverCamera(document, clip, cameras[0]);
  if (showSameFrames(document, cameras, whole)) return [];
  if (isCameraOutOfSync(document, clip)) return null;
  // Uses the times on the timeline, because the speed of a clip doesn't change the voice.
  const toFileTime = (time: number) => time - clip.startTime + (clip.sourceOffset ?? 0);
  return cameras
    .reduce((left, camera) => left.flatMap((piece) => cutOutOfCamera(piece, camera, document.videoSegments)), whole)
    .map(({ startTime, endTime }) => {
      const { timelineStart, timelineEnd } = getTimeMaps(document).mapSourceRangeToTimelineRange(startTime, endTime);
      return { startTime: toFileTime(timelineStart), endTime: toFileTime(timelineEnd) };
    });
}

/**
 * Places a voiceover's camera on the camera track again, without its deleted parts. The other parts keep their
 * settings.
 */
export function updateVoiceoverCamera(
  document: Project,
  clip: VoiceoverSegment,
  deleted: readonly Span[] = [],
): Project {
  const cameras = getVoiceoverCameras(document, clip);
  if (!cameras[0]) return document;
  const kept = deleted.reduce<Span[]>((parts, gone) => parts.flatMap((part) => subtractSpan(part, gone)), [WHOLE_TAKE]);
  const wanted = layOutParts(document, clip, kept);
  // Adds an invisible piece if only deleted parts of the camera would be shown. It keeps the camera, because other
  // parts may come back later.
  const [first] = layOutVoiceoverCamera(document, clip, cameras[0]);
  const waiting = wanted[0]
    ? []
    : [{ ...first!, endTime: Math.min(first!.endTime, first!.startTime + WAITING_CAMERA_SECONDS) }];
  if (showSameFrames(document, cameras, [...wanted, ...waiting])) return document;

  // Sorts by time in the file, because the user may have pasted a part elsewhere.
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
  // Keeps the camera's segments if they already show the frames that fit the voice.
  if (showSameFrames(document, cameras, layOutRanges(listRanges(ordered)))) return document;

  const looks = ordered.filter((camera, index) => index === 0 || !haveSameLook(document, camera, ordered[index - 1]!));
  const ranges = listRanges(looks);
  return replaceCameraSegments(document, (camera) => {
    if (camera.voiceoverSegmentId !== clip.id) return null;
    const range = ranges[looks.indexOf(camera)];
    if (!range) return [];
    const isWithin = ({ recordingStartTime: time }: Piece) => time >= range.startTime && time < range.endTime;
    return toCameras(document, clip, camera, [...layOutRanges([range]), ...waiting.filter(isWithin)]);
  });
}

/**
 * Fills the moment before a recorded camera starts with the camera's first frame. Cameras start slightly later than the
 * screen.
 */
const fillBeginning = (camera: CameraSegment): CameraSegment[] => {
  const { startTime, recordingStartTime } = camera;
  const isLate = recordingStartTime === 0 && startTime > 0 && startTime <= LATE_PICTURE_SECONDS;
  return isLate ? [camera, { ...camera, startTime: 0, endTime: startTime }] : [camera];
};

/**
 * Joins camera segments of a voiceover over splits and cuts of the video under them. Otherwise the camera would fade at
 * each of them, although the voice continues.
 */
function joinCutTakes(
  cameras: readonly CameraSegment[],
  { cameraSettingsById, videoSegments }: Pick<Project, 'cameraSettingsById' | 'videoSegments'>,
): CameraSegment[] {
  const joined: CameraSegment[] = [];
  for (const camera of sortByStartTime(cameras)) {
    const last = joined.at(-1);
    const continuesLast =
      last !== undefined &&
      last.voiceoverSegmentId === camera.voiceoverSegmentId &&
      isSameTime(getPlayedSeconds(videoSegments, { startTime: last.endTime, endTime: camera.startTime }), 0) &&
      continuesCameraTake({ ...last, endTime: camera.startTime }, camera, videoSegments) &&
      isSameValue(getOwn(cameraSettingsById, last.id), getOwn(cameraSettingsById, camera.id));
    if (continuesLast) joined[joined.length - 1] = { ...last, endTime: camera.endTime };
    else joined.push(camera);
  }
  return joined;
}

/**
 * Returns the visible camera track, sorted by time. Cameras of voiceovers cover the others, which are cut around them.
 * The pieces get the same ids each time, because two exports of an unchanged project must have equal data.
 */
export const getShownCameras = derive(
  ['cameraSegments', 'cameraSettingsById', 'hiddenCameraSegmentIds', 'videoSegments'],
  ({ cameraSegments, cameraSettingsById, hiddenCameraSegmentIds, videoSegments }) => {
    const hiddenIds = new Set(hiddenCameraSegmentIds);
    const isShown = ({ id }: CameraSegment) =>
      !hiddenIds.has(id) && getOwn(cameraSettingsById, id)?.showCamera !== false;
    // Whether this is the camera of a voiceover on a title card, which would interrupt the recorded camera behind the
    // card.
    const isPlaceholder = ({ startTime, endTime, voiceoverSegmentId }: CameraSegment) =>
      voiceoverSegmentId !== undefined && endTime - startTime <= WAITING_CAMERA_SECONDS + TIME_TOLERANCE_SECONDS;
    const played = cameraSegments.filter((camera) => !isPlaceholder(camera));
    const isInFront = (camera: CameraSegment) => camera.voiceoverSegmentId !== undefined && isShown(camera);
    const inFront = joinCutTakes(played.filter(isInFront), { cameraSettingsById, videoSegments });
    const settingsById = { ...cameraSettingsById };
    const cutAround = (camera: CameraSegment): CameraSegment[] => {
      if (camera.voiceoverSegmentId || !isShown(camera)) return [camera];
      const pieces = inFront
        .filter((front) => spansOverlap(front, camera))
        .reduce(
          (left, front) => left.flatMap((piece) => cutOutOfCamera(piece, front, videoSegments)),
          fillBeginning(camera),
        );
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
 * Keeps the cameras of voiceovers in time with the voice after edits of the video. Cameras that were pasted elsewhere
 * stay there.
 */
export function keepCamerasWithVoiceovers(document: Project, previous: Project): Project {
  // Leaves the cameras of a project that is just being opened as they were saved.
  if (previous.voiceoverSegments.length === 0) return document;
  return document.voiceoverSegments.reduce((next, clip) => {
    const before = findById(previous.voiceoverSegments, clip.id);
    const deleted = before && findDeletedParts(previous, before);
    const hadCamera = before !== null && getVoiceoverCameras(previous, before).length > 0;
    const isNewOutOfSync = !deleted && !hadCamera && isCameraOutOfSync(document, clip);
    return deleted || isNewOutOfSync ? updateVoiceoverCamera(next, clip, deleted ?? []) : next;
  }, document);
}
