import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { normalizeCursorSettings } from '#render-model/cursor/cursor-settings';
import { buildSpringSmoothedCursorData } from '#render-model/cursor/cursor-smoothing';
import { recordAnHour } from '../../src/render-model/bench/measure';
import { report } from '../support/bench';

setFlagsFromString('--expose-gc');
const collectGarbage = runInNewContext('gc') as () => void;

const hour = recordAnHour();

/** Returns the memory that stays in use after a slider was dragged through several smoothing values. */
function keptBytesAfter(values: number): number {
  for (let value = 1; value <= values; value++) {
    buildSpringSmoothedCursorData(hour, normalizeCursorSettings({ smoothing: value / values }));
  }
  // Repeats the garbage collection, because buffers that it finds are only freed later.
  collectGarbage();
  collectGarbage();
  const { heapUsed, arrayBuffers } = process.memoryUsage();
  return heapUsed + arrayBuffers;
}

const few = keptBytesAfter(5);
const many = keptBytesAfter(50);
report([{ name: 'memory after 50 values of smoothing, to that after 5', ratio: many / few, limit: 1.1 }]);
