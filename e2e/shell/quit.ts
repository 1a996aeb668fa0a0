import assert from 'node:assert/strict';
import { readFileSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { until } from '../../stand-ins/desktop/remote/deadline';
import { playVideo } from '../../stand-ins/video';
import { DockRecorder } from '../support/dock-recorder';
import { scenario } from '../support/scenario';

const RECORDING_MS = 1500;

/** A person quits in the middle of a recording: it ends with the application, and is kept. */
await scenario('quit', async (machine) => {
  const lumarek = await machine.start();
  const dock = await lumarek.window('/dock');
  await dock.waitUntilShown();
  machine.keep('desktop.png', await lumarek.picture());

  const runMarker = () => JSON.parse(readFileSync(path.join(machine.userData, 'crash-reports/v1/run.json'), 'utf8'));
  assert.equal(runMarker().cleanExit, false);

  const video = await new DockRecorder(dock).start({ type: 'display', displayId: 1, fps: 30, resolution: '720p' });
  await sleep(RECORDING_MS);
  await lumarek.desktop.menu('Lumarek Dev', 'Quit Lumarek Dev');
  await lumarek.ended;
  assert.equal(lumarek.exitCode, 0);
  assert.equal(runMarker().cleanExit, true);
  await until('every process to end', () => machine.processes().length === 0 || undefined);
  const { seconds } = await playVideo(video);
  assert.ok(seconds > 0.9 * (RECORDING_MS / 1000), `Only ${seconds} s were recorded until the quit.`);
});
