import { type BrowserWindow, type RenderProcessGoneDetails, screen } from 'electron';
import { appState, appWindows } from '../../app-state';
import { services } from '../../services';
import { attemptEach } from '../../shell/attempt';
import { getAppUrl } from '../../shell/windows/window-lifecycle';
import { desktopIcons } from '../desktop/desktop-icons';
import { createFloatingWindow } from '../floating-window';
import { annotationRecording } from '../recording/annotation-recording';
import { cameraPreview } from '../recording/camera-preview';
import { cursorTracker } from '../recording/cursor-tracking';
import { drawOverlay } from '../recording/draw-overlay';
import { setRecordingDrawShortcutActive } from '../recording/recording-draw-shortcut';
import { offerUnopenedRecordings } from '../recording/unopened-recordings';
import { areaSelection } from '../selection/area-selection';
import { watchEscape } from '../selection/escape-watch';
import { pickers } from '../selection/pickers';
import { setAreaPresetShortcuts } from '../shortcuts/area-preset-shortcuts';
import { forgetDockInputRequests, releaseDockInput, startDockCursorPolling, stopDockCursorPolling } from './dock-mouse';
import { getDockBounds, startDockBoundsWatcher, stopDockBoundsWatcher } from './dock-placement';
import { stopDockReposition } from './dock-reposition';
import { completePendingDockActivation, hideDockWindow, revealDockWindow } from './dock-reveal';
import { DOCK_LEVEL, dockState, getDock } from './dock-state';
import { traceDock } from './dock-trace';

const ROUTE = '/dock';
/**
 * Size of the dock's window in points. Includes the empty, click-through space above the bar in which menus and the
 * mode picker open.
 */
const DOCK_SIZE = { width: 710, height: 500 };

/** True after the process of the dock's page has crashed. The next command loads the page again. */
let isPageLost = false;

export function applyDockCaptureProtection(): void {
  getDock()?.setContentProtection(!appState.preferences.showAppDocksInScreenCaptures);
}

function followWindow(dock: BrowserWindow): void {
  dock.on('show', () => {
    traceDock('dock-window-show');
    // Starts the time limit for restoring lost work only when the dock is visible. After a launch at login, the user
    // may not see the dock for days.
    services.editorRecovery.startOffer();
    startDockCursorPolling();
    // Activates the application if the user has asked for it, in case the code that has shown the dock didn't.
    setImmediate(() => completePendingDockActivation('dock-window-show'));
  });
  dock.on('hide', () => {
    // Ignores the event if the dock is still visible. On macOS, "hide" also fires when another window covers it.
    if (!dock.isDestroyed() && dock.isVisible()) return;
    traceDock('dock-window-hide');
    releaseDockInput(dock);
    // Forgets that the dock's page has asked for the mouse and the keyboard. The page asks again when the dock is
    // shown.
    forgetDockInputRequests();
    traceDock('dock-window-hidden-input-reset');
  });
  // Prevents closing the dock, except by a quit or a sign-out. Otherwise, Command+W would also end a selection or a
  // recording.
  dock.on('close', (event) => {
    if (!appState.isAppQuitting && services.account.hasVerifiedActiveSession()) event.preventDefault();
  });
  dock.on('focus', () => traceDock('dock-window-focus'));
  dock.on('blur', () => traceDock('dock-window-blur'));
  dock.once('closed', () => {
    cleanUpAfterPage();
    dockState.isMouseInteractive = false;
    dockState.isLowered = false;
    dockState.contentBounds = null;
    if (appWindows.dock === dock) appWindows.dock = null;
    traceDock('dock-window-closed');
  });
}

/** Stops the dock's global shortcuts, timers and watchers. */
function releaseShortcutsAndTimers(): void {
  setRecordingDrawShortcutActive(false);
  watchEscape(false);
  setAreaPresetShortcuts(0);
  stopDockReposition();
  stopDockCursorPolling();
  forgetDockInputRequests();
  stopDockBoundsWatcher();
}

/**
 * Ends everything that a lost page has started, since the page controls the whole capture. The recorder finishes its
 * file by itself when its page is gone.
 */
function cleanUpAfterPage(): void {
  attemptEach('lost dock', {
    'release the machine': releaseShortcutsAndTimers,
    'stop the cursor track': () => void cursorTracker.stop(),
    'end the strokes': () => annotationRecording.terminateAnnotationRecording(),
    'close the draw overlay': () => drawOverlay.closeDrawOverlayWindow(),
    'let go of the camera': () => cameraPreview.closeCameraPreviewWindow(),
    'show the desktop icons': () => void desktopIcons.setDesktopIconsHidden(false),
    // Closes the overlays for selecting an area or a window. They catch every click, and the Escape shortcut that would
    // close them has just been removed.
    'close the selection': () => {
      areaSelection.parkAreaSelectionWindow();
      if (pickers.isWindowPickerShown) pickers.cancelWindowSelection();
      if (pickers.isDisplayPickerShown) pickers.cancelDisplaySelection();
    },
  });
}

function handlePageLost(_dock: BrowserWindow, { reason }: RenderProcessGoneDetails): void {
  console.error(`[dock] renderer gone (${reason}); reaping capture resources`);
  isPageLost = true;
  hideDockWindow();
  cleanUpAfterPage();
}

function openDock(showOnReady: boolean): void {
  const { dockDisplayId } = appState.preferences;
  dockState.displayId = screen.getAllDisplays().some(({ id }) => id === dockDisplayId) ? dockDisplayId : null;
  isPageLost = false;
  const dock = createFloatingWindow(DOCK_LEVEL, {
    route: ROUTE,
    title: 'Lumarek',
    ...getDockBounds(DOCK_SIZE),
    focusable: false,
    // Keeps the page drawing while its window is transparent. macOS may treat a transparent window as hidden and stop
    // its page.
    backgroundThrottling: false,
    onPageLost: handlePageLost,
  });
  appWindows.dock = dock;
  applyDockCaptureProtection();
  dock.setIgnoreMouseEvents(true);
  traceDock('dock-window-created', { showOnReady });
  traceDock('dock-window-initial-input-state');
  followWindow(dock);
  dock.once('ready-to-show', () => {
    traceDock('dock-window-ready-to-show');
    // Doesn't show a window with zero opacity, because a command has already hidden the dock or is about to show it.
    if (!showOnReady || dock.getOpacity() === 0) return;
    traceDock('dock-window-show-request');
    revealDockWindow();
    completePendingDockActivation('dock-ready', { afterNativeShowBoundary: true });
  });
  services.shell.reinforceDockIcon('dock-created');
  startDockBoundsWatcher();
  void offerUnopenedRecordings();
}

/** Reloads the dock's page after its process has crashed. */
function reloadPage(dock: BrowserWindow): void {
  isPageLost = false;
  startDockBoundsWatcher();
  void offerUnopenedRecordings();
  dock.loadURL(getAppUrl(ROUTE)).catch((error) => {
    console.error('[dock] The page could not be loaded again:', error);
    if (!dock.isDestroyed()) dock.destroy();
  });
}

/** Opens the dock, or brings an open one to the front. */
export function createDockWindow({ showOnReady = true } = {}): void {
  services.account.requireVerifiedActiveSession();
  const dock = getDock();
  if (!dock) {
    openDock(showOnReady);
    return;
  }
  if (isPageLost) reloadPage(dock);
  if (showOnReady) revealDockWindow();
  dock.focus();
}

/** Returns the dock, creating it or reloading its page if necessary. A new dock stays hidden. */
export function ensureDockWithPage(): BrowserWindow | null {
  const dock = getDock();
  if (!dock) createDockWindow({ showOnReady: false });
  else if (isPageLost) reloadPage(dock);
  return getDock();
}
