import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import path from 'node:path';
import { until } from '../../stand-ins/desktop/remote/deadline';
import { prepareSystem } from '../../stand-ins/tools/system-state';
import { scenario } from '../support/scenario';
import { difference, grabPixels } from '../support/screen-pixels';

/** Where the Finder lays them. */
const ICONS = { x: 1488, y: 36, width: 104, height: 300 };

/** The icons that a recording has hidden come back, whatever ends the application. */
await scenario('desktop-icons', async (machine) => {
  const agent = path.join(machine.home, 'Library/LaunchAgents/com.lumarek.restore-desktop-icons.plist');
  machine.paintDesktop();
  const shown = grabPixels(machine, ICONS);
  const areBack = () => shown.equals(grabPixels(machine, ICONS)) || undefined;
  const startAndHide = async () => {
    const lumarek = await machine.start();
    const dock = await lumarek.window('/dock');
    await dock.waitUntilShown();
    await until('the start to bring the icons back', areBack);
    await dock.request('hideDesktopIcons', true);
    assert.ok(difference(shown, grabPixels(machine, ICONS)) > 0.1);
    return lumarek;
  };

  await (await startAndHide()).kill();
  const environment = prepareSystem(machine.system, machine.screen);
  // As the next login does, though the application never starts again.
  execFileSync('launchctl', ['load', agent], { env: { ...process.env, ...environment, HOME: machine.home } });
  await until('the login to bring the icons back', areBack);
  assert.equal(existsSync(agent), false);

  await (await startAndHide()).kill();
  await (await startAndHide()).quit();
  assert.ok(areBack());
  assert.equal(existsSync(agent), false);
});
