import { getOwn } from '#contracts/base/get-own';
import type { OutputTime } from '#contracts/base/time-axes';
import type { AudioSettings } from '#contracts/project/audio-settings';
import type { VideoSegment } from '#contracts/project/video-segment';
import { clamp, lerp } from '#render-model/base/numbers';
import { continuesSource } from '#render-model/timeline/continues-footage';
import {
  getSegmentSourceEndTime,
  getSegmentSourceIndex,
  getSegmentSourceStartTime,
} from '#render-model/timeline/segment-sources';
import { getSegmentSpanOutputSeconds, getSegmentSpeed } from '#render-model/timeline/timeline-time';
import { getHeardAudioSettings } from '../../document/sound-fades';
import type { PreviewInputs } from '../preview-inputs';
import { CATCH_UP_FACTOR, isCatchingUp } from './media-element';
import { type MediaPair, type MediaTarget, NEAR_SECONDS } from './media-pair';
import { getFillerSlotInfo, type PreviewPosition } from './preview-position';

/** Drift up to which sound isn't corrected, because a seek is audible. */
const MAX_DRIFT_SECONDS = 0.2;
const LONGEST_DELAY_SECONDS = 1;
/**
 * Time before a cut at which muting is scheduled. The next step of playback may be this late, and removed sound would
 * be heard.
 */
const MUTE_AHEAD_SECONDS = 0.1;

/** A moment in a segment's own sound. `elapsed` counts seconds of the finished video since the sound began. */
interface SoundMoment {
  segment: VideoSegment;
  elapsed: number;
}

const getSettings = ({ document }: PreviewInputs, { id }: VideoSegment): AudioSettings =>
  getOwn(getHeardAudioSettings(document), id) ?? document.audioTrackSettings;

const getDelay = (inputs: PreviewInputs, segment: VideoSegment): number =>
  clamp(getSettings(inputs, segment).audioDelay ?? 0, 0, LONGEST_DELAY_SECONDS);

/** Returns the original file with a segment's sound. Sound is never taken from a proxy (a lighter copy). */
const getUrl = ({ document: { videoSources } }: PreviewInputs, segment: VideoSegment): string | undefined =>
  videoSources[getSegmentSourceIndex(segment, videoSources.length)];

const isAudible = (inputs: PreviewInputs, segment: VideoSegment): boolean =>
  inputs.playbackAudio &&
  Boolean(getUrl(inputs, segment)) &&
  !inputs.document.removedVideoAudioSegmentIds.includes(segment.id);

/** Returns the sound at a time. Delayed sound continues after its segment, until that of the next one begins. */
function findSound(inputs: PreviewInputs, segment: VideoSegment | undefined, time: OutputTime): SoundMoment | null {
  const { sortedSegments, mapSourceRangeToTimelineRange } = inputs.maps;
  for (let index = segment ? sortedSegments.indexOf(segment) : -1; index >= 0; index -= 1) {
    const candidate = sortedSegments[index]!;
    const { timelineStart, timelineEnd } = mapSourceRangeToTimelineRange(candidate.startTime, candidate.endTime);
    if (time - timelineEnd > LONGEST_DELAY_SECONDS) return null;
    const elapsed = time - timelineStart - getDelay(inputs, candidate);
    if (elapsed >= 0 && elapsed < timelineEnd - timelineStart && isAudible(inputs, candidate)) {
      return { segment: candidate, elapsed };
    }
  }
  return null;
}

const getTarget = (inputs: PreviewInputs, { segment, elapsed }: SoundMoment): MediaTarget => ({
  url: getUrl(inputs, segment) ?? '',
  time: getSegmentSourceStartTime(segment) + elapsed * getSegmentSpeed(segment),
});

/** Returns the volume from 0 to 1. */
function getVolume(inputs: PreviewInputs, { segment, elapsed }: SoundMoment): number {
  const { volume, endVolume, fadeOutEnabled, fadeDuration } = getSettings(inputs, segment);
  const length = getSegmentSpanOutputSeconds(segment);
  const fadeSeconds = Math.min(Math.max(0.001, fadeDuration), length);
  const faded = fadeOutEnabled ? clamp(1 - (length - elapsed) / fadeSeconds, 0, 1) : 0;
  return clamp(lerp(volume, endVolume, faded) / 100, 0, 1);
}

/** Whether the sound continues in the next segment without a cut. */
function continuesInNextSegment(inputs: PreviewInputs, segment: VideoSegment): boolean {
  const index = inputs.maps.sortedSegments.indexOf(segment) + 1;
  const next = inputs.maps.sortedSegments[index];
  return (
    next !== undefined &&
    !getFillerSlotInfo(inputs.maps, index) &&
    continuesSource(segment, next) &&
    isAudible(inputs, next) &&
    getDelay(inputs, segment) === getDelay(inputs, next)
  );
}

/** Keeps the recording's own sound in sync with the picture. */
export class SoundSync {
  #last: VideoSegment | null = null;
  #lastDelay = 0;
  /** True while the second media element waits for the delayed sound of the visible segment. */
  #isStandbyTaken = false;
  #muting: ReturnType<typeof setTimeout> | undefined;

  constructor(
    readonly media: MediaPair,
    /** Returns how many seconds sound takes to the loudspeaker. */
    private readonly getLatency: () => number,
  ) {}

  /** Sends the second media element to the start of a segment's sound. */
  prepare(inputs: PreviewInputs, segment: VideoSegment): void {
    if (!this.#isStandbyTaken && isAudible(inputs, segment))
      this.media.prepare(getTarget(inputs, { segment, elapsed: 0 }));
  }

  pauseAt(inputs: PreviewInputs, position: PreviewPosition): void {
    clearTimeout(this.#muting);
    const { media } = this;
    const sound = this.#find(inputs, position) ?? { segment: position.segment, elapsed: 0 };
    const target = getTarget(inputs, sound);
    const continuesHere =
      sound.segment !== position.segment &&
      media.url === target.url &&
      Math.abs(media.element.currentTime - target.time) <= NEAR_SECONDS;
    if (!inputs.playbackAudio) media.release();
    else if (continuesHere || !isAudible(inputs, sound.segment)) media.pause();
    else media.park(target);
  }

  /** Plays the sound in sync with a picture at this position. */
  playAlong(inputs: PreviewInputs, position: PreviewPosition): void {
    const sound = this.#find(inputs, position);
    if (sound) this.#play(inputs, sound);
    else this.pauseAt(inputs, position);
  }

  /** Plays the rest of the sound before a title card. Returns false if the sound has ended. */
  playRemainder(inputs: PreviewInputs, before: VideoSegment | undefined, time: OutputTime): boolean {
    const sound = findSound(inputs, before, time);
    if (sound) this.#play(inputs, sound);
    return sound !== null;
  }

  #find(inputs: PreviewInputs, { segment, time }: PreviewPosition): SoundMoment | null {
    const { timelineStart } = inputs.maps.mapSourceRangeToTimelineRange(segment.startTime, segment.endTime);
    const elapsed = clamp(
      (time - segment.startTime) / getSegmentSpeed(segment),
      0,
      getSegmentSpanOutputSeconds(segment),
    );
    const sound = findSound(inputs, segment, timelineStart + elapsed);
    const isEarlier = sound !== null && sound.segment !== segment;
    this.#isStandbyTaken = false;
    if (isEarlier) this.prepare(inputs, segment);
    this.#isStandbyTaken = isEarlier;
    return sound;
  }

  #play(inputs: PreviewInputs, sound: SoundMoment): void {
    clearTimeout(this.#muting);
    const { media } = this;
    const { segment } = sound;
    const target = getTarget(inputs, sound);
    const speed = getSegmentSpeed(segment);
    const delay = getDelay(inputs, segment);
    const isCut = this.#last !== null && this.#last.id !== segment.id && !continuesSource(this.#last, segment);
    const isSteady = !media.element.paused && !isCut && delay === this.#lastDelay;
    const allowedDrift = (isSteady ? MAX_DRIFT_SECONDS : NEAR_SECONDS) * Math.max(1, speed);
    const lead = media.element.currentTime - target.time;
    const isLate = isSteady && isCatchingUp(media.element, speed, -lead / speed, allowedDrift / speed);
    const needsSeek = !media.element.seeking && !isLate && Math.abs(lead) > allowedDrift;
    if (media.url !== target.url || needsSeek) media.jump(target);
    this.#last = segment;
    this.#lastDelay = delay;

    const secondsLeft = (getSegmentSourceEndTime(segment) - media.element.currentTime) / speed;
    const secondsToMute = secondsLeft - this.getLatency();
    const isEnding = secondsToMute < MUTE_AHEAD_SECONDS && !continuesInNextSegment(inputs, segment);
    if (isEnding && secondsLeft <= 0) {
      // Pauses the sound at the cut until the picture arrives there, too.
      media.pause();
      return;
    }
    const { element } = media;
    const volume = isEnding && secondsToMute <= 0 ? 0 : getVolume(inputs, sound);
    if (element.volume !== volume) element.volume = volume;
    media.play(isLate ? speed * CATCH_UP_FACTOR : speed);
    if (isEnding) this.#muting = setTimeout(() => (element.volume = 0), 1000 * secondsToMute);
  }
}
