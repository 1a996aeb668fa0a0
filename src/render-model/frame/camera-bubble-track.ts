import { getOwn } from '#contracts/base/get-own';
import type { SourceTime, VideoTime } from '#contracts/base/time-axes';
import { type CameraSegment, type CameraSettings, DEFAULT_CAMERA_SETTINGS } from '#contracts/capture/camera-bubble';
import { clamp, isFiniteNumber } from '../base/numbers';
import { type CameraTransition, CORNER_MOVE_SECONDS, describeCameraMove } from './camera-bubble-layout';
import { getCameraTransitionDefaultDuration } from './camera-bubble-transitions';

const SAME_TIME_SECONDS = 1e-6;
/** Two clips whose media meet this closely were cut from one take. */
const SAME_TAKE_SECONDS = 0.05;
const VOICEOVER_FADE_SECONDS = 0.3;
/** At its very end a video element has no picture. */
const LAST_PICTURE_SECONDS = 1 / 120;

type SettingsById = Readonly<Record<string, Partial<CameraSettings> | undefined>>;

/** The clip that a bubble shows at one moment. */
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

/** Of the clips at a time, sorted by their starts, the last that is shown and whose file could be opened. */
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

/** True when a clip goes on in the same file where the one before it stopped. */
export const continuesCameraTake = (previous: CameraSegment, next: CameraSegment): boolean => {
  const stoppedAt = (previous.recordingStartTime ?? 0) + previous.endTime - previous.startTime;
  return (
    previous.videoUrl === next.videoUrl &&
    Math.abs(previous.endTime - next.startTime) <= SAME_TIME_SECONDS &&
    Math.abs(stoppedAt - (next.recordingStartTime ?? 0)) <= SAME_TAKE_SECONDS
  );
};

/** The bubble's move from the clip before the active one, while it lasts. */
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

/** A clip that was recorded with a voiceover fades in and out. */
export const getCameraSegmentOpacity = (segment: CameraSegment, time: VideoTime): number =>
  segment.voiceoverSegmentId
    ? clamp(Math.min(time - segment.startTime, segment.endTime - time) / VOICEOVER_FADE_SECONDS, 0, 1)
    : 1;
