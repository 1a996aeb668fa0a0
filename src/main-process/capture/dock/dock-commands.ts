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
import { getWorkingDock } from './dock-window';

/** A command that comes again this soon was one press of a key. */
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

/** `reveal` tells the page that the dock is invisible until it has drawn the command's view. */
function sendCommandToPage({ webContents }: BrowserWindow, command: DockShortcutCommand, reveal: boolean): void {
  oncePageListens(webContents, () => {
    sendToPage(webContents, 'dock:shortcut-command', command, { reveal });
    if (command === 'capture-area-select' && pendingAreaShortcut.traceId !== null) {
      traceAreaCapture(pendingAreaShortcut.traceId, 'dock-renderer-notified');
    }
  });
}

/** Hands a command of a shortcut, a menu or the library to the dock, which comes into view or leaves it for that. */
export function sendDockShortcutCommand(command: DockShortcutCommand): void {
  if (isRepeated(command)) return;
  if (command === 'capture-area-select') traceAreaShortcut();

  const dock = getWorkingDock();
  if (!dock) return;
  let reveal = false;
  if (commandsThatShowTheDock.has(command)) reveal = showDockWindowForShortcut();
  else hideDockWindow();
  sendCommandToPage(dock, command, reveal);
}

/** Shows the dock to a person who asked for the application. */
export function showDefaultDockViewForActivation(): void {
  traceDock('activation-default-view-start');
  // The frame around an area that is recorded stays.
  if (areaSelection.isAreaSelectionShown) areaSelection.parkAreaSelectionWindow();
  pickers.closeWindowSelectionOverlay();
  const dock = getWorkingDock();
  if (!dock) return;
  const reveal = showDockWindowAfterRendererAck();
  const command = getDefaultLaunchCommand();
  traceDock('activation-renderer-command', { command, reveal });
  sendCommandToPage(dock, command, reveal);
}

const isSelecting = () =>
  areaSelection.isAreaSelectionShown || pickers.isWindowPickerShown || pickers.isDisplayPickerShown;

/**
 * A dock in view takes Escape from every window, so it leaves when an editor opens. In the middle of a selection or a
 * recording it stays: nothing else could end them.
 */
export function makeWayForEditor(): void {
  if (!isSelecting() && dockState.surface !== 'bar') hideDockWindow();
}

/**
 * An overlay would lie over the editor and take its clicks. A running recording keeps its bar, its frame and its
 * camera. The bar can't tell whether one runs: it still shows while a finished recording is handed over.
 */
export function clearScreenForEditor(): void {
  if (cursorTracker.isTracking) return;
  const dock = isSelecting() ? getDock() : null;
  areaSelection.destroyAreaSelectionWindow();
  pickers.closeWindowSelectionOverlay();
  pickers.closeDisplaySelectionOverlay();
  cameraPreview.closeCameraPreviewWindow();
  hideDockWindow();
  // Until it is told otherwise, the dock's page takes the selection for open and keeps Escape and the camera.
  if (dock) sendCommandToPage(dock, 'show-mode-picker', false);
}
