import { openDesktopPage, withOwnBrowser } from '../support/browser/own-browser';
import { Person } from '../support/browser/person';
import { scenario } from '../support/scenario';
import { openLibrary } from '../support/shares';

/** A person opens the printed address in a browser of their own, and works with the dock and a window there. */
await scenario('desktop-page', async (machine) => {
  const lumarek = await machine.start();
  const dock = await lumarek.window('/dock');
  await withOwnBrowser(async (browser) => {
    const page = await openDesktopPage(browser, await lumarek.address);
    await new Person(page, lumarek).click(dock, { role: 'button', name: 'Capture' });
    await dock.waitFor({ role: 'button', name: 'Options' });
    machine.keep('desktop.png', await page.screenshot());

    const library = await openLibrary(lumarek);
    await page.locator('.window-buttons [aria-label=Zoom]').click();
    await page.keyboard.press('Control+w');
    await library.waitUntilClosed();
  });
});
