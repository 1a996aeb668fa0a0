import { execFile } from 'node:child_process';
import { statSync } from 'node:fs';
import path from 'node:path';
import { promisify } from 'node:util';
import { prepareSystem } from '../../stand-ins/tools/system-state';
import { median, report, timeMs } from '../support/bench';
import { Machine } from '../support/machine';

const RUNS = 15;
/** Longest accepted time between two cursor samples: the interval of 16 ms and half of it. */
const LONGEST_GAP_MS = 24;
const run = promisify(execFile);

const machine = await Machine.open('bench-screenshot', { displays: ['1920x1080@2'], withWindows: true });
const lumarek = await machine.start();
const dock = await lumarek.window('/dock');
await dock.waitUntilShown();
const env = { ...process.env, ...prepareSystem(machine.system, machine.screen) };

const takeBare = () => run('screencapture', ['-x', '-t', 'png', path.join(machine.folder, 'bare.png')], { env });

/**
 * Measures from the request to the last byte of the file. The work for the preview card, which follows, isn't counted.
 */
async function takeScreenshotMs(): Promise<number> {
  const start = Date.now();
  const result = await dock.request('captureTake', { mode: 'full-screen' });
  if (!result.ok) throw new Error(result.error);
  return statSync(result.path).mtimeMs - start;
}

/** Returns the 99th percentile of the intervals between the given times. */
function longGapMs(times: number[]): number {
  const gaps = times.slice(1).map((time, index) => time - times[index]!);
  return gaps.sort((one, other) => one - other)[Math.floor(gaps.length * 0.99)]!;
}

const bareMs: number[] = [];
for (let index = 0; index < RUNS; index++) bareMs.push(await timeMs(takeBare));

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
    name: 'gaps between cursor samples meanwhile, 99 % of them, in 24 ms',
    ratio: longGapMs(cursorTimes as number[]) / LONGEST_GAP_MS,
    limit: 1,
  },
]);
