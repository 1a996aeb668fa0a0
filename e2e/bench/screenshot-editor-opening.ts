import { writeFileSync } from 'node:fs';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import type { Rectangle } from '../../src/contracts/base/geometry';
import { Browser } from '../../stand-ins/desktop/chromium/browser';
import { until } from '../../stand-ins/desktop/remote/deadline';
import { arrangeDisplays } from '../../stand-ins/desktop/run-options';
import { median, report } from '../support/bench';
import { Machine } from '../support/machine';
import { takeScreenshot } from '../support/screenshot-editor';

const RUNS = 7;
const displays = ['2560x1440@2'];

/** When the page first had the screenshot on the screen, by the machine's clock. */
const PAINTED_AT = `new Promise((resolve) =>
  new PerformanceObserver((list) => resolve(performance.timeOrigin + list.getEntries()[0].startTime))
    .observe({ type: 'element', buffered: true }))`;

const machine = await Machine.open('bench-screenshot-editor-opening', { displays, withWindows: true });
const lumarek = await machine.start();
await (await lumarek.window('/dock')).waitUntilShown();
const browser = new Browser(arrangeDisplays(displays));

async function openEditor() {
  const { card, file } = await takeScreenshot(lumarek);
  await card.evaluate(`addEventListener('click', () => { globalThis.pressedAt = Date.now(); }, true)`);
  await card.click({ role: 'button', name: 'Edit' });
  const pressedAt = Number(await card.evaluate('pressedAt'));
  const isEditor = ({ title, isShown }: { title: string; isShown: boolean }) => isShown && title === 'Capture Editor';
  await lumarek.desktop.until('the editor', () => lumarek.desktop.state.windows.some(isEditor), 30_000);
  const shownAt = Date.now();
  const editor = await lumarek.window('/capture-editor');
  const ms = Math.max(shownAt, Number(await editor.evaluate(PAINTED_AT))) - pressedAt;
  const { bounds } = editor.record;
  // Recognition would otherwise still run while the bare window is timed.
  await until(
    'the text',
    async () => (await editor.count({ role: 'button', name: 'Select text' })) || undefined,
    60_000,
  );
  await editor.close();
  await editor.waitUntilClosed();
  return { ms, file, bounds };
}

/** The same browser, already running, with a window of the same size that shows nothing but the file. */
async function openBareWindowMs(file: string, bounds: Rectangle): Promise<number> {
  const page = path.join(machine.folder, 'bare.html');
  writeFileSync(page, `<img elementtiming="screenshot" style="width: 90%" src="${pathToFileURL(file)}">`);
  const start = Date.now();
  const { session } = await browser.createWindow(bounds);
  await session.send('Page.navigate', { url: pathToFileURL(page).href });
  const { result } = await session.send('Runtime.evaluate', { expression: PAINTED_AT, awaitPromise: true });
  await session.send('Page.close');
  return result.value - start;
}

const editorMs: number[] = [];
const bareMs: number[] = [];
for (let run = 0; run < RUNS; run++) {
  const { ms, file, bounds } = await openEditor();
  editorMs.push(ms);
  bareMs.push(await openBareWindowMs(file, bounds));
}
browser.end();
await machine.close();
console.log({ editorMs: editorMs.map(Math.round), bareMs: bareMs.map(Math.round) });
report([
  {
    name: 'from Edit to the framed 5K screenshot, in bare windows that show it',
    ratio: median(editorMs) / median(bareMs),
    limit: 2,
  },
]);
