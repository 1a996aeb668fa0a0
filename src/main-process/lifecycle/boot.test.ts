import { readFileSync } from 'node:fs';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createDefaultAppPreferences } from '#contracts/application/preferences';
import { appState, appWindows } from '../app-state';
import { openEditorWindow, showEditorWindow } from '../editing/editor-windows';
import { crashReportStore } from '../shell/diagnostics/crash-reports';
import { globalKeys } from '../shell/global-keys';
import type { UpdateClientListeners } from '../shell/updates/update-client';
import { app, autoUpdater, BrowserWindow, dialog, globalShortcut, ipcMain } from '../testing/electron-double';
import { providePartialServices } from '../testing/provide-partial-services';
import { temporaryFolder } from '../testing/temporary-folder';
import { bootAuthenticatedApp } from './boot';
import { cancelQuit, continueQuit, installQuitHandlers, restart } from './quit';

/** Calls to mocked modules, in order. */
const events = vi.hoisted(() => [] as string[]);
const updateFeed = vi.hoisted(() => ({}) as { listeners: UpdateClientListeners });

vi.mock('../shell/analytics/analytics', () => ({
  initializeAnalyticsForVerifiedSession: () => events.push('open analytics'),
  shutdownAnalytics: async () => events.push('close analytics'),
  captureAnalyticsEvent: (_user: string, event: string) => events.push(event),
}));
vi.mock('../shell/updates/update-client', () => ({
  createUpdateClient: (listeners: UpdateClientListeners) => {
    updateFeed.listeners = listeners;
    return { installAndRestart: () => events.push('install the update') };
  },
}));

const note = (event: string) => () => void events.push(event);
const granted = { screenRecording: 'granted', accessibility: 'granted', microphone: 'granted', camera: 'granted' };
let isRecording = false;
let isExportUnderWay = false;
/** Work that a quit has to wait for. */
let linkChanges: Promise<void> | null = null;
let recordings: Promise<void> | null = null;
let permissions = granted as Record<keyof typeof granted, 'granted' | 'denied'>;

providePartialServices({
  account: {
    hasVerifiedActiveSession: () => true,
    requireVerifiedActiveSession: () => {},
    getVerifiedUserId: () => 'ada',
    loadFreshestSession: () => null,
  },
  cursorTracker: {
    get isTracking() {
      return isRecording;
    },
  },
  capturePreview: { warmCapturePreviewPool: note('warm the card') },
  captureDock: {
    hideDockForEditor: () => {},
    stayBelowDialog: () => () => {},
    startDockActivationTrace: () => {},
    traceDock: () => {},
    showDefaultDockViewForActivation: note('show the dock'),
    createDockWindow: ({ showOnReady } = {}) => {
      events.push(showOnReady ? 'open the dock' : 'open the dock out of sight');
      appWindows.dock ??= new BrowserWindow() as never;
    },
  },
  desktopIcons: { restoreBeforeQuit: note('show the icons') },
  editorRecovery: {
    closeAllActiveCleanlySync: note('close recovery'),
    endSession: () => false,
    keepSession: () => {},
    getLatestSummary: () => null,
  },
  exports: { isExportUnderWay: () => isExportUnderWay, stopEveryEngine: () => {} },
  globalShortcuts: { registerDockGlobalShortcuts: () => void globalKeys.register('Alt+Shift+1', () => {}) },
  permissions: { getPermissionStatuses: () => permissions, createPermissionsWindow: note('open onboarding') },
  recordingsFolder: {
    cleanupRecordingsDir: async () => note('sweep recordings')(),
    untilWritten: () => recordings,
  },
  screenRecorder: { finishAbandonedRecording: async () => note('finish the recording')() },
  sharing: {
    untilLinksAreChanged: () => linkChanges,
    resumePendingJobsOnLaunch: () => {
      events.push('resume shares');
      throw new Error('A share is damaged.');
    },
  },
  lifecycle: { cancelQuit, continueQuit },
  shell: {
    isFullyAuthorized: () => true,
    ensureDockIcon: () => {},
    createStatusMenu: () => {
      throw new Error('Unable to load the Lumarek menu bar icon');
    },
  },
  transcripts: {
    cancelActiveTranscriptJob: async () => note('cancel the transcription')(),
    terminateIdleTranscriptWorker: note('stop transcripts'),
  },
});
installQuitHandlers();

const statesInDock = () =>
  (appWindows.dock as unknown as BrowserWindow).webContents.sent.splice(0).map(([, status]) => status);

beforeEach(() => {
  vi.stubEnv('LUMAREK_PLATFORM', 'darwin');
  for (const method of ['error', 'log'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  app.paths.userData = temporaryFolder();
  events.length = 0;
  permissions = granted as typeof permissions;
  appState.preferences = {
    ...createDefaultAppPreferences(false),
    mediaPermissionsVerified: true,
    shortcutOnboardingSeen: true,
  };
  appState.areRecoveryLeasesKnown = true;
  appState.isAppQuitting = false;
  globalKeys.resume();
  globalKeys.unregister('Alt+Shift+1');
});
afterEach(() => {
  BrowserWindow.isScreenLocked = false;
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

test('a missing permission leads to the onboarding alone, whatever becomes of the shares', () => {
  permissions = { ...permissions, camera: 'denied' };
  bootAuthenticatedApp();
  expect(events).toEqual(['open analytics', 'resume shares', 'open onboarding']);
});

test('the application starts although its status icon is missing, and follows the updater once', () => {
  bootAuthenticatedApp();
  bootAuthenticatedApp();
  expect(events.filter((event) => event === 'open the dock')).toHaveLength(2);
  expect(globalShortcut.registered.size).toBe(1);

  updateFeed.listeners.downloaded('2.0.0', undefined);
  expect(statesInDock()).toEqual([{ state: 'restart-required', version: '2.0.0' }]);
});

test.each([
  ['a launch at login', { startAtLogin: true, atLogin: true, later: false }, 'open the dock out of sight', false],
  ['a launch by the user', { startAtLogin: true, atLogin: false, later: false }, 'open the dock', true],
  ['a launch at login that nobody set', { startAtLogin: false, atLogin: true, later: false }, 'open the dock', true],
  ['a sign-in later in the run', { startAtLogin: true, atLogin: true, later: true }, 'open the dock', true],
])('%s', (_name, { startAtLogin, atLogin, later }, outcome, takesFocus) => {
  appState.preferences.startAtLogin = startAtLogin;
  appState.hasStarted = later;
  app.wasOpenedAtLogin = atLogin;
  bootAuthenticatedApp();
  expect(events).toContain(outcome);
  expect(appState.pendingDockActivationFocus).toBe(takesFocus);
});

test('a quit that the user takes back gives back what it had stopped', () => {
  bootAuthenticatedApp();
  updateFeed.listeners.downloaded('2.0.0', true);
  statesInDock();
  events.length = 0;
  app.emit('before-quit');
  expect(events).toEqual([
    ...['app_quit', 'close analytics', 'cancel the transcription', 'stop transcripts'],
    ...['sweep recordings', 'show the icons'],
  ]);
  expect(globalShortcut.registered.size).toBe(0);
  const notice = readFileSync(path.join(app.paths.userData!, 'installed-update.json'), 'utf8');
  expect(JSON.parse(notice)).toEqual({ version: '2.0.0', showUpdateNotes: true });
  updateFeed.listeners.downloaded('2.0.1', true);
  expect(statesInDock()).toEqual([]);

  events.length = 0;
  cancelQuit();
  expect(appState.isAppQuitting).toBe(false);
  expect(events).toEqual(['open analytics']);
  expect(globalShortcut.registered.size).toBe(1);
  updateFeed.listeners.downloaded('2.0.2', true);
  expect(statesInDock()).toEqual([{ state: 'restart-required', version: '2.0.2' }]);
});

test('a quit goes on once the last editor has closed, and then marks the clean end', () => {
  vi.spyOn(crashReportStore, 'markCleanExitSync').mockImplementation(note('mark the clean exit'));
  app.asked.length = 0;
  app.emit('window-all-closed');
  expect(app.asked).toEqual([]);

  app.emit('before-quit');
  app.emit('window-all-closed');
  expect(app.asked).toEqual([['quit']]);
  events.length = 0;
  app.emit('before-quit');
  app.emit('will-quit', { preventDefault: note('stay') });
  expect(events).toEqual(['finish the recording', 'mark the clean exit', 'close recovery']);
});

test.each([
  ['links that are still to be changed, and ends then', 'linkChanges', false],
  ['a recorder that is still writing, and ends then', 'recordings', false],
  ['either, and is called off when the application has been called up again', 'linkChanges', true],
] as const)('a quit waits for %s', async (_case, kind, isInUse) => {
  for (const window of BrowserWindow.getAllWindows()) window.destroy();
  let finish = () => {};
  const work = new Promise<void>((resolve) => {
    finish = resolve;
  });
  if (kind === 'linkChanges') linkChanges = work;
  else recordings = work;
  app.asked.length = 0;
  endWindows();
  expect(events.at(-1)).toBe('stay');
  if (isInUse) new BrowserWindow();
  // Expects a new window to stop the quit, which would otherwise close a new editor immediately.
  expect(appState.isAppQuitting).toBe(!isInUse);
  linkChanges = null;
  recordings = null;
  finish();
  await vi.waitFor(() => expect([appState.isAppQuitting, app.asked]).toEqual([!isInUse, isInUse ? [] : [['quit']]]));
  cancelQuit();
});

test('another quit during the wait neither ends it nor starts one, also after one that was called off', async () => {
  for (const window of BrowserWindow.getAllWindows()) window.destroy();
  vi.spyOn(crashReportStore, 'markCleanExitSync').mockImplementation(note('mark the clean exit'));
  recordings = new Promise(() => {});
  vi.useFakeTimers();
  app.asked.length = 0;
  endWindows();
  await vi.advanceTimersByTimeAsync(5000);
  new BrowserWindow().destroy();
  expect(appState.isAppQuitting).toBe(false);

  for (let quit = 0; quit < 3; quit++) {
    endWindows();
    expect(events.at(-1)).toBe('stay');
    await vi.advanceTimersByTimeAsync(3000);
  }
  expect(app.asked).toEqual([]);
  await vi.advanceTimersByTimeAsync(20_000);
  expect(app.asked).toEqual([['quit']]);
  endWindows();
  expect(events.at(-1)).toBe('close recovery');
  cancelQuit();
  vi.useRealTimers();
  recordings = null;
});

test('a quit doesn’t wait for ever for a recorder that hangs, and the next one waits again', async () => {
  for (const window of BrowserWindow.getAllWindows()) window.destroy();
  vi.spyOn(crashReportStore, 'markCleanExitSync').mockImplementation(note('mark the clean exit'));
  recordings = new Promise(() => {});
  vi.useFakeTimers();
  for (let quit = 0; quit < 2; quit++) {
    app.asked.length = 0;
    endWindows();
    await vi.advanceTimersByTimeAsync(9000);
    expect(app.asked).toEqual([]);
    await vi.advanceTimersByTimeAsync(1000);
    expect(app.asked).toEqual([['quit']]);
    events.length = 0;
    endWindows();
    expect(events).toEqual(['mark the clean exit', 'close recovery']);
    cancelQuit();
  }
  vi.useRealTimers();
  recordings = null;
});

test.each([
  ['closes with it in a quit', true],
  ['stays at any other time', false],
])('a window that opens while an editor asks the user %s', async (_case, isQuitting) => {
  const editor = openEditorWindow('recording', { isShownByPage: false, handleClosed: () => {} });
  const page = (editor as unknown as BrowserWindow).webContents;
  if (isQuitting) app.emit('before-quit');
  editor.close();
  const library = new BrowserWindow();

  const token = page.sent.find(([channel]) => channel === 'editor:close-request')?.[1];
  ipcMain.message(page, 'editor:close-decision', { token, confirmed: true });
  await vi.waitFor(() => expect(editor.isDestroyed()).toBe(true));
  expect(library.isDestroyed()).toBe(isQuitting);
});

test('an editor that opens while the application quits is asked once it is shown, whoever sees it', async () => {
  BrowserWindow.isScreenLocked = true;
  app.emit('before-quit');
  const editor = openEditorWindow('recording', { isShownByPage: true, handleClosed: () => {} });
  const { webContents: page } = editor as unknown as BrowserWindow;
  const findQuestion = () => page.sent.find(([channel]) => channel === 'editor:close-request');
  expect(findQuestion()).toBeUndefined();
  showEditorWindow(editor);
  ipcMain.message(page, 'editor:close-decision', { token: findQuestion()?.[1], confirmed: true });
  await vi.waitFor(() => expect(editor.isDestroyed()).toBe(true));
});

test('an export and a transcription outlive a quit until the last editor has agreed', async () => {
  const open = () => openEditorWindow('recording', { isShownByPage: false, handleClosed: () => {} });
  const [first, second] = [open(), open()] as unknown as [BrowserWindow, BrowserWindow];
  const runner = new BrowserWindow();
  function quit(): void {
    app.emit('before-quit');
    for (const window of BrowserWindow.getAllWindows()) window.close();
  }
  function answer({ webContents: page }: BrowserWindow, confirmed: boolean): void {
    const token = page.sent.findLast(([channel]) => channel === 'editor:close-request')?.[1];
    ipcMain.message(page, 'editor:close-decision', { token, confirmed });
  }

  quit();
  answer(first, true);
  await vi.waitFor(() => expect(first.isDestroyed()).toBe(true));
  answer(second, false);
  await vi.waitFor(() => expect(appState.isAppQuitting).toBe(false));
  expect([runner.isDestroyed(), events.includes('cancel the transcription')]).toEqual([false, false]);

  quit();
  answer(second, true);
  await vi.waitFor(() => expect(runner.isDestroyed()).toBe(true));
});

/** Simulates the events that follow `app.quit()` once no window is left. */
function endWindows(): void {
  app.emit('before-quit');
  app.emit('will-quit', { preventDefault: note('stay') });
}

test('a restart waits until the quit is certain, and is forgotten with one that was called off', async () => {
  vi.spyOn(crashReportStore, 'markCleanExitSync').mockImplementation(() => {});
  bootAuthenticatedApp();
  for (const kind of ['relaunch', 'update'] as const) {
    app.asked.length = 0;
    expect(restart(kind)).toBe(true);
    app.emit('before-quit');
    cancelQuit();
    endWindows();
    expect(app.asked).toEqual([['quit']]);
    expect(events).not.toContain('install the update');
  }

  restart('relaunch');
  endWindows();
  expect(app.asked.at(-1)).toEqual(['relaunch']);
  events.length = 0;
  restart('update');
  endWindows();
  // Expects the present quit to be stopped first, because the updater then starts its own, which would otherwise be
  // ignored.
  expect(events.at(-1)).toBe('stay');
  await vi.waitFor(() => expect(events.at(-1)).toBe('install the update'));
  endWindows();
  expect(events.at(-1)).toBe('close recovery');
  cancelQuit();
});

test('nothing restarts the application while it records, and the box that says so does not stop it', () => {
  const dock = new BrowserWindow();
  dock.show();
  appWindows.dock = dock as never;
  isRecording = true;
  app.asked.length = 0;
  const showMessageBox = vi.spyOn(dialog, 'showMessageBox').mockResolvedValue({ response: 0 });
  expect(restart('update')).toBe(false);
  expect(app.asked).not.toContainEqual(['quit']);
  expect(showMessageBox.mock.lastCall).toEqual([dock, expect.objectContaining({ message: 'Lumarek is recording.' })]);
  isRecording = false;
});

test('nothing restarts the application while it exports', () => {
  isExportUnderWay = true;
  app.asked.length = 0;
  dialog.answers.push({ response: 0 });
  expect(restart('update')).toBe(false);
  isExportUnderWay = false;
  expect(app.asked).not.toContainEqual(['quit']);
  expect(dialog.shown.at(-1)).toMatchObject({ message: 'Lumarek is exporting a video.' });
});

test('an update that cannot be installed gives the application back, and tells why', () => {
  for (const window of BrowserWindow.getAllWindows()) window.destroy();
  bootAuthenticatedApp();
  events.length = 0;
  autoUpdater.emit('error', new Error('no network'));
  expect(events).toEqual([]);

  restart('update');
  endWindows();
  expect(globalShortcut.registered.size).toBe(0);
  dialog.answers.push({ response: 0 });
  autoUpdater.emit('error', new Error('The disk is read-only.'));
  expect(appState.isAppQuitting).toBe(false);
  expect(globalShortcut.registered.size).toBe(1);
  expect(events.at(-1)).toBe('show the dock');
  expect(dialog.shown.at(-1)).toMatchObject({ detail: 'The disk is read-only.' });
});

test.each([
  ['nobody knows what recovery needs', false, false],
  ['an editor plays one of them', true, true],
])('a quit sweeps no recordings while %s', (_case, areRecoveryLeasesKnown, isEditorOpen) => {
  appState.areRecoveryLeasesKnown = areRecoveryLeasesKnown;
  appWindows.recordingEditor = isEditorOpen ? (new BrowserWindow() as never) : null;
  app.emit('before-quit');
  expect(events).not.toContain('sweep recordings');
  appWindows.recordingEditor = null;
});
