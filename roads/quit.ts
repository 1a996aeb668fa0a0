import assert from 'node:assert/strict';
import { readFileSync } from 'node:fs';
import path from 'node:path';
import { road } from './support/road';

await road('quit', async (machine) => {
  const lumarek = await machine.start();
  await (await lumarek.window('/dock')).waitUntilShown();
  machine.keep('desktop.png', await lumarek.picture());

  await lumarek.desktop.menu('Lumarek', 'Quit Lumarek');
  await lumarek.ended;
  assert.equal(lumarek.exitCode, 0);
  assert.deepEqual(machine.processes(), []);
});
