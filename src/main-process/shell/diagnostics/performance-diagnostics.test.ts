/*
 * Talks to the registered channels through the Electron double, as pages do, and checks the
 * answers and the messages sent back. The modules behind the channels keep their state from one
 * test to the next: the sample numbers, the buffer, the power state and the last processor times.
 * The tests therefore depend on their order, for example for the first sample to get number 1 and
 * the first snapshot to have no processor load.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { PerformanceDiagnosisSnapshot } from '#contracts/application/diagnostics';
import { app, BrowserWindow, ipcMain, powerMonitor } from '../../testing/electron-double';
import { temporaryFolder } from '../../testing/temporary-folder';
import { markTrustedWindow } from '../ipc/trusted-senders';
import { appendLocalDiagnostic } from './local-diagnostics';
import { registerPerformanceChannels } from './performance-diagnostics';

const openWindow = () => {
  const window = new BrowserWindow();
  markTrustedWindow(window as never, 'app');
  return window;
};
const dock = openWindow();
const ask = (what: string) => ipcMain.request(dock.webContents, `performance:${what}`);
const report = (sample: unknown) => ipcMain.message(dock.webContents, 'performance:recorder-sample', sample);
const capture = (editor: BrowserWindow, active: boolean) =>
  ipcMain.message(editor.webContents, 'performance:editor-capture-active', active);
/**
 * An emitter lists only events that have listeners, so this is 4 while the power state is watched
 * and 0 otherwise.
 */
const watchers = () => powerMonitor.eventNames().length;

beforeAll(() => {
  registerPerformanceChannels();
  // Adds properties that Electron's `process` has.
  Object.assign(process, {
    // Some values are left out on purpose, such as `purgeable`, which the snapshot must then
    // report as null.
    getProcessMemoryInfo: async () => ({ private: 10, shared: 1 }),
    getSystemMemoryInfo: () => ({ total: 100, free: 40, fileBacked: 20 }),
    getSystemVersion: () => '15.1',
  });
  // Makes the snapshot describe a Mac on whatever system the tests run, so that it includes the
  // system version.
  vi.stubEnv('LUMAREK_PLATFORM', 'darwin');
});
afterAll(() => vi.unstubAllEnvs());

test('samples wait for an editor that captures, the last 200 of them', async () => {
  // Each payload breaks one rule: no object, no metric, a metric without the prefix `record-`, a
  // text as duration, null as count, a list as details. Rejected payloads use up no sample number,
  // otherwise the numbers below would be shifted.
  for (const invalid of [
    null,
    [],
    { metric: 'frame' },
    { metric: 'record-x', durationMs: '5' },
    { metric: 'record-x', count: null },
    { metric: 'record-x', details: [] },
  ]) {
    report(invalid);
  }
  for (let count = 1; count <= 250; count++)
    report({ metric: 'record-start-total', count, sampleId: 7, other: 'kept' });
  const samples = (await ask('consume-recorder-samples')) as { sampleId: number }[];
  // Of the samples 1 to 250, the last 200 are 51 to 250. The number 7 that the sender gave is
  // overwritten.
  expect(samples.map(({ sampleId }) => sampleId)).toEqual(Array.from({ length: 200 }, (_, index) => index + 51));
  expect(samples[0]).toEqual({
    metric: 'record-start-total',
    count: 51,
    sampleId: 51,
    capturedAtMs: expect.any(Number),
    other: 'kept',
  });
  // Reading the samples has emptied the buffer.
  expect(await ask('consume-recorder-samples')).toEqual([]);
});

test('while an editor captures, samples go to every window and the power state is watched', async () => {
  const [first, second] = [openWindow(), openWindow()];
  capture(first, true);
  // The second start of the same page is ignored, so one end is enough to stop its capture.
  capture(first, true);
  capture(second, true);
  report({ metric: 'record-stop-total' });
  const push = ['performance:recorder-sample', expect.objectContaining({ metric: 'record-stop-total' })];
  // The dock receives the sample as well, although it isn't capturing.
  expect([dock, first, second].map(({ webContents }) => webContents.sent)).toEqual([[push], [push], [push]]);
  expect(await ask('consume-recorder-samples')).toEqual([]);

  capture(second, false);
  // The first editor is still capturing, so the listeners stay until its window is destroyed.
  expect(watchers()).toBe(4);
  first.destroy();
  expect(watchers()).toBe(0);

  capture(second, true);
  expect(watchers()).toBe(4);
  // A page whose process has gone can't report the end of its capture, so the event has to end it.
  second.webContents.emit('render-process-gone');
  expect(watchers()).toBe(0);
  report({ metric: 'record-stop-total' });
  expect(await ask('consume-recorder-samples')).toHaveLength(1);
});

test('a snapshot tells the state of the application and of the machine', async () => {
  app.setPath('userData', temporaryFolder());
  appendLocalDiagnostic('derived-media', 'proxy-start');
  const editor = openWindow();
  const snapshot = async () => (await ask('diagnosis-snapshot')) as PerformanceDiagnosisSnapshot;
  // The load is measured between two calls, and this is the first one.
  expect((await snapshot()).system.cpuPercent).toBeNull();

  capture(editor, true);
  // Of 21 changes, the list keeps the last 20, with the limits 2 to 21. The latest, 21, is also
  // the current limit.
  for (let limit = 1; limit <= 21; limit++) powerMonitor.emit('speed-limit-change', { limit });
  powerMonitor.emit('thermal-state-change', { state: 'serious' });
  powerMonitor.emit('on-battery');
  // Keeps a processor busy for 50 ms, so that the processor times grow between the snapshots.
  // Without growth, the load would be null again.
  const busyUntilMs = Date.now() + 50;
  while (Date.now() < busyUntilMs);
  const { environment, gpu, system, mainProcess, processes, localDiagnostics } = await snapshot();
  capture(editor, false);

  expect(environment).toMatchObject({ appVersion: '1.0.0', platform: 'darwin', macOSVersion: '15.1' });
  // The graphics listeners aren't started in this test, so no update can have been received.
  expect(gpu.infoUpdateReceived).toBe(false);
  expect(system).toMatchObject({
    thermalState: 'serious',
    cpuSpeedLimitPercent: 21,
    onBatteryPower: true,
    memory: { totalKb: 100, freeKb: 40, fileBackedKb: 20, purgeableKb: null },
    displays: [{ width: 1600, height: 1000, scaleFactor: 2, refreshRate: 60 }],
  });
  expect(system.cpuPercent).toBeGreaterThan(0);
  expect(system.cpuPercent).toBeLessThanOrEqual(100);
  expect(system.cpuSpeedLimitEvents.map(({ limitPercent }) => limitPercent)).toEqual(
    Array.from({ length: 20 }, (_, index) => index + 2),
  );
  expect(mainProcess.privateKb).toBe(10);
  expect(processes).toMatchObject([{ pid: process.pid, cpuPercent: 2, workingSetSizeKb: 4, swappedOutKb: null }]);
  expect(localDiagnostics).toMatchObject([{ event: 'proxy-start' }]);
});

test('a diagnosis file is named after the local time', async () => {
  app.setPath('downloads', '/home/ann/Downloads');
  // Month 1 is February. The expected name has each part padded to two digits: 9:05:07 becomes
  // 09-05-07.
  vi.setSystemTime(new Date(2026, 1, 3, 9, 5, 7));
  expect(await ask('diagnosis-default-path')).toBe(
    '/home/ann/Downloads/Lumarek-Performance-Diagnosis-2026-02-03-09-05-07.json',
  );
  vi.useRealTimers();
});
