import { type BrowserWindow, type Display, screen } from 'electron';
import type { Rectangle } from '#contracts/base/geometry';
import type { CursorPoint } from '#contracts/capture/cursor-data';
import type { SCKStatusEvent } from '#contracts/capture/recording';
import { isLiveWindow } from '../../app-state';
import { sendToPage } from '../../shell/ipc/register-ipc';
import { hasArea } from '../desktop/read-rectangle';
import { isClickOnDock } from '../dock/dock-state';
import { annotationRecording } from './annotation-recording';
import { CursorJournal } from './cursor-journal';
import { startCursorTypeTracking, stopCursorTypeTracking } from './cursor-type-tracker';
import { type ButtonState, startMouseButtonTracking, stopMouseButtonTracking } from './mouse-button-tracker';
import { screenRecorder } from './native-recording';
import { followDisplay, getRecordedArea } from './recorded-area';
import { RecordingClock } from './recording-clock';

const POLL_INTERVAL_MS = 16;
const BATCH_FLUSH_INTERVAL_MS = 250;
/** Longest time to wait for the recorder to report its first frame. Busy Macs can take several seconds. */
const FIRST_SAMPLE_LIMIT_MS = 10_000;

const clampToUnit = (value: number) => Math.min(1, Math.max(0, value));

/** Records the mouse during a screen recording, so that the editor can draw the cursor itself. */
export class CursorTracker {
  #target: BrowserWindow | null = null;
  #timers: NodeJS.Timeout[] = [];
  #pending: CursorPoint[] = [];
  #clock = new RecordingClock();
  #area: Rectangle = { x: 0, y: 0, width: 1, height: 1 };
  /** The recorded area and its display at the start of the recording. */
  #first: { area: Rectangle; display: Display } | null = null;
  #marksOutside = false;
  #cursorType = 'default';
  #buttons: ButtonState = { pressed: false };
  /**
   * Changes of the mouse buttons that are not in a sample yet. Each gets its own sample, because a click can be shorter
   * than the sampling interval.
   */
  #buttonChanges: ButtonState[] = [];
  /** True until the recorder reports the time of its first frame. Samples have no final time until then. */
  #awaitsFirstSample = false;
  /** Journal with the cursor positions of the latest recording. */
  #journal: CursorJournal | null = null;
  /** Time of the last cursor sample that was sent to the dock. */
  #sentUntil = Number.NEGATIVE_INFINITY;

  /** True from the start of a recording to its end, including pauses. Applies to every kind of recorder. */
  get isTracking(): boolean {
    return this.#target !== null;
  }

  /** The area being recorded, in global points, or null if there is no recording. */
  get recordedArea(): Rectangle | null {
    return this.isTracking ? this.#getRecordedArea() : null;
  }

  /**
   * Starts recording the mouse. `captureRect` is the recorded area in global points, or null for the primary display.
   */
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
      // Ignores clicks on the dock. The dock isn't visible in the video, so they would look like clicks on the window
      // below.
      const isOnDock = buttons.pressed && isClickOnDock(screen.getCursorScreenPoint());
      this.#buttonChanges.push(isOnDock ? { pressed: false } : buttons);
    });
    this.#timers = [
      setInterval(() => this.#takeSample(), POLL_INTERVAL_MS),
      setInterval(() => this.flushPendingPoints(), BATCH_FLUSH_INTERVAL_MS),
    ];
  }

  /** Returns the area that the video shows now, since a recorded window or display may move. */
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
    // Takes no cursor sample before the time of the last one sent. If the recorder reports a pause late, the dock
    // already has samples from during the pause.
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

  /** Shifts the times of the cursor samples so that they match the video's frames. */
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
      // Drops all cursor samples if there is no frame yet, because the video then contains nothing from before the
      // pause.
      const recordedUntil = this.#awaitsFirstSample ? Number.NEGATIVE_INFINITY : this.#clock.now();
      this.#pending = this.#pending.filter(({ timestamp }) => timestamp <= recordedUntil);
      // Sends the remaining samples now, because the dock drops samples that arrive after the pause.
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

  /** Stops recording the mouse and returns the samples that have not been sent. */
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
