import type { VideoTime } from '#contracts/base/time-axes';
import { clamp } from '#render-model/base/numbers';
import { type ActiveCameraSegment, findActiveCameraSegment } from '#render-model/frame/camera-bubble-track';
import { sortByStartTime } from '#render-model/timeline/segment-sources';
import { getSegmentSpeed } from '#render-model/timeline/timeline-time';
import { derive } from '../../document/derived';
import type { RecordingProjectState } from '../../document/recording-project';
import type { PreviewInputs } from '../preview-inputs';
import type { MediaPair, MediaTarget } from './media-pair';
import type { PreviewPosition } from './preview-position';

const UNNOTICED_DRIFT_SECONDS = 0.03;
const MAX_DRIFT_SECONDS = 0.5;
/** A drift that changes this much between two frames comes from a cut. */
const DRIFT_JUMP_SECONDS = 0.2;
const MAX_NUDGE = 0.05;
const NUDGE_STEP = 0.005;

export const getCameraTrack = derive(
  ['cameraSegments', 'hiddenCameraSegmentIds'],
  ({ cameraSegments, hiddenCameraSegmentIds }) => {
    const segments = sortByStartTime(cameraSegments.filter(({ id }) => !hiddenCameraSegmentIds.includes(id)));
    // An element stops at the end of its file by itself.
    return { segments, files: new Map(segments.map(({ videoUrl }) => [videoUrl, { duration: Infinity }])) };
  },
);

export function findCameraClip(document: RecordingProjectState, time: VideoTime): ActiveCameraSegment<unknown> | null {
  const { segments, files } = getCameraTrack(document);
  return findActiveCameraSegment(time, segments, document.cameraSettingsById, files);
}

function getCameraTarget({ document }: PreviewInputs, time: VideoTime): MediaTarget | null {
  const clip = findCameraClip(document, time);
  return clip && { url: clip.segment.videoUrl, time: clip.cameraTime };
}

/** The factor on the rate that lets a camera which is ahead or behind catch up unseen. */
const getNudge = (drift: number): number =>
  Math.abs(drift) <= UNNOTICED_DRIFT_SECONDS
    ? 1
    : Math.round(clamp(1 - drift / 2, 1 - MAX_NUDGE, 1 + MAX_NUDGE) / NUDGE_STEP) * NUDGE_STEP;

/** Keeps the camera's picture with that of the screen. */
export class CameraSync {
  #lastDrift = 0;

  constructor(readonly media: MediaPair) {}

  prepare(inputs: PreviewInputs, time: VideoTime): void {
    const target = getCameraTarget(inputs, time);
    if (target) this.media.prepare(target);
  }

  hold(inputs: PreviewInputs, { time }: PreviewPosition): void {
    const target = getCameraTarget(inputs, time);
    this.#lastDrift = 0;
    if (target) this.media.park(target);
    else if (inputs.document.cameraSegments.length > 0) this.media.pause();
    else this.media.release();
  }

  follow(inputs: PreviewInputs, position: PreviewPosition): void {
    const { media } = this;
    const target = getCameraTarget(inputs, position.time);
    if (!target) {
      this.hold(inputs, position);
      return;
    }
    const drift = media.element.seeking || media.element.ended ? 0 : media.element.currentTime - target.time;
    const hasJumped =
      Math.abs(drift - this.#lastDrift) > DRIFT_JUMP_SECONDS && Math.abs(drift) > UNNOTICED_DRIFT_SECONDS;
    const isRewound = media.element.ended && target.time < media.element.currentTime - DRIFT_JUMP_SECONDS;
    const isLost = media.url !== target.url || hasJumped || isRewound || Math.abs(drift) > MAX_DRIFT_SECONDS;
    if (isLost) media.jump(target);
    this.#lastDrift = isLost ? 0 : drift;
    media.play(getSegmentSpeed(position.segment) * getNudge(this.#lastDrift));
  }
}
