/*
 * Works the application through an ordinary browser page: mouse and keyboard input goes to that
 * page, while the results are read from the remote windows of the dock and the library. So a
 * passing step shows that the input travelled from the page into the right window.
 */
import type { Page } from 'playwright';
import { until } from '../../stand-ins/desktop/remote/deadline';
import { openDesktopPage, withOwnBrowser } from '../support/browser/own-browser';
import { Person } from '../support/browser/person';
import { scenario } from '../support/scenario';
import { openLibrary } from '../support/shares';

const FIRST_NAME = { role: 'textbox', name: 'First name' };

/**
 * Types with a simulated input method. In a pair, the first text is shown while composing, and the second one replaces
 * it.
 */
async function typeComposed(page: Page, ...parts: (string | [string, string])[]): Promise<void> {
  // Playwright's keyboard has no call for composing text, so this goes to the browser's own
  // protocol, which ties the helper to Chromium.
  const browser = await page.context().newCDPSession(page);
  for (const part of parts) {
    if (typeof part === 'string') await page.keyboard.type(part);
    else {
      await browser.send('Input.imeSetComposition', { text: part[0], selectionStart: 1, selectionEnd: 1 });
      await browser.send('Input.insertText', { text: part[1] });
    }
  }
}

/** A person opens the printed address in an ordinary browser, and uses the dock and a window there. */
await scenario('desktop-page', async (machine) => {
  const lumarek = await machine.start();
  const dock = await lumarek.window('/dock');
  await withOwnBrowser(async (browser) => {
    const page = await openDesktopPage(browser, await lumarek.address);
    await new Person(page, lumarek).click(dock, { role: 'button', name: 'Capture' });
    await dock.waitFor({ role: 'button', name: 'Options' });
    machine.keep('desktop.png', await page.screenshot());

    const library = await openLibrary(lumarek);
    await new Person(page, lumarek).click(library, { role: 'button', name: 'Account' });
    await new Person(page, lumarek).click(library, FIRST_NAME);
    await library.waitFor({ css: 'input:focus' });
    // Selects whatever name is already there, so that the typed text replaces it.
    await page.keyboard.press('Control+a');
    // The accents and "こ" are only shown while composing and must leave no trace: "f", "ê", "te ",
    // "é", "t", "子" and the emoji add up to "fête ét子😀".
    await typeComposed(page, 'f', ['^', 'ê'], 'te ', ['´', 'é'], 't', ['こ', '子'], '😀');
    await until('the typed text', async () => (await library.text(FIRST_NAME)) === 'fête ét子😀' || undefined);
    machine.keep('composed.png', await page.screenshot());
    await page.locator('.window-buttons [aria-label=Zoom]').click();
    // The library must close on this shortcut, although the key press is sent to the browser page.
    await page.keyboard.press('Control+w');
    await library.waitUntilClosed();
  });
});
