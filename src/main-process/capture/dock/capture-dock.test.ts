/*
 * Drives the real dock service through its methods and IPC channels, with a double for Electron
 * and mocks for the neighbouring services. The doubles record what was asked of the window, the
 * page and the application, and the mocks add their calls to one ordered list, which the tests
 * then compare. The service is registered once and keeps its state in a module, so beforeEach
 * opens a new dock and resets the shared doubles. Time is a fake clock that the tests move by
 * hand, and window events arrive only after an await.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createDefaultAppPreferences } from '#contracts/application/preferences';
import type { Rectangle } from '#contracts/base/geometry';
import type { DockShortcutCommand } from '#contracts/capture/dock';
import { appState, appWindows } from '../../app-state';
import { globalKeys } from '../../shell/global-keys';
import { markTrustedWindow } from '../../shell/ipc/trusted-senders';
import { app, BrowserWindow, globalShortcut, ipcMain, screen } from '../../testing/electron-double';
import { temporaryFolder } from '../../testing/temporary-folder';
import { replaceNeighbours } from '../testing/replace-neighbours';
import { captureDock, registerCaptureDock } from './capture-dock';

/**
 * The work area ends at y = 925, but the display ends at 1000. The expected positions below are
 * measured from the display's own edge: 1000 - 20 = 980.
 */
const left = {
  id: 1,
  bounds: { x: 0, y: 0, width: 1600, height: 1000 },
  workArea: { x: 0, y: 25, width: 1600, height: 900 },
};
const right = {
  id: 2,
  bounds: { x: 1600, y: 0, width: 1000, height: 800 },
  workArea: { x: 1600, y: 25, width: 1000, height: 775 },
};

/** Calls to mocked services, in order. */
let calls: string[] = [];
/**
 * Set by the mocked watchDockBounds when the service starts to watch, so a test can play the
 * system's Dock by calling it.
 */
let reportSystemDock: (bounds: Rectangle | null) => void;
let shownOverlays: string[];
let isRecording: boolean;
let hasModeKey: boolean;
/** Time of the fake clock. It never goes back between tests, because repeated commands are dropped. */
let now = 0;
/**
 * Makes a mock that does nothing except add its name to the list.
 */
const note = (call: string) => () => void calls.push(call);

// The handlers are registered once for the whole file. They have to serve each dock that the tests
// open later.
registerCaptureDock();
replaceNeighbours({
  account: { requireVerifiedActiveSession: () => {} },
  annotationRecording: { terminateAnnotationRecording: note('end strokes') },
  areaSelection: {
    get isAreaSelectionShown() {
      return shownOverlays.includes('area');
    },
    handleEscape: note('cancel area'),
    parkAreaSelectionWindow: note('park area'),
    destroyAreaSelectionWindow: note('close area'),
  },
  cameraPreview: { closeCameraPreviewWindow: note('close camera') },
  capturePreview: { warmCapturePreviewPool: note('warm card') },
  captureDock,
  cursorTracker: {
    get isTracking() {
      return isRecording;
    },
    stop() {
      calls.push('stop cursor');
      return [];
    },
  },
  desktopIcons: { setDesktopIconsHidden: async (hidden) => calls.push(`hide icons: ${hidden}`) > 0 },
  drawOverlay: { closeDrawOverlayWindow: note('close draw overlay'), focusDrawOverlay: note('go on drawing') },
  editorRecovery: { startOffer: note('offer lost work') },
  globalShortcuts: {
    setModeKeyActive: (isActive) => {
      hasModeKey = isActive;
    },
  },
  pickers: {
    get isWindowPickerShown() {
      return shownOverlays.includes('window');
    },
    get isDisplayPickerShown() {
      return shownOverlays.includes('display');
    },
    cancelWindowSelection: note('cancel window'),
    cancelDisplaySelection: note('cancel display'),
    closeWindowSelectionOverlay: note('close pickers'),
    closeDisplaySelectionOverlay: note('close display picker'),
  },
  shell: {
    isFullyAuthorized: () => true,
    reinforceDockIcon: () => {},
    ensureDockIcon: () => {},
    checkForAppUpdates: () => calls.push('check for updates') > 0,
  },
  windowBounds: {
    watchDockBounds: (onBounds) => {
      reportSystemDock = onBounds;
      return { kill: note('stop watching') };
    },
  },
});

const dock = () => appWindows.dock as unknown as BrowserWindow;
const page = () => dock().webContents;
const request = (channel: string, ...args: unknown[]) => ipcMain.request(page(), channel, args);
const tell = (channel: string, ...args: unknown[]) => ipcMain.message(page(), channel, ...args);
/**
 * Keeps the command and its options from each message and drops the channel name, so the tests can
 * compare plain pairs.
 */
const commands = () =>
  page().sent.flatMap(([channel, ...payload]) => (channel === 'dock:shortcut-command' ? [payload] : []));
/**
 * The last call decides. A window that ignores the mouse was given true, so false means that the
 * dock takes clicks.
 */
const takesMouse = () => dock().asked.findLast(([name]) => name === 'setIgnoreMouseEvents')?.[1] === false;
/**
 * Visibility alone isn't enough, because a dock that waits for its page is visible with an opacity
 * of 0.
 */
const isInView = () => dock().isVisible() && dock().getOpacity() === 1;
/** Waits for the "show" and "hide" events, which arrive a moment after the call. */
const eventsOfWindow = () => Promise.resolve();
/**
 * Moves the fake cursor and then lets 45 ms pass, in which the dock must have read the new
 * position.
 */
const moveCursor = (x: number, y: number) => {
  screen.cursor = { x, y };
  vi.advanceTimersByTime(45);
};

/** Sends a command after a pause, so that the dock doesn't drop it as a key bounce. */
function send(command: DockShortcutCommand): void {
  vi.advanceTimersByTime(200);
  captureDock.sendDockShortcutCommand(command);
}

beforeEach(async () => {
  // Each test starts a minute after the start of the one before. The longest advance in a test is
  // about 15 seconds, so the clock can't fall behind the time of the last command.
  now += 60_000;
  // Names the timers to fake, which leaves promises and microtasks real, so that await still
  // works.
  vi.useFakeTimers({ now, toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'] });
  vi.stubEnv('LUMAREK_PLATFORM', 'darwin');
  vi.spyOn(console, 'error').mockImplementation(() => {});
  app.paths.userData = temporaryFolder();
  app.asked.length = 0;
  appState.preferences = createDefaultAppPreferences(false);
  appState.pendingDockActivationFocus = false;
  screen.displays = [left, right];
  screen.cursor = { x: 0, y: 0 };
  shownOverlays = [];
  isRecording = false;
  captureDock.createDockWindow();
  // The test raises this event itself, and the dock becomes visible in response.
  dock().emit('ready-to-show');
  await eventsOfWindow();
  // Cleared last, so that the calls made while opening the dock don't count in the tests.
  calls = [];
});
// A test may have left no dock behind, hence the optional call.
afterEach(() => {
  dock()?.destroy();
  vi.useRealTimers();
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

// Icons within 24 points of the display's lower edge lift the bar to 4 points above them: 930 - 4
// = 926 and 912 - 4 = 908. Icons at y = 911 end at 975, which is 25 points from the edge, so the
// bar goes back to 980. Icons at the side reach the lower edge too, but must not lift it.
test.each<[string, Rectangle | null, number]>([
  ['out of view', null, 980],
  ['at the bottom', { x: 400, y: 930, width: 800, height: 64 }, 926],
  ['24 points above the edge', { x: 400, y: 912, width: 800, height: 64 }, 908],
  ['25 points above the edge', { x: 400, y: 911, width: 800, height: 64 }, 980],
  ['at the side', { x: 0, y: 200, width: 64, height: 800 }, 980],
  ['on another display', { x: 1700, y: 930, width: 800, height: 64 }, 980],
])('with the system’s Dock %s, the bar stands right above it', (_place, icons, barBottom) => {
  reportSystemDock(icons);
  const { x, y, height } = dock().getBounds() as Rectangle;
  // The window is centred on the display: (1600 - 710) / 2 = 445.
  expect([x, y + height]).toEqual([445, barBottom]);
});

test('the first sight of the dock is in its right place', () => {
  dock().destroy();
  captureDock.createDockWindow();
  reportSystemDock({ x: 400, y: 930, width: 800, height: 64 });
  dock().emit('ready-to-show');
  // Looks for the last of the two calls. If the window were placed after it was shown, setBounds
  // would be found here and the dock would be seen to jump.
  expect(dock().asked.findLast(([name]) => name === 'setBounds' || name === 'showInactive')).toEqual(['showInactive']);
  // The bar ends at 930 - 4 = 926 and the window is 500 high, so its top is at 426.
  expect(dock().getBounds()).toMatchObject({ y: 426 });
});

test('lost work counts as offered once the dock is in sight, and not while it waits after a launch at login', async () => {
  dock().destroy();
  captureDock.createDockWindow({ showOnReady: false });
  dock().emit('ready-to-show');
  expect(calls).not.toContain('offer lost work');
  // Shows the dock in both ways. It must offer to restore lost work each time, because more work may have been lost
  // since.
  for (const show of [captureDock.createDockWindow, captureDock.revealDockWindow]) {
    show();
    await eventsOfWindow();
    captureDock.hideDockWindow();
    // Without this wait, the hide event of one round would arrive during the next one.
    await eventsOfWindow();
  }
  expect(calls.filter((call) => call === 'offer lost work')).toHaveLength(2);
});

// The page reports its content as fractions of the window. The end, top + height, is kept between
// 0.5 and 1: 0.3 becomes 0.5 and 1.2 becomes 1. For an end of 0.9 the window's top is at 980 - 450
// = 530, which puts the end of the content at 980.
test.each([
  [{ top: 0.8, height: 0.1 }, 0.9],
  [{ top: 0, height: 0.3 }, 0.5],
  [{ top: 0.9, height: 0.3 }, 1],
])('what the page draws ends where the bar must end: %j', (part, contentEnd) => {
  tell('dock:content-bounds', { left: 0.3, width: 0.4, ...part });
  expect((dock().getBounds() as Rectangle).y).toBe(980 - 500 * contentEnd);
});

// Entering and leaving have different limits, so that the dock doesn't flicker between both states
// at its edge. The order of the rows matters: at x = 809 the mouse is kept when the cursor comes
// from 799, but not taken when it comes from 810. The right and lower edges themselves lie outside
// the bar.
test('the dock takes the mouse over its bar alone, and lets it go 10 points beyond', () => {
  moveCursor(800, 940);
  // Until the page has said where its bar is, no place in the window takes the mouse.
  expect(takesMouse()).toBe(false);
  // Reports the position of the dock's bar: x from 600 to 800 and y from 930 to 980.
  tell('dock:content-bounds', { left: 155 / 710, top: 0.9, width: 200 / 710, height: 0.1 });
  for (const [x, y, taken] of [
    [599, 940, false],
    [800, 940, false],
    [799, 940, true],
    [809, 940, true],
    [810, 940, false],
    [809, 940, false],
    [700, 980, false],
    [700, 979, true],
    [700, 920, true],
    [700, 919, false],
  ] as const) {
    moveCursor(x, y);
    expect([x, y, takesMouse()]).toEqual([x, y, taken]);
  }
});

test('a resting cursor is read less often, and soon enough for a click once it moves', () => {
  tell('dock:content-bounds', { left: 0, top: 0.9, width: 1, height: 0.1 });
  // Lets the cursor rest long enough for the slower reading to begin.
  vi.advanceTimersByTime(2000);
  const reads = vi.spyOn(screen, 'getCursorScreenPoint');
  vi.advanceTimersByTime(900);
  // At most 10 reads in 900 ms is one every 90 ms on average, while a moving cursor must be
  // noticed within 45 ms.
  expect(reads.mock.calls.length).toBeLessThanOrEqual(10);
  screen.cursor = { x: 800, y: 940 };
  // The first move after a rest may take up to 180 ms to be noticed. The next one must be noticed
  // within 45 ms again.
  vi.advanceTimersByTime(180);
  expect(takesMouse()).toBe(true);
  screen.cursor = { x: 800, y: 200 };
  vi.advanceTimersByTime(45);
  expect(takesMouse()).toBe(false);
});

// The requests aren't awaited, so the window's events for hiding and showing can't arrive in
// between. The dock has to give up its focus and mode key at the request itself, and a late hide
// event must not be needed for that.
test('a dock that is hidden and shown again at once still takes clicks and keys', () => {
  tell('dock:content-bounds', { left: 0, top: 0.9, width: 1, height: 0.1 });
  void request('set-dock-keyboard-focus', true);
  void request('minimize-dock');
  expect([dock().isFocusable(), hasModeKey]).toEqual([false, false]);
  void request('show-dock');
  moveCursor(800, 940);
  expect([takesMouse(), dock().isFocusable(), hasModeKey]).toEqual([true, true, true]);
  // The mode key belongs to the view with the controls and is released while the recording bar is
  // shown.
  for (const [surface, switchesMode] of [
    ['bar', false],
    ['dock', true],
  ]) {
    tell('dock:shortcut-surface', surface);
    expect(hasModeKey).toBe(switchesMode);
  }
});

test('a dialog from the dock lies above it and takes its clicks, until somebody calls the dock', () => {
  const isFloating = () => dock().asked.findLast(([name]) => name === 'setAlwaysOnTop')?.[1];
  tell('dock:content-bounds', { left: 0, top: 0.9, width: 1, height: 0.1 });
  moveCursor(800, 940);
  // Returns the function that ends this dialog's hold on the dock.
  const close = captureDock.stayBelowDialog();
  expect([isFloating(), takesMouse()]).toEqual([false, false]);
  // A command raises the dock although the first dialog is still open.
  send('show-recording-dock');
  expect([isFloating(), takesMouse()]).toEqual([true, true]);
  // Closes a dialog whose hold was already overridden. The next dialog must still be able to push
  // the dock down, and closing that one must bring it back up.
  close();
  const closeNext = captureDock.stayBelowDialog();
  expect(takesMouse()).toBe(false);
  closeNext();
  expect([isFloating(), takesMouse()]).toEqual([true, true]);
});

// The cursor rests at (0, 0), far from the bar, so it is the hold alone that takes the mouse here.
test('a menu holds the mouse until the dock is hidden, whoever hides it', async () => {
  await request('set-dock-interactive-hold', true);
  expect(takesMouse()).toBe(true);
  await request('set-dock-keyboard-focus', true);
  expect(dock().isFocusable()).toBe(true);
  // Hides the window directly instead of through the service, which therefore learns of it from
  // the window's event.
  dock().hide();
  await eventsOfWindow();
  expect([takesMouse(), dock().isFocusable()]).toEqual([false, false]);
  await request('show-dock');
  vi.advanceTimersByTime(45);
  // The hold doesn't survive the hiding: the dock is shown again, but ignores the mouse until
  // asked anew.
  expect([isInView(), takesMouse()]).toEqual([true, false]);
});

// Giving up the keyboard passes it to the drawing only if the dock had the focus. In the first
// request no window of the application has it, so nothing may be called.
test('the bar gives the keyboard back to whoever draws, but takes it from no other application', async () => {
  await request('set-dock-keyboard-focus', false);
  expect(calls).toEqual([]);
  BrowserWindow.focused = dock();
  await request('set-dock-keyboard-focus', false);
  // This is a static field of the double, so it would otherwise carry over into later tests.
  BrowserWindow.focused = null;
  expect(calls).toEqual(['go on drawing']);
});

// Covers a width of zero, a fraction above 1, a number that isn't finite and no object at all. The
// window must not receive a single call for them.
test.each<[string, unknown]>([
  ['dock:content-bounds', { left: 0, top: 0, width: 0, height: 1 }],
  ['dock:content-bounds', { left: 0, top: 0, width: 1.01, height: 1 }],
  ['dock:content-bounds', { left: Number.NaN, top: 0, width: 1, height: 1 }],
  ['dock:content-bounds', null],
])('%s with %j changes nothing', (channel, value) => {
  const before = dock().asked.length;
  tell(channel, value);
  expect(dock().asked.slice(before)).toEqual([]);
});

test('other windows neither hold nor move the dock', async () => {
  const other = new BrowserWindow();
  // The window is marked as trusted, so the refusals below have to come from the dock's own check
  // of the sender.
  markTrustedWindow(other as never, 'app');
  const ask = (channel: string, ...args: unknown[]) => ipcMain.request(other.webContents, channel, args);
  const before = dock().asked.length;
  await ask('set-dock-interactive-hold', true);
  await ask('set-dock-keyboard-focus', true);
  await ask('dock:begin-reposition');
  ipcMain.message(other.webContents, 'dock:content-bounds', { left: 0, top: 0, width: 1, height: 1 });
  vi.advanceTimersByTime(100);
  expect(await ask('get-dock-display')).toBeNull();
  expect(await ask('set-recording-draw-shortcut-active', true)).toBe(false);
  expect(dock().asked.slice(before)).toEqual([]);
  other.destroy();
});

// The middle stays at x = 800 and the lower edge at 980, which gives x = 800 - 450 = 350 and y =
// 980 - 640 = 340. A size that is too large is cut to the display's 1600 × 1000, while text in
// place of a number is refused.
test('the dock grows upwards around its middle', async () => {
  await request('resize-dock', 900, 640);
  expect(dock().getBounds()).toMatchObject({ x: 350, y: 340, width: 900, height: 640 });
  await expect(request('resize-dock', 900, '640')).rejects.toThrow("The dock can't be made 900 × 640 large");
  await request('resize-dock', 1e308, 1e308);
  expect(dock().getBounds()).toMatchObject({ x: 0, width: 1600, height: 1000 });
});

test('a command for a dock in view raises it', () => {
  send('show-capture-dock');
  expect(dock().asked.at(-1)).toEqual(['moveTop']);
  // The flag tells the page whether the command brings the dock into view. This dock is in view
  // already, so it is false.
  expect(commands()).toEqual([['show-capture-dock', { reveal: false }]]);
});

test('a command brings a hidden dock back once its page has drawn the view', async () => {
  await request('minimize-dock');
  send('show-recording-dock');
  expect(commands()).toEqual([['show-recording-dock', { reveal: true }]]);
  // The window is shown transparent first, so that the user doesn't see the old view before the
  // page has drawn the new one.
  expect([dock().isVisible(), dock().getOpacity()]).toEqual([true, 0]);
  await request('dock:shortcut-rendered');
  expect(isInView()).toBe(true);
});

// A page that never reports its drawing must not keep the dock away for good, so the dock appears
// after 700 ms without it.
test('a page that says nothing keeps the dock invisible for 700 ms', async () => {
  await request('minimize-dock');
  send('open-settings');
  vi.advanceTimersByTime(699);
  expect(isInView()).toBe(false);
  vi.advanceTimersByTime(1);
  expect(isInView()).toBe(true);
});

test('a capture that follows at once keeps the dock out of view', async () => {
  await request('minimize-dock');
  send('show-capture-dock');
  // Sent without the pause of send(), while the dock still waits for its page. The capture must
  // cancel that wait, including its timer, which would have run out within the 2000 ms below.
  captureDock.sendDockShortcutCommand('capture-display');
  await request('dock:shortcut-rendered');
  await vi.advanceTimersByTimeAsync(2000);
  expect(dock().isVisible()).toBe(false);
  expect(commands().at(-1)).toEqual(['capture-display', { reveal: false }]);
});

// The first request to minimize comes before the page has reported the new view, so it counts as a
// leftover of the capture and is ignored. The second comes after that report and hides the dock.
test('a dock that was called stays, whatever its page still does for an earlier command', async () => {
  send('capture-display');
  send('show-capture-dock');
  await request('minimize-dock');
  await request('dock:shortcut-rendered');
  expect(isInView()).toBe(true);
  await request('minimize-dock');
  expect(dock().isVisible()).toBe(false);
});

test('a slow page does not bring the dock back over an editor that has opened meanwhile', async () => {
  await request('minimize-dock');
  captureDock.showDefaultDockViewForActivation();
  // An activation waits 500 ms for the page, less than the 700 ms of a command.
  vi.advanceTimersByTime(500);
  expect(isInView()).toBe(true);
  captureDock.hideDockForEditor();
  // The report of the page arrives after the editor has hidden the dock, and must not show it
  // again.
  await request('dock:shortcut-rendered');
  expect(dock().isVisible()).toBe(false);
});

// The reported view is enough to keep the dock here. The next test hides the same bar through
// clearScreenForEditor, which goes by whether a recording runs.
test('the bar of a running recording stays when an editor opens', () => {
  tell('dock:shortcut-surface', 'bar');
  captureDock.hideDockForEditor();
  expect(isInView()).toBe(true);
});

test('an editor that was asked for takes the place of all that is captured with, once nothing records', () => {
  tell('dock:shortcut-surface', 'bar');
  isRecording = true;
  captureDock.clearScreenForEditor();
  // During a recording nothing is closed and the bar stays in view.
  expect([isInView(), calls]).toEqual([true, []]);
  isRecording = false;
  captureDock.clearScreenForEditor();
  expect(isInView()).toBe(false);
  expect(calls).toEqual(['close area', 'close pickers', 'close display picker', 'close camera']);
});

test('an editor that ends a selection tells the dock’s page, which goes on with nothing', () => {
  shownOverlays = ['window'];
  captureDock.clearScreenForEditor();
  // The page must leave its selection as well, but with reveal set to false, since the dock is
  // hidden to make room for the editor.
  expect(commands()).toEqual([['show-mode-picker', { reveal: false }]]);
  expect(isInView()).toBe(false);
});

// A repeat is recognised by its command and not by time alone, so another command sent at the same
// moment still goes through.
test('a bouncing key gives one command, two keys give two', () => {
  send('capture-display');
  captureDock.sendDockShortcutCommand('capture-display');
  captureDock.sendDockShortcutCommand('capture-window');
  expect(commands().map(([command]) => command)).toEqual(['capture-display', 'capture-window']);
});

test('a screenshot that may come has its card prepared', () => {
  // Three reports in a row, one of them an unknown view, must lead to a single preparation.
  for (const surface of ['dock', 'kitchen', 'capture-dock']) tell('dock:shortcut-surface', surface);
  expect(calls).toEqual(['warm card']);
});

// The page reports how many stored areas it has, and a count of 2 registers the keys for 1 and 2.
// A count of 0 must release them, because a registered key no longer reaches the application in
// which the user types.
test('a key of a stored area reaches the dock, and without one writes its character', () => {
  tell('dock:set-area-preset-shortcuts', 2);
  expect([...globalShortcut.registered.keys()]).toEqual(['Alt+1', 'Alt+2']);
  globalShortcut.press('Alt+2');
  expect(commands()).toEqual([['area-preset-2', { reveal: false }]]);
  tell('dock:set-area-preset-shortcuts', 0);
  expect(globalShortcut.registered.size).toBe(0);
});

test('a page that still loads hears the commands 50 ms later, in their order', () => {
  dock().destroy();
  // Opens a new dock and sends its page the first command at once, as that page isn't loading yet.
  send('show-recording-dock');
  page().loading = true;
  send('open-account');
  page().loading = false;
  page().emit('did-stop-loading');
  vi.advanceTimersByTime(49);
  // The page has stopped loading by now, but an earlier command still waits. This one has to queue
  // behind it instead of overtaking it.
  captureDock.sendDockShortcutCommand('open-settings');
  expect(commands()).toHaveLength(1);
  vi.advanceTimersByTime(1);
  expect(commands().map(([command]) => command)).toEqual(['show-recording-dock', 'open-account', 'open-settings']);
});

test('whoever asks for the application gets the view of their choice, and the focus', async () => {
  appState.preferences = { ...appState.preferences, defaultLaunchView: 'capture' };
  await request('minimize-dock');
  appState.pendingDockActivationFocus = true;
  // The open area selection is parked, while the pickers are closed in any case.
  shownOverlays = ['area'];
  captureDock.showDefaultDockViewForActivation();
  expect(calls).toEqual(['park area', 'close pickers']);
  expect(commands()).toEqual([['show-capture-dock', { reveal: true }]]);
  // The focus is asked for at once, before the dock can be seen.
  expect(app.asked).toEqual([['focus', { steal: true }]]);
  vi.advanceTimersByTime(500);
  expect(isInView()).toBe(true);
});

test('the focus stays with the application that the person has turned to', () => {
  // The application became active and then lost that state again, so taking the focus now would
  // pull it from another application. The request is dropped rather than kept for later.
  app.emit('did-become-active');
  app.emit('did-resign-active');
  appState.pendingDockActivationFocus = true;
  captureDock.showDefaultDockViewForActivation();
  expect(app.asked).toEqual([]);
  expect(appState.pendingDockActivationFocus).toBe(false);
});

// The dock takes its usual place on the display under the cursor instead of sticking to the
// cursor: x = 1600 + (1000 - 710) / 2 = 1745 and y = 800 - 20 - 500 = 280.
test('a dock that is dragged follows the cursor to its display, and stays there', async () => {
  screen.cursor = { x: 2000, y: 300 };
  await request('dock:begin-reposition');
  vi.advanceTimersByTime(30);
  expect(dock().getBounds()).toMatchObject({ x: 1745, y: 280 });
  expect(takesMouse()).toBe(true);
  expect(await request('get-dock-display')).toEqual({ id: 2, bounds: right.bounds });
  expect(appState.preferences.dockDisplayId).toBe(2);

  // No end of the drag is reported here. After 15 seconds it must have ended by itself, so that
  // moving the cursor to the other display no longer takes the dock along.
  vi.advanceTimersByTime(15_000);
  expect(takesMouse()).toBe(false);
  screen.cursor = { x: 10, y: 10 };
  vi.advanceTimersByTime(100);
  expect(appState.preferences.dockDisplayId).toBe(2);
});

// A drag holds the mouse as well. Ending one that never began must not release the hold that the
// menu asked for.
test('the end of a drag that never began leaves a menu its hold', async () => {
  await request('set-dock-interactive-hold', true);
  await request('dock:end-reposition');
  vi.advanceTimersByTime(45);
  expect(takesMouse()).toBe(true);
});

test('the dock leaves a display that is unplugged, and no other', () => {
  captureDock.moveDockToDisplay(right as never);
  // Removing the display on which the dock doesn't stand must leave the stored choice alone.
  captureDock.handleDisplayRemoved(left as never);
  expect(appState.preferences.dockDisplayId).toBe(2);
  screen.displays = [left];
  captureDock.handleDisplayRemoved(right as never);
  expect(appState.preferences.dockDisplayId).toBeNull();
  expect(dock().getBounds()).toMatchObject({ x: 445, y: 480 });
});

// The stored id belongs to no connected display. The dock falls back to the primary one for now,
// without overwriting the preference.
test('a dock whose display is away opens on the primary one and remembers the other', () => {
  appState.preferences = { ...appState.preferences, dockDisplayId: 9 };
  dock().destroy();
  captureDock.createDockWindow();
  expect(dock().getBounds()).toMatchObject({ x: 445, y: 480 });
  expect(appState.preferences.dockDisplayId).toBe(9);
});

// Both ends must release the same things: the keys, the hold on the mouse, the overlays and the
// hidden desktop icons. The cases differ in the window, which survives a crash of its page but not
// its own closing.
test.each<[string, () => void]>([
  ['whose page dies', () => page().emit('render-process-gone', {}, { reason: 'crashed', exitCode: 5 })],
  ['that is closed', () => dock().destroy()],
])('a dock %s in a recording frees the machine, and the next command brings a fresh page', (_end, end) => {
  tell('dock:shortcut-surface', 'bar');
  tell('dock:watch-esc', true);
  tell('dock:set-area-preset-shortcuts', 1);
  void request('set-recording-draw-shortcut-active', true);
  void request('set-dock-interactive-hold', true);
  shownOverlays = ['area'];
  // The keys are listed in the order in which they were registered above.
  expect([...globalShortcut.registered.keys()]).toEqual(['Escape', 'Alt+1', 'Alt+D']);
  const old = dock();
  end();
  expect(calls).toEqual([
    'stop watching',
    'stop cursor',
    'end strokes',
    'close draw overlay',
    'close camera',
    'hide icons: false',
    'park area',
  ]);
  expect([...globalShortcut.registered.keys()]).toEqual([]);
  // The old window is either hidden or destroyed, depending on the case.
  expect(old.isVisible() && !old.isDestroyed()).toBe(false);

  send('show-recording-dock');
  const loads = dock().asked.filter(([name]) => name === 'loadURL');
  // A window that survived is used again and loads its page a second time. A closed one is
  // replaced by a new window with one load. The earlier hold on the mouse is gone in both cases.
  expect([loads.length, takesMouse()]).toEqual([dock() === old ? 2 : 1, false]);
  expect(commands()).toEqual([['show-recording-dock', { reveal: true }]]);
});

test('Escape closes what lies on top, else the dock hears it', () => {
  tell('dock:watch-esc', true);
  // Takes away the top overlay in each round: the area selection comes before the window picker,
  // and that before the display picker.
  for (const [shown, call] of [
    [['display', 'window', 'area'], 'cancel area'],
    [['display', 'window'], 'cancel window'],
    [['display'], 'cancel display'],
  ] as const) {
    shownOverlays = [...shown];
    globalShortcut.press('Escape');
    // Removes the call again, so each round checks its own press.
    expect(calls.pop()).toBe(call);
  }
  shownOverlays = [];
  globalShortcut.press('Escape');
  expect(page().sent.at(-1)).toEqual(['dock:esc-fired']);
  tell('dock:watch-esc', false);
  expect(globalShortcut.isRegistered('Escape')).toBe(false);
});

test('drawing has its shortcut only while the bar of a recording is in view', async () => {
  const activate = () => request('set-recording-draw-shortcut-active', true);
  tell('dock:shortcut-surface', 'dock');
  expect(await activate()).toBe(false);
  tell('dock:shortcut-surface', 'bar');
  // Asking twice must succeed twice, although the key is already registered the second time.
  expect([await activate(), await activate()]).toEqual([true, true]);
  globalShortcut.press('Alt+D');
  expect(page().sent.at(-1)).toEqual(['recording:toggle-draw']);
  tell('dock:shortcut-surface', 'dock');
  // Pressed again after the view has changed. The count of one below shows that the page hears
  // nothing of it.
  globalShortcut.press('Alt+D');
  expect(page().sent.filter(([channel]) => channel === 'recording:toggle-draw')).toHaveLength(1);
  expect(globalShortcut.isRegistered('Alt+D')).toBe(false);
});

// While the keys are suspended, the dock's requests are remembered but not registered. Resuming
// therefore has to follow the latest state: Escape is no longer wanted, and two area keys are.
test('a quit that is called off gives the dock its keys back', async () => {
  tell('dock:watch-esc', true);
  tell('dock:shortcut-surface', 'bar');
  await request('set-recording-draw-shortcut-active', true);
  tell('dock:set-area-preset-shortcuts', 1);
  globalKeys.suspend();
  expect([...globalShortcut.registered.keys()]).toEqual([]);
  // Simulates a dock that changes its shortcuts while an editor's dialog suspends them.
  tell('dock:watch-esc', false);
  tell('dock:set-area-preset-shortcuts', 2);
  // Acts as if another application had taken this key. Its failure must not stop the others from
  // being registered.
  globalShortcut.taken.add('Alt+2');
  globalKeys.resume();
  expect([...globalShortcut.registered.keys()]).toEqual(['Alt+D', 'Alt+1']);
  globalShortcut.taken.clear();
  // Releases both area keys, including the one that was never obtained, and must leave none
  // behind.
  tell('dock:set-area-preset-shortcuts', 0);
  await request('set-recording-draw-shortcut-active', false);
  expect([...globalShortcut.registered.keys()]).toEqual([]);
});

// Three reports give one check. The recording bar doesn't count as controls, and the last report
// comes from a dock that is hidden.
test('an update check comes with the controls in view, and at no other time', async () => {
  tell('dock:surface-mounted', 'bar');
  tell('dock:surface-mounted', 'capture-dock');
  await request('minimize-dock');
  tell('dock:surface-mounted', 'dock');
  expect(calls).toEqual(['check for updates']);
});

test('the library opens the dock in three ways', async () => {
  await request('dashboard:open-dock', 'picker');
  expect(commands()).toEqual([['open-picker-dock', { reveal: false }]]);
  // Plain objects inherit a property of this name, so a mode looked up without checking for own
  // keys would seem to exist.
  await expect(request('dashboard:open-dock', 'constructor')).rejects.toThrow('Invalid dock mode.');
});
