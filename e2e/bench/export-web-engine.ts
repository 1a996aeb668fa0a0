/**
 * Checks that the web engine is about as fast with a camera or a cropped canvas, and that seeking in its files is fast.
 */
import assert from 'node:assert/strict';
import { copyFileSync } from 'node:fs';
import path from 'node:path';
import { mediaUrlOf } from '../../src/contracts/application/media-server';
import type { ExportEngine } from '../../src/contracts/export/export-job';
import type { ExportScene } from '../../src/contracts/export/export-scene';
import { type BenchRow, median, report, timeMs } from '../support/bench';
import { runMediaTool } from '../support/export/export-helper';
import { ExportJobs, listTriedPaths, makeMediaFolder } from '../support/export/export-jobs';
import { createScreenScene, makeScreenRecording } from '../support/export/screen-recording-sample';
import { Machine } from '../support/machine';

const RUNS = 3;
const SECONDS = 20;
/**
 * The positions are `SECONDS` times the fraction of 0.618 × seek: 12.36 s, 4.72 s, 17.08 s and so
 * on. They jump back and forth through the video and are the same in each round and for both
 * files, so times with the same index can be compared.
 */
const SEEKS = 20;
const SEEK_ROUNDS = 6;

/** Creates a video that changes constantly, in the format of the application's camera recordings. */
async function makeCameraRecording(folder: string): Promise<string> {
  const file = path.join(folder, 'camera.mp4');
  // The noise changes with time, so even still parts of the test pattern differ from frame to
  // frame.
  const picture = `testsrc2=s=1280x720:r=30:d=${SECONDS},noise=alls=8:allf=t,format=yuv420p`;
  await runMediaTool('ffmpeg', '-f', 'lavfi', '-i', picture, '-c:v', 'libx264', '-preset', 'ultrafast', file);
  return file;
}

/** Measures how long a player takes to show each of several times, one after another. */
const measureSeeks = (url: string) => `(async () => {
  const video = Object.assign(document.createElement('video'), { muted: true, preload: 'auto', src: '${url}' });
  const next = (event) => new Promise((resolve, reject) => {
    video.addEventListener(event, resolve, { once: true });
    video.addEventListener('error', () => reject(new Error(video.error.message)), { once: true });
  });
  await next('canplaythrough');
  const times = [];
  for (let seek = 1; seek <= ${SEEKS}; seek++) {
    const start = performance.now();
    video.currentTime = ${SECONDS} * ((0.618 * seek) % 1);
    await next('seeked');
    times.push(performance.now() - start);
  }
  return times;
})()`;

/**
 * Exports three scenes in each run and compares the first two with the third, then compares seeks
 * in a file of the web engine with seeks in one of the helper. Both parts share the output `file`,
 * which each export overwrites.
 */
async function measure(machine: Machine): Promise<BenchRow[]> {
  const folder = makeMediaFolder(machine);
  // Both recordings are finished before the application starts, so ffmpeg doesn't compete with an
  // export.
  const [recording, videoUrl] = await Promise.all([
    makeScreenRecording(folder, 1080, SECONDS),
    makeCameraRecording(folder),
  ]);
  const lumarek = await machine.start();
  const jobs = await ExportJobs.follow(lumarek);
  const file = path.join(machine.home, 'Clip.mp4');
  await jobs.chooseOutput(file);

  const full = createScreenScene(recording, SECONDS);
  const wallpaperUploadUrl = path.join(folder, 'wallpaper.webp');
  copyFileSync(full.settings.background.wallpaperUploadUrl!, wallpaperUploadUrl);
  const settings = { ...full.settings, background: { ...full.settings.background, wallpaperUploadUrl } };
  const scene = { ...full, settings };
  const span = { startTime: 0, endTime: SECONDS };
  // The camera clip covers the whole 20 seconds, so no part of that export is without it.
  const clip = { id: 'me', videoUrl, recordingStartTime: 0, originalStartTime: 0, originalEndTime: SECONDS, ...span };

  const exportAs = (variant: ExportScene, engine: ExportEngine = 'renderer') =>
    timeMs(async () => {
      const end = await jobs.complete(engine, variant, file);
      // If the job had tried another path as well, its time would say little about the web engine,
      // so the benchmark fails instead of reporting it.
      if (engine === 'renderer') assert.deepEqual(listTriedPaths(end), ['whole job']);
    });
  // Scenes to export: with a camera, with a cropped canvas, and with neither. The last file is also used to measure
  // seeking.
  const variants = [
    { ...scene, cameraSegments: [clip] },
    { ...scene, canvasCropRegion: { x: 0.1, y: 0, width: 0.8, height: 1 } },
    scene,
  ];
  const ratios: { camera: number; crop: number }[] = [];
  for (let run = 0; run < RUNS; run++) {
    const times: number[] = [];
    for (const variant of variants) times.push(await exportAs(variant));
    const [camera, crop, plain] = times as [number, number, number];
    // Each ratio uses the plain export of its own run, so a machine that slows down between runs
    // affects both sides. With 24 s for the camera and 20 s for the plain scene, it is 1.2.
    ratios.push({ camera: camera / plain, crop: crop / plain });
  }

  const dock = await lumarek.window('/dock');
  const server = await dock.request('getMediaServerOrigin');
  const [own, helpers] = [path.join(folder, 'own.mp4'), path.join(folder, 'helpers.mp4')];
  // Must happen before the next export, which replaces `file`. At this point it holds the plain
  // scene, the last variant of the last run.
  copyFileSync(file, own);
  await exportAs(scene, 'native-helper');
  copyFileSync(file, helpers);
  // Shortest duration of several seeks to each time, because other load on the machine slows some of them down.
  const quickest = new Map([own, helpers].map((copy) => [copy, Array<number>(SEEKS).fill(Number.POSITIVE_INFINITY)]));
  for (let round = 0; round < SEEK_ROUNDS; round++) {
    // Taking turns between the files in each round spreads a passing load over both.
    for (const [copy, times] of quickest) {
      const measured = (await dock.evaluate(measureSeeks(mediaUrlOf(server, copy)))) as number[];
      // The first round replaces the infinite start values. `times` is the array inside the map,
      // so the update stays there for the later rounds.
      for (const [seek, time] of measured.entries()) times[seek] = Math.min(times[seek]!, time);
    }
  }
  const sumSeeks = (copy: string) => quickest.get(copy)!.reduce((sum, time) => sum + time);

  return [
    {
      name: 'a recording with a camera by the web engine, to the same without',
      ratio: median(ratios.map(({ camera }) => camera)),
      limit: 1.5,
    },
    {
      name: 'a recording with a cropped canvas by the web engine, to the same without',
      ratio: median(ratios.map(({ crop }) => crop)),
      limit: 1.3,
    },
    {
      name: 'a seek in a video of the web engine, to one in the export helper’s',
      ratio: sumSeeks(own) / sumSeeks(helpers),
      limit: 1.5,
    },
  ];
}

const machine = await Machine.open('bench-export-web-engine');
/**
 * Closes the machine even if a measurement fails. The error then still ends the benchmark before
 * `report`.
 */
const rows = await measure(machine).finally(() => machine.close());
report(rows);
