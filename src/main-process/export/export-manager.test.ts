/*
 * Runs the export manager with its real engines, IPC handlers and file clean-up. Runner windows
 * are Electron doubles that the tests answer for, and the native helper is a short shell script.
 * All tests share one manager, so each must see its jobs end before the next begins. Every
 * broadcast snapshot is collected in a list, whose last entry tells how a job ended. A job leaves
 * the manager's list before its files are deleted, which is why the tests poll for the files
 * separately.
 */
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type {
  ExportEngine,
  ExportJobSnapshot,
  ExportStartRequest,
  ListedExportJob,
} from '#contracts/export/export-job';
import { appState } from '../app-state';
import { registerManagedRoot } from '../shell/files/managed-paths';
import { markTrustedWindow } from '../shell/ipc/trusted-senders';
import { app, BrowserWindow, ipcMain, powerSaveBlocker } from '../testing/electron-double';
import { provideHelper } from '../testing/provide-helper';
import { providePartialServices } from '../testing/provide-partial-services';
import { temporaryFolder } from '../testing/temporary-folder';
import { makeVideo } from '../testing/videos';
import { ExportManager } from './export-manager';
import { isExportUnderWay, registerExportPreparation } from './export-under-way';
import { isExportUnfinished } from './media-in-use';
import { registerExportJobs } from './register-export-jobs';

let folder: string;
let updates: ExportJobSnapshot[];
const onExportCompleted = vi.fn();
const onEndWithoutPage = vi.fn();
const manager = new ExportManager({
  // Looks up the list at each call, so the new array of each test receives the updates although
  // the manager is created only once.
  broadcastUpdate: (snapshot) => updates.push(snapshot),
  onExportCompleted,
  onEndWithoutPage,
});
registerExportJobs(manager);
registerExportPreparation();
/**
 * Path that the recovery service reports as needed by another editor. With null, it objects to no
 * export.
 */
let neededElsewhere: string | null = null;
providePartialServices({
  editorRecovery: { isNeededByOthers: async (_pageId, entry) => entry === neededElsewhere },
});

beforeEach(async () => {
  // Ends the exports of a failed test, which its second try would otherwise wait for.
  manager.stopEveryEngine();
  // A stopped job leaves the list only in a later timer, so an immediate check could still find
  // it.
  await expect.poll(() => manager.listJobs()).toEqual([]);
  folder = temporaryFolder();
  updates = [];
  appState.isDev = false;
  vi.spyOn(app, 'getPath').mockReturnValue(folder);
  for (const level of ['log', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {});
  onExportCompleted.mockClear();
  onEndWithoutPage.mockClear();
  await registerManagedRoot(folder);
});
afterEach(() => {
  // Restores the timers here too, in case a test fails while they are faked.
  vi.useRealTimers();
  // Every job holds a sleep blocker until it is finished, so a test that leaves a job running
  // fails here.
  expect([...powerSaveBlocker.held.values()]).toEqual([]);
});

/**
 * These are deleted however a job ends. The video .clip stays only after a success, and kept.png,
 * a source that isn't temporary, stays in every case.
 */
const WORKING_FILES = ['.clip.video.tmp.mp4', '.clip.audio.tmp.m4a', 'manifest.json', 'temporary.png'];
const ALL_FILES = ['.clip', ...WORKING_FILES, 'kept.png'];
const inFolder = (name: string) => path.join(folder, name);
const filesLeft = () => ALL_FILES.filter((name) => existsSync(inFolder(name)));

/**
 * Creates all files first, so that a missing one later proves a deletion. The changes replace
 * whole fields of the request, and the call bypasses the checks of the IPC handler.
 */
function start(engine: ExportEngine, changes: Partial<ExportStartRequest> = {}): string {
  for (const name of ALL_FILES) writeFileSync(inFolder(name), '');
  const entries = [true, false].map((isTemporary) => ({
    isTemporary,
    durableSource: inFolder(isTemporary ? 'temporary.png' : 'kept.png'),
  }));
  return manager.startJob({
    engine,
    scene: { architectureVersion: 'desktop-runner-v1' },
    manifestPath: inFolder('manifest.json'),
    assetManifest: { entries },
    outputTarget: { kind: 'file', tempPath: inFolder('.clip'), finalPath: inFolder('clip.mp4') },
    ...changes,
  } as ExportStartRequest).jobId;
}

function startRunner(changes?: Partial<ExportStartRequest>) {
  const jobId = start('renderer', changes);
  // The runner window is opened while the job starts, so it is the newest window now.
  const window = BrowserWindow.getAllWindows().at(-1)!;
  const ask = (channel: string, value: unknown) => ipcMain.request(window.webContents, channel, [value]);
  // The fields come after the job's own ID and can replace it, which lets a test report on a
  // foreign job.
  return { jobId, window, ask, report: (fields: object) => ask('export:report-update', { jobId, ...fields }) };
}

/**
 * Waits until no job is left. Reports after a job's end are dropped, so with a single job the last
 * update is its final state. Its files may still exist at this moment.
 */
async function untilEnd(): Promise<ExportJobSnapshot> {
  await expect.poll(() => manager.listJobs()).toEqual([]);
  return updates.at(-1)!;
}

function startHelper(script: string, changes?: Partial<ExportStartRequest>): string {
  provideHelper(folder, 'lumarek-export-helper', script);
  return start('native-helper', changes);
}

test('a runner reports on its own job only, cannot move its files, and is not heard after its end', async () => {
  const outputTarget = { kind: 'file', tempPath: inFolder('.other'), finalPath: inFolder('other.mp4') } as const;
  // The other job starts first and is therefore listed last. It needs its own output, because a
  // second running job with the same temporary path is refused.
  const [other, runner] = [startRunner({ outputTarget }), startRunner()];
  writeFileSync(inFolder('.other'), '');
  expect(manager.listJobs().map(({ jobId }) => jobId)).toEqual([runner.jobId, other.jobId]);
  expect([...powerSaveBlocker.held.values()]).toEqual(['prevent-app-suspension', 'prevent-app-suspension']);
  await expect(other.ask('export:consume-pending-job', runner.jobId)).rejects.toThrow('does not belong to this runner');
  await expect(other.report({ jobId: runner.jobId, status: 'completed' })).rejects.toThrow('does not belong');
  expect(await runner.ask('export:consume-pending-job', runner.jobId)).toMatchObject({ engine: 'renderer' });

  // The manager puts its own paths back after merging a report, so a runner can't redirect its
  // output or gain write access to another file.
  await runner.report({ progress: 0.5, outputPath: '/etc/passwd', tempPath: '/etc/passwd' });
  expect(updates.at(-1)).toMatchObject({ status: 'running', progress: 0.5, outputPath: inFolder('clip.mp4') });
  expect(manager.ownsOutput(runner.window.webContents as never, '/etc/passwd')).toBe(false);

  manager.reportUpdate(runner.jobId, { status: 'completed' });
  // The job is still in the list here, because it is finished in a later timer. Its completed
  // status alone makes the manager drop this report.
  manager.reportUpdate(runner.jobId, { status: 'running' });
  expect(updates.at(-1)!.status).toBe('completed');
  expect(onExportCompleted).toHaveBeenCalledOnce();
  await expect.poll(filesLeft).toEqual(['.clip', 'kept.png']);
  // Files are deleted only after the engine's release, so the window is already closed once the
  // poll above has succeeded.
  expect([runner.window.isDestroyed(), other.window.isDestroyed()]).toEqual([true, false]);

  other.window.destroy();
  expect(await untilEnd()).toMatchObject({
    status: 'failed',
    errorMessage: 'Export runner window closed unexpectedly.',
  });
  await expect.poll(() => existsSync(inFolder('.other'))).toBe(false);
});

test('no other window takes over an export, also once its own has closed, nor writes to its file', async () => {
  const [editor, other] = [new BrowserWindow(), new BrowserWindow()];
  for (const window of [editor, other]) markTrustedWindow(window as never, 'app');
  const outputTarget = { kind: 'file', tempPath: inFolder('.clip'), finalPath: inFolder('clip.mp4') } as const;
  const request = { engine: 'renderer', scene: { architectureVersion: 'desktop-runner-v1' }, outputTarget };
  const ask = (page: BrowserWindow, channel: string, ...values: unknown[]) =>
    ipcMain.request(page.webContents, channel, values);
  const isOtherWindows = async (page: BrowserWindow) =>
    ((await ask(page, 'export:list-jobs')) as ListedExportJob[]).map((job) => job.isOtherWindows);
  // Starting through IPC ties the job to the editor's page, which a direct call without a starter
  // wouldn't do.
  await ask(editor, 'export:start', request);
  expect([await isOtherWindows(editor), await isOtherWindows(other)]).toEqual([[false], [true]]);
  await expect(ask(other, 'export:start', request)).rejects.toThrow('Another export is still writing');
  editor.destroy();
  // The closed page still counts as the job's origin, so the job doesn't become everyone's.
  expect(await isOtherWindows(other)).toEqual([true]);
  manager.stopEveryEngine();
  await untilEnd();
});

test('an export is under way from the first file that its page writes for it', async () => {
  const editor = new BrowserWindow();
  markTrustedWindow(editor as never, 'app');
  const prepare = (isPreparing: boolean) => ipcMain.message(editor.webContents, 'export:preparing', isPreparing);
  prepare(true);
  expect(isExportUnderWay()).toBe(true);
  const jobId = start('renderer');
  // The job has taken over by now, so there is no gap in which a sweep could delete the files that
  // the page prepared.
  prepare(false);
  expect(isExportUnderWay()).toBe(true);
  manager.cancelJob(jobId);
  // Nobody answers the cancel request here, so this ends the runner without the wait of two
  // seconds.
  manager.stopEveryEngine();
  await untilEnd();
  await expect.poll(isExportUnderWay).toBe(false);
  prepare(true);
  // A page that closes can no longer report the end of its preparation, so closing must end it.
  editor.destroy();
  expect(isExportUnderWay()).toBe(false);
});

test('an export can’t replace the recording that its project or another editor shows', async () => {
  // The final path is also a source in the manifest that the start function builds, which the
  // manager itself refuses.
  const outputTarget = { kind: 'file', tempPath: inFolder('.clip'), finalPath: inFolder('kept.png') } as const;
  expect(() => start('renderer', { outputTarget })).toThrow('kept.png" is used in this project');
  neededElsewhere = outputTarget.finalPath;
  const editor = new BrowserWindow();
  markTrustedWindow(editor as never, 'app');
  // Has no asset manifest, so only the question to the recovery service can stop this export.
  const request = { engine: 'renderer', scene: { architectureVersion: 'desktop-runner-v1' }, outputTarget };
  const starting = ipcMain.request(editor.webContents, 'export:start', [request]);
  await expect(starting).rejects.toThrow('kept.png" is used in another project');
  expect(manager.listJobs()).toEqual([]);
});

test('an export that ends after its window has closed is announced', async () => {
  const request = (name: string) =>
    ({
      engine: 'renderer',
      scene: { architectureVersion: 'desktop-runner-v1' },
      outputTarget: { kind: 'file', tempPath: inFolder(`.${name}`), finalPath: inFolder(name) },
    }) as ExportStartRequest;
  const [closed, open] = [new BrowserWindow(), new BrowserWindow()];
  const startFor = (name: string, window: BrowserWindow) =>
    manager.startJob(request(name), { page: window.webContents as never }).jobId;
  const jobIds = [startFor('left', closed), startFor('seen', open)];
  closed.destroy();
  // Simulates an editor that opens, which requests this list.
  manager.listJobs(open.webContents as never);
  for (const jobId of jobIds) manager.reportUpdate(jobId, { status: 'failed' });
  // Both jobs have failed, but only the one whose page is closed is announced, because the open
  // page shows its own result.
  expect(onEndWithoutPage.mock.calls.map(([{ outputPath }]) => outputPath)).toEqual([inFolder('left')]);
  await untilEnd();

  startFor('quit', open);
  appState.isAppQuitting = true;
  // During a quit, a closed runner window counts as a cancel instead of a failure. The flag is
  // reset right after, so the status must be decided while the window is being destroyed.
  BrowserWindow.getAllWindows().at(-1)!.destroy();
  appState.isAppQuitting = false;
  expect((await untilEnd()).status).toBe('cancelled');
});

test('a runner that ignores a cancel is ended after two seconds, and no longer keeps the recording', async () => {
  // Leaves the other clocks real, so that only the timers of the manager wait for the test.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const { jobId, window } = startRunner();
  expect(isExportUnfinished(inFolder('kept.png'))).toBe(true);
  manager.cancelJob(jobId);
  // Cancelling releases the recording at once, although the job keeps running until its engine
  // ends.
  expect(isExportUnfinished(inFolder('kept.png'))).toBe(false);
  expect(window.webContents.sent).toEqual([['export:job-cancel', { jobId }]]);
  vi.advanceTimersByTime(1999);
  expect(updates.at(-1)!.status).toBe('running');
  // Passes the limit of 2000 ms by 9 ms. The forced stop sets another short timer that finishes
  // the job, and that one must also fire before the real timers return, or it would be lost.
  vi.advanceTimersByTime(10);
  vi.useRealTimers();
  expect([window.isDestroyed(), updates.at(-1)!.status]).toEqual([true, 'cancelled']);
  await expect.poll(filesLeft).toEqual(['kept.png']);
});

test('the helper’s lines become updates, however its output is cut', async () => {
  // The raw string leaves the escapes to printf. The two bytes of "ü" arrive in separate writes,
  // so decoding each piece alone would garble the path. The line that is no event is skipped, and
  // exit code 3 no longer matters after the completed event.
  startHelper(String.raw`
    echo '{"type":"progress","progress":0.4,"message":"Drawing","framesTotal":9}'
    printf 'no event\n{"type":"telemetry","performanceReport":{"fps":3}}\n{"type":"progress","progress":0.6}\n'
    printf '{"type":"completed","fileSizeBytes":7,"filePath":"/Filme/\xc3'; sleep 0.1; printf '\xbc.mp4"}\n'
    exit 3`);
  await untilEnd();
  // Leaves out the first snapshot, sent at the start. Telemetry keeps the last message and frame
  // count, whereas a progress event without them clears both.
  expect(updates.slice(1)).toMatchObject([
    { stage: 'rendering', progress: 0.4, message: 'Drawing', framesTotal: 9 },
    { stage: 'rendering', progress: 0.4, message: 'Drawing', telemetrySummary: { fps: 3 } },
    { progress: 0.6, message: undefined, framesTotal: undefined },
    { status: 'completed', progress: 1, filePath: '/Filme/ü.mp4', fileSizeBytes: 7, message: 'Export complete.' },
  ]);
  await expect.poll(filesLeft).toEqual(['.clip', 'kept.png']);
});

/**
 * The helper prints 1 to 100, and the error quotes the last 16 lines, 85 to 100.
 */
const lastErrorLines = Array.from({ length: 16 }, (_, index) => 85 + index).join('\n');

// The first script sleeps on after its event, so the event alone must end the job. A completed
// event without its line break doesn't count, and the helper fails even with exit code 0.
test.each([
  ['reports a failure', `echo '{"type":"failed","errorMessage":"No codec."}'; exec sleep 60`, 'No codec.'],
  ['prints an unknown event', `echo '{"type":"other"}'`, 'Native export failed.'],
  ['ends within a line', `printf '{"type":"completed"}'`, 'Native export helper exited unexpectedly (0).'],
  ['is killed by the system', 'kill -KILL $$', 'Native export helper exited unexpectedly (SIGKILL).'],
  ['complains at length', 'seq 100 >&2; exit 2', `Native export helper exited unexpectedly (2).\n\n${lastErrorLines}`],
])('a helper that %s fails its job and leaves no file', async (_, script, errorMessage) => {
  startHelper(script);
  expect(await untilEnd()).toMatchObject({ stage: 'failed', status: 'failed', errorMessage });
  await expect.poll(filesLeft).toEqual(['kept.png']);
  expect(onExportCompleted).not.toHaveBeenCalled();
});

// The video has 64 × 36 pixels, and 2 pixels of excess are tolerated. A crop of 63 × 35 allows up
// to 65 × 37 and passes. A crop 32 wide allows 34, and one 18 high allows 20, so both fail.
test.each([
  ['a pixel larger than the cropped canvas, as after rounding', { width: 63, height: 35 }, 'completed', 'rendered'],
  ['as wide as the whole canvas', { width: 32, height: 36 }, 'failed', 'older'],
  ['as high as the whole canvas', { width: 64, height: 18 }, 'failed', 'older'],
])('a video %s ends as %s, and its name has the %s video', async (_, croppedSize, status, content) => {
  const rendered = await makeVideo('mp4');
  writeFileSync(inFolder('rendered.mp4'), rendered);
  // Stands for an earlier export of the same name, which a rejected video must not replace.
  writeFileSync(inFolder('clip.mp4'), 'older');
  // The ninth argument is the final path.
  const script = `cp '${inFolder('rendered.mp4')}' "$9"; echo '{"type":"completed","filePath":"'"$9"'"}'`;
  startHelper(script, { croppedSize });
  expect(await untilEnd()).toMatchObject({ status, ...(status === 'completed' && { filePath: inFolder('clip.mp4') }) });
  expect(readFileSync(inFolder('clip.mp4'))).toEqual(content === 'older' ? Buffer.from(content) : rendered);
  // The dot at the end leaves out .clip itself and finds the hidden files beside it, including the
  // unchecked video.
  await expect.poll(() => readdirSync(folder).filter((name) => name.startsWith('.clip.'))).toEqual([]);
});

test('a job fails without its helper or without a manifest', async () => {
  Object.assign(process, { resourcesPath: folder });
  start('native-helper');
  expect(await untilEnd()).toMatchObject({ status: 'failed', message: 'Failed to start native export helper.' });
  // Both failures arrive as updates of a started job, so the caller gets its job ID and no
  // exception.
  start('native-helper', { manifestPath: null });
  expect(await untilEnd()).toMatchObject({ status: 'failed', errorMessage: 'Missing native export manifest.' });
});

test.each<[string, (jobId: string) => void]>([
  ['two seconds after a cancel', (jobId) => manager.cancelJob(jobId)],
  ['by a second cancel', (jobId) => [jobId, jobId].forEach(manager.cancelJob, manager)],
  ['at the quit', () => manager.stopEveryEngine()],
])('a helper that ignores the request to stop is killed %s', async (_, stop) => {
  // The shell ignores the polite signal, and sleep inherits that along with the process ID. The ID
  // travels in the version field, because the test has no other access to the process.
  const jobId = startHelper(`trap '' TERM; echo '{"type":"started","helperVersion":"'$$'"}'; exec sleep 60`);
  // The trap is set before this event is printed, so a stop from here on is sure to be ignored.
  await expect.poll(() => updates.at(-1)!.helperVersion).toBeDefined();
  const processId = Number(updates.at(-1)!.helperVersion);
  stop(jobId);
  expect(await untilEnd()).toMatchObject({ status: 'cancelled', message: 'Export cancelled.' });
  await expect.poll(filesLeft).toEqual(['kept.png']);
  // Signal 0 only asks whether the process exists, and ESRCH means that it is gone.
  expect(() => process.kill(processId, 0)).toThrow('ESRCH');
});
