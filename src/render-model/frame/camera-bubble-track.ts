import { getOwn } from '#contracts/base/get-own';
import type { SourceTime, VideoTime } from '#contracts/base/time-axes';
import { type CameraSegment, type CameraSettings, DEFAULT_CAMERA_SETTINGS } from '#contracts/capture/camera-bubble';
import { clamp, isFiniteNumber } from '../base/numbers';
import { type CameraTransition, CORNER_MOVE_SECONDS, describeCameraMove } from './camera-bubble-layout';
import { getCameraTransitionDefaultDuration } from './camera-bubble-transitions';

const SAME_TIME_SECONDS = 1e-6;
/** Tolerance within which two camera clips are cut from the same recording without a gap. */
const SAME_TAKE_SECONDS = 0.05;
const VOICEOVER_FADE_SECONDS = 0.3;
/** Distance kept from the end of a video, where video elements have no picture. */
const LAST_PICTURE_SECONDS = 1 / 120;

type SettingsById = Readonly<Record<string, Partial<CameraSettings> | undefined>>;

/** The camera clip that the camera bubble shows at a time. */
export interface ActiveCameraSegment<Video> {
  segment: CameraSegment;
  segmentIndex: number;
  settings: CameraSettings;
  video: Video;
  cameraTime: SourceTime;
}

const settingsOf = ({ id }: CameraSegment, settingsById: SettingsById): CameraSettings => ({
  ...DEFAULT_CAMERA_SETTINGS,
  ...getOwn(settingsById, id),
});

/** Returns the last visible clip at a time whose file could be opened. The clips must be sorted by start time. */
export const findActiveCameraSegment = <Video extends object>(
  time: VideoTime,
  segments: readonly CameraSegment[],
  settingsById: SettingsById,
  videoByUrl: ReadonlyMap<string, Video>,
): ActiveCameraSegment<Video> | null => {
  for (let segmentIndex = segments.length - 1; segmentIndex >= 0; segmentIndex--) {
    const segment = segments[segmentIndex]!;
    if (time < segment.startTime - SAME_TIME_SECONDS || time > segment.endTime + SAME_TIME_SECONDS) continue;
    const settings = settingsOf(segment, settingsById);
    const video = videoByUrl.get(segment.videoUrl);
    if (!settings.showCamera || !video) continue;
    const duration = 'duration' in video ? video.duration : null;
    const end = isFiniteNumber(duration) && duration > 0 ? duration - LAST_PICTURE_SECONDS : Infinity;
    const cameraTime = clamp((segment.recordingStartTime ?? 0) + time - segment.startTime, 0, end);
    return { segment, segmentIndex, settings, video, cameraTime };
  }
  return null;
};

/** Whether a clip continues in the same file where the previous clip ended. */
export const continuesCameraTake = (previous: CameraSegment, next: CameraSegment): boolean => {
  const stoppedAt = (previous.recordingStartTime ?? 0) + previous.endTime - previous.startTime;
  return (
    previous.videoUrl === next.videoUrl &&
    Math.abs(previous.endTime - next.startTime) <= SAME_TIME_SECONDS &&
    Math.abs(stoppedAt - (next.recordingStartTime ?? 0)) <= SAME_TAKE_SECONDS
  );
};

/** Returns the camera bubble's animation from the previous clip's layout, while it lasts. */
export const resolveCameraTransition = (
  time: VideoTime,
  { segment, segmentIndex, settings }: ActiveCameraSegment<unknown>,
  segments: readonly CameraSegment[],
  settingsById: SettingsById,
): CameraTransition | null => {
  const previous = segments[segmentIndex - 1];
  const elapsed = time - segment.startTime;
  if (!previous || elapsed < 0) return null;
  const previousSettings = settingsOf(previous, settingsById);
  const { isChanged, mode } = describeCameraMove(previousSettings, settings);
  if (!isChanged && continuesCameraTake(previous, segment)) return null;

  const stored = getOwn(settingsById, segment.id)?.animationDuration;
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
