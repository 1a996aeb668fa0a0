/**
 * Checks that an interrupted export reports an error, keeps an older file of the same name, and leaves no files behind.
 */
import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  truncateSync,
  writeFileSync,
} from 'node:fs';
import path from 'node:path';
import type { ExportEngine, ExportJobSnapshot } from '../../src/contracts/export/export-job';
import type { ExportScene } from '../../src/contracts/export/export-scene';
import { createSampleScene, createSampleSettings } from '../../src/export-engine/testing/sample-scene';
import { stretchedForLoad, until } from '../../stand-ins/desktop/remote/deadline';
import { killAll } from '../../stand-ins/processes-of';
import { ExportJobs, makeMediaFolder } from '../support/export/export-jobs';
import { makeNumberedVideo, readFrameNumbers } from '../support/numbered-video';
import { scenario } from '../support/scenario';
import { onSmallDisk, takeOwnMounts } from '../support/small-disk';

/**
 * The disk steps run both engines in turn, and the exports must share one error text for either
 * engine.
 */
const ENGINES: ExportEngine[] = ['native-helper', 'renderer'];
/**
 * Plain text instead of a video, so an exact comparison shows whether an export has touched the
 * file.
 */
const OLDER = 'an older export';
const CANCEL_LIMIT_MS = 2000;
/** Tolerance for the scenario's own calls on a busy machine. */
const SLACK_MS = 1500;

/** Progress at which each engine has rendered the first frames of the long scene. */
const FIRST_FRAMES: Record<ExportEngine, number> = { 'native-helper': 0.12, renderer: 0.1001 };

/**
 * Chooses the progress for a fault: right after the start or up to a hundred frames later. It is printed, so that a
 * failure can be repeated.
 */
function pickMoment(engine: ExportEngine): number {
  // One call in four returns 0, which lets the fault hit while the engine is still starting.
  // Otherwise the result lies up to 0.0025 above the first frames: for the helper, a random 0.4
  // gives 0.12 + 0.001 = 0.121.
  const progress = Math.random() < 0.25 ? 0 : FIRST_FRAMES[engine] + 0.0025 * Math.random();
  console.error(`  at progress ${progress}`);
  return progress;
}

await takeOwnMounts();
await scenario('export-survives-faults', async (machine) => {
  const source = path.join(makeMediaFolder(machine), 'source.mp4');
  const folder = path.join(machine.home, 'Exports');
  const file = path.join(folder, 'Clip.mp4');
  mkdirSync(folder);
  writeFileSync(file, OLDER);
  // This variable and `jobs` are reassigned when the last steps restart the application. The
  // functions below read them at the time of the call, so they must not keep their own copies.
  let [lumarek] = await Promise.all([
    machine.start(),
    makeNumberedVideo(source, { seconds: 4, width: 320, height: 180 }),
  ]);
  let jobs = await ExportJobs.follow(lumarek);
  await jobs.chooseOutput(file);

  /** Uses a canvas of little height, since the content of the frames doesn't matter here. */
  const settings = createSampleSettings({ aspectRatio: 'custom', customCanvasWidth: 1280, customCanvasHeight: 96 });
  // Half a second makes 15 frames, which the last assertion counts.
  const short = createSampleScene([source], { settings, videoSegments: [{ id: 'short', startTime: 0, endTime: 0.5 }] });
  /** Scene whose export takes long enough for every fault to happen during it. */
  const long = createSampleScene([source], {
    settings,
    videoSegments: [{ id: 'long', startTime: 0, endTime: 4, speed: 0.005 }],
    includeAudioTrack: false,
  });
  // Lists the processes anew on every call, so a caller that needs the same helper twice has to
  // keep the result.
  const helpers = () => machine.processes().filter(({ command }) => /export-helper.* run /.test(command));
  const manifests = path.join(machine.temporaryFolder, 'lumarek-export-manifests');
  // Stays 0 until the count is taken before the first step, so `assertNothingIsLeft` must not be
  // called earlier.
  let processCount = 0;

  async function assertNothingIsLeft(): Promise<void> {
    // Clearing away may go on after the job has reported its end, so the conditions are polled.
    // They count as met when they all hold in the same pass.
    await until('the job to be cleared away', async () => {
      assert.deepEqual(await jobs.listRunning(), []);
      // The listing includes names that start with a dot, so a leftover temporary file fails here
      // too.
      assert.deepEqual(readdirSync(folder), ['Clip.mp4']);
      assert.deepEqual(existsSync(manifests) ? readdirSync(manifests) : [], []);
      assert.deepEqual(helpers(), []);
      assert.equal(countMediaPrograms(), processCount, 'browsers and encoders');
      assert(!(await lumarek.desktop.windows()).some(({ route }) => route === '/export-runner'));
      return true;
    });
    // Stands after the wait, so the older file is compared once the job can no longer replace it.
    assert.equal(readFileSync(file, 'utf8'), OLDER);
  }

  function countMediaPrograms(): number {
    // Skips processes whose first argument begins with `--type`, which Chromium gives to its child
    // processes. Their number changes with the open pages and would make the comparison unstable.
    return machine.processes().filter(({ command }) => /^\S*(ffmpeg|chromium) (?!--type)/.test(command)).length;
  }

  async function expectEnd(jobId: string, status: ExportJobSnapshot['status'], message: RegExp): Promise<void> {
    const end = await jobs.untilEnd(jobId);
    // Comes before the status, so an export that ends in another way shows its message in the
    // test's failure. A job without an error message is judged by its ordinary message.
    assert.match(end.errorMessage ?? end.message, message);
    assert.equal(end.status, status);
    await assertNothingIsLeft();
  }

  async function startUpTo(engine: ExportEngine, progress: number, scene: ExportScene = long): Promise<string> {
    const jobId = await jobs.start(engine, scene, file);
    // Proves that the fault will meet a job at work. A job that had already ended would make the
    // step meaningless.
    assert.equal((await jobs.untilProgress(jobId, progress)).status, 'running');
    return jobId;
  }

  // Prints the name before the work, so the last name in the output belongs to the step that
  // failed.
  async function step(name: string, work: () => Promise<void>): Promise<void> {
    console.error(name);
    await work();
  }

  // Taken after the source video is finished and before any export, so it holds the processes of
  // the idle application. Each later check compares with this number, even after a restart.
  processCount = countMediaPrograms();
  assert(processCount > 0, 'the application’s own browser is counted');

  await step('The helper crashes', async () => {
    const jobId = await startUpTo('native-helper', pickMoment('native-helper'));
    // At progress 0 the job can be running before its helper process exists, so the step waits for
    // one to appear.
    const [helper] = await until('the helper to run', () => (helpers().length > 0 ? helpers() : undefined));
    process.kill(helper!.pid, 'SIGHUP');
    await expectEnd(jobId, 'failed', /^Native export helper exited unexpectedly \(SIGHUP\)\./);
  });

  await step('The helper is killed', async () => {
    // Uses the fixed progress, at which the helper has rendered frames. The list of helpers is
    // read without waiting and must not be empty.
    const jobId = await startUpTo('native-helper', FIRST_FRAMES['native-helper']);
    killAll(helpers());
    await expectEnd(jobId, 'failed', /^Native export helper exited unexpectedly \(SIGKILL\)\./);
  });

  await step('The runner crashes', async () => {
    const jobId = await startUpTo('renderer', pickMoment('renderer'));
    await (await lumarek.window('/export-runner')).crash();
    await expectEnd(jobId, 'failed', /^Export runner window closed unexpectedly\.$/);
  });

  // Overrides for a scene: no worker, and a canvas cropped to half its width and height. The
  // damaged sources below use them again.
  const slowPaths = { exportWorkerJobMode: 'off', canvasCropRegion: { x: 0, y: 0, width: 0.5, height: 0.5 } } as const;
  const cancels: [ExportEngine, ExportScene][] = [
    ['native-helper', long],
    ['renderer', long],
    ['renderer', { ...long, exportWorkerJobMode: 'off' }],
    ['renderer', { ...long, ...slowPaths }],
  ];
  for (const [index, [engine, scene]] of cancels.entries()) {
    await step(`A cancel on path ${index + 1}`, async () => {
      const jobId = await startUpTo(engine, FIRST_FRAMES[engine], scene);
      // The clock starts before the request and stops at the job's end. Clearing away is checked
      // afterwards and doesn't count towards the limit.
      const askedAtMs = performance.now();
      await jobs.cancel(jobId);
      await jobs.untilEnd(jobId);
      assert(performance.now() - askedAtMs < CANCEL_LIMIT_MS + stretchedForLoad(SLACK_MS), 'it ends in time');
      await expectEnd(jobId, 'cancelled', /^Export cancelled\.$/);
    });
  }

  await step('The source has gone', async () => {
    // This path is never created. The engines word the failure differently, so each has its own
    // pattern.
    const gone = createSampleScene([path.join(path.dirname(source), 'gone.mp4')]);
    await expectEnd(await jobs.start('native-helper', gone, file), 'failed', /gone\.mp4" could not be read/);
    await expectEnd(await jobs.start('renderer', gone, file), 'failed', /gone\.mp4" is missing/);
  });

  const cutOff = (file: string) => truncateSync(file, 0.3 * statSync(file).size);
  // The patterns tell two failures apart: a shortened file is reported as changed, a removed one
  // as missing.
  const damages: [name: string, damage: (file: string) => void, paths: Partial<ExportScene>, message: RegExp][] = [
    ['is cut off under the worker', cutOff, {}, /leaving\.mp4" was changed during the export/],
    ['is cut off', cutOff, slowPaths, /leaving\.mp4" was changed during the export/],
    ['goes before its sound is read', rmSync, slowPaths, /leaving\.mp4" is missing/],
  ];
  for (const [name, damage, paths, message] of damages) {
    await step(`The source ${name}`, async () => {
      const leaving = path.join(path.dirname(source), 'leaving.mp4');
      // Makes a fresh copy for each case, because the case before has cut or removed it. The
      // source itself stays whole for the later exports.
      copyFileSync(source, leaving);
      const videoSegments = [{ id: 'all', startTime: 0, endTime: 4, speed: 0.5 }];
      const scene = createSampleScene([leaving], { settings, videoSegments });
      const jobId = await startUpTo('renderer', FIRST_FRAMES.renderer, { ...scene, ...paths });
      damage(leaving);
      await expectEnd(jobId, 'failed', message);
    });
  }

  await step('The frame is too large for the runner', async () => {
    const exportSettings = { ...short.exportSettings, resolution: '4k' } as const;
    // A square canvas at 4K gets 3840 pixels on both sides, as the expected message says. The
    // short scene is enough, since the export has to fail because of its size.
    const huge = { ...short, exportSettings, settings: createSampleSettings({ aspectRatio: '1:1' }) };
    await expectEnd(
      await jobs.start('renderer', huge, file),
      'failed',
      /3840 × 3840 pixels\. Choose a lower resolution/,
    );
  });

  await onSmallDisk(folder, 1, async () => {
    // The small disk covers the folder and its content, so the older file has to be written again
    // on it.
    writeFileSync(file, OLDER);
    await step('The disk is full', async () => {
      // Shrinks the mounted disk to 8 KB, which the older file already shares. Neither engine can
      // fit its video there.
      execFileSync('mount', ['-o', 'remount,size=8k', folder]);
      for (const engine of ENGINES) await expectEnd(await jobs.start(engine, short, file), 'failed', /not enough room/);
    });
    await step('The folder can’t be written to', async () => {
      // Has to be the last change to this disk, because after it not even the test can write
      // there.
      execFileSync('mount', ['-o', 'remount,ro', folder]);
      for (const engine of ENGINES)
        await expectEnd(await jobs.start(engine, short, file), 'failed', /can't be written to/);
    });
  });

  for (const end of ['kill', 'quit'] as const) {
    await step(`The application ends by a ${end}, with both engines at work`, async () => {
      // This job isn't awaited, while the next line waits for the helper's job to make progress.
      // Both are under way when the application ends.
      await jobs.start('renderer', long, path.join(folder, 'Other.mp4'));
      await startUpTo('native-helper', pickMoment('native-helper'));
      // Creates a temporary file like one that a killed export leaves behind.
      writeFileSync(path.join(folder, '.Other.mp4.exporting'), 'half a video');
      await lumarek[end]();
      // Nothing here stops the helper, which has to end by itself after the application has gone.
      // It gets up to a minute.
      await until('the helper to end', () => helpers().length === 0 || undefined, 60_000);
      lumarek = await machine.start();
      jobs = await ExportJobs.follow(lumarek);
      // Runs against the restarted application, so the leftovers of both exports and the planted
      // temporary file must be gone by then.
      await assertNothingIsLeft();
      await jobs.chooseOutput(file);
    });
  }

  // The same file that survived all the faults is now replaced: 0.5 seconds at 30 frames per
  // second give 15 frames.
  await jobs.complete('renderer', short, file);
  assert.equal((await readFrameNumbers(file)).length, 15, 'after all that, an export replaces the older file');
});
