import { getOwn } from '#contracts/base/get-own';
import type { SourceTime } from '#contracts/base/time-axes';
import type { VideoSegment } from '#contracts/project/video-segment';
import { clamp, lerp } from '#render-model/base/numbers';
import {
  getSegmentSourceEndTime,
  getSegmentSourceIndex,
  getSegmentSourceStartTime,
} from '#render-model/timeline/segment-sources';
import { getSegmentSpanOutputSeconds, getSegmentSpeed } from '#render-model/timeline/timeline-time';
import type { PreviewInputs } from '../preview-inputs';
import { type MediaPair, type MediaTarget, NEAR_SECONDS } from './media-pair';
import { continuesSource, getFillerSlotInfo, type PreviewPosition } from './preview-position';

/** A seek can be heard, so the sound is left alone until it is this far off. */
const MAX_DRIFT_SECONDS = 0.2;

interface SoundTarget extends MediaTarget {
  /** 0 to 1. */
  volume: number;
  /** The segment's sound is delayed and has not begun. */
  isWaiting: boolean;
  delay: number;
}

/** The recording's own sound at a moment; null where there is none. It never comes from a proxy. */
function getSoundTarget({ document, playbackAudio }: PreviewInputs, position: PreviewPosition): SoundTarget | null {
  const { segment, time } = position;
  const url = document.videoSources[getSegmentSourceIndex(segment, document.videoSources.length)];
  if (!playbackAudio || !url || document.removedVideoAudioSegmentIds.includes(segment.id)) return null;
  const settings = getOwn(document.videoAudioSegmentSettingsById, segment.id) ?? document.audioTrackSettings;
  const speed = getSegmentSpeed(segment);
  const length = getSegmentSpanOutputSeconds(segment);
  const elapsed = clamp((time - segment.startTime) / speed, 0, length);
  const delay = clamp(settings.audioDelay ?? 0, 0, 1);
  const fadeSeconds = Math.min(Math.max(0.001, settings.fadeDuration), length);
  const faded = settings.fadeOutEnabled ? clamp(1 - (length - elapsed) / fadeSeconds, 0, 1) : 0;
  return {
    url,
    time: getSegmentSourceStartTime(segment) + Math.max(0, elapsed - delay) * speed,
    volume: clamp(lerp(settings.volume, settings.endVolume, faded) / 100, 0, 1),
    isWaiting: elapsed < delay,
    delay,
  };
}

function isPastCut({ document, maps }: PreviewInputs, segment: VideoSegment, time: SourceTime): boolean {
  if (time < getSegmentSourceEndTime(segment)) return false;
  const index = maps.sortedSegments.indexOf(segment) + 1;
  const next = maps.sortedSegments[index];
  if (!next || getFillerSlotInfo(maps, index)) return true;
  return !continuesSource(segment, next) || document.removedVideoAudioSegmentIds.includes(next.id);
}

/** Keeps the recording's own sound with the picture. */
export class SoundSync {
  #lastDelay = 0;

  constructor(readonly media: MediaPair) {}

  prepare(inputs: PreviewInputs, position: PreviewPosition): void {
    const target = getSoundTarget(inputs, position);
    if (target) this.media.prepare(target);
  }

  /** Waits in silence at a moment. */
  hold(inputs: PreviewInputs, position: PreviewPosition): void {
    const target = getSoundTarget(inputs, position);
    if (target) this.media.park(target);
    else if (inputs.playbackAudio) this.media.pause();
    else this.media.release();
  }

  /** Plays along with a picture that is at this moment. */
  follow(inputs: PreviewInputs, position: PreviewPosition): void {
    const { media } = this;
    const target = getSoundTarget(inputs, position);
    if (!target || target.isWaiting) {
      this.hold(inputs, position);
      return;
    }
    const speed = getSegmentSpeed(position.segment);
    const isSteady = !media.element.paused && target.delay === this.#lastDelay;
    const allowedDrift = (isSteady ? MAX_DRIFT_SECONDS : NEAR_SECONDS) * Math.max(1, speed);
    const isOff = !media.element.seeking && Math.abs(media.element.currentTime - target.time) > allowedDrift;
    if (media.url !== target.url || isOff) media.jump(target);
    this.#lastDelay = target.delay;
    if (media.element.volume !== target.volume) media.element.volume = target.volume;
    // Sound that is ahead of the picture gets to a cut first.
    if (isPastCut(inputs, position.segment, media.element.currentTime)) media.pause();
    else media.play(speed);
  }
}
