/*
 * Opens one transparent panel window for the dock, places it at the bottom of a display and shows
 * or hides it as commands ask. A command passes the filter for repeats and area presets, makes
 * sure that a window exists, changes its visibility and then goes to the page. The page reports
 * back over IPC which view it shows and whether it wants the mouse. Those reports are kept in
 * module variables, so registerCaptureDock has to run before area presets can get through.
 */
import { app, BrowserWindow, type Display, screen } from 'electron';
import type { DockShortcutCommand } from '#contracts/dock';
import { appState, appWindows, isLiveWindow } from '../app-state';
import { isMac } from '../platform';
import { type CaptureDockService, services } from '../services';
import { createAppWindow } from '../shell/app-window';
import { getDefaultLaunchCommand } from '../shell/launch-command';
import { persistDockDisplayId } from '../shell/preferences-service';
import { registerIpc, registerIpcEvent, sendToPage } from '../shell/register-ipc';
import { isDockWindowSender } from '../shell/sender-windows';

const DOCK_WIDTH = 710;
const DOCK_HEIGHT = 500;
/** A command that comes again this soon was one key press. */
const REPEATED_COMMAND_MS = 120;
/** After it has loaded, the page needs a moment to subscribe. */
const PAGE_START_MS = 50;

/**
 * A command outside this set hides the dock, unless it is an area preset. The page receives it in
 * either case.
 */
const commandsThatShowTheDock = new Set<DockShortcutCommand>([
  'show-recording-dock',
  'show-capture-dock',
  'open-picker-dock',
  'open-settings',
  'open-account',
  'record-area-select',
  'show-mode-picker',
]);
const isAreaPreset = (command: DockShortcutCommand) => command.startsWith('area-preset-');
/**
 * Typed as unknown because the page's report is stored unchecked and merely looked up here.
 */
const surfacesWithAreaPresets = new Set<unknown>(['dock', 'capture-dock']);

/** The display that the dock lives on; null is the primary display. */
let displayId: number | null = null;
/** The view that the dock's page shows, as it last reported. */
let surface: unknown = null;
/** The page asks for the mouse, wherever the cursor is. */
let isHeldInteractive = false;
let lastCommand = { name: '', atMs: 0 };

const traceDock = (event: string, details: object = {}) => {
  if (process.env.LUMAREK_DEBUG_DOCK_TRANSITIONS === '1') console.log(`[dock-trace] ${event}`, details);
};

const getDockDisplay = () => screen.getAllDisplays().find(({ id }) => id === displayId) ?? screen.getPrimaryDisplay();

/** The bottom centre of the display, clear of the system's own Dock. */
function getDockPosition({ workArea }: Display, width: number, height: number) {
  // A work area at (0, 25) of 1600 × 900 puts a dock of 710 × 500 at x = (1600 - 710) / 2 = 445
  // and y = 25 + 900 - 500 = 425.
  return {
    x: Math.round(workArea.x + (workArea.width - width) / 2),
    y: Math.round(workArea.y + workArea.height - height),
  };
}

function positionDockOnDisplay(display: Display): void {
  const { dock } = appWindows;
  if (!isLiveWindow(dock)) return;
  // Keeps the window's present size and changes just its place.
  const { width, height } = dock.getBounds();
  dock.setBounds({ ...getDockPosition(display, width, height), width, height });
}

function applyDockCaptureProtection(): void {
  const { dock } = appWindows;
  if (isLiveWindow(dock)) dock.setContentProtection(!appState.preferences.showAppDocksInScreenCaptures);
}

/**
 * Gives the application the focus that an activation asked for. The flag is cleared before the
 * decision, so one activation leads to one attempt, even when the focus is then not taken.
 */
function completePendingDockActivation(source: string, { afterNativeShow = false } = {}): void {
  if (!isMac() || !appState.pendingDockActivationFocus) return;
  appState.pendingDockActivationFocus = false;
  // Without a window that was just shown, the focus is taken only if one of the application's own
  // windows already has it.
  const mayFocus = afterNativeShow || BrowserWindow.getFocusedWindow() !== null;
  traceDock('complete activation', { source, mayFocus });
  if (mayFocus) app.focus({ steal: true });
}

/**
 * Electron's call takes the opposite meaning, hence the negation. A hidden dock ignores the mouse
 * even when the page asks for it.
 */
function applyDockMouseInteractive(interactive: boolean): void {
  const { dock } = appWindows;
  if (isLiveWindow(dock)) dock.setIgnoreMouseEvents(!(interactive && dock.isVisible()));
}

function showDock(source: string): void {
  const { dock } = appWindows;
  if (!isLiveWindow(dock)) return;
  // Shows the window without activating it, so the focus is left to the pending activation on the
  // next line.
  dock.showInactive();
  completePendingDockActivation(source, { afterNativeShow: true });
  services.shell.reinforceDockIcon(source);
}

function openDock(showOnReady: boolean): BrowserWindow {
  // Must come before getDockDisplay below, which looks up this id and falls back to the primary
  // display if no such display is connected.
  displayId = appState.preferences.dockDisplayId;
  const dock = createAppWindow({
    route: '/dock',
    type: 'panel',
    title: 'Lumarek',
    width: DOCK_WIDTH,
    height: DOCK_HEIGHT,
    ...getDockPosition(getDockDisplay(), DOCK_WIDTH, DOCK_HEIGHT),
    frame: false,
    transparent: true,
    hasShadow: false,
    resizable: false,
    alwaysOnTop: true,
    focusable: false,
  });
  appWindows.dock = dock;
  dock.setAlwaysOnTop(true, 'screen-saver');
  dock.setVisibleOnAllWorkspaces(true, { visibleOnFullScreen: true });
  // The window is a transparent rectangle much larger than a small bar, so clicks go through it
  // until the page asks for the mouse.
  dock.setIgnoreMouseEvents(true);
  applyDockCaptureProtection();
  // A late event of an old window must not clear the reference to the window that has replaced it.
  dock.once('closed', () => {
    if (appWindows.dock === dock) appWindows.dock = null;
  });
  dock.once('ready-to-show', () => {
    if (showOnReady) showDock('dock-ready');
  });
  services.shell.reinforceDockIcon('dock-created');
  return dock;
}

function createDockWindow({ showOnReady = true } = {}): void {
  // Runs before anything else, so no window is opened or shown if this check throws. Commands that
  // have to create the dock pass through here too.
  services.account.requireVerifiedActiveSession();
  const { dock } = appWindows;
  if (!isLiveWindow(dock)) {
    openDock(showOnReady);
    return;
  }
  if (showOnReady) showDock('dock-shown-again');
  dock.focus();
}

function sendCommandToPage({ webContents }: BrowserWindow, command: DockShortcutCommand, reveal: boolean): void {
  const send = () => sendToPage(webContents, 'dock:shortcut-command', command, { reveal });
  // A page that is still loading has no listener yet, so the command waits for the load and then a
  // short while longer.
  if (webContents.isLoading()) webContents.once('did-finish-load', () => setTimeout(send, PAGE_START_MS));
  else send();
}

/** Shows or hides the dock as the command wants it, and hands the command to its page. */
function runDockCommand(command: DockShortcutCommand): void {
  // The new window must not show itself once it is ready, because the command below may want the
  // dock hidden.
  if (!isLiveWindow(appWindows.dock)) createDockWindow({ showOnReady: false });
  const { dock } = appWindows;
  if (!isLiveWindow(dock)) return;
  const reveal = commandsThatShowTheDock.has(command) || isAreaPreset(command);
  if (reveal) showDock(`command-${command}`);
  else dock.hide();
  sendCommandToPage(dock, command, reveal);
}

function sendDockShortcutCommand(command: DockShortcutCommand): void {
  // Dropped repeats don't renew the time. With a key that repeats at 0, 50, 100 and 150 ms, the
  // commands at 0 and 150 ms go through.
  const isRepeated = command === lastCommand.name && Date.now() - lastCommand.atMs < REPEATED_COMMAND_MS;
  const offersPresets = isLiveWindow(appWindows.dock) && surfacesWithAreaPresets.has(surface);
  // A dropped command returns before it is remembered, so an area preset that is refused doesn't
  // affect the next comparison.
  if (isRepeated || (isAreaPreset(command) && !offersPresets)) return;
  lastCommand = { name: command, atMs: Date.now() };
  runDockCommand(command);
}

function handleDisplayRemoved(display: Display): void {
  // The dock stays where it is unless its own stored display goes away. With null it already
  // counts as being on the primary display.
  if (displayId !== display.id) return;
  displayId = null;
  persistDockDisplayId();
  positionDockOnDisplay(screen.getPrimaryDisplay());
}

/** An update check is due when the user has the dock in view, and at no other time. */
function checkForUpdatesWhenInView(mountedSurface: unknown): void {
  const { dock } = appWindows;
  const isInView = isLiveWindow(dock) && dock.isVisible() && !dock.isMinimized();
  if (!isInView || !surfacesWithAreaPresets.has(mountedSurface) || !services.shell.isFullyAuthorized()) return;
  services.shell.checkForAppUpdates();
}

export const captureDock: CaptureDockService = {
  // The accessors expose the module's variable itself, so a value set from outside takes effect in
  // getDockDisplay. Setting it doesn't move the window.
  get displayId() {
    return displayId;
  },
  set displayId(id) {
    displayId = id;
  },
  createDockWindow,
  showDefaultDockViewForActivation: () => runDockCommand(getDefaultLaunchCommand()),
  sendDockShortcutCommand,
  completePendingDockActivation,
  positionDockOnDisplay,
  handleDisplayRemoved,
  applyDockCaptureProtection,
  applyDockMouseInteractive,
  // Applies the last request of the page again, since its effect depends on whether the dock is
  // visible at that moment.
  evaluateDockMouseInteractive: () => applyDockMouseInteractive(isHeldInteractive),
  startDockActivationTrace: (source: string) => traceDock('activation', { source }),
};

export function registerCaptureDock(): void {
  registerIpc('set-dock-interactive-hold', (event, hold) => {
    if (!isDockWindowSender(event.sender)) return;
    // The value comes from a page, so anything but a literal true releases the mouse.
    isHeldInteractive = hold === true;
    applyDockMouseInteractive(isHeldInteractive);
  });
  registerIpcEvent('dock:shortcut-surface', (event, reported) => {
    if (isDockWindowSender(event.sender)) surface = reported;
  });
  registerIpcEvent('dock:surface-mounted', (event, mountedSurface) => {
    if (isDockWindowSender(event.sender)) checkForUpdatesWhenInView(mountedSurface);
  });
}
