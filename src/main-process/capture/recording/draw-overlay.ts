import { type BrowserWindow, type IpcMainInvokeEvent, screen } from 'electron';
import type { Rectangle } from '#contracts/base/geometry';
import { appWindows, isLiveWindow } from '../../app-state';
import { services } from '../../services';
import type { DrawOverlayService } from '../../services/recording';
import { registerIpc, registerIpcEvent, sendToPage } from '../../shell/ipc/register-ipc';
import { isSenderOf } from '../../shell/ipc/sender-windows';
import { hasArea } from '../desktop/read-rectangle';
import { sendToDock } from '../dock/send-to-dock';
import { createFloatingWindow, showWithoutFocus } from '../floating-window';
import { annotationRecording } from './annotation-recording';
import { cursorTracker } from './cursor-tracking';
import { forwardInputEvent, type InputCommand, stopInputEventForwarder } from './input-event-forwarder';

/** Time to wait until the drawing overlay is click-through and the application below receives the mouse. */
const PASS_THROUGH_ACTION_DELAY_MS = 45;
const PASS_THROUGH_END_MS = 220;

/**
 * State of the overlay for drawing on the screen. "drawing" catches the mouse; "fading" lets the last strokes
 * disappear.
 */
let phase: 'loading' | 'ready' | 'drawing' | 'fading' = 'loading';
/** True if the user has switched on drawing on the screen. The overlay then appears as soon as its page is ready. */
let isOpenRequested = false;
let color = '#FF0000';

const getOverlay = () => (isLiveWindow(appWindows.drawOverlay) ? appWindows.drawOverlay : null);

/** Returns the frame of the display being recorded, or else of the dock's display. */
function getDrawOverlayBounds(): Rectangle {
  const recordedWindow = annotationRecording.recordedWindowBounds;
  const recorded = recordedWindow && hasArea(recordedWindow) ? recordedWindow : cursorTracker.recordedArea;
  if (recorded) return screen.getDisplayMatching(recorded).bounds;
  if (isLiveWindow(appWindows.dock)) return screen.getDisplayMatching(appWindows.dock.getBounds()).bounds;
  return screen.getPrimaryDisplay().bounds;
}

function updateDrawOverlayBounds(): void {
  const overlay = getOverlay();
  if (!overlay) return;
  const current = overlay.getBounds();
  const wanted = getDrawOverlayBounds();
  const hasMoved = (['x', 'y', 'width', 'height'] as const).some((side) => current[side] !== wanted[side]);
  if (hasMoved) overlay.setBounds(wanted, false);
}

function createDrawOverlayWindow(): void {
  if (getOverlay()) return;
  phase = 'loading';
  const overlay = createFloatingWindow('floating', {
    route: '/draw-overlay',
    title: 'Draw overlay',
    ...getDrawOverlayBounds(),
    movable: false,
    enableLargerThanScreen: true,
    skipTaskbar: true,
  });
  appWindows.drawOverlay = overlay;
  overlay.setIgnoreMouseEvents(true);
  overlay.webContents.once('did-finish-load', () => {
    sendToPage(overlay.webContents, 'draw-color', color);
    annotationRecording.sendDrawTargetBounds();
  });
  overlay.once('closed', () => handleClosed(overlay));
  services.shell.ensureDockIcon('draw-overlay-created');
}

function handleClosed(overlay: BrowserWindow): void {
  if (appWindows.drawOverlay !== overlay && appWindows.drawOverlay !== null) return;
  appWindows.drawOverlay = null;
  isOpenRequested = false;
  stopInputEventForwarder();
  sendToDock('draw-closed');
}

function showDrawOverlayWindow(): void {
  const overlay = getOverlay();
  if (!overlay || phase === 'loading') return;
  phase = 'drawing';
  overlay.setIgnoreMouseEvents(false);
  showWithoutFocus(overlay);
  annotationRecording.sendDrawTargetBounds();
  focusDrawOverlay();
}

/** Focuses the overlay on which the user draws, so that Escape ends the drawing. */
function focusDrawOverlay(): void {
  const overlay = getOverlay();
  if (!overlay || phase !== 'drawing') return;
  overlay.focus();
  if (isLiveWindow(appWindows.dock)) appWindows.dock.moveTop();
}

/**
 * Opens the overlay on which the user draws. Replaces an overlay that is fading out, since it accepts no new strokes.
 */
function openDrawOverlay(): void {
  const fading = phase === 'fading' ? getOverlay() : null;
  if (fading) appWindows.drawOverlay = null;
  isOpenRequested = true;
  createDrawOverlayWindow();
  fading?.close();
  showDrawOverlayWindow();
}

function closeDrawOverlayWindow(): void {
  isOpenRequested = false;
  const overlay = getOverlay();
  appWindows.drawOverlay = null;
  overlay?.close();
  services.shell.ensureDockIcon('draw-overlay-closed');
}

/** Lets the strokes on the screen fade out. The overlay's page then asks to be closed. */
function finishDrawing(): void {
  const overlay = getOverlay();
  // Closes the drawing overlay if its page is still loading. The page would miss the message to end the drawing.
  if (!overlay || phase === 'loading') {
    closeDrawOverlayWindow();
    return;
  }
  phase = 'fading';
  overlay.setIgnoreMouseEvents(true, { forward: true });
  sendToPage(overlay.webContents, 'draw-finish');
}

/** Passes one click or scroll to the application below the overlay on which the user draws. */
function brieflyForwardThroughDrawOverlay({ sender }: IpcMainInvokeEvent, command: InputCommand): void {
  const overlay = getOverlay();
  if (!overlay || !isSenderOf(overlay, sender)) throw new Error('Only the draw overlay may pass input on.');
  overlay.setIgnoreMouseEvents(true, { forward: true });
  setTimeout(() => {
    if (getOverlay() === overlay) forwardInputEvent(command);
  }, PASS_THROUGH_ACTION_DELAY_MS);
  setTimeout(() => {
    if (phase === 'drawing') getOverlay()?.setIgnoreMouseEvents(false);
  }, PASS_THROUGH_END_MS);
}

function setDrawColor(value: unknown): void {
  if (typeof value !== 'string') throw new Error('The pen colour must be a text.');
  color = value;
  const overlay = getOverlay();
  if (overlay) sendToPage(overlay.webContents, 'draw-color', color);
}

export const drawOverlay: DrawOverlayService = { closeDrawOverlayWindow, updateDrawOverlayBounds, focusDrawOverlay };

export function registerDrawOverlay(): void {
  registerIpc('prepare-draw-overlay', createDrawOverlayWindow);
  registerIpc('open-draw-overlay', openDrawOverlay);
  registerIpc('finish-draw-overlay', finishDrawing);
  registerIpc('close-draw-overlay', closeDrawOverlayWindow);
  registerIpc('set-draw-color', (_event, value) => setDrawColor(value));
  registerIpc('get-draw-color', () => color);
  registerIpc('request-close-drawing', () => sendToDock('draw-close-requested'));
  registerIpcEvent('draw-overlay-ready', ({ sender }) => {
    if (!isSenderOf(getOverlay(), sender)) return;
    if (phase === 'loading') phase = 'ready';
    if (isOpenRequested) showDrawOverlayWindow();
  });
  registerIpc('draw-forward-click', (event) => brieflyForwardThroughDrawOverlay(event, { type: 'click' }));
  registerIpc('draw-forward-scroll', (event, deltaX, deltaY) => {
    if (!Number.isFinite(deltaX) || !Number.isFinite(deltaY)) throw new Error('A scroll needs two numbers.');
    brieflyForwardThroughDrawOverlay(event, { type: 'scroll', deltaX: Number(deltaX), deltaY: Number(deltaY) });
  });
}
