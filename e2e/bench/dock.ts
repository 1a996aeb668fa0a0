/*
 * Measures how long a minimised dock takes to come back after a shortcut, in frames of the dock's
 * own page. Each run hides the dock, presses a shortcut and waits until the window's record says
 * that it is in view.
 */
import { median, report } from '../support/bench';
import { Machine } from '../support/machine';

const RUNS = 15;
const FRAMES = 60;

const machine = await Machine.open('bench-dock');
const lumarek = await machine.start();
const { desktop } = lumarek;
const dock = await lumarek.window('/dock');
/**
 * Needs both conditions, because a window can be shown while it is still transparent.
 */
const isInView = () => dock.record.isShown && dock.record.opacity === 1;
await desktop.until('the dock to be in view', isInView);

const frameTimesMs = (await dock.evaluate(`(async () => {
  const times = [];
  while (times.length <= ${FRAMES}) times.push(await new Promise(requestAnimationFrame));
  return times;
})()`)) as number[];
/**
 * Each interval is a timestamp minus the one before it. At 60 Hz that is about 16.7 ms, so the
 * limit of 6 frames is about 100 ms.
 */
const frameMs = median(frameTimesMs.slice(1).map((time, index) => time - frameTimesMs[index]!));

const revealMs: number[] = [];
for (let run = 0; run < RUNS; run++) {
  await dock.request('minimizeDock');
  await desktop.until('the dock to go', () => !dock.record.isShown);
  const start = performance.now();
  // Alternates between two shortcuts, because pressing the same one again so soon would be ignored as an accidental
  // repetition.
  await desktop.pressShortcut(run % 2 === 0 ? 'Alt+Shift+1' : 'Alt+Shift+2');
  await desktop.until('the dock to come back', isInView);
  revealMs.push(performance.now() - start);
}
await machine.close();
report([{ name: 'from the key press to the dock in view, in frames', ratio: median(revealMs) / frameMs, limit: 6 }]);
