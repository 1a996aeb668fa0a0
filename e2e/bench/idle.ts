import { readFileSync } from 'node:fs';
import { report } from '../support/bench';
import { Machine } from '../support/machine';

/** Node.js and Chromium tidy up for so long after a start. */
const SETTLE_MS = 60_000;
const MEASURED_MS = 20_000;
const TICKS_A_SECOND = 100;

const machine = await Machine.open('bench-idle');
const lumarek = await machine.start();
const dock = await lumarek.window('/dock');
await dock.waitUntilShown();
// Kept for its next use, with its page.
await dock.request('openAreaOverlay');
await (await lumarek.window('/area-select')).waitUntilShown();
await dock.request('hideAreaOverlay');

/** Processor time of the application and everything that it has started. */
function usedTicks(): number {
  const ticks = machine.processes().map(({ pid }) => {
    // The name in brackets may hold blanks; user and system time are the 12th and 13th field after it.
    const fields = readFileSync(`/proc/${pid}/stat`, 'utf8').split(') ')[1]!.split(' ');
    return Number(fields[11]) + Number(fields[12]);
  });
  return ticks.reduce((sum, each) => sum + each, 0);
}

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
await wait(SETTLE_MS);
const before = usedTicks();
await wait(MEASURED_MS);
const share = (usedTicks() - before) / TICKS_A_SECOND / (MEASURED_MS / 1000);
await machine.close();
report([{ name: 'processor time while idle, in hundredths of a core', ratio: share * 100, limit: 1 }]);
