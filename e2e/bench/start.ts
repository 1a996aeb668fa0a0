/*
 * Compares the application's start until its first window is shown with opening a bare page in the
 * same kind of browser. Each run measures the bare page first and then the application, and ends
 * one before it starts the other, so that they don't compete for the processor. The medians of
 * both lists give the reported ratio.
 */
import type { Protocol } from 'devtools-protocol';
import { Browser } from '../../stand-ins/desktop/chromium/browser';
import { parseRunOptions } from '../../stand-ins/desktop/run-options';
import { median, report, timeMs } from '../support/bench';
import { Machine } from '../support/machine';

const RUNS = 5;
const { displays } = parseRunOptions(['.']);
const bounds = { x: 100, y: 100, width: 800, height: 600 };

/** Opens the application's browser with a single empty window, for comparison. */
async function openBarePage(): Promise<Browser> {
  const browser = new Browser(displays);
  const { session } = await browser.createWindow(bounds);
  await session.send('Page.enable');
  // The listener is added before the navigation starts, because the load event of such a small
  // page could otherwise be missed.
  const loaded = new Promise<Protocol.Page.LoadEventFiredEvent>((resolve) =>
    session.on('Page.loadEventFired', resolve),
  );
  await session.send('Page.navigate', { url: 'data:text/html,<h1>Bare</h1>' });
  await loaded;
  return browser;
}

const machine = await Machine.open('bench-start');
const applicationMs: number[] = [];
const bareMs: number[] = [];
for (let run = 0; run < RUNS; run++) {
  let browser: Browser | undefined;
  bareMs.push(
    await timeMs(async () => {
      browser = await openBarePage();
    }),
  );
  // Ends the browser outside the timed function, so that only opening it is counted.
  browser?.end();

  applicationMs.push(
    await timeMs(async () => {
      const { desktop } = await machine.start();
      await desktop.until('the first window', () => desktop.state.windows.some(({ isShown }) => isShown));
    }),
  );
  await machine.launches.at(-1)!.quit();
}
await machine.close();
report([
  { name: 'start to first window, in starts of a bare page', ratio: median(applicationMs) / median(bareMs), limit: 2 },
]);
