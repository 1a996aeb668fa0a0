import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { normalizeCursorSettings } from '#render-model/cursor/cursor-settings';
import { buildSpringSmoothedCursorData } from '#render-model/cursor/cursor-smoothing';
import { recordAnHour } from '../../src/render-model/bench/measure';
import { report } from '../support/bench';

setFlagsFromString('--expose-gc');
const collectGarbage = runInNewContext('gc') as () => void;

const hour = recordAnHour();

/** What stays in memory once a slider has been dragged through some values of smoothing. */
function keptBytesAfter(values: number): number {
  for (let value = 1; value <= values; value++) {
    buildSpringSmoothedCursorData(hour, normalizeCursorSettings({ smoothing: value / values }));
  }
  // The buffers that one collection finds are freed in the background, and counted until the next.
  collectGarbage();
  collectGarbage();
  const { heapUsed, arrayBuffers } = process.memoryUsage();
  return heapUsed + arrayBuffers;
}

const few = keptBytesAfter(5);
const many = keptBytesAfter(50);
report([{ name: 'memory after 50 values of smoothing, to that after 5', ratio: many / few, limit: 1.1 }]);
