/*
 * Exercises the application menu and the status menu through doubles of Electron and of a few
 * services. Each look at the application menu builds it anew, so a test changes the shared state
 * or the displays first, and then reads labels or clicks an item by its label. Outcomes are read
 * from what the doubles recorded, such as window bounds, messages to pages and open status icons.
 * The flags, preferences and displays are reset before each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createDefaultAppPreferences } from '#contracts/application/preferences';
import type { RecoverySummary } from '#contracts/editing/editor-launch';
import { appState, appWindows } from '../../app-state';
import { app, BrowserWindow, dialog, Menu, nativeImage, screen, Tray } from '../../testing/electron-double';
import { providePartialServices } from '../../testing/provide-partial-services';
import { temporaryFolder } from '../../testing/temporary-folder';
import { buildApplicationMenu } from './application-menu';
import { createStatusMenu, refreshStatusMenu, removeStatusMenu } from './status-menu';

const moveDockToDisplay = vi.fn();
const sendDockShortcutCommand = vi.fn();
let recoverable: RecoverySummary | null = null;
let editors: unknown[] = [];
// The functions read `editors` and `recoverable` when they are called, so a test can reassign
// these variables after this setup.
providePartialServices({
  editorWindows: { isEditorWindow: (window) => editors.includes(window) },
  captureDock: { moveDockToDisplay, sendDockShortcutCommand },
  editorRecovery: { getLatestSummary: () => recoverable },
});

/**
 * The work area has only an `x` equal to the id, so a window moved to display 2 is recognizable by
 * the bounds `{ x: 2 }`.
 */
const display = (id: number, changes: object) => ({ id, label: '', internal: false, workArea: { x: id }, ...changes });
const items = () => {
  buildApplicationMenu();
  return Menu.application?.items ?? [];
};
/**
 * Does nothing if no item has the label, so a test must check an effect of the click.
 */
const click = (label: string) => Menu.find(items(), label)?.click?.();

beforeEach(() => {
  vi.stubEnv('LUMAREK_PLATFORM', 'darwin');
  app.paths.userData = temporaryFolder();
  appState.isDev = false;
  appState.crashTestsEnabled = false;
  appState.preferences = createDefaultAppPreferences(false);
  screen.displays = [display(1, {}), display(2, {})];
});
afterEach(() => {
  for (const window of BrowserWindow.getAllWindows()) window.destroy();
  BrowserWindow.focused = null;
  vi.unstubAllEnvs();
});

test('development and crash-test items are kept from the users', () => {
  const developmentItems = ['reload', 'toggleDevTools', 'Always Open Export Telemetry DevTools', 'Test Crash'];
  const listed = () => developmentItems.filter((label) => Menu.labels(items()).includes(label));
  expect(listed()).toEqual([]);
  appState.crashTestsEnabled = true;
  expect(listed()).toEqual(['Test Crash']);
  appState.isDev = true;
  expect(listed()).toEqual(developmentItems);
});

test('displays are offered by name as soon as there are two', () => {
  screen.displays = [display(1, { label: 'Color LCD', internal: true })];
  expect(Menu.find(items(), 'Move to Display')).toEqual({ label: 'Move to Display', enabled: false });
  // A label of only spaces counts as missing and gives `Display 2`, while ` Studio ` is trimmed.
  // The internal display is called `Built-in Display` despite its label `Color LCD`.
  screen.displays = [...screen.displays, display(2, { label: ' ' }), display(3, { label: ' Studio ' })];
  const offered = Menu.find(items(), 'Move to Display')?.submenu ?? [];
  expect(Menu.labels(offered)).toEqual(['Built-in Display', 'Display 2', 'Studio']);
});

test('the focused editor moves to the chosen display; with the library focused, the dock does', () => {
  const editor = new BrowserWindow();
  const dock = new BrowserWindow();
  const library = new BrowserWindow();
  Object.assign(appWindows, { recordingEditor: editor, dock, library });
  dock.show();

  BrowserWindow.focused = editor;
  click('Display 2');
  expect(editor.getBounds()).toEqual({ x: 2 });
  expect(moveDockToDisplay).not.toHaveBeenCalled();

  BrowserWindow.focused = library;
  click('Display 2');
  expect(moveDockToDisplay).toHaveBeenCalledWith(screen.displays[1]);
  expect(library.asked).toEqual([]);
});

test('"Undo" is for the history of a focused editor, and elsewhere for the field that is typed in', () => {
  const [editor, nextEditor, library] = [new BrowserWindow(), new BrowserWindow(), new BrowserWindow()];
  const undoTyping = vi.fn();
  editors = [editor, nextEditor];
  // Simulates an editor that is still opening and invisible.
  Object.assign(appWindows, { recordingEditor: nextEditor, library });
  // Both windows get the same mock, so a call from either shows up: none is allowed while the
  // editor has the focus, and exactly one with the library.
  for (const { webContents } of [editor, library]) Object.assign(webContents, { undo: undoTyping });

  BrowserWindow.focused = editor;
  click('Undo');
  expect(editor.webContents.sent).toEqual([['editor:edit-command', 'undo']]);
  expect([...nextEditor.webContents.sent, ...undoTyping.mock.calls]).toEqual([]);

  BrowserWindow.focused = library;
  click('Undo');
  expect(undoTyping).toHaveBeenCalledOnce();
  expect(library.webContents.sent).toEqual([]);
});

test('crashing an editor on purpose needs an editor and a yes', async () => {
  // Replaces the real `process.kill`, which would otherwise send a signal to whatever process has
  // the double's number.
  const kill = vi.spyOn(process, 'kill').mockImplementation(() => true);
  appState.crashTestsEnabled = true;
  click('Active Editor Renderer');
  expect(dialog.errorBoxes.at(-1)?.[0]).toBe('No Editor Open');

  appWindows.captureEditor = new BrowserWindow() as never;
  // Answer 1 declines and answer 0 confirms. Both rounds together may lead to a single kill, so
  // the declined one must crash nothing.
  for (const response of [1, 0]) {
    dialog.answers.push({ response });
    click('Active Editor Renderer');
    // Waits long enough to notice an unwanted crash.
    await new Promise((resolve) => setTimeout(resolve, 80));
  }
  await vi.waitFor(() => expect(kill.mock.calls).toEqual([[4321, 'SIGTRAP']]));
  kill.mockRestore();
});

test('the status menu offers an interrupted editor while there is one, and never brings its icon back', () => {
  const labels = () => [...Tray.open].map(({ menu }) => Menu.labels(menu?.items ?? []).slice(0, 2));
  // Without an icon, a refresh must not create one.
  refreshStatusMenu();
  expect(labels()).toEqual([]);
  // The failed load must throw before an icon is created, and must not prevent the successful
  // attempt below.
  nativeImage.canLoad = false;
  expect(createStatusMenu).toThrow(/^Unable to load the Lumarek menu bar icon at .*lumarek-logoTemplate.png$/);
  expect(labels()).toEqual([]);
  nativeImage.canLoad = true;
  createStatusMenu();
  expect(labels()).toEqual([['Open dock', 'Record display']]);
  recoverable = { sessionId: 's1' } as RecoverySummary;
  refreshStatusMenu();
  expect(labels()).toEqual([['Continue Editing', 'Open dock']]);
  // The interrupted session still exists here, so the refresh would have something to show, yet no
  // icon may return.
  removeStatusMenu();
  refreshStatusMenu();
  expect(labels()).toEqual([]);
});
