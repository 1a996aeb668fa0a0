/*
 * Measures two costs of the area overlay in units of the screen's frame time: how soon a kept
 * overlay is in view again, and how much processor time its page spends on each pointer move of a
 * drag. The frame time is sampled in the overlay itself. Opening times come from the application's
 * log, which is read after the loop has hidden and opened the overlay repeatedly.
 */
import { median, report } from '../support/bench';
import { Machine } from '../support/machine';

const RUNS = 25;
const FRAMES = 60;
const DRAGS = 20;

const machine = await Machine.open('bench-area-overlay');
const lumarek = await machine.start();
const dock = await lumarek.window('/dock');
await dock.waitUntilShown();

await dock.request('openAreaOverlay');
const overlay = await lumarek.window('/area-select');
await overlay.waitUntilShown();
/**
 * Collects 61 timestamps, because 60 intervals need one more timestamp than their number.
 */
const frameTimesMs = (await overlay.evaluate(`(async () => {
  const times = [];
  while (times.length <= ${FRAMES}) times.push(await new Promise(requestAnimationFrame));
  return times;
})()`)) as number[];
/**
 * After slice(1), the index points at the preceding timestamp. At 60 Hz the median is about 16.7
 * ms, so openings may take up to 1.5 × 2 × 16.7 = 50 ms.
 */
const frameMs = median(frameTimesMs.slice(1).map((time, index) => time - frameTimesMs[index]!));

for (let run = 0; run < RUNS; run++) {
  await dock.request('hideAreaOverlay');
  await lumarek.desktop.until('the overlay to go', () => overlay.record.opacity === 0);
  await dock.request('openAreaOverlay');
  await lumarek.desktop.until('the overlay to come into view', () => overlay.record.opacity === 1);
}
/** Reads from the application's log how long each opening of the area overlay took. */
const revealMs = [...lumarek.output.matchAll(/overlay-(?:clean-paint-revealed|reveal-fallback) \+([\d.]+)ms/g)].map(
  ([, elapsedMs]) => Number(elapsedMs),
);

/**
 * Sends debugging commands to the page, to measure its processor time. Unlike elapsed time, this doesn't depend on the
 * machine's load.
 */
const inspect = (command: string, params?: object) =>
  lumarek.desktop.call('inspectWindow', overlay.id, command, params);
await inspect('Performance.enable', { timeDomain: 'threadTicks' });
async function workMs(): Promise<number> {
  const { metrics } = (await inspect('Performance.getMetrics')) as { metrics: { name: string; value: number }[] };
  // The metric is in seconds and grows steadily, so only the difference between two readings is
  // meaningful.
  return metrics.find(({ name }) => name === 'TaskDuration')!.value * 1000;
}
// Counts the moves that arrive in the page, which needn't equal the number sent. The capture phase
// sees them before handlers on inner elements can stop them.
await overlay.evaluate(`
  globalThis.moves = 0;
  addEventListener('pointermove', () => { moves += 1; }, true);
`);
const workBeforeMs = await workMs();
const corners = [
  { x: 400, y: 300 },
  { x: 1500, y: 900 },
] as const;
// Drag 0 goes from the first corner to the second and drag 1 goes back, so each starts where the
// last one ended.
for (let drag = 0; drag < DRAGS; drag++) {
  await lumarek.desktop.drag(corners[drag % 2]!, corners[(drag + 1) % 2]!, { modifiers: { meta: true } });
}
const moveMs = ((await workMs()) - workBeforeMs) / Number(await overlay.evaluate('moves'));
await machine.close();
// Only the openings in the loop may be counted, not the first one before it. With fewer, the
// median would hide openings that never came into view.
if (revealMs.length !== RUNS) throw new Error(`Of ${RUNS} openings, ${revealMs.length} were revealed.`);
report([
  { name: 'a kept area overlay in view, in times of two frames', ratio: median(revealMs) / (2 * frameMs), limit: 1.5 },
  { name: 'what the overlay does for a move of a drag, in frames', ratio: moveMs / frameMs, limit: 1 },
]);
