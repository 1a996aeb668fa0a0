/*
 * Checks which global shortcuts are registered, which commands they send and which keys are
 * reported as blocked. Electron's shortcut registry is a double in which a test can press keys or
 * mark them as taken by another application, and fake command line tools supply the system's own
 * shortcut settings. The style is read from the preferences, so a test that changes it registers
 * the shortcuts again before it checks the keys. The shortcuts keep their state between tests, and
 * the setup therefore resets the style, the taken keys and the mode key.
 */
import { writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createDefaultAppPreferences, type GlobalShortcutStyle } from '#contracts/application/preferences';
import type { GlobalShortcutStatus } from '#contracts/capture/permissions';
import { appState } from '../../app-state';
import { markTrustedWindow } from '../../shell/ipc/trusted-senders';
import { BrowserWindow, globalShortcut, ipcMain, shell } from '../../testing/electron-double';
import { provideTool } from '../../testing/provide-helper';
import { temporaryFolder } from '../../testing/temporary-folder';
import { replaceNeighbours } from '../testing/replace-neighbours';
import { globalShortcuts, registerGlobalShortcutChannels } from './global-shortcuts';

/**
 * Filled by the replaced dock. It is emptied in place, because the replacement holds on to this
 * very array.
 */
const commands: string[] = [];
let isAuthorized: boolean;
const window = new BrowserWindow();

registerGlobalShortcutChannels();
markTrustedWindow(window as never, 'app');
replaceNeighbours({
  captureDock: { sendDockShortcutCommand: (command) => void commands.push(command) },
  shell: { isFullyAuthorized: () => isAuthorized },
});

const request = (channel: string) => ipcMain.request(window.webContents, channel);
/**
 * Changes the preference only. Registered keys stay as they are until registerDockGlobalShortcuts
 * runs.
 */
const setStyle = (globalShortcutStyle: GlobalShortcutStyle) => {
  appState.preferences = { ...createDefaultAppPreferences(false), globalShortcutStyle };
};

/** Installs fake system tools that return these settings of the system's own shortcuts. */
function provideSettings(hotKeys: object | null, wait = 'true'): void {
  // Each call uses a folder of its own, so a tool that is still running keeps its script when a
  // test provides new settings.
  const folder = temporaryFolder();
  // With null as the settings, this yields the text "null", which stands for unreadable settings.
  const settings = JSON.stringify(hotKeys && { AppleSymbolicHotKeys: hotKeys });
  // Answers only to the exact arguments expected, after the wait command has ended. The default
  // "true" ends at once.
  provideTool(folder, 'defaults', `${wait}; [ "$*" = "export com.apple.symbolichotkeys -" ] && echo '${settings}'`);
  // Passes its input through, as the fake settings are JSON already.
  provideTool(folder, 'plutil', `[ "$*" = "-convert json -o - -" ] && cat`);
}

beforeEach(() => {
  vi.stubEnv('LUMAREK_PLATFORM', 'darwin');
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  isAuthorized = true;
  commands.length = 0;
  globalShortcut.taken.clear();
  setStyle('option');
  // Undoes a test that has left the mode key inactive.
  globalShortcuts.setModeKeyActive(true);
});
afterEach(() => {
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

test('each style has its keys for the five commands', () => {
  // Returns a copy, since the shared array is emptied again on the next press.
  const press = (...accelerators: string[]) => {
    commands.length = 0;
    accelerators.forEach(globalShortcut.press);
    return [...commands];
  };
  globalShortcuts.registerDockGlobalShortcuts();
  // The position matters: digit 1 sends the first command below and digit 5 the last.
  const byDigit = [1, 2, 3, 4, 5];
  const expected = [
    'show-recording-dock',
    'show-capture-dock',
    'capture-display',
    'capture-area-select',
    'show-mode-picker',
  ];
  expect(press(...byDigit.map((digit) => `Alt+Shift+${digit}`))).toEqual(expected);

  setStyle('command');
  globalShortcuts.registerDockGlobalShortcuts();
  expect(press(...byDigit.map((digit) => `Command+Shift+${digit}`))).toEqual(expected);
  // Five and not ten: changing the style must release the keys of the former one.
  expect(globalShortcut.registered.size).toBe(5);

  // Registering again without the authorization removes the existing shortcuts and adds none.
  isAuthorized = false;
  globalShortcuts.registerDockGlobalShortcuts();
  expect(globalShortcut.registered.size).toBe(0);
});

test('the key that writes "[" on a French keyboard is taken only while the dock is in view', async () => {
  const takes = (accelerator: string) => globalShortcut.registered.has(accelerator);
  const blocked = async () => ((await request('global-shortcut:get-status')) as GlobalShortcutStatus).blocked;
  globalShortcuts.registerDockGlobalShortcuts();
  globalShortcuts.setModeKeyActive(false);
  // The key given up on purpose must not be listed as blocked.
  expect([takes('Alt+Shift+5'), takes('Alt+Shift+1'), await blocked()]).toEqual([false, true, []]);
  // Registering everything again must respect that the mode key is inactive.
  globalShortcuts.registerDockGlobalShortcuts();
  expect([takes('Alt+Shift+5'), await blocked()]).toEqual([false, []]);

  // Another application takes the key in the meantime. The conflict is reported while the dock
  // needs the key and is dropped once the key is inactive again.
  globalShortcut.taken.add('Alt+Shift+5');
  globalShortcuts.setModeKeyActive(true);
  expect(await blocked()).toEqual(['Alt+Shift+5']);
  globalShortcuts.setModeKeyActive(false);
  expect(await blocked()).toEqual([]);
  globalShortcut.taken.clear();
  globalShortcuts.setModeKeyActive(true);
  expect(takes('Alt+Shift+5')).toBe(true);

  // The command style keeps its fifth key even when the mode key is inactive.
  setStyle('command');
  globalShortcuts.registerDockGlobalShortcuts();
  globalShortcuts.setModeKeyActive(false);
  expect(takes('Command+Shift+5')).toBe(true);
});

test('a key that another application owns is told, and the others work', async () => {
  globalShortcut.taken.add('Alt+Shift+2');
  globalShortcuts.registerDockGlobalShortcuts();
  expect(await request('global-shortcut:get-status')).toEqual({ style: 'option', blocked: ['Alt+Shift+2'] });
  // One failure among the five must not stop the rest from being registered.
  expect(globalShortcut.registered.size).toBe(4);
});

const all = ['Command+Shift+3', 'Command+Shift+4', 'Command+Shift+5'];
// Settings without an entry, or that cannot be read, count as switched on. Both booleans and the
// numbers 0 and 1 occur as values: in the third row only entry 30 is on, which blocks
// Command+Shift+4.
test.each([
  ['never changed', {}, all],
  ['all off', { 28: { enabled: false }, 30: { enabled: 0 }, 184: { enabled: false } }, []],
  ['one on, as a number', { 28: { enabled: false }, 30: { enabled: 1 }, 184: { enabled: false } }, [all[1]]],
  ['unreadable', null, all],
])('the system’s own screenshot shortcuts, %s, block ours of the same keys', async (_state, hotKeys, blocked) => {
  provideSettings(hotKeys);
  setStyle('command');
  const status = { style: 'command', blocked };
  expect(await request('global-shortcut:recheck')).toEqual(status);
  // A recheck also sends the status to the window, besides answering the request.
  expect(window.webContents.sent.at(-1)).toEqual(['global-shortcut:status-updated', status]);

  // The option style uses other keys, so the same system settings block none of them.
  setStyle('option');
  expect(await request('global-shortcut:get-status')).toEqual({ style: 'option', blocked: [] });
});

test('conflicts that are read late say nothing about the other style', async () => {
  provideSettings({});
  setStyle('command');
  // Not awaited yet, so that the style changes while the settings are still being read. The answer
  // has to fit the style at its end, not at its start.
  const status = request('global-shortcut:recheck');
  setStyle('option');
  expect(await status).toEqual({ style: 'option', blocked: [] });
});

test('a read that began before the system’s shortcuts were off does not bring them back', async () => {
  const end = path.join(temporaryFolder(), 'end');
  // This first read hangs until the marker file exists, which lets a later read overtake it.
  provideSettings({}, `until [ -e '${end}' ]; do sleep 0.02; done`);
  setStyle('command');
  // Starts the slow read, whose settings would block all three keys.
  const early = request('global-shortcut:get-status');
  const off = { enabled: false };
  provideSettings({ 28: off, 30: off, 184: off });
  const free = { style: 'command', blocked: [] };
  // The newer read finishes first and finds the system's shortcuts off.
  expect(await request('global-shortcut:recheck')).toEqual(free);
  // Releases the slow read. Its outdated result must not replace the newer one, not even in its
  // own answer.
  writeFileSync(end, '');
  expect(await early).toEqual(free);
});

test('the system opens its settings of the keyboard', async () => {
  await request('system:open-keyboard-shortcut-settings');
  // The double only records what would have been opened.
  expect(shell.opened).toEqual(['x-apple.systempreferences:com.apple.Keyboard-Settings.extension']);
});
