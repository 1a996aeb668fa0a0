import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { mkdirSync, readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import type { Machine } from '../support/machine';
import { scenario } from '../support/scenario';
import { fillDisk, onSmallDisk, takeOwnMounts } from '../support/small-disk';

async function workOnFullDisk(machine: Machine): Promise<void> {
  let lumarek = await machine.start();
  let dock = await lumarek.window('/dock');
  await dock.waitUntilShown();
  await dock.request('updateAppPreferences', { loopPlayback: true });
  const preferences = path.join(machine.userData, 'preferences.json');
  const before = readFileSync(preferences, 'utf8');

  const free = fillDisk(machine.home);
  await assert.rejects(dock.request('updateAppPreferences', { loopPlayback: false }), /no space left/i);
  const shot = await dock.request('captureTake', { mode: 'full-screen' });
  assert.ok(!shot.ok && /space/i.test(shot.error), JSON.stringify(shot));
  assert.deepEqual(readdirSync(path.join(machine.home, 'Desktop')), []);
  assert.equal(readFileSync(preferences, 'utf8'), before);
  machine.keep('full.png', await lumarek.picture());
  await lumarek.quit();

  lumarek = await machine.start();
  dock = await lumarek.window('/dock');
  await dock.waitUntilShown();
  assert.equal((await dock.request('getAppPreferences')).loopPlayback, true);
  free();
  assert.equal((await dock.request('captureTake', { mode: 'full-screen' })).ok, true);

  const captureFolder = path.join(machine.home, 'Archive');
  mkdirSync(captureFolder);
  execFileSync('mount', ['-t', 'tmpfs', '-o', 'ro', 'tmpfs', captureFolder]);
  await dock.request('updateAppPreferences', { captureFolder });
  const fromReadOnlyDisk = await dock.request('captureTake', { mode: 'full-screen' });
  assert.ok(fromReadOnlyDisk.ok, JSON.stringify(fromReadOnlyDisk));
  assert.equal(fromReadOnlyDisk.dir, path.join(machine.home, 'Desktop'));
}

await takeOwnMounts();
/**
 * Checks that a full disk is reported, loses nothing, and that work continues once there is space, and that screenshots
 * for a read-only disk go to the desktop.
 */
await scenario('full-disk', (machine) => onSmallDisk(machine.home, 16, () => workOnFullDisk(machine)));
