/*
 * Measures how quickly an already opened area overlay comes back, relative to the frame time of
 * the same machine, so the limit is not tied to one refresh rate.
 */
import { median, report } from '../support/bench';
import { Machine } from '../support/machine';

const RUNS = 25;
const FRAMES = 60;

const machine = await Machine.open('bench-area-overlay');
const lumarek = await machine.start();
const dock = await lumarek.window('/dock');
await dock.waitUntilShown();

await dock.request('openAreaOverlay');
const overlay = await lumarek.window('/area-select');
await overlay.waitUntilShown();
const frameTimesMs = (await overlay.evaluate(`(async () => {
  const times = [];
  while (times.length <= ${FRAMES}) times.push(await new Promise(requestAnimationFrame));
  return times;
})()`)) as number[];
/**
 * `slice(1)` shifts the list by one, so each time has its predecessor subtracted; 61 times give 60
 * intervals.
 */
const frameMs = median(frameTimesMs.slice(1).map((time, index) => time - frameTimesMs[index]!));

for (let run = 0; run < RUNS; run++) {
  await dock.request('hideAreaOverlay');
  await dock.request('openAreaOverlay');
  await lumarek.desktop.until('the overlay to come into view', () => overlay.record.opacity === 1);
}
/** The application's own log says how long each opening took. */
const revealMs = [...lumarek.output.matchAll(/overlay-(?:clean-paint-revealed|reveal-fallback) \+([\d.]+)ms/g)].map(
  ([, elapsedMs]) => Number(elapsedMs),
);
await machine.close();
if (revealMs.length !== RUNS) throw new Error(`Of ${RUNS} openings, ${revealMs.length} were revealed.`);
// With frames of 16 ms and a median of 40 ms the ratio is 40 / 32 = 1.25, within the limit.
report([
  { name: 'a kept area overlay in view, in times of two frames', ratio: median(revealMs) / (2 * frameMs), limit: 1.5 },
]);
