/*
 * Connects the dock window to the rest of the main process. Pages reach it over IPC channels,
 * whose handlers check or convert the values they receive and then call the neighbouring dock
 * modules, while other main-process code uses the `captureDock` object. Both routes share
 * `dockState`, where handlers store what the page reports, such as its content bounds and current
 * surface, before they reapply mouse, level or shortcut rules. `registerCaptureDock` installs the
 * channels and the listeners that track whether the application is active.
 */
import { app } from 'electron';
import { isOneOf } from '#contracts/base/is-one-of';
import { isJsonObject } from '#contracts/base/json';
import {
  type DisplayPlace,
  DOCK_SURFACES,
  type DockContentBounds,
  type DockShortcutCommand,
} from '#contracts/capture/dock';
import { services } from '../../services';
import type { CaptureDockService } from '../../services/dock';
import { registerIpc, registerIpcEvent } from '../../shell/ipc/register-ipc';
import { isDockWindowSender } from '../../shell/ipc/sender-windows';
import { setRecordingDrawShortcutActive } from '../recording/recording-draw-shortcut';
import { capturePreview } from '../screenshot/preview-card';
import { areaSelection } from '../selection/area-selection';
import { watchEscape } from '../selection/escape-watch';
import { setAreaPresetShortcuts } from '../shortcuts/area-preset-shortcuts';
import {
  clearScreenForEditor,
  hideDockForEditor,
  sendDockShortcutCommand,
  showDefaultDockViewForActivation,
} from './dock-commands';
import {
  applyDockLevelAndMouse,
  applyModeKey,
  setDockInteractiveHold,
  setDockKeyboardFocus,
  stayBelowDialog,
} from './dock-mouse';
import {
  getCurrentDockDisplay,
  getDockBounds,
  handleDisplayChanged,
  handleDisplayRemoved,
  moveDockToDisplay,
  repositionDockForLiveGeometry,
} from './dock-placement';
import { beginDockReposition, stopDockReposition } from './dock-reposition';
import { acknowledgeRenderedDock, hideDockForPage, hideDockWindow, revealDockWindow } from './dock-reveal';
import { dockState, getDock } from './dock-state';
import { startDockActivationTrace, traceDock } from './dock-trace';
import { applyDockCaptureProtection, createDockWindow, ensureDockWithPage } from './dock-window';

/**
 * Each of these commands is in the set that shows the dock, so opening from the library never
 * takes the branch that hides it. The keys are `unknown` so that an unchecked value from a page
 * can be looked up directly.
 */
const commandsOfLibrary = new Map<unknown, DockShortcutCommand>([
  ['record', 'show-recording-dock'],
  ['capture', 'show-capture-dock'],
  ['picker', 'open-picker-dock'],
]);

/**
 * Accepts bounds given as fractions from 0 to 1, not pixels. A value that isn't an object becomes
 * `{}`, so its parts are undefined and the result is null. For example, left 0.25, top 0.9, width
 * 0.5 and height 0.1 pass, but the same bounds with width 0 give null, as an empty area has
 * nothing to hit.
 */
function readContentBounds(value: unknown): DockContentBounds | null {
  const { left, top, width, height } = (isJsonObject(value) ? value : {}) as Partial<DockContentBounds>;
  const isFraction = (part: unknown) => typeof part === 'number' && part >= 0 && part <= 1;
  const areFractions = [left, top, width, height].every(isFraction);
  return areFractions && width !== 0 && height !== 0 ? ({ left, top, width, height } as DockContentBounds) : null;
}

function resizeDock(width: unknown, height: unknown): void {
  // `Number.isFinite` doesn't convert its argument, so the string '300' is rejected, as are NaN
  // and Infinity. A bad size throws even when no dock is open.
  if (![width, height].every((length) => Number.isFinite(length) && Number(length) > 0)) {
    throw new Error(`The dock can't be made ${width} × ${height} large: both must be numbers above 0.`);
  }
  const dock = getDock();
  if (!dock) return;
  const display = getCurrentDockDisplay().bounds;
  // Limits the size to the dock's current display: a request for 3000 × 200 on a display of 1440 ×
  // 900 becomes 1440 × 200.
  const bounds = getDockBounds({
    width: Math.min(Number(width), display.width),
    height: Math.min(Number(height), display.height),
  });
  traceDock('resize-dock', { before: dock.getBounds(), after: bounds });
  dock.setBounds(bounds, false);
}

function showDock(): void {
  // Must come first. The result isn't used, so this call can keep the dock from opening only by
  // throwing.
  services.account.requireVerifiedActiveSession();
  if (!getDock()) createDockWindow();
  else if (ensureDockWithPage()) revealDockWindow();
}

function getDockDisplay(): DisplayPlace {
  const { id, bounds } = getCurrentDockDisplay();
  // Passes on only these two fields, not the whole display object.
  return { id, bounds };
}

/** Checks for updates when the user has the dock in view, and at no other time. */
function checkForUpdatesWhenInView(surface: unknown): void {
  const dock = getDock();
  const isInView = dock?.isVisible() === true && !dock.isMinimized();
  if (!isInView || (surface !== 'dock' && surface !== 'capture-dock') || !services.shell.isFullyAuthorized()) return;
  services.shell.checkForAppUpdates();
}

export const captureDock: CaptureDockService = {
  // A getter, because the display can change. A plain property would keep the value from when this
  // module was loaded.
  get displayId() {
    return dockState.displayId;
  },
  createDockWindow,
  showDefaultDockViewForActivation,
  sendDockShortcutCommand,
  revealDockWindow,
  hideDockWindow,
  hideDockForPage,
  hideDockForEditor,
  clearScreenForEditor,
  moveDockToDisplay,
  handleDisplayRemoved(display) {
    // Calls the imported function, not this method, so there is no recursion. The dock is handled
    // before the area overlay is refitted.
    handleDisplayRemoved(display);
    areaSelection.refitAreaOverlay();
  },
  handleDisplayChanged() {
    handleDisplayChanged();
    areaSelection.refitAreaOverlay();
  },
  applyDockCaptureProtection,
  stayBelowDialog,
  startDockActivationTrace,
  traceDock,
};

function registerDockWindowChannels(): void {
  registerIpc('minimize-dock', () => {
    hideDockForPage();
    services.shell.ensureDockIcon('dock-minimized');
  });
  registerIpc('show-dock', showDock);
  registerIpc('resize-dock', (_event, width, height) => resizeDock(width, height));
  // A sender other than the dock's window gets null rather than an error.
  registerIpc('get-dock-display', ({ sender }) => (isDockWindowSender(sender) ? getDockDisplay() : null));
  registerIpc('dock:begin-reposition', ({ sender }) => {
    if (isDockWindowSender(sender)) beginDockReposition();
  });
  registerIpc('dock:end-reposition', ({ sender }) => {
    if (isDockWindowSender(sender)) stopDockReposition();
  });
  registerIpc('set-dock-interactive-hold', ({ sender }, hold) => {
    if (isDockWindowSender(sender)) setDockInteractiveHold(Boolean(hold));
  });
  registerIpc('set-dock-keyboard-focus', ({ sender }, isFocusable) => {
    if (isDockWindowSender(sender)) setDockKeyboardFocus(Boolean(isFocusable));
  });
  registerIpcEvent('dock:content-bounds', ({ sender }, value) => {
    const contentBounds = isDockWindowSender(sender) ? readContentBounds(value) : null;
    // An invalid report is dropped, and the last valid bounds stay in use.
    if (!contentBounds) return;
    dockState.contentBounds = contentBounds;
    traceDock('renderer-content-bounds', { contentBounds });
    applyDockLevelAndMouse();
    repositionDockForLiveGeometry();
  });
  registerIpcEvent('dock:surface-mounted', ({ sender }, surface) => {
    if (isDockWindowSender(sender)) checkForUpdatesWhenInView(surface);
  });
}

function registerDockCommandChannels(): void {
  registerIpc('dock:shortcut-rendered', acknowledgeRenderedDock);
  registerIpcEvent('dock:shortcut-surface', (_event, surface) => {
    // An unknown surface leaves the stored one unchanged.
    if (!isOneOf(DOCK_SURFACES, surface)) return;
    // Must be set before `applyModeKey`, which reads it: with 'bar', the mode picker's shortcut is
    // turned off.
    dockState.surface = surface;
    applyModeKey();
    // Prepares the card that previews a new screenshot, because the user may take one within seconds.
    if (surface === 'capture-dock') capturePreview.warmCapturePreviewPool();
  });
  // Only the value `true` starts the watch. Anything else, even 1, counts as false.
  registerIpcEvent('dock:watch-esc', (_event, isWatched) => watchEscape(isWatched === true));
  registerIpcEvent('dock:set-area-preset-shortcuts', ({ sender }, count) => {
    if (isDockWindowSender(sender)) setAreaPresetShortcuts(Number(count));
  });
  registerIpc('set-recording-draw-shortcut-active', ({ sender }, isActive) =>
    isDockWindowSender(sender) ? setRecordingDrawShortcutActive(Boolean(isActive)) : false,
  );
  registerIpc('dashboard:open-dock', (_event, mode) => {
    const command = commandsOfLibrary.get(mode);
    if (!command) throw new Error('Invalid dock mode.');
    // The same command sent again within 120 ms is ignored there, so a double click on the same
    // button sends it once.
    sendDockShortcutCommand(command);
  });
}

/**
 * Call this once, since each call adds another pair of listeners to `app`.
 */
export function registerCaptureDock(): void {
  app.on('did-become-active', () => {
    dockState.isApplicationActive = true;
  });
  app.on('did-resign-active', () => {
    dockState.isApplicationActive = false;
  });
  registerDockWindowChannels();
  registerDockCommandChannels();
}
