import { getOwn } from '#contracts/base/get-own';
import type { SourceTime, VideoTime } from '#contracts/base/time-axes';
import { type CameraSegment, type CameraSettings, DEFAULT_CAMERA_SETTINGS } from '#contracts/capture/camera-bubble';
import type { VideoSegment } from '#contracts/project/video-segment';
import { clamp, isFiniteNumber } from '../base/numbers';
import { getPlayedSeconds } from '../timeline/timeline-time';
import { type CameraTransition, CORNER_MOVE_SECONDS, describeCameraMove } from './camera-bubble-layout';
import { getCameraTransitionDefaultDuration } from './camera-bubble-transitions';

const SAME_TIME_SECONDS = 1e-6;
/** Tolerance within which two camera clips are cut from the same recording without a gap. */
const SAME_TAKE_SECONDS = 0.05;
const VOICEOVER_FADE_SECONDS = 0.3;
/** Longest normal delay between the first frame of the screen and that of the camera. */
export const LATE_PICTURE_SECONDS = 0.1;
/** Distance kept from the end of a video, where video elements have no picture. */
const LAST_PICTURE_SECONDS = 1 / 120;

type SettingsById = Readonly<Record<string, Partial<CameraSettings> | undefined>>;

/** The camera's clips, sorted by start time, and the clips of the video that they are shown with. */
export interface CameraTrack {
  cameraSegments: readonly CameraSegment[];
  cameraSettingsById: SettingsById;
  videoSegments: readonly VideoSegment[];
}

/** The camera clip that the camera bubble shows at a time. */
export interface ActiveCameraSegment<Video> {
  segment: CameraSegment;
  segmentIndex: number;
  settings: CameraSettings;
  video: Video;
  cameraTime: SourceTime;
  /** Time in the camera's file at which the clip ends. */
  cameraEndTime: SourceTime;
}

const settingsOf = ({ id }: CameraSegment, settingsById: SettingsById): CameraSettings => ({
  ...DEFAULT_CAMERA_SETTINGS,
  ...getOwn(settingsById, id),
});

/**
 * Returns the time in the camera's file that a clip shows at a time. The speed of the video doesn't change the camera of
 * a voiceover, because the voice keeps its speed.
 */
export const getCameraTime = (
  { startTime, recordingStartTime, voiceoverSegmentId }: CameraSegment,
  time: VideoTime,
  videoSegments: readonly VideoSegment[],
): SourceTime =>
  (recordingStartTime ?? 0) +
  (voiceoverSegmentId ? getPlayedSeconds(videoSegments, { startTime, endTime: time }) : time - startTime);

/**
 * Whether a camera clip is visible at a time or has been before. Cameras start slightly later than the screen, so the
 * first frame of a recorded camera already shows from the beginning of its clip of the video.
 */
const hasBegun = (camera: CameraSegment, time: VideoTime, videoSegments: readonly VideoSegment[]): boolean => {
  if (time >= camera.startTime - SAME_TIME_SECONDS) return true;
  const earliest = camera.startTime - LATE_PICTURE_SECONDS;
  if (time < earliest || camera.recordingStartTime || camera.voiceoverSegmentId) return false;
  return videoSegments.some(
    ({ startTime, endTime }) => startTime >= earliest && startTime <= time && endTime > camera.startTime,
  );
};

/**
 * Whether a camera clip is over at a time. Its end still belongs to it, for the last picture of the video, unless
 * another clip of the video begins there.
 */
const isOver = ({ endTime }: CameraSegment, time: VideoTime, videoSegments: readonly VideoSegment[]): boolean =>
  time > endTime + SAME_TIME_SECONDS ||
  videoSegments.some(({ startTime }) => startTime <= time && startTime >= endTime - SAME_TIME_SECONDS);

/** Returns the last visible clip at a time whose file could be opened. */
export const findActiveCameraSegment = <Video extends object>(
  time: VideoTime,
  { cameraSegments, cameraSettingsById, videoSegments }: CameraTrack,
  videoByUrl: ReadonlyMap<string, Video>,
): ActiveCameraSegment<Video> | null => {
  for (let segmentIndex = cameraSegments.length - 1; segmentIndex >= 0; segmentIndex--) {
    const segment = cameraSegments[segmentIndex]!;
    if (!hasBegun(segment, time, videoSegments) || isOver(segment, time, videoSegments)) continue;
    const settings = settingsOf(segment, cameraSettingsById);
    const video = videoByUrl.get(segment.videoUrl);
    if (!settings.showCamera || !video) continue;
    const duration = 'duration' in video ? video.duration : null;
    const end = isFiniteNumber(duration) && duration > 0 ? duration - LAST_PICTURE_SECONDS : Infinity;
    const cameraTime = clamp(getCameraTime(segment, time, videoSegments), 0, end);
    const cameraEndTime = getCameraTime(segment, segment.endTime, videoSegments);
    return { segment, segmentIndex, settings, video, cameraTime, cameraEndTime };
  }
  return null;
};

/** Whether a clip continues in the same file where the previous clip ended. */
export const continuesCameraTake = (
  previous: CameraSegment,
  next: CameraSegment,
  videoSegments: readonly VideoSegment[],
): boolean =>
  previous.videoUrl === next.videoUrl &&
  Math.abs(previous.endTime - next.startTime) <= SAME_TIME_SECONDS &&
  Math.abs(getCameraTime(previous, previous.endTime, videoSegments) - (next.recordingStartTime ?? 0)) <=
    SAME_TAKE_SECONDS;

/** Returns the camera bubble's animation from the previous clip's layout, while it lasts. */
export const resolveCameraTransition = (
  time: VideoTime,
  { segment, segmentIndex, settings }: ActiveCameraSegment<unknown>,
  { cameraSegments, cameraSettingsById, videoSegments }: CameraTrack,
): CameraTransition | null => {
  const previous = cameraSegments[segmentIndex - 1];
  if (!previous) return null;
  // A late camera is already visible before its start.
  const elapsed = Math.max(0, time - segment.startTime);
  const previousSettings = settingsOf(previous, cameraSettingsById);
  const { isChanged, mode } = describeCameraMove(previousSettings, settings);
  if (!isChanged && continuesCameraTake(previous, segment, videoSegments)) return null;

  const stored = getOwn(cameraSettingsById, segment.id)?.animationDuration;
  const duration = isFiniteNumber(stored)
    ? stored
    : getCameraTransitionDefaultDuration({
        previousPositionMode: previousSettings.positionMode,
        nextPositionMode: settings.positionMode,
        transitionStyle: settings.positionTransitionStyle,
      });
  const length = mode === 'corner-to-corner' ? CORNER_MOVE_SECONDS : duration;
  return elapsed < length ? { previousSettings, mode, progress: elapsed / length } : null;
};

/** Returns a camera clip's opacity. Clips recorded with a voiceover fade in and out. */
export const getCameraSegmentOpacity = (segment: CameraSegment, time: VideoTime): number =>
  segment.voiceoverSegmentId
    ? clamp(Math.min(time - segment.startTime, segment.endTime - time) / VOICEOVER_FADE_SECONDS, 0, 1)
    : 1;
