/*
 * Checks when the Dock icon is shown or hidden, using fake timers and a double of Electron.
 * `reinforceDockIcon` acts at once and again after 250 and 1000 ms, so a test changes a window and
 * then moves the clock to the next of these checks.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createDefaultAppPreferences } from '#contracts/application/preferences';
import { appState, appWindows } from '../../app-state';
import { app, BrowserWindow } from '../../testing/electron-double';
import { reinforceDockIcon } from './dock-icon';

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubEnv('LUMAREK_PLATFORM', 'darwin');
  appState.preferences = { ...createDefaultAppPreferences(false), showDockIcon: false };
  app.isDockIconVisible = true;
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
});

test('without its preference, the icon is there exactly while the user has a window open', () => {
  reinforceDockIcon('test');
  expect(app.isDockIconVisible).toBe(false);

  const library = new BrowserWindow();
  appWindows.library = library as never;
  reinforceDockIcon('test');
  expect(app.isDockIconVisible).toBe(false);
  library.show();
  vi.advanceTimersByTime(250);
  expect(app.isDockIconVisible).toBe(true);

  library.destroy();
  // Reaches 1000 ms in total (250 + 750), when the last check finds no visible window and hides
  // the icon.
  vi.advanceTimersByTime(750);
  expect(app.isDockIconVisible).toBe(false);
});

test('another system has no such icon', () => {
  vi.stubEnv('LUMAREK_PLATFORM', 'linux');
  reinforceDockIcon('test');
  // The icon keeps the value set before each test, because the function returns before it touches
  // the Dock.
  expect(app.isDockIconVisible).toBe(true);
});
