/*
 * Follows an activation, by a click on the icon or by a link, to what it brings up: a pending
 * gate, an open editor or library, or the dock. The services are replaced by functions that note
 * their call in one shared list, while the windows are doubles that record what is asked of them.
 * State lives in modules that all tests share, so it is reset before each test and the windows are
 * destroyed after it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createDefaultAppPreferences } from '#contracts/application/preferences';
import { type AppWindows, appState, appWindows } from '../../app-state';
import { BrowserWindow } from '../../testing/electron-double';
import { providePartialServices } from '../../testing/provide-partial-services';
import { clearActiveEditorWindow, rememberActiveEditorWindow } from '../windows/active-editor-window';
import { acceptActivations, handleActivation } from './activation';
import { handleLumarekDeepLink } from './deep-links';

/** Windows that were opened for the user, in order. */
let shown: string[];
let isSignedIn: boolean;
let finishRestore: () => void;

const show = (what: string) => () => void shown.push(what);
providePartialServices({
  account: {
    hasVerifiedActiveSession: () => isSignedIn,
    restoreAuthenticatedApp: () => {
      shown.push('restore');
      // Stays pending until a test calls finishRestore, which lets it activate the application
      // again while a restore is running.
      return new Promise((resolve) => {
        finishRestore = resolve;
      });
    },
  },
  captureDock: {
    showDefaultDockViewForActivation: show('dock'),
    startDockActivationTrace: () => {},
    traceDock: () => {},
  },
  permissions: {
    createPermissionsWindow: show('onboarding'),
    getPermissionStatuses: () => ({
      screenRecording: 'granted',
      accessibility: 'granted',
      microphone: 'granted',
      camera: 'granted',
    }),
  },
  signIn: {
    // Null is accepted as well, so the link without a state below still forwards its code.
    consumeAuthFlowState: (state) => state === 'armed' || state === null,
    forwardAuthCode: (code) => void shown.push(`code ${code}`),
  },
});

function open(name: keyof AppWindows): BrowserWindow {
  const window = new BrowserWindow();
  window.show();
  // Forgets the call of show above, so that a test sees only what happens to the window later.
  window.asked.length = 0;
  appWindows[name] = window as never;
  return window;
}

beforeEach(() => {
  vi.stubEnv('LUMAREK_PLATFORM', 'darwin');
  for (const method of ['error', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  shown = [];
  isSignedIn = true;
  appState.hasStarted = true;
  // Leaves no gate pending by default. A fresh object for each test keeps a changed preference
  // from reaching the next one.
  appState.preferences = {
    ...createDefaultAppPreferences(false),
    mediaPermissionsVerified: true,
    shortcutOnboardingSeen: true,
  };
});
afterEach(() => {
  // The slots in appWindows aren't emptied, but a destroyed window no longer counts as live there.
  for (const window of BrowserWindow.getAllWindows()) window.destroy();
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

const ways = {
  'a click on the icon': handleActivation,
  'a link': () => handleLumarekDeepLink('lumarek://open?from=web'),
};

test.each(Object.entries(ways))(
  '%s leads to the gate that is still closed, then to the dock',
  async (_way, activate) => {
    isSignedIn = false;
    activate();
    expect(shown.splice(0)).toEqual(['restore']);
    // A restore left pending would be shared by later activations, which would then start none of
    // their own.
    finishRestore();

    isSignedIn = true;
    // The session is checked before the permissions, so this gate shows only once the user is
    // signed in.
    appState.preferences.mediaPermissionsVerified = false;
    activate();
    expect(shown.splice(0)).toEqual(['onboarding']);

    appState.preferences.mediaPermissionsVerified = true;
    activate();
    expect(shown).toEqual(['dock']);
    // The flag is set when no editor or library could be raised and the dock is shown instead; it
    // takes its value from isMac().
    expect(appState.pendingDockActivationFocus).toBe(true);
  },
);

test('activations during a restore share it', async () => {
  isSignedIn = false;
  handleActivation();
  handleLumarekDeepLink('lumarek://open');
  expect(shown).toEqual(['restore']);
  finishRestore();
  // Lets the code that waits for the restore finish first. Without this pause the next activation
  // could still join the old restore.
  await new Promise(setImmediate);
  handleActivation();
  expect(shown).toEqual(['restore', 'restore']);
  finishRestore();
});

test('an editor comes forward before the library, the one used last before the other', () => {
  const library = open('library');
  const recording = open('recordingEditor');
  const capture = open('captureEditor');
  const raised = () => {
    handleActivation();
    const windows = { library, recording, capture };
    // Emptying each record while reading it limits the result to the windows raised by this one
    // activation.
    return Object.entries(windows).flatMap(([name, { asked }]) => (asked.splice(0).length > 0 ? [name] : []));
  };
  rememberActiveEditorWindow('capture');
  expect(raised()).toEqual(['capture']);
  // Clearing the editor that wasn't used last must leave the preference for the other one
  // untouched.
  clearActiveEditorWindow('recording');
  expect(raised()).toEqual(['capture']);
  capture.destroy();
  expect(raised()).toEqual(['recording']);
  recording.destroy();
  expect(raised()).toEqual(['library']);
  expect(shown).toEqual([]);
  expect(appState.pendingDockActivationFocus).toBe(false);
});

test('a minimised editor is restored before it is raised', () => {
  const editor = open('recordingEditor');
  editor.minimize();
  editor.hide();
  handleActivation();
  // The first two entries are the test's own calls. Restoring and showing are separate steps, each
  // done only if the window is minimised or hidden.
  expect(editor.asked.map(([name]) => name)).toEqual(['minimize', 'hide', 'restore', 'show', 'moveTop', 'focus']);
});

test('a click on the preview card brings nothing forward, unless a window of the user is open too', () => {
  open('capturePreview');
  handleActivation();
  expect(shown).toEqual([]);
  // A visible dock counts as a primary window, so the card is no longer alone and the click is
  // handled as usual.
  open('dock');
  handleActivation();
  expect(shown).toEqual(['dock']);
});

test('links that come before the start is over wait for it', () => {
  appState.hasStarted = false;
  handleLumarekDeepLink('lumarek://open');
  expect(shown).toEqual([]);
  // The early link was only remembered; this call marks the start as over and then opens the
  // application for it.
  acceptActivations();
  expect(shown).toEqual(['dock']);
});

// An empty list means that the link is ignored without an error, even when it is no valid URL,
// like the last one.
test.each([
  ['lumarek://open/', ['dock']],
  ['lumarek://open/other', []],
  ['lumarek://auth/callback?code=42&state=armed', ['code 42']],
  ['lumarek://auth/callback?code=42', ['code 42']],
  ['lumarek://auth/callback?code=42&state=foreign', []],
  ['lumarek://auth/callback?code=&state=armed', []],
  ['https://open/?code=42', []],
  ['lumarek', []],
])('the link %s', (link, outcome) => {
  handleLumarekDeepLink(link);
  expect(shown).toEqual(outcome);
});
