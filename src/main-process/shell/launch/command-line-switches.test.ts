/*
 * Runs the removal of switches against a double of Electron, which records the calls in order in
 * `app.asked`.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { app } from '../../testing/electron-double';
import { ignoreSwitchesOfOthers } from './command-line-switches';

afterEach(() => vi.unstubAllGlobals());

test('an installed application starts without the switches that another program gave it', () => {
  const files = ['/Projects/Walk.lumarek', 'lumarek://open'];
  // `-proxy-server=host:1=2` is cut at its first `=`, and the path and the link are skipped
  // because they don't begin with a dash.
  vi.stubGlobal('process', {
    ...process,
    argv: ['Lumarek', '--remote-debugging-port=9222', files[0], '-proxy-server=host:1=2', ' --no-sandbox\n', files[1]],
  });
  ignoreSwitchesOfOthers();
  expect(app.asked).toEqual(
    ['remote-debugging-port', 'proxy-server', 'no-sandbox'].map((name) => ['removeSwitch', name]),
  );

  app.isPackaged = false;
  ignoreSwitchesOfOthers();
  expect(app.asked).toHaveLength(3);
});
