/*
 * Drives the real listeners with events sent through the Electron double and compares what the
 * services are asked to do. The partial services write into one shared list, `done`, so each test
 * sees both the calls and their order. The listeners are registered once for all tests.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { createDefaultAppPreferences } from '#contracts/application/preferences';
import { appState, appWindows } from '../app-state';
import { flushPendingProjectOpen } from '../shell/launch/opened-projects';
import { app, BrowserWindow } from '../testing/electron-double';
import { providePartialServices } from '../testing/provide-partial-services';
import { listenForOutsideRequests } from './outside-requests';

let isSignedIn = true;
const done: string[] = [];

providePartialServices({
  account: {
    hasVerifiedActiveSession: () => isSignedIn,
    restoreAuthenticatedApp: async () => void done.push('sign in'),
  },
  captureDock: { showDefaultDockViewForActivation: () => void done.push('dock'), traceDock: () => {} },
  editorWindows: { openProjectBundle: async (projectDir) => void done.push(projectDir) },
});
// Runs after the services are provided and before the first test, which relies on the listeners
// being there when it emits its event.
listenForOutsideRequests();

const event = { preventDefault: vi.fn() };

beforeEach(() => {
  vi.stubEnv('LUMAREK_PLATFORM', 'linux');
  appState.hasStarted = true;
  appState.preferences = createDefaultAppPreferences(false);
  isSignedIn = true;
  // Empties the list in place, because the service doubles above keep pushing into this same
  // array.
  done.length = 0;
});

test('a second launch hands over its link, then its project, and raises the sign-in window', () => {
  const signIn = new BrowserWindow();
  appWindows.auth = signIn as never;
  // The project is resolved against the folder of the second launch: "Videos/Demo.LUMAREK/"
  // becomes "/home/ada/Videos/Demo.LUMAREK", without the final slash and whatever the case of its
  // ending. The link stands last but is handled first, hence "dock" before the path.
  app.emit('second-instance', event, ['lumarek', '--flag', 'Videos/Demo.LUMAREK/', 'lumarek://open'], '/home/ada');
  expect(done).toEqual(['dock', '/home/ada/Videos/Demo.LUMAREK']);
  expect(signIn.asked).toEqual([['show'], ['focus']]);
});

test('a project waits until the user is signed in, and asks for it; a later one takes its place', async () => {
  isSignedIn = false;
  app.emit('open-file', event, '/first.lumarek');
  app.emit('open-file', event, '/second.lumarek');
  // Two files were opened, but the sign-in is requested once. `splice(0)` also empties the list,
  // so the later check sees the project alone.
  expect(done.splice(0)).toEqual(['sign in']);
  isSignedIn = true;
  await flushPendingProjectOpen();
  // The second call must find nothing left, which shows that a waiting project is opened once.
  await flushPendingProjectOpen();
  expect(done).toEqual(['/second.lumarek']);
  expect(event.preventDefault).toHaveBeenCalledTimes(2);
});

test('a project on the command line of the first launch is opened', () => {
  vi.spyOn(process, 'argv', 'get').mockReturnValue(['lumarek', '--flag', '/Demo.lumarek/']);
  // Called again because the command line is read during this call and not by an event.
  listenForOutsideRequests();
  expect(done).toEqual(['/Demo.lumarek']);
});
