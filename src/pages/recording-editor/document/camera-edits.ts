/*
 * Edits the camera track of a project by returning a new project state. A camera's times are in
 * its segment, while its settings and hidden state are stored separately under the segment's id.
 * Splits and cuts therefore go through `replaceCameraSegments`, which copies both to the id of
 * each piece. Trims and shifts keep the id and change only times: the place on the timeline, the
 * original limits and the matching start in the camera recording.
 */
import type { VideoTime } from '#contracts/base/time-axes';
import { type CameraSegment, type CameraSettings, DEFAULT_CAMERA_SETTINGS } from '#contracts/capture/camera-bubble';
import type { VideoSegment } from '#contracts/project/video-segment';
import { getCameraTime } from '#render-model/frame/camera-bubble-track';
import { resolveCameraAnimationDurationUpdate } from '#render-model/frame/camera-bubble-transitions';
import { sortByStartTime } from '#render-model/timeline/segment-sources';
import type { Span } from '#render-model/timeline/timeline-spans';
import { spansOverlap, TIME_TOLERANCE_SECONDS } from '#render-model/timeline/timeline-time';
import { getCameraSettings } from './derived';
import { changeEach, findById, isSameTime, merge, removeById, setMember } from './pieces';
import type { RecordingProjectState as Project } from './recording-project';

/**
 * Lists only fields that `===` can compare directly. The transition style and mirroring are
 * compared separately, because a missing value there equals a default.
 */
const COMPARED_FIELDS = [
  'showCamera',
  'scale',
  'shape',
  'verticalAlignment',
  'horizontalAlignment',
  'positionMode',
  'padding',
  'radius',
  'animationDuration',
] as const;

/** Whether two cameras have the same look, place and transition. Ignores mirroring. */
export const cameraLayoutsEqual = (a: CameraSettings, b: CameraSettings): boolean =>
  COMPARED_FIELDS.every((field) => a[field] === b[field]) &&
  (a.positionTransitionStyle ?? 'ease') === (b.positionTransitionStyle ?? 'ease');

export const cameraSettingsEqual = (a: CameraSettings, b: CameraSettings): boolean =>
  cameraLayoutsEqual(a, b) && Boolean(a.mirrored) === Boolean(b.mirrored);

/** Removes the rounded corners of a camera that fills the screen. */
export const squareOnScreen = (settings: CameraSettings): CameraSettings =>
  settings.positionMode === 'screen' ? merge(settings, { radius: 0 }) : settings;

export const setCameraSettings = (document: Project, id: string, settings: CameraSettings): Project =>
  merge(document, { cameraSettingsById: merge(document.cameraSettingsById, { [id]: settings }) });

/**
 * An unknown id leaves the project unchanged, so a segment must be in the track before it can be
 * hidden.
 */
export const setCameraHidden = (document: Project, id: string, isHidden: boolean): Project =>
  findById(document.cameraSegments, id)
    ? merge(document, { hiddenCameraSegmentIds: setMember(document.hiddenCameraSegmentIds, id, isHidden) })
    : document;

export const removeCameraSegment = (document: Project, id: string): Project =>
  merge(document, { cameraSegments: removeById(document.cameraSegments, id) });

export function getPreviousCameraSettings(document: Project, id: string): CameraSettings | null {
  const ordered = sortByStartTime(document.cameraSegments);
  // For the first camera the index is -1, and for an unknown id it is -2. Both give undefined, so
  // the result is null.
  const previous = ordered[ordered.findIndex((camera) => camera.id === id) - 1];
  return previous ? getCameraSettings(document, previous.id) : null;
}

/**
 * Changes the settings of a camera. `rememberedRadius` is the corner radius for a camera that no longer fills the
 * screen.
 */
export function updateCameraSettings(
  document: Project,
  id: string,
  patch: Partial<CameraSettings>,
  rememberedRadius = DEFAULT_CAMERA_SETTINGS.radius,
): Project {
  if (!findById(document.cameraSegments, id)) return document;
  const currentSettings = getCameraSettings(document, id);
  // A patch without a position mode counts as staying on the screen, so changing only the scale,
  // for example, doesn't bring back the remembered radius.
  const leavesScreen = currentSettings.positionMode === 'screen' && (patch.positionMode ?? 'screen') !== 'screen';
  const animationDuration = resolveCameraAnimationDurationUpdate({
    currentSettings,
    updates: patch,
    previousPositionMode: getPreviousCameraSettings(document, id)?.positionMode,
  });
  // The order matters: the remembered radius and the resolved animation duration replace values
  // from the patch. An undefined duration is left out, so it can't erase the existing one.
  const settings = merge(currentSettings, {
    ...patch,
    ...(leavesScreen && { radius: rememberedRadius }),
    ...(animationDuration !== undefined && { animationDuration }),
  });
  // Squares the corners last, so a radius in the patch can't round a camera that fills the screen.
  return setCameraSettings(document, id, squareOnScreen(settings));
}

/** Replaces camera segments by pieces with the same settings. If `getPieces` returns null, the segment stays. */
export function replaceCameraSegments(
  document: Project,
  getPieces: (camera: CameraSegment) => readonly CameraSegment[] | null,
): Project {
  // Collects the changes in `next`, but reads segments, settings and hidden state from `document`.
  // A piece may reuse the id of its camera, and the values to copy must be those from before the
  // edit.
  let next = document;
  for (const camera of document.cameraSegments) {
    const pieces = getPieces(camera);
    if (!pieces) continue;
    // Inserts the pieces before the loop below, because `setCameraHidden` ignores ids that aren't
    // in the track. An empty list of pieces removes the camera.
    next = merge(next, { cameraSegments: next.cameraSegments.flatMap((other) => (other === camera ? pieces : other)) });
    for (const { id } of pieces) {
      next = setCameraSettings(next, id, getCameraSettings(document, camera.id));
      next = setCameraHidden(next, id, document.hiddenCameraSegmentIds.includes(camera.id));
    }
  }
  return next;
}

/**
 * The recording start stays, because the beginning doesn't move. The original end is lowered to
 * the cut: with an end of 10 and an original end of 12, a cut at 6 sets both to 6.
 */
const partBefore = (camera: CameraSegment, time: VideoTime): CameraSegment => ({
  ...camera,
  endTime: time,
  originalEndTime: Math.min(camera.originalEndTime, time),
});

/**
 * Looks up the camera time at the cut, so the right part continues in the recording where the left
 * part stops. The callers here pass the video segments from before the edit.
 */
const partAfter = (camera: CameraSegment, time: VideoTime, videoSegments: readonly VideoSegment[]): CameraSegment => ({
  ...camera,
  startTime: time,
  originalStartTime: Math.max(camera.originalStartTime, time),
  recordingStartTime: getCameraTime(camera, time, videoSegments),
});

/**
 * Both halves get new ids and share `boundaryId`, which marks the same cut on the right of one and
 * the left of the other.
 */
export const splitCameraSegment = (
  camera: CameraSegment,
  time: VideoTime,
  boundaryId: string,
  videoSegments: readonly VideoSegment[],
): [left: CameraSegment, right: CameraSegment] => [
  { ...partBefore(camera, time), id: crypto.randomUUID(), splitBoundaryRight: boundaryId },
  { ...partAfter(camera, time, videoSegments), id: crypto.randomUUID(), splitBoundaryLeft: boundaryId },
];

export const splitCameraTrack = (document: Project, time: VideoTime, boundaryId: string): Project =>
  replaceCameraSegments(document, (camera) =>
    // Ignores a cut at an edge, apart from rounding errors, because it would leave a piece without a length.
    time > camera.startTime + TIME_TOLERANCE_SECONDS && time < camera.endTime - TIME_TOLERANCE_SECONDS
      ? splitCameraSegment(camera, time, boundaryId, document.videoSegments)
      : null,
  );

/** Returns the parts of a camera segment outside a range. All parts keep the segment's id. */
export function cutOutOfCamera(
  camera: CameraSegment,
  range: Span<VideoTime>,
  videoSegments: readonly VideoSegment[],
): CameraSegment[] {
  if (!spansOverlap(camera, range)) return [camera];
  // Cutting 4 to 6 out of a camera from 2 to 10 leaves 2 to 4 and 6 to 10. A remainder no longer
  // than the tolerance is dropped, so the result can be empty.
  return [
    ...(camera.startTime < range.startTime - TIME_TOLERANCE_SECONDS ? [partBefore(camera, range.startTime)] : []),
    ...(camera.endTime > range.endTime + TIME_TOLERANCE_SECONDS
      ? [partAfter(camera, range.endTime, videoSegments)]
      : []),
  ];
}

/**
 * Removes a range from the camera track. Cameras of voiceovers stay whole, and are fitted to the remaining video after
 * the edit.
 */
export const cutOutOfCameraTrack = (document: Project, range: Span<VideoTime>): Project =>
  replaceCameraSegments(document, (camera) => {
    if (camera.voiceoverSegmentId || !spansOverlap(camera, range)) return null;
    const [first, second] = cutOutOfCamera(camera, range, document.videoSegments);
    // The first remaining part keeps the id, even if it is the one after the range. A second part
    // needs its own id, because settings and hidden state are looked up by id.
    return first ? [first, ...(second ? [{ ...second, id: crypto.randomUUID() }] : [])] : [];
  });

/**
 * Trims or extends a camera together with its video segment. The camera never begins before its first recorded frame,
 * or it would run ahead of the voice.
 */
function trimWithSegment(camera: CameraSegment, before: Span<VideoTime>, after: Span<VideoTime>): CameraSegment | null {
  if (camera.voiceoverSegmentId || !spansOverlap(camera, before)) return camera;
  // An edge can grow past its original limit only if it lies both on the edge of the video segment
  // and on that limit. A camera that began later than its segment thus keeps its own beginning.
  const grows = (edge: keyof Span, original: VideoTime) =>
    isSameTime(camera[edge], before[edge]) && isSameTime(camera[edge], original);
  // Start time minus recording start is where the first recorded frame would lie. With a start of
  // 5 and a recording start of 2, the camera can be extended back to 3, even if the segment now
  // begins at 1.
  const earliest = grows('startTime', camera.originalStartTime)
    ? camera.startTime - camera.recordingStartTime
    : camera.originalStartTime;
  const latest = grows('endTime', camera.originalEndTime) ? after.endTime : camera.originalEndTime;
  // A camera may span several video segments. An edge that lies beyond the trimmed segment stays
  // where it is.
  const reachesIntoPrevious = camera.startTime < before.startTime - TIME_TOLERANCE_SECONDS;
  const reachesIntoNext = camera.endTime > before.endTime + TIME_TOLERANCE_SECONDS;
  const startTime = reachesIntoPrevious ? camera.startTime : Math.max(earliest, after.startTime);
  const endTime = reachesIntoNext ? camera.endTime : Math.min(latest, after.endTime);
  // Null makes `changeEach` drop the camera, because nothing visible is left of it.
  if (endTime - startTime <= TIME_TOLERANCE_SECONDS) return null;
  // The recording start moves with the start time: trimming the start from 5 to 7 changes a
  // recording start of 2 to 4. The original limits are only ever widened here, so a later trim can
  // bring back the hidden part.
  return merge(camera, {
    startTime,
    endTime,
    recordingStartTime: Math.max(0, camera.recordingStartTime + (startTime - camera.startTime)),
    originalStartTime: Math.min(camera.originalStartTime, startTime),
    originalEndTime: Math.max(camera.originalEndTime, endTime),
  });
}

export const trimCameraTrack = (document: Project, before: Span<VideoTime>, after: Span<VideoTime>): Project =>
  merge(document, {
    cameraSegments: changeEach(document.cameraSegments, (item) => trimWithSegment(item, before, after)),
  });

/**
 * Moves the original limits by the same amount, so the room for trimming stays the same. The
 * recording start is left alone, because the same frames are shown at a different time.
 */
export const shiftCameraSegment = (camera: CameraSegment, seconds: number): CameraSegment =>
  merge(camera, {
    startTime: camera.startTime + seconds,
    endTime: camera.endTime + seconds,
    originalStartTime: camera.originalStartTime + seconds,
    originalEndTime: camera.originalEndTime + seconds,
  });
