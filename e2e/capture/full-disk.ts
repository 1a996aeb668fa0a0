import assert from 'node:assert/strict';
import { readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import type { Machine } from '../support/machine';
import { scenario } from '../support/scenario';
import { onSmallDisk, takeOwnMounts } from '../support/small-disk';

/** Takes what is left of the disk. Returns the function that gives it back. */
function fillDisk(folder: string): () => void {
  const file = path.join(folder, 'filling');
  for (let bytes = 1024 * 1024; bytes >= 1; bytes /= 2) {
    try {
      while (true) writeFileSync(file, Buffer.alloc(bytes), { flag: 'a' });
    } catch (error) {
      assert.equal((error as NodeJS.ErrnoException).code, 'ENOSPC');
    }
  }
  return () => rmSync(file);
}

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
}

await takeOwnMounts();
/** A full disk is told, loses nothing and keeps nobody from working on once there is space. */
await scenario('full-disk', (machine) => onSmallDisk(machine.home, 16, () => workOnFullDisk(machine)));
