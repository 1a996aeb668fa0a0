/*
 * Quits the application from its menu and checks that it exits with code 0, leaves no process
 * behind and turns the run marker's cleanExit from false to true.
 */
import assert from 'node:assert/strict';
import { readFileSync } from 'node:fs';
import path from 'node:path';
import { until } from '../stand-ins/desktop/remote/deadline';
import { road } from './support/road';

await road('quit', async (machine) => {
  const lumarek = await machine.start();
  const dock = await lumarek.window('/dock');
  await dock.waitUntilShown();
  machine.keep('desktop.png', await lumarek.picture());

  // Reads the file anew on each call, because its content changes between the two checks.
  const runMarker = () => JSON.parse(readFileSync(path.join(machine.userData, 'crash-reports/v1/run.json'), 'utf8'));
  assert.equal(runMarker().cleanExit, false);

  await lumarek.desktop.menu('Lumarek Dev', 'Quit Lumarek Dev');
  await lumarek.ended;
  assert.equal(lumarek.exitCode, 0);
  assert.equal(runMarker().cleanExit, true);
  await until('every process to end', () => machine.processes().length === 0 || undefined);
});
