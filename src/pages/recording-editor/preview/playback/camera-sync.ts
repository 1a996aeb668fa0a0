import type { VideoTime } from '#contracts/base/time-axes';
import { clamp } from '#render-model/base/numbers';
import {
  type ActiveCameraSegment,
  type CameraTrack,
  findActiveCameraSegment,
} from '#render-model/frame/camera-bubble-track';
import { getSegmentSpeed } from '#render-model/timeline/timeline-time';
import { derive } from '../../document/derived';
import type { RecordingProjectState } from '../../document/recording-project';
import { getShownCameras } from '../../document/voiceover-camera';
import type { PreviewInputs } from '../preview-inputs';
import type { MediaPair, MediaTarget } from './media-pair';
import { INTO_FRAME_SECONDS, type PreviewPosition } from './preview-position';

const UNNOTICED_DRIFT_SECONDS = 0.03;
/** A camera that is further ahead is paused until the screen's video has caught up. */
const MAX_LEAD_SECONDS = 0.045;
const CAUGHT_UP_SECONDS = 0.015;
const MAX_DRIFT_SECONDS = 0.5;
/** If the camera's lead changes by more than this between two frames, the cause is a cut and not slow playback. */
const DRIFT_JUMP_SECONDS = 0.2;
const MAX_NUDGE = 0.05;
const NUDGE_STEP = 0.005;

export const getCameraTrack = derive(
  ['cameraSegments', 'cameraSettingsById', 'hiddenCameraSegmentIds', 'videoSegments'],
  (pieces): CameraTrack & { files: ReadonlyMap<string, { duration: number }> } => {
    const { cameraSegments, cameraSettingsById, hiddenCameraSegmentIds } = getShownCameras(pieces);
    const shown = cameraSegments.filter(({ id }) => !hiddenCameraSegmentIds.includes(id));
    // Leaves the length of the files open, because a media element stops at the end of its file.
    const files = new Map(shown.map(({ videoUrl }) => [videoUrl, { duration: Infinity }]));
    return { cameraSegments: shown, cameraSettingsById, videoSegments: pieces.videoSegments, files };
  },
);

export function findCameraClip(document: RecordingProjectState, time: VideoTime): ActiveCameraSegment<unknown> | null {
  const track = getCameraTrack(document);
  return findActiveCameraSegment(time, track, track.files);
}

const getTarget = ({ segment, cameraTime }: ActiveCameraSegment<unknown>): MediaTarget => ({
  url: segment.videoUrl,
  time: cameraTime + INTO_FRAME_SECONDS,
});

/** Returns a factor for the playback rate, which corrects a small drift of the camera unnoticed. */
const getNudge = (drift: number): number =>
  Math.abs(drift) <= UNNOTICED_DRIFT_SECONDS
    ? 1
    : Math.round(clamp(1 - drift / 2, 1 - MAX_NUDGE, 1 + MAX_NUDGE) / NUDGE_STEP) * NUDGE_STEP;

/** Keeps the camera's video in sync with the screen's. */
export class CameraSync {
  #lastDrift = 0;

  constructor(readonly media: MediaPair) {}

  prepare(inputs: PreviewInputs, time: VideoTime): void {
    const clip = findCameraClip(inputs.document, time);
    if (clip) this.media.prepare(getTarget(clip));
  }

  pauseAt(inputs: PreviewInputs, { time }: PreviewPosition): void {
    const clip = findCameraClip(inputs.document, time);
    this.#lastDrift = 0;
    if (clip) this.media.park(getTarget(clip));
    else if (inputs.document.cameraSegments.length > 0) this.media.pause();
    else this.media.release();
  }

  playAlong(inputs: PreviewInputs, position: PreviewPosition): void {
    const { media } = this;
    const clip = findCameraClip(inputs.document, position.time);
    if (!clip) {
      this.pauseAt(inputs, position);
      return;
    }
    const target = getTarget(clip);
    const { seeking, ended, paused, currentTime } = media.element;
    const speed = clip.segment.voiceoverSegmentId ? 1 : getSegmentSpeed(position.segment);
    const drift = seeking || (ended && currentTime <= target.time) ? 0 : currentTime - target.time;
    const hasFallenBack = drift < Math.min(-UNNOTICED_DRIFT_SECONDS, this.#lastDrift - DRIFT_JUMP_SECONDS);
    const needsSeek = media.url !== target.url || hasFallenBack || Math.abs(drift) > MAX_DRIFT_SECONDS;
    if (needsSeek) media.jump(target);
    this.#lastDrift = needsSeek ? 0 : drift;
    // Lead up to which the camera keeps playing. At a start, the camera waits for the screen's video, which has sound
    // and starts later.
    const allowedLead = speed * (paused ? CAUGHT_UP_SECONDS : MAX_LEAD_SECONDS);
    if (this.#lastDrift > allowedLead) media.pause();
    else media.play(speed * getNudge(this.#lastDrift));
  }
}
