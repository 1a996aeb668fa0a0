import { execFile } from 'node:child_process';
import { statSync } from 'node:fs';
import path from 'node:path';
import { promisify } from 'node:util';
import { prepareSystem } from '../../stand-ins/tools/system-state';
import { median, report, timeMs } from '../support/bench';
import { Machine } from '../support/machine';

const RUNS = 15;
const SAMPLE_INTERVAL_MS = 16;
const run = promisify(execFile);

const machine = await Machine.open('bench-screenshot', { displays: ['1920x1080@2'], withWindows: true });
const lumarek = await machine.start();
const dock = await lumarek.window('/dock');
await dock.waitUntilShown();
const env = { ...process.env, ...prepareSystem(machine.system, machine.screen) };

/**
 * The command alone, and another process where the application plays its sound: to start one holds up a process, the
 * longer the more memory it has.
 */
const takeBare = () =>
  Promise.all([run('screencapture', ['-x', '-t', 'png', path.join(machine.folder, 'bare.png')], { env }), run('true')]);

/** From the request to the last byte of the file. What follows is for the card. */
async function takeScreenshotMs(): Promise<number> {
  const start = Date.now();
  const result = await dock.request('captureTake', { mode: 'full-screen' });
  if (!result.ok) throw new Error(result.error);
  return statSync(result.path).mtimeMs - start;
}

/** What 99 % of the gaps between these times don't exceed. */
function longGapMs(times: number[]): number {
  const gaps = times.slice(1).map((time, index) => time - times[index]!);
  return gaps.sort((one, other) => one - other)[Math.floor(gaps.length * 0.99)]!;
}

const bareMs: number[] = [];
const bareTimes: number[] = [];
const timer = setInterval(() => bareTimes.push(performance.now()), SAMPLE_INTERVAL_MS);
for (let index = 0; index < RUNS; index++) bareMs.push(await timeMs(takeBare));
clearInterval(timer);

await dock.evaluate(`
  globalThis.points = [];
  pageBridge.onCursorPositionBatch((batch) => points.push(...batch));
  pageBridge.startCursorTracking()`);
const screenshotMs: number[] = [];
for (let index = 0; index < RUNS; index++) screenshotMs.push(await takeScreenshotMs());
const cursorTimes = await dock.evaluate(`
  pageBridge.stopCursorTracking().then((rest) => [...points, ...rest].map((point) => point.timestamp))`);

await machine.close();
report([
  {
    name: 'screenshot in 4K until its file is there, in bare captures',
    ratio: median(screenshotMs) / median(bareMs),
    limit: 1.5,
  },
  {
    name: 'gaps between cursor samples meanwhile, in those of a process that only captures',
    ratio: longGapMs(cursorTimes as number[]) / longGapMs(bareTimes),
    limit: 2,
  },
]);
