/*
 * Compares the time of a one-minute export by the application with that of an ffmpeg run on the
 * same recording. The peer is timed first, before the application starts, so the two don't share
 * the processor. `measure` returns the ratio, which is reported against a limit of 3.5 once the
 * machine is closed.
 */
import assert from 'node:assert/strict';
import { copyFileSync } from 'node:fs';
import path from 'node:path';
import { report, timeMs } from '../support/bench';
import { ExportJobs, listTriedPaths, makeMediaFolder } from '../support/export/export-jobs';
import { createScreenScene, makeScreenRecording, preparePeer } from '../support/export/screen-recording-sample';
import { Machine } from '../support/machine';

/**
 * Measures an export from the request to the finished file, including the sound and the start of the process that
 * renders.
 */
async function measure(machine: Machine): Promise<number> {
  const folder = makeMediaFolder(machine);
  const recording = await makeScreenRecording(folder);
  // The inner `await` finishes the preparation before the clock starts, so just the function it
  // returns is timed.
  const peerMs = await timeMs(await preparePeer(recording, folder));

  const scene = createScreenScene(recording, 60);
  const wallpaperUploadUrl = path.join(folder, 'wallpaper.webp');
  copyFileSync(scene.settings.background.wallpaperUploadUrl!, wallpaperUploadUrl);
  const settings = { ...scene.settings, background: { ...scene.settings.background, wallpaperUploadUrl } };
  const jobs = await ExportJobs.follow(await machine.start());
  const file = path.join(machine.home, 'Clip.mp4');
  await jobs.chooseOutput(file);
  const workerMs = await timeMs(async () => {
    const end = await jobs.complete('renderer', { ...scene, settings }, file);
    // A job that also tried another path would make the ratio meaningless.
    assert.deepEqual(listTriedPaths(end), ['whole job']);
  });
  return workerMs / peerMs;
}

const machine = await Machine.open('bench-export-worker');
const ratio = await measure(machine).finally(() => machine.close());
report([{ name: 'a minute of 1080p by the whole-job worker, to an ffmpeg filter graph', ratio, limit: 3.5 }]);
