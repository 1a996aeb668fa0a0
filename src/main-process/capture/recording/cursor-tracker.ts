import { type BrowserWindow, type Display, screen } from 'electron';
import type { Rectangle } from '#contracts/base/geometry';
import type { CursorPoint } from '#contracts/capture/cursor-data';
import type { SCKStatusEvent } from '#contracts/capture/recording';
import { isLiveWindow } from '../../app-state';
import { sendToPage } from '../../shell/ipc/register-ipc';
import { hasArea } from '../desktop/read-rectangle';
import { takesPressAt } from '../dock/dock-state';
import { annotationRecording } from './annotation-recording';
import { CursorJournal } from './cursor-journal';
import { startCursorTypeTracking, stopCursorTypeTracking } from './cursor-type-tracker';
import { type ButtonState, startMouseButtonTracking, stopMouseButtonTracking } from './mouse-button-tracker';
import { screenRecorder } from './native-recording';
import { followDisplay, getRecordedArea } from './recorded-area';
import { RecordingClock } from './recording-clock';

const POLL_INTERVAL_MS = 16;
const BATCH_FLUSH_INTERVAL_MS = 250;
/** A busy Mac can take seconds to give the first picture. A recorder that hasn't reported it by then won't. */
const FIRST_SAMPLE_LIMIT_MS = 10_000;

const clampToUnit = (value: number) => Math.min(1, Math.max(0, value));

/** Samples the mouse while the screen is recorded, so that the editor can draw the cursor itself. */
export class CursorTracker {
  #target: BrowserWindow | null = null;
  #timers: NodeJS.Timeout[] = [];
  #pending: CursorPoint[] = [];
  #clock = new RecordingClock();
  #area: Rectangle = { x: 0, y: 0, width: 1, height: 1 };
  /** The area and its display as the recording began. */
  #first: { area: Rectangle; display: Display } | null = null;
  #marksOutside = false;
  #cursorType = 'default';
  #buttons: ButtonState = { pressed: false };
  /**
   * Changes that no sample holds yet. A tap can be shorter than the time between two samples, so each change gets a
   * sample of its own.
   */
  #buttonChanges: ButtonState[] = [];
  /** Until the recorder has said when its first picture was taken, the samples have no final time. */
  #awaitsFirstSample = false;
  /** Of the last recording that was tracked. */
  #journal: CursorJournal | null = null;
  /** The time of the last sample that the dock has. */
  #sentUntil = Number.NEGATIVE_INFINITY;

  /** From the start of a recording to its stop, whichever recorder makes it, and through its pauses. */
  get isTracking(): boolean {
    return this.#target !== null;
  }

  /** What is recorded now, in global points; null between two recordings. */
  get recordedArea(): Rectangle | null {
    return this.isTracking ? this.#getRecordedArea() : null;
  }

  /** `captureRect` is in global points; without one the primary display is recorded. */
  start(target: BrowserWindow, captureRect: Rectangle | null, startedAtEpochMs: number): void {
    this.stop();
    const { recording } = screenRecorder;
    this.#target = target;
    this.#clock = new RecordingClock(recording?.firstSampleWallClock ?? startedAtEpochMs);
    this.#awaitsFirstSample = recording?.firstSampleWallClock === null;
    this.#sentUntil = Number.NEGATIVE_INFINITY;
    this.#area = captureRect ?? { x: 0, y: 0, ...screen.getPrimaryDisplay().size };
    this.#first = { area: this.#area, display: screen.getDisplayMatching(this.#area) };
    this.#marksOutside = captureRect !== null;
    this.#journal = recording && new CursorJournal(recording.outputPath);
    this.#cursorType = 'default';
    startCursorTypeTracking((cursorType) => {
      this.#cursorType = cursorType;
    });
    startMouseButtonTracking((buttons) => {
      // The video doesn't show our own bar, so a press there would be one on whatever lies below.
      const isOnDock = buttons.pressed && takesPressAt(screen.getCursorScreenPoint());
      this.#buttonChanges.push(isOnDock ? { pressed: false } : buttons);
    });
    this.#timers = [
      setInterval(() => this.#takeSample(), POLL_INTERVAL_MS),
      setInterval(() => this.flushPendingPoints(), BATCH_FLUSH_INTERVAL_MS),
    ];
  }

  /**
   * A video of a window or a display shows it wherever it goes. It keeps the size that the window had when it began, which
   * may not be the one that it was picked in.
   */
  #getRecordedArea(): Rectangle {
    const { recordedWindowBounds: window, firstWindowBounds: first } = annotationRecording;
    if (first) {
      if (window && hasArea(window) && hasArea(first)) this.#area = getRecordedArea(window, first);
    } else if (this.#first) {
      const { area, display } = this.#first;
      const present = screen.getAllDisplays().find(({ id }) => id === display.id);
      if (present) this.#area = followDisplay(area, display.bounds, present.bounds);
    }
    return this.#area;
  }

  #takeSample(): void {
    if (!isLiveWindow(this.#target)) {
      this.stop();
      return;
    }
    this.#buttons = this.#buttonChanges.shift() ?? this.#buttons;
    const timestamp = this.#clock.now();
    // After a pause that was heard late, the dock has samples from beyond its beginning.
    if (this.#clock.isPaused || timestamp <= this.#sentUntil) return;
    const cursor = screen.getCursorScreenPoint();
    const area = this.#getRecordedArea();
    const x = (cursor.x - area.x) / area.width;
    const y = (cursor.y - area.y) / area.height;
    const isOutside = x < 0 || x > 1 || y < 0 || y > 1;
    this.#pending.push({
      x: clampToUnit(x),
      y: clampToUnit(y),
      timestamp,
      ...this.#buttons,
      cursorType: this.#cursorType,
      ...(this.#marksOutside && isOutside && { outsideBounds: true }),
    });
  }

  flushPendingPoints(): void {
    if (this.#awaitsFirstSample && this.#clock.now() < FIRST_SAMPLE_LIMIT_MS) return;
    this.#awaitsFirstSample = false;
    const points = this.#pending;
    this.#pending = [];
    this.#sentUntil = points.at(-1)?.timestamp ?? this.#sentUntil;
    this.#addToJournal(points);
    if (points.length > 0 && isLiveWindow(this.#target)) {
      sendToPage(this.#target.webContents, 'cursor-position-batch', points);
    }
  }

  #addToJournal(points: CursorPoint[]): void {
    const { width: screenWidth, height: screenHeight } = this.#area;
    this.#journal?.add(points, { screenWidth, screenHeight, startedAtEpochMs: this.#clock.startedAt });
  }

  /** Samples of the same moment as a picture get the picture's time, though they were started by different programs. */
  #alignWithPictures(firstSampleWallClock: number): void {
    if (!this.#awaitsFirstSample) return;
    this.#awaitsFirstSample = false;
    const shiftMs = this.#clock.startedAt - firstSampleWallClock;
    this.#clock.startedAt = firstSampleWallClock;
    this.#pending = this.#pending
      .map((point) => ({ ...point, timestamp: point.timestamp + shiftMs }))
      .filter(({ timestamp }) => timestamp >= 0);
  }

  followRecorder({ status, firstSampleWallClock, wallClock }: SCKStatusEvent): void {
    if (status === 'firstSample' && firstSampleWallClock !== undefined) this.#alignWithPictures(firstSampleWallClock);
    if (status === 'paused') {
      this.#clock.pause(wallClock);
      // Without a picture, nothing was recorded before the pause.
      const recordedUntil = this.#awaitsFirstSample ? Number.NEGATIVE_INFINITY : this.#clock.now();
      this.#pending = this.#pending.filter(({ timestamp }) => timestamp <= recordedUntil);
      // The dock drops what arrives after it has heard of the pause.
      this.flushPendingPoints();
    }
    if (status === 'resumed') {
      if (this.#awaitsFirstSample) this.#clock = new RecordingClock(wallClock);
      else this.resume(wallClock);
    }
  }

  pause(): void {
    this.#clock.pause();
  }

  resume(wallClock?: number): void {
    if (this.#clock.isPaused) this.#journal?.markResume();
    this.#clock.resume(wallClock);
  }

  /** Gives the samples that were not sent yet. */
  stop(): CursorPoint[] {
    for (const timer of this.#timers) clearInterval(timer);
    this.#timers = [];
    const tail = this.#pending;
    this.#pending = [];
    this.#addToJournal(tail);
    this.#target = null;
    this.#buttons = { pressed: false };
    this.#buttonChanges = [];
    stopCursorTypeTracking();
    stopMouseButtonTracking();
    return tail;
  }
}
