import { renameSync, rmSync } from 'node:fs';
import { open } from 'node:fs/promises';
import { messageOf } from '#contracts/base/message-of';
import { explainWriteFailure } from '#contracts/export/explain-write-failure';
import { countOutputFrames } from '#export-engine/plan/render-plan';
import { type Chromium, launchChromium } from '../../desktop/chromium/launch-chromium';
import { ProgressReporter, printEvent } from './export-events';
import { killMediaPrograms } from './ffmpeg';
import { mixSound } from './mix-sound';
import { chooseEncoding, joinGif, joinMp4 } from './output-formats';
import { readManifest } from './read-manifest';
import { renderFrames, splitIntoRanges } from './render-frames';
import { planJob } from './render-job';
import { VideoPart } from './video-parts';

/** Command-line switches that save processes of the browser, and so time at the start. */
const FEWER_PROCESSES = [
  '--disable-gpu',
  '--disable-software-rasterizer',
  '--in-process-gpu',
  '--enable-features=NetworkServiceInProcess2',
];

interface ExportPaths {
  manifestPath: string;
  tempPath: string;
  finalPath: string;
}

/** Additional files of an export. The application deletes files with these names after a helper was killed. */
const sideFilesOf = (tempPath: string) => ({
  scratchPath: `${tempPath}.video.tmp.mp4`,
  soundPath: `${tempPath}.audio.tmp.m4a`,
});

async function writeVideo(chromium: Chromium, { manifestPath, tempPath }: ExportPaths): Promise<void> {
  const { qualityPlan, audioPlan, mediaPaths, ...order } = await readManifest(manifestPath);
  const { scratchPath, soundPath } = sideFilesOf(tempPath);
  const plan = planJob(order);
  if (plan.totalFrames === 0) throw new Error('The export has no segment to show.');
  const encoding = chooseEncoding(qualityPlan, plan);
  const frameCount = countOutputFrames(plan);
  const ranges = splitIntoRanges(frameCount);
  const parts: VideoPart[] = [];
  while (parts.length < ranges.length) parts.push(await VideoPart.create(scratchPath, encoding));

  const progress = new ProgressReporter(frameCount);
  await Promise.all([
    renderFrames(chromium, {
      job: { ...order, pixelFormat: encoding.pixelFormat },
      mediaPaths,
      ranges,
      parts,
      onFrame: () => progress.addFrame(),
    }),
    audioPlan.includeAudioTrack && mixSound(order.scene, audioPlan, plan, soundPath),
  ]);
  const renderedMs = performance.now();

  const joining = {
    parts,
    fps: plan.fps,
    outputPath: tempPath,
    onProgress: (share: number) => progress.finalize(share),
  };
  if (qualityPlan.format === 'gif') await joinGif(joining, scratchPath);
  else await joinMp4(joining, audioPlan.includeAudioTrack ? soundPath : null);
  const joinMs = performance.now() - renderedMs;
  printEvent('telemetry', {
    performanceReport: { ...plan.encodedSize, frameCount, renderMs: renderedMs, joinMs },
  });
}

/**
 * Gives the file its final name. The file is synced first, so that an older file is only replaced by a complete one.
 */
async function moveIntoPlace({ tempPath, finalPath }: ExportPaths): Promise<number> {
  const file = await open(tempPath);
  await file.sync();
  const { size } = await file.stat();
  await file.close();
  // Renames synchronously, so that no cancel comes between this and the final report. A finished file would be reported
  // as cancelled.
  renameSync(tempPath, finalPath);
  return size;
}

/** Runs one export and then ends the process. */
export async function runExport(paths: ExportPaths): Promise<never> {
  let chromium: Chromium | undefined;
  const cleanUp = () => {
    killMediaPrograms();
    chromium?.end();
    for (const file of [paths.tempPath, ...Object.values(sideFilesOf(paths.tempPath))]) {
      try {
        rmSync(file, { force: true });
      } catch {
        // Ignores errors, because the export has failed anyway if its folder is gone or read-only.
      }
    }
  };
  const stop = (signal: NodeJS.Signals) => {
    cleanUp();
    process.kill(process.pid, signal);
  };
  process.once('SIGTERM', stop).once('SIGINT', stop);
  // Stops the export if nobody reads its reports any more, because the application has ended.
  process.stdout.on('error', () => stop('SIGKILL'));

  printEvent('started');
  let status = 0;
  try {
    chromium = launchChromium([], FEWER_PROCESSES);
    await writeVideo(chromium, paths);
    const fileSizeBytes = await moveIntoPlace(paths);
    cleanUp();
    printEvent('completed', { filePath: paths.finalPath, fileSizeBytes });
  } catch (error) {
    status = 1;
    cleanUp();
    printEvent('failed', {
      message: 'Native export failed.',
      errorMessage: explainWriteFailure(messageOf(error), paths.tempPath),
    });
  }
  process.exit(status);
}
