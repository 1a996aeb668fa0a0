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
/** Menus and the mode picker open in the empty, click-through space above the bar, so the window keeps its size. */
const DOCK_SIZE = { width: 710, height: 500 };

/** The page's process has died; the window waits for the next command with a fresh page. */
let isPageLost = false;

export function applyDockCaptureProtection(): void {
  getDock()?.setContentProtection(!appState.preferences.showAppDocksInScreenCaptures);
}

function followWindow(dock: BrowserWindow): void {
  dock.on('show', () => {
    traceDock('dock-window-show');
    // Lost work is offered for a limited time, which begins when somebody can see it: after a launch at login, nobody may
    // look at the dock for days.
    services.editorRecovery.startOffer();
    startDockCursorPolling();
    // Whoever shows the dock completes the activation and knows more about it; this is for every other way to show it.
    setImmediate(() => completePendingDockActivation('dock-window-show'));
  });
  dock.on('hide', () => {
    // On macOS the event also fires when the window is only covered.
    if (!dock.isDestroyed() && dock.isVisible()) return;
    traceDock('dock-window-hide');
    releaseDockInput(dock);
    // The page is told of this, too, and asks again once it is shown.
    forgetDockInputRequests();
    traceDock('dock-window-hidden-input-reset');
  });
  // Only a quit and a sign-out close it. With Command+W, a selection or a recording would go too.
  dock.on('close', (event) => {
    if (!appState.isAppQuitting && services.account.hasVerifiedActiveSession()) event.preventDefault();
  });
  dock.on('focus', () => traceDock('dock-window-focus'));
  dock.on('blur', () => traceDock('dock-window-blur'));
  dock.once('closed', () => {
    endWorkOfPage();
    dockState.isMouseInteractive = false;
    dockState.isLowered = false;
    dockState.contentBounds = null;
    if (appWindows.dock === dock) appWindows.dock = null;
    traceDock('dock-window-closed');
  });
}

/** Stops the shortcuts and timers that run for the dock outside its window. */
function releaseMachine(): void {
  setRecordingDrawShortcutActive(false);
  watchEscape(false);
  setAreaPresetShortcuts(0);
  stopDockReposition();
  stopDockCursorPolling();
  forgetDockInputRequests();
  stopDockBoundsWatcher();
}

/**
 * The page runs the whole capture, and nobody else would end it. The recorder itself finishes its file when the page
 * that started it is gone.
 */
function endWorkOfPage(): void {
  attemptEach('lost dock', {
    'release the machine': releaseMachine,
    'stop the cursor track': () => void cursorTracker.stop(),
    'end the strokes': () => annotationRecording.terminateAnnotationRecording(),
    'close the draw overlay': () => drawOverlay.closeDrawOverlayWindow(),
    'let go of the camera': () => cameraPreview.closeCameraPreviewWindow(),
    'show the desktop icons': () => void desktopIcons.setDesktopIconsHidden(false),
    // The overlays take every click, and the Escape key that would close them has just been released.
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
  endWorkOfPage();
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
    // It comes up transparent until its page has drawn the view, and macOS may count such a window as invisible.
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
    // An earlier command has already hidden the dock, or will show it itself.
    if (!showOnReady || dock.getOpacity() === 0) return;
    traceDock('dock-window-show-request');
    revealDockWindow();
    completePendingDockActivation('dock-ready', { afterNativeShowBoundary: true });
  });
  services.shell.reinforceDockIcon('dock-created');
  startDockBoundsWatcher();
  void offerUnopenedRecordings();
}

/** Loads the page again after its process has died. */
function revivePage(dock: BrowserWindow): void {
  isPageLost = false;
  startDockBoundsWatcher();
  void offerUnopenedRecordings();
  dock.loadURL(getAppUrl(ROUTE)).catch((error) => {
    console.error('[dock] The page could not be loaded again:', error);
    if (!dock.isDestroyed()) dock.destroy();
  });
}

/** Opens the dock, or brings the open one forward. */
export function createDockWindow({ showOnReady = true } = {}): void {
  services.account.requireVerifiedActiveSession();
  const dock = getDock();
  if (!dock) {
    openDock(showOnReady);
    return;
  }
  if (isPageLost) revivePage(dock);
  if (showOnReady) revealDockWindow();
  dock.focus();
}

/** The dock with a page that lives. One that has to be made for this stays hidden. */
export function getWorkingDock(): BrowserWindow | null {
  const dock = getDock();
  if (!dock) createDockWindow({ showOnReady: false });
  else if (isPageLost) revivePage(dock);
  return getDock();
}
