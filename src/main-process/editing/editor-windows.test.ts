/*
 * Drives editor windows through closing, crashing, hiding and quitting, with Electron doubles and
 * fake timers. Each test starts with one open capture editor and plays its page: it reads the
 * token from a message that was sent to the page and replies over `ipcMain` with the same token.
 * The second argument of `endSession` then tells why the editor ended, and so whether its work
 * stays recoverable.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { EditorKind } from '#contracts/editing/editor-launch';
import { appState, appWindows } from '../app-state';
import { BrowserWindow, ipcMain } from '../testing/electron-double';
import { providePartialServices } from '../testing/provide-partial-services';
import { closeEditorWindow, hideUntilClosed, openEditorWindow, untilEditorShows } from './editor-windows';

const cancelQuit = vi.fn();
/**
 * Closes every window again, as a quit that goes on would, so that the windows' own close handlers
 * decide what happens next.
 */
const continueQuit = vi.fn(() => {
  for (const window of BrowserWindow.getAllWindows()) window.close();
});
const endSession = vi.fn(() => false);
const open = (kind: EditorKind) => openEditorWindow(kind, { isShownByPage: false, handleClosed: () => {} });
providePartialServices({
  captureDock: { hideDockForEditor: () => {} },
  lifecycle: { cancelQuit, continueQuit },
  shell: { ensureDockIcon: () => {} },
  editorRecovery: { endSession, keepSession: () => {} },
});

let editor: BrowserWindow;

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  editor = open('capture') as unknown as BrowserWindow;
});
afterEach(async () => {
  // Reset before the editor is destroyed, because its closed handler would otherwise call
  // `continueQuit`.
  appState.isAppQuitting = false;
  BrowserWindow.isScreenLocked = false;
  editor.destroy();
  // Lets questions that a test left unanswered run out while the timers are still fake. The mocks
  // are cleared last, since destroying the editor calls `endSession` too.
  await vi.runAllTimersAsync();
  vi.useRealTimers();
  vi.clearAllMocks();
});

/**
 * Returns the token of the first message on a channel, even if the question was asked again later.
 */
const tokenOf = (channel: string) => editor.webContents.sent.find(([name]) => name === channel)?.[1];
const answer = async (channel: string, fields: object, question = 'editor:close-request') => {
  ipcMain.message(editor.webContents, channel, { token: tokenOf(question), ...fields });
  // Advances by no time at all, only so that pending promises settle before the test goes on.
  await vi.advanceTimersByTimeAsync(0);
};
/**
 * The flush has a token of its own, which exists only after the page has agreed to close.
 */
const flushed = (fields: object) => answer('capture-editor:flush-complete', fields, 'capture-editor:flush-request');

test('the user may think for an hour, and keep the editor and the application open', async () => {
  editor.close();
  // Confirming receipt lifts the time limit. Without it, the editor would be closed within three
  // seconds, as in the table below.
  await answer('editor:close-request-received', {});
  await vi.advanceTimersByTimeAsync(3_600_000);
  expect(editor.isDestroyed()).toBe(false);

  await answer('editor:close-decision', { confirmed: false });
  expect(editor.isDestroyed()).toBe(false);
  expect(cancelQuit).toHaveBeenCalledOnce();

  editor.close();
  // Keeping the editor open removes it from `closing`, so a second click asks anew instead of
  // joining the old question.
  expect(editor.webContents.sent.filter(([name]) => name === 'editor:close-request')).toHaveLength(2);
});

test('an editor that agrees saves its last changes and is gone, with nothing to recover', async () => {
  editor.close();
  await answer('editor:close-decision', { confirmed: true });
  // Agreement alone doesn't close a capture editor, which still has to flush. A recording editor
  // would be gone by now.
  expect(editor.isDestroyed()).toBe(false);
  await flushed({ ok: true });
  expect(editor.isDestroyed()).toBe(true);
  // Once only: `endEditor` notes the end before it destroys the window, so the closed handler
  // doesn't end the session again.
  expect(endSession).toHaveBeenCalledExactlyOnceWith(editor.webContents.id, 'agreed');
});

test.each<[string, () => Promise<unknown>]>([
  ['a page that is too busy to answer', () => vi.advanceTimersByTimeAsync(3000)],
  [
    'a page that breaks while it asks and loads again',
    async () => {
      await answer('editor:close-request-received', {});
      // The page has confirmed receipt, so no time limit applies any more. The navigation itself
      // has to settle the question.
      editor.webContents.emit('did-navigate');
      await vi.advanceTimersByTimeAsync(0);
    },
  ],
  ['a page that fails to ask', () => answer('editor:close-decision', { confirmed: true, error: 'broken' })],
  [
    'a page that cannot save',
    async () => {
      await answer('editor:close-decision', { confirmed: true });
      await flushed({ ok: false, error: 'disk full' });
    },
  ],
  [
    'a page that is slow to save',
    async () => {
      await answer('editor:close-decision', { confirmed: true });
      // The flush request stays unanswered, which counts as not saved after a second at the
      // latest.
      await vi.advanceTimersByTimeAsync(1000);
    },
  ],
])('%s closes, and its work stays recoverable', async (_name, happen) => {
  editor.close();
  await happen();
  expect(editor.isDestroyed()).toBe(true);
  expect(endSession).toHaveBeenCalledExactlyOnceWith(editor.webContents.id, 'unasked');
});

test('of the editors that nobody can see, only one whose project brings its page to a standstill is closed', async () => {
  BrowserWindow.isScreenLocked = true;
  const openOut = (standsStill: boolean, opensSavedWork: boolean) => {
    const window = openEditorWindow('recording', { isShownByPage: true, handleClosed: () => {}, opensSavedWork });
    // Loading starts the opening timer, but only with `opensSavedWork`. As `isShownByPage` is
    // true, `ready-to-show` doesn't show the window either.
    Object.assign(window.webContents, { standsStill }).emit('did-finish-load');
    return window as unknown as BrowserWindow;
  };
  const [slow, stuck, recording] = [openOut(false, true), openOut(true, true), openOut(true, false)];
  const outcomes = Promise.all([slow, stuck].map((window) => untilEditorShows(window as never)));
  // The page is probed 10 s after loading and has 5 s to answer. The slow one answers and is shown
  // unfinished, the stuck one is closed at 15 s, and the recording with unsaved work is never
  // probed.
  await vi.advanceTimersByTimeAsync(15_000);
  expect(await outcomes).toEqual(['shown', 'agreed']);
  expect([slow, recording].map((window) => window.isDestroyed())).toEqual([false, false]);
  for (const window of [slow, recording]) window.destroy();
});

test('an answer from another page, or to an older question, decides nothing', async () => {
  const other = open('recording') as unknown as BrowserWindow;
  editor.close();
  // Right token but wrong page, then right page but wrong token.
  ipcMain.message(other.webContents, 'editor:close-decision', { token: tokenOf('editor:close-request') });
  ipcMain.message(editor.webContents, 'editor:close-decision', { token: 'older' });
  await vi.advanceTimersByTimeAsync(0);
  expect(tokenOf('capture-editor:flush-request')).toBeUndefined();
  other.destroy();
});

test('an editor whose page crashes is gone, and what it held stays recoverable', async () => {
  // A killed page is left alone, whereas a crashed one ends its editor at once.
  editor.webContents.emit('render-process-gone', {}, { reason: 'killed', exitCode: 9 });
  expect(editor.isDestroyed()).toBe(false);
  editor.webContents.emit('render-process-gone', {}, { reason: 'crashed', exitCode: 5 });
  expect(editor.isDestroyed()).toBe(true);
  expect(endSession).toHaveBeenCalledExactlyOnceWith(editor.webContents.id, 'lost');
});

test('of two recordings, the one that was used last counts, and the other one after it', () => {
  const first = open('recording') as unknown as BrowserWindow;
  const second = open('recording') as unknown as BrowserWindow;
  expect(appWindows.recordingEditor).toBe(second);
  first.emit('focus');
  expect(appWindows.recordingEditor).toBe(first);
  // The slot falls back to the editor of the same kind that was opened last among those still
  // open. After the second one, only the capture editor is left, so the slot becomes null.
  first.destroy();
  expect(appWindows.recordingEditor).toBe(second);
  second.destroy();
  expect(appWindows.recordingEditor).toBeNull();
});

test('an editor that still prepares an export is closed for the user, and comes back if that fails', async () => {
  // Refuses, because nobody has asked this editor to close yet.
  expect(hideUntilClosed(editor as never)).toBe(false);
  // Not awaited: the question is registered synchronously, and hiding the window then resolves
  // this promise with true although the page hasn't answered.
  const closing = closeEditorWindow('capture');
  expect(hideUntilClosed(editor as never)).toBe(true);
  expect(await closing).toBe(true);
  expect([editor.isVisible(), appWindows.captureEditor]).toEqual([false, null]);
  // Closing a hidden editor asks nothing new, so the answer below still belongs to the first
  // question.
  editor.close();
  await answer('editor:close-decision', { confirmed: false });
  expect([editor.isVisible(), appWindows.captureEditor]).toEqual([true, editor]);
});

test('a quit waits for the other editors, and not for an export that one still prepares', async () => {
  const other = open('recording') as unknown as BrowserWindow;
  editor.close();
  appState.isAppQuitting = true;
  // Continues the quit, which closes all windows again. The hidden editor survives this round
  // because `other` is still open.
  hideUntilClosed(editor as never);
  expect(editor.isDestroyed()).toBe(false);
  // With no open editor left, the next round ends the hidden one.
  other.destroy();
  expect(editor.isDestroyed()).toBe(true);
  expect(endSession).toHaveBeenLastCalledWith(editor.webContents.id, 'before-export');
});
