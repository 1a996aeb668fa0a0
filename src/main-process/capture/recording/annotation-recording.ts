/*
 * Records what the user draws over a window while it is being filmed, and saves it as a JSON
 * document. The overlay sends pen positions in screen coordinates; they are turned into fractions
 * of the video, stamped with the recording's clock and collected as strokes until the recording
 * stops. One session at most is active, and it holds the clock, the window's movements and the
 * strokes together. Work that finishes late, such as a watcher's report or the list of windows,
 * must first check that its session is still the active one.
 */
import type { WebContents } from 'electron';
import type { Rectangle } from '#contracts/base/geometry';
import { isJsonObject } from '#contracts/base/json';
import type { RecordingTimeMs } from '#contracts/base/time-axes';
import type { AnnotationDocument, AnnotationPoint } from '#contracts/capture/annotation-document';
import type { SCKStatusEvent } from '#contracts/capture/recording';
import { DEFAULT_ANNOTATION_BRUSH } from '#render-model/overlays/annotation-render';
import { AnnotationStrokes } from '#render-model/overlays/annotation-strokes';
import { appWindows, isLiveWindow } from '../../app-state';
import { services } from '../../services';
import type { AnnotationRecordingService } from '../../services/recording';
import { registerIpc, registerIpcEvent, sendToPage } from '../../shell/ipc/register-ipc';
import { isSenderOf } from '../../shell/ipc/sender-windows';
import { hasArea } from '../desktop/read-rectangle';
import { type BoundsWatcher, windowBounds } from '../desktop/window-bounds';
import { screenRecorder } from './native-recording';
import { getRecordedArea } from './recorded-area';
import { RecordedWindowTrack } from './recorded-window-track';
import { RecordingClock } from './recording-clock';
import { saveRecordingData } from './recordings-folder';

const DEFAULT_COLOR = '#FF0000';
const NOWHERE: Rectangle = { x: 0, y: 0, width: 0, height: 0 };

interface AnnotationSession {
  readonly clock: RecordingClock;
  readonly window: RecordedWindowTrack;
  readonly strokes: AnnotationStrokes;
  /**
   * Null until the watcher is made, because its callback needs the session to exist first.
   */
  watcher: BoundsWatcher | null;
}

let activeAnnotationSession: AnnotationSession | null = null;
/**
 * Strokes that could not be saved, for instance on a full disk. Stopping the recording again tries to save them once
 * more.
 */
let unsavedDocument: AnnotationDocument | null = null;

/**
 * The first frame's time can lie ahead of the present: 50 ms before it, the clock reads -50, which
 * becomes 0.
 */
const getAnnotationTimestamp = ({ clock }: AnnotationSession): RecordingTimeMs => Math.max(0, clock.now());

/**
 * Sends the recorded window's frame to the overlay on which the user draws: null without a window, empty while it isn't
 * on screen.
 */
function sendDrawTargetBounds(): void {
  const { drawOverlay } = appWindows;
  if (!isLiveWindow(drawOverlay)) return;
  services.drawOverlay.updateDrawOverlayBounds();
  // Without a session the null passes through, and only a session whose window is hidden falls
  // back to the empty rectangle.
  const bounds = activeAnnotationSession && (activeAnnotationSession.window.latest ?? NOWHERE);
  sendToPage(drawOverlay.webContents, 'draw-target-bounds', bounds && { ...bounds });
}

async function startAnnotationRecording(windowId: number): Promise<void> {
  // Stops the previous watcher, and drops strokes that are still unsaved.
  terminateAnnotationRecording();
  const session: AnnotationSession = {
    clock: new RecordingClock(screenRecorder.recording?.firstSampleWallClock ?? Date.now()),
    window: new RecordedWindowTrack(),
    strokes: new AnnotationStrokes(),
    watcher: null,
  };
  // Has to come before the watcher is made, or a report during that call would be taken for one of
  // an old session.
  activeAnnotationSession = session;
  session.watcher = windowBounds.watchWindowBounds(windowId, (bounds) => {
    if (activeAnnotationSession !== session) return;
    // The track can keep its latest frame when the window barely moves. Comparing the objects
    // tells whether it did, so the overlay isn't told of every tremble.
    const before = session.window.latest;
    session.window.record(bounds, getAnnotationTimestamp(session));
    if (session.window.latest !== before) sendDrawTargetBounds();
  });

  const windows = await windowBounds.getWindowBoundsForSession(true);
  // The recording may have been stopped or started anew while the list was read.
  if (activeAnnotationSession !== session) return;
  // Uses the window's frame from the list of windows only if no newer one was reported.
  const listed = windows.find(({ id }) => id === windowId);
  if (session.window.latest === null && listed) session.window.record(listed, getAnnotationTimestamp(session));
  sendDrawTargetBounds();
}

/** Sets the time of the strokes by the recorder's events, because strokes and video both count from the first frame. */
function followRecorder({ status, firstSampleWallClock, wallClock }: SCKStatusEvent): void {
  if (!activeAnnotationSession) return;
  const { clock } = activeAnnotationSession;
  if (status === 'firstSample' && firstSampleWallClock !== undefined) clock.startedAt = firstSampleWallClock;
  // Uses the recorder's own time for the pause, not the time at which the event arrives.
  if (status === 'paused') pauseAnnotationRecording(wallClock);
  if (status === 'resumed') clock.resume(wallClock);
}

/**
 * Both the page and the recorder can ask for a pause, and the second request changes nothing. The
 * clock is stopped before it is read, so that open strokes fade exactly at the moment of the
 * pause: paused at 600, they fade from 600 however late this runs.
 */
function pauseAnnotationRecording(wallClock?: number): void {
  const session = activeAnnotationSession;
  if (!session || session.clock.isPaused) return;
  session.clock.pause(wallClock);
  session.strokes.fadeOpen(getAnnotationTimestamp(session));
}

/**
 * Discards everything that isn't saved. The session is cleared before the overlay is told, which
 * therefore gets null. Without a session this only repeats that null and drops unsaved strokes.
 */
function terminateAnnotationRecording(): void {
  const session = activeAnnotationSession;
  activeAnnotationSession = null;
  unsavedDocument = null;
  session?.watcher?.kill();
  sendDrawTargetBounds();
}

/** Ends the recording of strokes and returns them, or null if there are none. */
function finishDocument(session: AnnotationSession): AnnotationDocument | null {
  // A stroke that the pen still draws gets its end here, while the session's clock can still be
  // read.
  session.strokes.fadeOpen(getAnnotationTimestamp(session));
  terminateAnnotationRecording();
  if (session.strokes.drawn.length === 0) return null;
  return {
    version: 1,
    coordinateSpace: 'video-normalized',
    brush: DEFAULT_ANNOTATION_BRUSH,
    sourceWidth: session.window.first?.width ?? null,
    sourceHeight: session.window.first?.height ?? null,
    strokes: session.strokes.drawn,
  };
}

/**
 * Saves the strokes and returns the file's path, or null if there are none. Can be called again after a failure, such
 * as a full disk.
 */
async function saveAnnotationRecording(): Promise<string | null> {
  const document = activeAnnotationSession ? finishDocument(activeAnnotationSession) : unsavedDocument;
  // Cleared before the wait, so that a second stop during the save returns null and doesn't write
  // the strokes twice.
  unsavedDocument = null;
  if (!document) return null;
  try {
    return await saveRecordingData('annotation', JSON.stringify(document));
  } catch (error) {
    // If a new recording began during the save, its start has discarded the old strokes, and they
    // must not come back at its end.
    if (!activeAnnotationSession) unsavedDocument = document;
    throw error;
  }
}

/** Returns the pen's position in fractions of the video, or null outside the recorded window. */
function mapPen({ screenX, screenY }: Record<string, unknown>, session: AnnotationSession): AnnotationPoint | null {
  const timestamp = getAnnotationTimestamp(session);
  const { latest, first } = session.window;
  // Looks up the frame for this time only while the window is on screen.
  const bounds = latest && session.window.at(timestamp);
  // Rejects strings too, since Number.isFinite converts nothing, and an empty frame, by which the
  // fractions below would be divided.
  if (!bounds || !first || !hasArea(bounds) || !Number.isFinite(screenX) || !Number.isFinite(screenY)) return null;
  const placeIn = ({ x, y, width, height }: Rectangle) => ({
    x: (Number(screenX) - x) / width,
    y: (Number(screenY) - y) / height,
  });
  // The pen is tested against the window itself, edges included, but placed in the video. If a
  // window of 400 by 300 becomes 800 by 300, it fills the video's height from 0.25 to 0.75, so a
  // pen on its top edge passes with 0 and is stored with y 0.25.
  const isInside = Object.values(placeIn(bounds)).every((fraction) => fraction >= 0 && fraction <= 1);
  return isInside ? { ...placeIn(hasArea(first) ? getRecordedArea(bounds, first) : bounds), timestamp } : null;
}

/** Returns the running recording of strokes if the event comes from its drawing overlay, or null during a pause. */
function getDrawnSession(sender: WebContents): AnnotationSession | null {
  // The end of a stroke is ignored during a pause as well; the pause has already made that stroke
  // fade.
  const isRecording = activeAnnotationSession !== null && !activeAnnotationSession.clock.isPaused;
  return isRecording && isSenderOf(appWindows.drawOverlay, sender) ? activeAnnotationSession : null;
}

/**
 * The bounds are getters, so that readers get those of the current session and not a copy from the
 * time of loading.
 */
export const annotationRecording: AnnotationRecordingService = {
  get recordedWindowBounds() {
    return activeAnnotationSession?.window.latest ?? null;
  },
  get firstWindowBounds() {
    return activeAnnotationSession?.window.first ?? null;
  },
  followRecorder,
  terminateAnnotationRecording,
  sendDrawTargetBounds,
};

export function registerAnnotationRecording(): void {
  registerIpc('annotation:start', async (_event, recorded) => {
    const windowId = isJsonObject(recorded) ? recorded.windowId : null;
    // Anything but a number, such as '12' or no window at all, ends the running recording and
    // raises no error.
    if (typeof windowId === 'number') await startAnnotationRecording(windowId);
    else terminateAnnotationRecording();
    return null;
  });
  registerIpc('annotation:pause', () => pauseAnnotationRecording());
  registerIpc('annotation:resume', () => activeAnnotationSession?.clock.resume());
  registerIpc('annotation:stop', saveAnnotationRecording);
  registerIpc('annotation:terminate', terminateAnnotationRecording);

  registerIpcEvent('draw-annotation-start', ({ sender }, pen) => {
    const session = getDrawnSession(sender);
    if (!session || !isJsonObject(pen) || typeof pen.id !== 'string') return;
    const point = mapPen(pen, session);
    // A pen that goes down outside the window begins no stroke, even if it moves inside later.
    if (point) session.strokes.begin(pen.id, typeof pen.color === 'string' ? pen.color : DEFAULT_COLOR, point);
  });
  registerIpcEvent('draw-annotation-point', ({ sender }, pen) => {
    const session = getDrawnSession(sender);
    const point = session && isJsonObject(pen) ? mapPen(pen, session) : null;
    if (point) session?.strokes.extend((pen as { id: unknown }).id, point);
  });
  registerIpcEvent('draw-annotation-end', ({ sender }, id) => {
    const session = getDrawnSession(sender);
    session?.strokes.end(id, getAnnotationTimestamp(session));
  });
  // A request and not an event like the three above, so the page gets an answer once the fade
  // times are set. The recording itself goes on until it is stopped.
  registerIpc('draw-annotation-finish', ({ sender }) => {
    const session = getDrawnSession(sender);
    session?.strokes.fadeAll(getAnnotationTimestamp(session));
  });
}
