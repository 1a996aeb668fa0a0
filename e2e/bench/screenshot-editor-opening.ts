/*
 * Compares the time from pressing Edit until the editor shows a new screenshot with the time that
 * a plain window needs for the same file. Both applications are started before the loop, so their
 * start isn't counted. In each run openEditor returns the file and the window's bounds, and
 * openBareWindowMs then uses both. The times come from several processes, so all of them are
 * wall-clock times that can be subtracted from each other.
 */
import type { Rectangle } from '../../src/contracts/base/geometry';
import { endSamples, startSample } from '../../stand-ins/desktop/testing/sample-application';
import { killAll } from '../../stand-ins/processes-of';
import { median, report } from '../support/bench';
import { Machine } from '../support/machine';
import { takeScreenshot } from '../support/screenshot-editor';

const RUNS = 5;
const displays = ['2560x1440@2'];

/** Resolves with the wall-clock time at which the page first showed the screenshot. */
const PAINTED_AT = `new Promise((resolve) =>
  new PerformanceObserver((list) => resolve(performance.timeOrigin + list.getEntries()[0].startTime))
    .observe({ type: 'element', buffered: true }))`;

const machine = await Machine.open('bench-screenshot-editor-opening', { displays, withWindows: true });
const lumarek = await machine.start();
await (await lumarek.window('/dock')).waitUntilShown();
const bareApplication = await startSample({ runtimeOptions: [`--display=${displays[0]}`] });
await bareApplication.run(async ({ electron, openWindow }) => {
  await electron.app.whenReady();
  await openWindow({ width: 400, height: 100 });
});

async function openEditor() {
  const { card, file } = await takeScreenshot(lumarek);
  // The listener runs in the capture phase, so the time is taken before the button's own handler
  // starts. Taking it in the page also leaves out the time for delivering the click.
  await card.evaluate(`addEventListener('click', () => { globalThis.pressedAt = Date.now(); }, true)`);
  await card.click({ role: 'button', name: 'Edit' });
  const pressedAt = Number(await card.evaluate('pressedAt'));
  const isEditor = ({ title, isShown }: { title: string; isShown: boolean }) => isShown && title === 'Capture Editor';
  await lumarek.desktop.until('the editor', () => lumarek.desktop.state.windows.some(isEditor), 30_000);
  const shownAt = Date.now();
  const editor = await lumarek.window('/capture-editor');
  // The editor counts as open when its window is shown and the screenshot is painted, so the later
  // time is used. If the picture is painted at 700 ms and the window shown at 900 ms, the result
  // is 900.
  const ms = Math.max(shownAt, Number(await editor.evaluate(PAINTED_AT))) - pressedAt;
  const { bounds } = editor.record;
  await editor.close();
  await editor.waitUntilClosed();
  // Ends the screenshot's text recognition, which would slow down the next measurement.
  killAll(machine.processes().filter(({ command }) => /ocr-helper|tesseract/.test(command)));
  return { ms, file, bounds };
}

/** Opens a window of the same size that only shows the file, in an otherwise empty application. */
const openBareWindowMs = (file: string, bounds: Rectangle) =>
  bareApplication.run(
    async ({ openWindow }, url, place, paintedAt) => {
      // The clock starts before the window is created, so that creating it counts here as it does
      // for the editor.
      const start = Date.now();
      const window = await openWindow(place);
      // The script's last expression is the promise of the paint time, and executeJavaScript waits
      // for it. The observer only reports elements that have elementTiming, so the image needs it
      // before it is added.
      const end = await window.webContents.executeJavaScript(`
        const image = Object.assign(new Image(), { src: '${url}', style: 'width: 90%', elementTiming: 'screenshot' });
        document.body.append(image);
        ${paintedAt}`);
      window.destroy();
      return end - start;
    },
    `sample-file://${encodeURI(file)}`,
    bounds,
    PAINTED_AT,
  );

const editorMs: number[] = [];
const bareMs: number[] = [];
// The two measurements alternate, so that a slow phase of the computer affects both lists and not
// just one.
for (let run = 0; run < RUNS; run++) {
  const { ms, file, bounds } = await openEditor();
  editorMs.push(ms);
  bareMs.push(await openBareWindowMs(file, bounds));
}
await endSamples();
await machine.close();
// Prints the single runs too, because the medians hide how far they are apart.
console.error({ editorMs: editorMs.map(Math.round), bareMs: bareMs.map(Math.round) });
report([
  {
    name: 'from Edit to the framed 5K screenshot, in bare windows that show it',
    ratio: median(editorMs) / median(bareMs),
    limit: 2,
  },
]);
