/*
 * Checks when the platform named in the environment counts and when it is ignored.
 */
import { expect, test, vi } from 'vitest';
import { platform } from './platform';
import { app } from './testing/electron-double';

test('an installed application on the real runtime takes no system from its environment', () => {
  vi.stubEnv('LUMAREK_PLATFORM', 'aix');
  // The Electron double sets this marker on import, and with it even a packaged application would
  // read the variable.
  delete process.versions.standIn;
  app.isPackaged = false;
  expect(platform()).toBe('aix');
  app.isPackaged = true;
  expect(platform()).toBe(process.platform);
});
