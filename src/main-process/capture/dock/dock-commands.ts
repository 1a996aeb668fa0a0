import type { BrowserWindow } from 'electron';
import type { DockShortcutCommand } from '#contracts/capture/dock';
import { oncePageListens } from '../../shell/ipc/once-page-listens';
import { sendToPage } from '../../shell/ipc/register-ipc';
import { getDefaultLaunchCommand } from '../../shell/launch/launch-command';
import { cameraPreview } from '../recording/camera-preview';
import { cursorTracker } from '../recording/cursor-tracking';
import {
  finishAreaCaptureTrace,
  pendingAreaShortcut,
  startAreaCaptureTrace,
  traceAreaCapture,
} from '../selection/area-capture-trace';
import { areaSelection } from '../selection/area-selection';
import { pickers } from '../selection/pickers';
import { hideDockWindow, showDockWindowAfterRendererAck, showDockWindowForShortcut } from './dock-reveal';
import { dockState, getDock } from './dock-state';
import { traceDock } from './dock-trace';
import { ensureDockWithPage } from './dock-window';

/** A repeated command within this time is a key bounce, not a second key press. */
const REPEATED_COMMAND_MS = 120;

const commandsThatShowTheDock = new Set<DockShortcutCommand>([
  'show-recording-dock',
  'show-capture-dock',
  'open-picker-dock',
  'open-settings',
  'open-account',
  'record-area-select',
  'show-mode-picker',
]);

let lastDockShortcutFire: { command: DockShortcutCommand; atMs: number } | null = null;

function isRepeated(command: DockShortcutCommand): boolean {
  const now = Date.now();
  if (lastDockShortcutFire?.command === command && now - lastDockShortcutFire.atMs < REPEATED_COMMAND_MS) return true;
  lastDockShortcutFire = { command, atMs: now };
  return false;
}

function traceAreaShortcut(): void {
  if (pendingAreaShortcut.traceId !== null) finishAreaCaptureTrace(pendingAreaShortcut.traceId, 'shortcut-superseded');
  pendingAreaShortcut.traceId = startAreaCaptureTrace('global-shortcut-received');
}

/**
 * Sends a command to the dock's page. If `reveal` is true, the dock is invisible until the page has drawn the new view.
 */
function sendCommandToPage({ webContents }: BrowserWindow, command: DockShortcutCommand, reveal: boolean): void {
  oncePageListens(webContents, () => {
    sendToPage(webContents, 'dock:shortcut-command', command, { reveal });
    if (command === 'capture-area-select' && pendingAreaShortcut.traceId !== null) {
      traceAreaCapture(pendingAreaShortcut.traceId, 'dock-renderer-notified');
    }
  });
}

/**
 * Sends a command from a shortcut, a menu or the library to the dock, and shows or hides the dock as the command needs.
 */
export function sendDockShortcutCommand(command: DockShortcutCommand): void {
  if (isRepeated(command)) return;
  if (command === 'capture-area-select') traceAreaShortcut();

  const dock = ensureDockWithPage();
  if (!dock) return;
  let reveal = false;
  if (commandsThatShowTheDock.has(command)) reveal = showDockWindowForShortcut();
  else hideDockWindow();
  sendCommandToPage(dock, command, reveal);
}

/** Shows the dock when the user activates the application. */
export function showDefaultDockViewForActivation(): void {
  traceDock('activation-default-view-start');
  // Closes an area selection, but keeps the frame around an area that is being recorded.
  if (areaSelection.isAreaSelectionShown) areaSelection.parkAreaSelectionWindow();
  pickers.closeWindowSelectionOverlay();
  const dock = ensureDockWithPage();
  if (!dock) return;
  const reveal = showDockWindowAfterRendererAck();
  const command = getDefaultLaunchCommand();
  traceDock('activation-renderer-command', { command, reveal });
  sendCommandToPage(dock, command, reveal);
}

const isSelecting = () =>
  areaSelection.isAreaSelectionShown || pickers.isWindowPickerShown || pickers.isDisplayPickerShown;

/**
 * Hides the dock when an editor opens, because a visible dock catches Escape in every window. During a selection or a
 * recording the dock stays, since nothing else could end them.
 */
export function hideDockForEditor(): void {
  if (!isSelecting() && dockState.surface !== 'bar') hideDockWindow();
}

/**
 * Hides the dock and the overlays, which would cover the editor and catch its clicks. A running recording keeps its
 * bar, frame and camera.
 */
export function clearScreenForEditor(): void {
  if (cursorTracker.isTracking) return;
  const dock = isSelecting() ? getDock() : null;
  areaSelection.destroyAreaSelectionWindow();
  pickers.closeWindowSelectionOverlay();
  pickers.closeDisplaySelectionOverlay();
  cameraPreview.closeCameraPreviewWindow();
  hideDockWindow();
  // Tells the dock's page that the selection of an area or window is closed. Otherwise, the page would keep Escape and
  // the camera in use.
  if (dock) sendCommandToPage(dock, 'show-mode-picker', false);
}
