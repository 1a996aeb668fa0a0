import { setTimeout as wait } from 'node:timers/promises';
import { measureProcessorShare, report, SETTLE_MS } from '../support/bench';
import { Machine } from '../support/machine';

const MEASURED_MS = 20_000;

const machine = await Machine.open('bench-idle');
const lumarek = await machine.start();
const dock = await lumarek.window('/dock');
await dock.waitUntilShown();
// Opens and hides the area overlay once. Its hidden window stays open and is part of the idle load.
await dock.request('openAreaOverlay');
await (await lumarek.window('/area-select')).waitUntilShown();
await dock.request('hideAreaOverlay');

await wait(SETTLE_MS);
const share = await measureProcessorShare(machine, MEASURED_MS);
await machine.close();
report([{ name: 'processor time while idle, in hundredths of a core', ratio: share * 100, limit: 1 }]);
