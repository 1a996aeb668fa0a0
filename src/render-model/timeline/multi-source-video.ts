/*
 * Maps one video time axis onto several media elements, one per source. A seek finds the segment
 * at the video time, turns that time into a source time, and either switches at once or leaves an
 * intent until the element gets there. Meanwhile requestedIndex names the wanted source and
 * renderIndex the one still shown, from which the time is read. The pool listens to no events: the
 * owner of the elements must call resolvePendingSourceIntent when one may have arrived and
 * retryPendingSourceIntent when it can seek, and must start playback if the result says so.
 */
import type { SourceTime, VideoTime } from '#contracts/base/time-axes';
import type { VideoSegment } from '#contracts/project/video-segment';
import {
  getSegmentSourceEndTime,
  getSegmentSourceIndex,
  getSegmentSourceStartTime,
  isSourceBound,
  sortByStartTime,
} from './segment-sources';

/**
 * Slack at segment bounds, so that an end at 4 and a start at 4.001 leave no hole between them.
 */
const TOUCH_TOLERANCE_SECONDS = 0.002;
/** A media element this close to a time shows it. */
const SEEK_TOLERANCE_SECONDS = 0.08;
const HAVE_METADATA = 1;

/** What the pool uses of a video element. */
export type PooledMediaElement = Pick<
  HTMLVideoElement,
  | 'currentTime'
  | 'duration'
  | 'ended'
  | 'muted'
  | 'paused'
  | 'playbackRate'
  | 'readyState'
  | 'seeking'
  | 'videoHeight'
  | 'videoWidth'
  | 'volume'
  | 'pause'
  | 'play'
>;

/** A switch or seek that the target element hasn't carried out yet. */
interface SourceIntent {
  sourceIndex: number;
  sourceTime: SourceTime;
  timelineTime: VideoTime;
  playWhenReady: boolean;
}

const covers = (start: number, end: number, time: number): boolean =>
  time >= start - TOUCH_TOLERANCE_SECONDS && time <= end + TOUCH_TOLERANCE_SECONDS;

/** Where segments overlap, the one that starts last answers, and of equals the last in the list. */
const findLatest = (
  segments: readonly VideoSegment[],
  matches: (segment: VideoSegment) => boolean,
): VideoSegment | null =>
  segments.reduce<VideoSegment | null>(
    (latest, segment) => (matches(segment) && (!latest || segment.startTime >= latest.startTime) ? segment : latest),
    null,
  );

/**
 * Plays a project of several source videos as if it were one media element. At a cut to another source the old picture
 * and time stay until the new element has arrived. The pool owns no element: whoever does passes their events on.
 */
export class MultiSourceVideo<Media extends PooledMediaElement = HTMLVideoElement> {
  /**
   * Changes as soon as a seek picks another source, while renderIndex waits for the arrival.
   */
  private requestedIndex = 0;
  /** The source on screen, whose time can be trusted. */
  private renderIndex = 0;
  private rate = 1;
  private intent: SourceIntent | null = null;

  /**
   * An element's position in the list is its source index, so a source without an element needs an
   * empty place.
   */
  constructor(
    private elements: readonly (Media | null | undefined)[],
    private segments: readonly VideoSegment[],
  ) {}

  updateSegments(segments: readonly VideoSegment[]): void {
    this.segments = segments;
  }

  updateElements(elements: readonly (Media | null | undefined)[]): void {
    this.elements = elements;
    this.applyIntent();
  }

  get activeElement(): Media {
    const element =
      this.elements[this.renderIndex] ?? this.elements[this.requestedIndex] ?? this.elements.find(Boolean);
    if (!element) throw new Error('No video source is attached to the playback pool.');
    return element;
  }

  /**
   * During a switch this is the wanted source already, although activeElement is still the old
   * one.
   */
  get activeIndex(): number {
    return this.requestedIndex;
  }

  get activeSegment(): VideoSegment | null {
    return (
      this.findSegment(this.renderIndex, this.activeElement.currentTime) ??
      this.segments.find((segment) => this.sourceIndexOf(segment) === this.renderIndex) ??
      null
    );
  }

  get hasPendingSourceIntent(): boolean {
    return this.intent !== null;
  }

  get pendingSourceIndex(): number | null {
    return this.intent?.sourceIndex ?? null;
  }

  get pendingTimelineTime(): VideoTime | null {
    return this.intent?.timelineTime ?? null;
  }

  get isMultiSource(): boolean {
    return this.elements.length > 0 && this.segments.some(isSourceBound);
  }

  get videoWidth(): number {
    return this.activeElement.videoWidth;
  }

  get videoHeight(): number {
    return this.activeElement.videoHeight;
  }

  get readyState(): number {
    return this.activeElement.readyState;
  }

  get paused(): boolean {
    return this.activeElement.paused;
  }

  get duration(): number {
    const last = this.isMultiSource ? sortByStartTime(this.segments).at(-1) : undefined;
    return last ? last.endTime : this.activeElement.duration;
  }

  get currentTime(): VideoTime {
    const { currentTime } = this.activeElement;
    const segment = this.isMultiSource ? this.activeSegment : null;
    return segment ? segment.startTime + (currentTime - getSegmentSourceStartTime(segment)) : currentTime;
  }

  set currentTime(time: VideoTime) {
    // Bounds overlap by the tolerance, so 4.001 lies both in a segment that ends at 4 and in one
    // that starts at 4.001. The later one answers, which lets playback move on over a cut.
    const segment = this.isMultiSource
      ? findLatest(this.segments, ({ startTime, endTime }) => covers(startTime, endTime, time))
      : null;
    if (!segment) {
      this.activeElement.currentTime = time;
      return;
    }
    const sourceIndex = this.sourceIndexOf(segment);
    // The tolerance lets in times just before the segment, and the floor of 0 keeps those from
    // reading media before its source start. Video time 6 in a segment from 4.001 with source
    // start 0 gives 1.999.
    const sourceTime = getSegmentSourceStartTime(segment) + Math.max(0, time - segment.startTime);
    if (sourceIndex !== this.requestedIndex) {
      // Stops the source left behind, so that the picture and time still shown don't run on during
      // the switch.
      this.elements[this.requestedIndex]?.pause();
      this.requestedIndex = sourceIndex;
    }
    // applyIntent doesn't seek an element that is there already, so no event would follow to
    // settle an intent. The switch is therefore finished here.
    const element = this.elements[sourceIndex];
    if (element && this.hasArrived(element, sourceTime)) {
      this.renderIndex = sourceIndex;
      this.intent = null;
      return;
    }
    // Each new intent starts without a play order, so playback that ran before the seek has to be
    // asked for again.
    this.intent = { sourceIndex, sourceTime, timelineTime: time, playWhenReady: false };
    this.applyIntent();
  }

  get playbackRate(): number {
    return this.isMultiSource ? this.rate : this.activeElement.playbackRate;
  }

  set playbackRate(rate: number) {
    this.rate = rate;
    this.activeElement.playbackRate = rate;
  }

  get muted(): boolean {
    return this.activeElement.muted;
  }

  set muted(muted: boolean) {
    for (const element of this.present) element.muted = muted;
  }

  get volume(): number {
    return this.activeElement.volume;
  }

  set volume(volume: number) {
    for (const element of this.present) element.volume = volume;
  }

  /** Plays, or lets the element that a switch waits for play when it arrives. */
  async play(): Promise<void> {
    // Comes before the check of the intent, because the jump may leave one, which then has to take
    // the play order.
    if (!this.intent && this.isMultiSource && this.activeElement.ended) this.jumpToNextSegment();
    if (this.intent) {
      // The promise resolves without anything playing yet; resolvePendingSourceIntent hands the
      // order back to its caller.
      this.intent.playWhenReady = true;
      return;
    }
    try {
      await this.activeElement.play();
    } catch (error) {
      // Browsers reject play() with AbortError when a pause or a new load interrupts it, which is
      // no failure. Other errors are logged, and the promise still resolves.
      const isAbort = error instanceof Error && error.name === 'AbortError';
      if (!isAbort) console.error('[multi-source-video] play() failed.', error);
    }
  }

  pause(): void {
    // Takes back a play order given during the switch, which would otherwise be reported on
    // arrival.
    if (this.intent) this.intent.playWhenReady = false;
    for (const element of this.present) element.pause();
  }

  /** Finishes the switch when its element has arrived. */
  resolvePendingSourceIntent(element: Media): { settled: boolean; playWhenReady: boolean } {
    const { intent } = this;
    if (!intent || this.elements[intent.sourceIndex] !== element || !this.hasArrived(element, intent.sourceTime)) {
      return { settled: false, playWhenReady: false };
    }
    this.requestedIndex = intent.sourceIndex;
    this.renderIndex = intent.sourceIndex;
    this.intent = null;
    return { settled: true, playWhenReady: intent.playWhenReady };
  }

  /** Seeks again, for an element that couldn't when it was asked. */
  retryPendingSourceIntent(element?: Media): boolean {
    const target = this.intent && this.elements[this.intent.sourceIndex];
    if (!target || (element && element !== target)) return false;
    this.applyIntent();
    // True means that there is a target, not that a seek was started: applyIntent may still hold
    // back.
    return true;
  }

  cancelPendingSourceIntent(element?: Media): boolean {
    if (!this.intent || (element && this.elements[this.intent.sourceIndex] !== element)) return false;
    this.intent = null;
    return true;
  }

  /** Takes up an element that plays although it isn't the active one. */
  reconcileActiveElement(element: Media): boolean {
    if (this.getTimelineTimeForElement(element) === null) return false;
    this.requestedIndex = this.elements.indexOf(element);
    this.renderIndex = this.requestedIndex;
    return true;
  }

  getTimelineTimeForElement(element: Media): VideoTime | null {
    const index = this.elements.indexOf(element);
    const segment = index < 0 ? null : this.findSegment(index, element.currentTime);
    return segment && segment.startTime + (element.currentTime - getSegmentSourceStartTime(segment));
  }

  private get present(): Media[] {
    return this.elements.filter((element) => element !== null && element !== undefined);
  }

  private sourceIndexOf(segment: VideoSegment): number {
    return getSegmentSourceIndex(segment, this.elements.length);
  }

  private findSegment(sourceIndex: number, time: SourceTime): VideoSegment | null {
    return findLatest(
      this.segments,
      (segment) =>
        this.sourceIndexOf(segment) === sourceIndex &&
        covers(getSegmentSourceStartTime(segment), getSegmentSourceEndTime(segment), time),
    );
  }

  private hasArrived(element: Media, time: SourceTime): boolean {
    // A browser can report the target time while it is still seeking, so the time alone doesn't
    // show that the picture is there.
    return !element.seeking && Math.abs(element.currentTime - time) <= SEEK_TOLERANCE_SECONDS;
  }

  private applyIntent(): void {
    const element = this.intent && this.elements[this.intent.sourceIndex];
    if (!this.intent || !element) return;
    // Set before the early return, so that an element that needs no seek gets the rate too.
    element.playbackRate = this.rate;
    const { sourceTime } = this.intent;
    // Holds back until the element knows its media and any running seek has ended; a later retry
    // then seeks to the latest target.
    if (element.readyState < HAVE_METADATA || element.seeking || this.hasArrived(element, sourceTime)) return;
    try {
      element.currentTime = sourceTime;
    } catch {
      // Its next event applies the intent again.
    }
  }

  private jumpToNextSegment(): void {
    const current = this.activeSegment;
    const ordered = sortByStartTime(this.segments);
    // Sorting copies the list but keeps the segment objects, so indexOf finds the current one.
    // After the last segment there is no next.
    const next = current && ordered[ordered.indexOf(current) + 1];
    if (next && next.startTime <= current.endTime + TOUCH_TOLERANCE_SECONDS) this.currentTime = next.startTime;
  }
}
