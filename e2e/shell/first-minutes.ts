/*
 * Goes through a first start as a newcomer would, with the application run by npm and its desktop
 * shown in a browser page. A second connection to the same address only tells where things are and
 * what state they are in; the clicks themselves are made with the browser's mouse. At the end, the
 * application is quit from its menu and no process may remain.
 */
import assert from 'node:assert/strict';
import { readdirSync } from 'node:fs';
import path from 'node:path';
import { chromium, type Page } from 'playwright';
import { until } from '../../stand-ins/desktop/remote/deadline';
import type { ElementQuery } from '../../stand-ins/desktop/remote/element-query';
import { RemoteDesktop } from '../../stand-ins/desktop/remote/remote-desktop';
import { getBrowserOptions } from '../support/browser/browser-options';
import type { Machine } from '../support/machine';
import { environmentOf, npmStart } from '../support/npm-start';
import { scenario } from '../support/scenario';

async function openInBrowser(machine: Machine, address: string): Promise<Page> {
  const browser = await chromium.launch({ ...getBrowserOptions(), env: environmentOf(machine) });
  const page = await browser.newPage({ viewport: { width: 1600, height: 1000 } });
  await page.goto(address);
  return page;
}

/** Takes a first screenshot with only "npm start" and an ordinary browser. */
await scenario('first-minutes', async (machine) => {
  const start = npmStart(machine);
  const address = await start.address();
  const page = await openInBrowser(machine, address);
  const desktop = await RemoteDesktop.connect(address);
  const dock = await desktop.window('/dock');
  // The place found in the dock is used unchanged as a position in the page. The mouse moves there
  // first and the click waits until the dock takes the mouse, because a click before that wouldn't
  // be meant for the dock.
  const click = async (query: ElementQuery) => {
    const { x, y } = await dock.place(query);
    await page.mouse.move(x, y, { steps: 5 });
    await desktop.until('the dock to take the mouse', () => dock.record.takesMouse);
    await page.mouse.click(x, y);
  };
  await click({ role: 'button', name: 'Capture' });
  await dock.waitFor({ role: 'button', name: 'Options' });
  machine.keep('dock.png', Buffer.from(await page.screenshot()));
  // The first click on this button brought up the options, and this one takes the picture.
  await click({ role: 'button', name: 'Capture' });
  await until(
    'the screenshot',
    () => readdirSync(path.join(machine.home, 'Desktop')).some((name) => name.endsWith('.png')) || undefined,
  );
  await (await desktop.window('/capture-preview')).waitUntilShown();
  machine.keep('screenshot.png', Buffer.from(await page.screenshot()));

  // A second start while the first still runs must print the same address and end successfully by
  // itself, leaving the first one at work.
  const second = npmStart(machine);
  assert.equal(await second.address(), address);
  await second.succeeded();

  await page.getByText('Lumarek Dev').first().click();
  await page.getByText('Quit Lumarek Dev').first().click();
  await start.succeeded();
  // The browser was launched with the machine's environment and isn't needed any more, so it is
  // closed before the processes are counted.
  await page.context().browser()!.close();
  await until('every process to end', () => machine.processes().length === 0 || undefined);
});
