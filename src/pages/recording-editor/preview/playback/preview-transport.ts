import type { OutputTime, VideoTime } from '#contracts/base/time-axes';
import type { VideoSegment } from '#contracts/project/video-segment';
import { continuesSource } from '#render-model/timeline/continues-footage';
import { getSegmentSourceStartTime } from '#render-model/timeline/segment-sources';
import { getSegmentSpeed } from '#render-model/timeline/timeline-time';
import {
  getSnapshotTimelineTime,
  type MainEditorPlaybackController,
  type PlaybackSnapshot,
  PREVIEW_FRAME_MS,
} from '../playback-store';
import type { PreviewInputs } from '../preview-inputs';
import { CameraSync, getCameraTrack } from './camera-sync';
import { CATCH_UP_FACTOR } from './media-element';
import { type MediaPair, NEAR_SECONDS } from './media-pair';
import {
  atEndOf,
  atStartOf,
  BOUNDARY_SECONDS,
  type FillerSlotInfo,
  getFillerSlotInfo,
  getOriginalTarget,
  getSourceTime,
  getVideoTarget,
  locateCard,
  locateTime,
  type PreviewPosition,
} from './preview-position';
import { SoundSync } from './sound-sync';

/** Longest time that a start waits until picture, camera and sound are ready together. */
const START_HOLD_MS = 250;
/** Time by which the picture may be late for a voiceover. */
const MAX_LAG_SECONDS = 0.02;
/** Longest stop of the picture after which it catches up with a played voiceover. In longer ones, the voice waits. */
const LONGEST_STOP_SECONDS = 0.25;
/** Time before a cut at which the waiting media elements are sent to its other side. */
const LOOK_AHEAD_SECONDS = 1.5;
/**
 * Position reports may come this much early. Two display frames often take slightly less than the interval, and the
 * report would wait for a third frame.
 */
const FRAME_JITTER_MS = 1;

interface TitleCardClock {
  slot: FillerSlotInfo;
  /** Time at which the title cards began, or would have begun if they had played from their start. */
  startMs: number;
}

type Phase =
  { kind: 'paused' } | { kind: 'held'; sinceMs: number } | { kind: 'video' } | ({ kind: 'cards' } & TitleCardClock);

interface TransportOptions {
  store: MainEditorPlaybackController;
  getInputs(): PreviewInputs;
  now(): number;
  video: MediaPair;
  camera: MediaPair;
  sound: MediaPair;
  getSoundLatency(): number;
  /** Called once after each start or seek, when the picture or a title card begins to run. */
  onStarted(wasHeld: boolean): void;
  onEnded(): void;
}

const isSamePlace = (a: PlaybackSnapshot, b: PlaybackSnapshot): boolean =>
  a.isInFillerPeriod === b.isInFillerPeriod &&
  (a.isInFillerPeriod ? a.seekTimelinePos === b.seekTimelinePos : a.currentTime === b.currentTime);

/**
 * Keeps the media elements and the playback store in sync. While paused, the media follows the store. While playing,
 * the store, the camera and the sound follow the video, or a clock during title cards.
 */
export class PreviewTransport {
  /** Position to show. Null without any segment. */
  position: PreviewPosition | null = null;
  #phase: Phase = { kind: 'paused' };
  readonly #camera: CameraSync;
  readonly #sound: SoundSync;
  /** Last known state of the store, and the inputs for which the position was calculated. */
  #known: { snapshot: PlaybackSnapshot; inputs: PreviewInputs };
  #lastReportMs = -Infinity;
  #startRequestedMs: number | null = null;
  /** Where and when the last start or seek began to play. */
  #start: { time: OutputTime; ms: number } = { time: 0, ms: 0 };

  constructor(private readonly options: TransportOptions) {
    this.#camera = new CameraSync(options.camera);
    this.#sound = new SoundSync(options.sound, options.getSoundLatency);
    this.#known = { snapshot: options.store.getSnapshot(), inputs: options.getInputs() };
  }

  get isPlaying(): boolean {
    return this.#phase.kind !== 'paused';
  }

  /**
   * Reacts to a change of the store or the inputs, and to the end of a seek. During playback, changes wait for the next
   * step: a command writes to the store several times, and a report in between would revert half of it.
   */
  sync(): void {
    const before = this.#known;
    const [snapshot, inputs] = [this.options.store.getSnapshot(), this.options.getInputs()];
    if (snapshot.isPlaying && this.isPlaying) return;
    this.#known = { snapshot, inputs };
    if (snapshot.isPlaying) {
      this.#startPreviewPlayback(snapshot);
    } else {
      // Tries failed files again only after the playhead has moved. Their errors also call this function, which would
      // cause a loop.
      const isMoved = !isSamePlace(before.snapshot, snapshot) || before.inputs.hoverPreview !== inputs.hoverPreview;
      if (isMoved) this.#forgetFailures();
      this.#phase = { kind: 'paused' };
      this.#showPausedPicture(snapshot, inputs);
    }
  }

  /** Reports to the store exactly where playback stops. Call it while the store still says that the video plays. */
  stop(): void {
    const phase = this.#phase;
    this.options.video.pause();
    if (!isSamePlace(this.#known.snapshot, this.options.store.getSnapshot())) return;
    if (phase.kind === 'cards')
      this.#report(phase.slot.boundaryVideoTime, Math.min(this.#readClock(phase), phase.slot.timelineEnd));
    else if (phase.kind === 'video' && this.position) {
      this.#report(Math.min(this.#readVideo(this.position), atEndOf(this.position.segment).time));
    }
  }

  /** Advances the position. Call it at every frame during playback. */
  step(): void {
    if (this.isPlaying) this.#applyChanges();
    const phase = this.#phase;
    if (phase.kind === 'cards') this.#stepTitleCardClock(phase);
    else if (phase.kind === 'held' && this.position) this.#stepHold(this.position, phase.sinceMs);
    else if (phase.kind === 'video' && this.position) this.#stepVideo(this.position);
  }

  #applyChanges(): void {
    const before = this.#known;
    const [snapshot, inputs] = [this.options.store.getSnapshot(), this.options.getInputs()];
    this.#known = { snapshot, inputs };
    if (!isSamePlace(before.snapshot, snapshot)) {
      this.#startPreviewPlayback(snapshot);
    } else if (
      inputs.maps !== before.inputs.maps ||
      inputs.proxyUrls !== before.inputs.proxyUrls ||
      inputs.document.videoSources !== before.inputs.document.videoSources
    ) {
      this.#continueAfterEdit(snapshot);
    }
  }

  #showPausedPicture(
    { currentTime, isInFillerPeriod, seekTimelinePos }: PlaybackSnapshot,
    inputs: PreviewInputs,
  ): void {
    const { maps, hoverPreview, trimmedSegmentId } = inputs;
    const place = hoverPreview ?? { previewTime: currentTime, isInFillerPeriod, timelinePos: seekTimelinePos };
    const card = place.isInFillerPeriod ? locateCard(maps, place.timelinePos) : null;
    this.position = card ?? locateTime(maps, place.previewTime, trimmedSegmentId);
    if (!this.position) {
      for (const media of [this.options.video, this.options.camera, this.options.sound]) media.release();
      return;
    }
    const { video, sound } = this.options;
    const original = getOriginalTarget(inputs, this.position);
    if (video.hasArrivedAt(original)) video.cue(original);
    else video.park(getVideoTarget(inputs, this.position));
    this.#camera.pauseAt(inputs, this.position);
    sound.pause();
  }

  /**
   * Seeks the sound, and prepares the picture of the recorded video, which then replaces that of the proxy. A proxy has
   * fewer frames, so the user couldn't see exactly where to cut. Call this once the playhead rests: during a drag, these
   * seeks would slow down those of the visible picture.
   */
  syncResting(): void {
    const { inputs } = this.#known;
    const { position } = this;
    if (this.isPlaying || !position) return;
    const { video } = this.options;
    const [played, original] = [getVideoTarget(inputs, position), getOriginalTarget(inputs, position)];
    if (played.url !== original.url) video.prepare(video.url === original.url ? played : original);
    if (!inputs.hoverPreview) this.#sound.pauseAt(inputs, position);
  }

  #forgetFailures(): void {
    for (const media of [this.options.video, this.options.camera, this.options.sound]) media.forgetFailures();
  }

  #startPreviewPlayback(snapshot: PlaybackSnapshot): void {
    const { maps } = this.#known.inputs;
    const { currentTime, isInFillerPeriod, seekTimelinePos } = snapshot;
    this.#forgetFailures();
    this.#startRequestedMs = this.options.now();
    // The preview counts as playing from here on, also for listeners of its first position report.
    this.#phase = { kind: 'held', sinceMs: this.#startRequestedMs };
    if (isInFillerPeriod && this.#resumeCards(seekTimelinePos)) return;
    // Looks for title cards at the playhead. The video time can be the same before and after them, so the output time
    // tells the two apart.
    const index = maps.sortedSegments.findLastIndex(({ endTime }) => endTime <= currentTime + BOUNDARY_SECONDS) + 1;
    const slot = getFillerSlotInfo(maps, index);
    const isAtCards =
      slot &&
      Math.abs(currentTime - slot.boundaryVideoTime) <= BOUNDARY_SECONDS &&
      maps.videoToTimelineTime(currentTime) < slot.timelineEnd - BOUNDARY_SECONDS;
    if (isAtCards) this.#playCards(slot, slot.timelineStart);
    else this.#playFrom(currentTime);
  }

  #continueAfterEdit({ currentTime }: PlaybackSnapshot): void {
    const phase = this.#phase;
    if (phase.kind === 'cards') {
      if (!this.#resumeCards(this.#readClock(phase))) this.#playFrom(currentTime);
    } else {
      this.#playFrom(phase.kind === 'video' && this.position ? this.#readVideo(this.position) : currentTime);
    }
  }

  #resumeCards(timelineTime: OutputTime): boolean {
    const { maps } = this.#known.inputs;
    const card = locateCard(maps, timelineTime)?.card;
    const slot = card && getFillerSlotInfo(maps, card.filler.sequenceIndex);
    if (slot) this.#playCards(slot, timelineTime);
    return Boolean(slot);
  }

  /** Plays from a time, or from the next segment if the time was cut away. */
  #playFrom(time: VideoTime): void {
    const { maps } = this.#known.inputs;
    const segment = maps.sortedSegments.find(({ endTime }) => time < endTime - BOUNDARY_SECONDS);
    const closingCards = segment ? null : getFillerSlotInfo(maps, maps.sortedSegments.length);
    if (segment) this.#playVideo({ segment, time: Math.max(time, segment.startTime), card: null });
    else if (closingCards) this.#playCards(closingCards, closingCards.timelineStart);
    else this.#end();
  }

  #playVideo(position: PreviewPosition): void {
    const { video } = this.options;
    const target = getVideoTarget(this.#known.inputs, position);
    const lead = video.element.currentTime - getSourceTime(position);
    const isRunningThere =
      this.#phase.kind === 'video' && video.url === target.url && lead >= -BOUNDARY_SECONDS && lead <= NEAR_SECONDS;
    this.position = position;
    if (!isRunningThere) {
      video.cue(target);
      this.#phase = { kind: 'held', sinceMs: this.options.now() };
    }
    this.#moveStoreTo({ currentTime: position.time, isInFillerPeriod: false });
    this.#report(position.time);
    if (this.#phase.kind === 'held') this.#stepHold(position, this.#phase.sinceMs);
  }

  #stepHold(position: PreviewPosition, sinceMs: number): void {
    const { video, camera, sound, now } = this.options;
    this.#pauseFollowers(position);
    if (!(video.isReady && camera.isReady && sound.isReady) && now() - sinceMs < START_HOLD_MS) return;
    this.#phase = { kind: 'video' };
    this.#announceStart();
    if (this.#phase.kind === 'video' && this.position) this.#stepVideo(this.position);
  }

  #pauseFollowers(position: PreviewPosition): void {
    this.#camera.pauseAt(this.#known.inputs, position);
    this.#sound.pauseAt(this.#known.inputs, position);
  }

  #announceStart(): void {
    const requestedMs = this.#startRequestedMs;
    this.#startRequestedMs = null;
    if (requestedMs === null) return;
    const { store, now, onStarted } = this.options;
    const { videoToTimelineTime } = this.#known.inputs.maps;
    this.#start = { time: getSnapshotTimelineTime(store.getSnapshot(), videoToTimelineTime), ms: now() };
    onStarted(this.#start.ms - requestedMs > PREVIEW_FRAME_MS / 2);
  }

  /** Returns the video time of the element. Never less than the last one, although an element's clock can step back. */
  #readVideo({ segment, time }: PreviewPosition): VideoTime {
    const elapsed = this.options.video.element.currentTime - getSegmentSourceStartTime(segment);
    return Math.max(time, segment.startTime + elapsed);
  }

  #stepVideo(last: PreviewPosition): void {
    const { video, store } = this.options;
    const { inputs } = this.#known;
    if (video.element.error) {
      store.setIsPlaying(false);
      return;
    }
    const { segment } = last;
    const time = this.#readVideo(last);
    if (time >= segment.endTime - BOUNDARY_SECONDS || video.element.ended) {
      this.#advancePastSegmentEnd(segment);
      return;
    }
    const position = { segment, time, card: null };
    this.position = position;
    video.play(this.#getRate(position));
    if (video.isReady) {
      this.#camera.playAlong(inputs, position);
      this.#sound.playAlong(inputs, position);
    } else {
      this.#pauseFollowers(position);
    }
    this.#prepareEditJump(position);
    if (this.#isReportDue()) this.#report(time);
  }

  /**
   * Returns the playback rate. The picture stops for a moment at most cuts, but the voice of a voiceover doesn't, whether
   * it is being recorded or played. Playing slightly faster afterwards keeps the two in sync, where a seek could stop the
   * picture again.
   */
  #getRate({ segment, time }: PreviewPosition): number {
    const speed = getSegmentSpeed(segment);
    const { isVoiceoverRecording, document, maps } = this.#known.inputs;
    if (!isVoiceoverRecording && document.voiceoverSegments.length === 0) return speed;
    const playhead = maps.videoToTimelineTime(time);
    const nowMs = this.options.now();
    const lag = (nowMs - this.#start.ms) / 1000 - (playhead - this.#start.time);
    // An edit during playback can also move the playhead, in either direction.
    if (!isVoiceoverRecording && Math.abs(lag) > LONGEST_STOP_SECONDS) {
      this.#start = { time: playhead, ms: nowMs };
      return speed;
    }
    const isCatchingUp = this.options.video.element.playbackRate > speed;
    return lag > (isCatchingUp ? 0 : MAX_LAG_SECONDS) ? speed * CATCH_UP_FACTOR : speed;
  }

  #prepareEditJump({ segment, time }: PreviewPosition): void {
    const { inputs } = this.#known;
    const horizon = time + LOOK_AHEAD_SECONDS * Math.max(1, getSegmentSpeed(segment));
    const segments = inputs.maps.sortedSegments;
    const next = segment.endTime <= horizon ? segments[segments.indexOf(segment) + 1] : undefined;
    if (next && !continuesSource(segment, next)) this.#prepareStart(next);
    const nextClip = getCameraTrack(inputs.document).cameraSegments.find(({ startTime }) => startTime > time);
    if (nextClip && nextClip.startTime < Math.min(horizon, segment.endTime)) {
      this.#camera.prepare(inputs, nextClip.startTime);
    } else if (next) {
      this.#camera.prepare(inputs, next.startTime);
    }
    if (next) this.#sound.prepare(inputs, next);
  }

  #prepareStart(segment: VideoSegment): void {
    this.options.video.prepare(getVideoTarget(this.#known.inputs, atStartOf(segment)));
  }

  #advancePastSegmentEnd(segment: VideoSegment): void {
    const { maps } = this.#known.inputs;
    const index = maps.sortedSegments.indexOf(segment) + 1;
    const [slot, next] = [getFillerSlotInfo(maps, index), maps.sortedSegments[index]];
    if (slot) {
      this.#playCards(slot, slot.timelineStart);
    } else if (!next) {
      this.#end();
    } else if (continuesSource(segment, next) && !this.options.video.element.ended) {
      this.#stepVideo(atStartOf(next));
    } else {
      this.#playVideo(atStartOf(next));
    }
  }

  #playCards(slot: FillerSlotInfo, timelineTime: OutputTime): void {
    const startMs = this.options.now() - 1000 * (timelineTime - slot.timelineStart);
    const phase = { kind: 'cards', slot, startMs } as const;
    this.#phase = phase;
    this.#moveStoreTo({ isInFillerPeriod: true, seekTimelinePos: timelineTime });
    this.#report(slot.boundaryVideoTime, timelineTime);
    this.#announceStart();
    if (this.#phase === phase) this.#stepTitleCardClock(phase);
  }

  #readClock({ slot, startMs }: TitleCardClock): OutputTime {
    return slot.timelineStart + (this.options.now() - startMs) / 1000;
  }

  #stepTitleCardClock(clock: TitleCardClock): void {
    const { inputs } = this.#known;
    const { slot } = clock;
    const next = inputs.maps.sortedSegments[slot.sequenceIndex];
    const timelineTime = this.#readClock(clock);
    const position = timelineTime < slot.timelineEnd ? locateCard(inputs.maps, timelineTime) : null;
    if (!position) {
      if (next) this.#playVideo(atStartOf(next));
      else this.#end();
      return;
    }
    this.position = position;
    if (next && position.segment !== next) {
      this.#prepareStart(next);
      this.#camera.prepare(inputs, next.startTime);
    }
    this.options.video.park(getVideoTarget(inputs, position));
    this.#camera.pauseAt(inputs, position);
    const before = inputs.maps.sortedSegments[slot.sequenceIndex - 1];
    if (!this.#sound.playRemainder(inputs, before, timelineTime)) {
      this.#sound.pauseAt(inputs, next ? atStartOf(next) : position);
    }
    if (this.#isReportDue()) this.#report(slot.boundaryVideoTime, timelineTime);
  }

  #end(): void {
    const { sortedSegments } = this.#known.inputs.maps;
    const closingCards = getFillerSlotInfo(this.#known.inputs.maps, sortedSegments.length);
    const last = sortedSegments.at(-1);
    if (closingCards) {
      this.#report(closingCards.boundaryVideoTime, closingCards.timelineEnd);
    } else if (last) {
      this.#moveStoreTo({ currentTime: last.endTime, isInFillerPeriod: false });
      this.#report(last.endTime);
    }
    this.options.store.handleMainPreviewPlaybackEnded();
    this.options.onEnded();
  }

  #isReportDue(): boolean {
    return this.options.now() - this.#lastReportMs >= PREVIEW_FRAME_MS - FRAME_JITTER_MS;
  }

  /** Moves the store backwards before a report, which the store would otherwise ignore as outdated. */
  #moveStoreTo(place: Partial<PlaybackSnapshot>): void {
    const { store } = this.options;
    const { maps } = this.#known.inputs;
    const from = getSnapshotTimelineTime(store.getSnapshot(), maps.videoToTimelineTime);
    const to = getSnapshotTimelineTime({ ...store.getSnapshot(), ...place }, maps.videoToTimelineTime);
    if (to < from) this.#write(() => store.patch(place));
  }

  #report(time: VideoTime, fillerTimelineTime?: OutputTime): void {
    const { videoToTimelineTime } = this.#known.inputs.maps;
    this.#lastReportMs = this.options.now();
    this.#write(() =>
      this.options.store.handleMainPreviewTimeUpdate({ time, fillerTimelineTime, videoToTimelineTime }),
    );
  }

  #write(change: () => void): void {
    change();
    this.#known = { ...this.#known, snapshot: this.options.store.getSnapshot() };
  }
}
