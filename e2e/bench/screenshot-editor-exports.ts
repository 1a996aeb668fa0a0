/*
 * Exports a large framed screenshot at 1x, 2x and 3x and compares time and memory with a baseline.
 * The time is set against `barePictureMs` for the same size, the memory against the bytes of the
 * pixels involved. `measure` opens a machine of its own each time, and `medianRows` combines the
 * rows of three runs.
 */
import { readFileSync } from 'node:fs';
import { type BenchRow, medianRows, report, takeMemory, timeMs } from '../support/bench';
import { barePictureMs, LARGE_SIZE, makeFramedEdits, openLargeScreenshot } from '../support/large-screenshot';
import { Machine } from '../support/machine';

const RUNS = 3;
const MEMORY_BYTES = 2 ** 30;
const PADDING = 200;
const SAMPLE_MS = 50;
const LONGEST_EXPORT_MS = 120_000;
const button = (name: string) => ({ role: 'button', name });

function readResidentBytes(pid: number): number {
  try {
    return 1024 * Number(/VmRSS:\s*(\d+)/.exec(readFileSync(`/proc/${pid}/status`, 'utf8'))?.[1] ?? 0);
  } catch {
    // A process may have ended since it was listed. It then counts as 0 instead of stopping the
    // measurement.
    return 0;
  }
}

async function measure(): Promise<BenchRow[]> {
  const machine = await Machine.open('bench-screenshot-editor-exports', { displays: ['1728x1080'] });
  const { lumarek, editor } = await openLargeScreenshot(machine, makeFramedEdits(PADDING));
  const { desktop } = lumarek;
  const { window } = editor;

  /** Returns a function that tells the largest growth of any page's memory since this call. */
  function followMemory(): () => number {
    // Follows the pages that run at this moment. `before` has the same order, so an index refers
    // to one process in both.
    const pages = machine.processes().filter(({ command }) => command.includes('--type=renderer'));
    if (pages.length === 0) throw new Error('No page is running.');
    const before = pages.map(({ pid }) => readResidentBytes(pid));
    let peak = 0;
    const timer = setInterval(() => {
      // Keeps the largest growth of a single page, not the sum over the pages.
      peak = Math.max(peak, ...pages.map(({ pid }, index) => readResidentBytes(pid) - before[index]!));
    }, SAMPLE_MS);
    return () => {
      clearInterval(timer);
      return peak;
    };
  }

  const rows: BenchRow[] = [];
  await window.click(button('Export settings'));
  for (const scale of [1, 2, 3]) {
    const size = { width: scale * (LARGE_SIZE.width + 2 * PADDING), height: scale * (LARGE_SIZE.height + 2 * PADDING) };
    await window.click(button(`${scale}x`));
    takeMemory(MEMORY_BYTES);
    // Starts before the click, so that the baseline is the memory without the export.
    const getPeakBytes = followMemory();
    // Measures until the save dialog opens, which is when the picture has reached the main process.
    const asked = desktop.expectDialog(LONGEST_EXPORT_MS);
    // The dialog is already expected at this point, so it can't open unnoticed.
    await window.click(button('Export File'));
    const exportMs = await timeMs(() => asked);
    const peakBytes = getPeakBytes();
    // Ends the export without choosing a file, so that the next scale can start.
    await (await asked).cancel();
    // Repeated so that the bare picture starts under the same condition as the export.
    takeMemory(MEMORY_BYTES);
    const bareMs = Number(await window.evaluate(barePictureMs(size)));
    rows.push(
      {
        name: `an export at ${scale}x (${Math.round(exportMs)} ms), to the bare picture`,
        ratio: exportMs / bareMs,
        limit: 1.5,
      },
      {
        name: `its peak of memory (${Math.round(peakBytes / 2 ** 20)} MiB), in its own pixels and the screenshot's`,
        ratio: peakBytes / (4 * (size.width * size.height + LARGE_SIZE.width * LARGE_SIZE.height)),
        limit: 2.5,
      },
    );
  }
  await machine.close();
  return rows;
}

report(await medianRows(RUNS, measure));
