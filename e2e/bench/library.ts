/*
 * Measures how fast the library opens and scrolls with many entries. Two machines are prepared,
 * one empty and one with 500 recents, 200 shares and 100 projects. `timeFirstList` runs on both in
 * turn, and then `timeScrollSteps` goes through the full list. The row count checked at the end
 * shows that the scrolling covered all recents and shares.
 */
import assert from 'node:assert/strict';
import path from 'node:path';
import sharp from 'sharp';
import type { RemoteWindow } from '../../stand-ins/desktop/remote/remote-window';
import { median, report } from '../support/bench';
import { ownerIdOf, seedRecents, writeFileIn } from '../support/library-contents';
import { type Lumarek, Machine } from '../support/machine';
import { openLibrary, seedShare } from '../support/shares';

const [RECENT_COUNT, SHARE_COUNT, PROJECT_COUNT] = [500, 200, 100];
const RUNS = 5;
const FRAME_MS = 1000 / 60;
/** One step of a mouse wheel. */
const STEP_PIXELS = 100;
/**
 * An expression for code that runs in the library's page, not in this process.
 */
const LIST = 'document.querySelector("[data-scroll-area]")';

const [empty, full] = await Promise.all([Machine.open('bench-library'), Machine.open('bench-library')]);
const png = await sharp({ create: { width: 1600, height: 1000, channels: 3, background: 'teal' } })
  .png()
  .toBuffer();
const desk = path.join(full.home, 'Pictures');
seedRecents(
  full,
  Array.from({ length: RECENT_COUNT }, (_, index) => writeFileIn(desk, `Recent ${index}.png`, png)),
);
for (let index = 0; index < SHARE_COUNT; index++) {
  // Makes the first 20 links as recent as the newest files, so that the library's first list contains both.
  const age = index < 20 && { createdAtMs: Date.now() - index * 120_000 };
  seedShare(full.cloud.shareService, ownerIdOf(full), { title: `Share ${index}`, ...age });
}
for (let index = 0; index < PROJECT_COUNT; index++) {
  writeFileIn(path.join(full.home, 'Lumarek', `${index}.lumarek`), 'project.json', '{}');
}

/** Measures from the click in the status menu to the first frame in which the library shows all these texts. */
async function timeFirstList(lumarek: Lumarek, texts: string[]): Promise<number> {
  // `Date.now()` is used on both sides because the start is taken here and the end in the page,
  // and `performance.now()` counts from a different origin in each.
  const startMs = Date.now();
  const library = await openLibrary(lumarek);
  const shownAtMs = await library.evaluate(`(async () => {
    do await new Promise(requestAnimationFrame);
    while (!${JSON.stringify(texts)}.every((text) => document.body.textContent.includes(text)));
    return Date.now();
  })()`);
  await library.close();
  await library.waitUntilClosed();
  return (shownAtMs as number) - startMs;
}

/** Measures the page's processor time for each step while scrolling through the whole list. */
async function timeScrollSteps({ desktop }: Lumarek, library: RemoteWindow): Promise<number[]> {
  const inspect = (command: string, params?: object) => desktop.call('inspectWindow', library.id, command, params);
  // With `threadTicks`, the metrics count the time that the thread really ran, without its waiting
  // for the next frame.
  await inspect('Performance.enable', { timeDomain: 'threadTicks' });
  async function workMs(): Promise<number> {
    const { metrics } = (await inspect('Performance.getMetrics')) as { metrics: { name: string; value: number }[] };
    // The metric is in seconds.
    return metrics.find(({ name }) => name === 'TaskDuration')!.value * 1000;
  }
  // The result `waiting` means that the list didn't move but a footer is still there, so more rows
  // may come. Without a footer, it's the end.
  const step = `(async () => {
    const before = ${LIST}.scrollTop;
    ${LIST}.scrollBy(0, ${STEP_PIXELS});
    for (let frame = 0; frame < 2; frame++) await new Promise(requestAnimationFrame);
    return ${LIST}.scrollTop > before ? 'moved' : document.querySelector('footer') ? 'waiting' : 'end';
  })()`;
  const times: number[] = [];
  for (let outcome: unknown, before = await workMs(); outcome !== 'end'; ) {
    outcome = await library.evaluate(step);
    const after = await workMs();
    if (outcome === 'moved') times.push(after - before);
    // Moves on after a waiting step too, so that the work of loading isn't added to the next
    // measured step.
    before = after;
  }
  return times;
}

const [emptyLumarek, fullLumarek] = await Promise.all([empty.start(), full.start()]);
const ratios: number[] = [];
for (let run = 0; run < RUNS; run++) {
  const emptyMs = await timeFirstList(emptyLumarek, ['Nothing here yet']);
  ratios.push((await timeFirstList(fullLumarek, ['Recent 0', 'Share 0'])) / emptyMs);
}
// The empty machine mustn't take processor time while scrolling is measured.
await empty.close();

const library = await openLibrary(fullLumarek);
await library.waitFor({ css: '[aria-label="Share 0"]' });
/**
 * The comparison function is needed because `sort` would otherwise order numbers as text.
 */
const stepMs = (await timeScrollSteps(fullLumarek, library)).sort((one, other) => one - other);
const rowCount = await library.evaluate(`${LIST}.querySelectorAll('[aria-pressed]').length`);
await full.close();
assert.equal(rowCount, RECENT_COUNT + SHARE_COUNT);
report([
  { name: 'first list of 500 recents, 200 shares and 100 projects, to an empty one', ratio: median(ratios), limit: 2 },
  {
    name: 'a scroll step of that list, 95th percentile, in frames',
    ratio: stepMs[Math.floor(stepMs.length * 0.95)]! / FRAME_MS,
    limit: 1,
  },
]);
