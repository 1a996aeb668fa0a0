import { chromium } from 'playwright';
import { findChromium } from '../../stand-ins/desktop/chromium/find-chromium';
import { scenario } from '../support/scenario';

/** A person opens the printed address in a browser of their own, and works with the dock there. */
await scenario('desktop-page', async (machine) => {
  const lumarek = await machine.start();
  const dock = await lumarek.window('/dock');
  await dock.waitUntilShown();
  const browser = await chromium.launch({ executablePath: findChromium() });
  try {
    const page = await browser.newPage({ viewport: { width: 1600, height: 1000 } });
    await page.goto(await lumarek.address);
    await page.getByText('Lumarek').first().waitFor();
    const { x, y } = await dock.place({ role: 'button', name: 'Capture' });
    await page.mouse.move(x, y);
    await lumarek.desktop.until('the dock to take the mouse', () => dock.record.takesMouse);
    await page.mouse.click(x, y);
    await dock.waitFor({ role: 'button', name: 'Options' });
    machine.keep('desktop.png', await page.screenshot());
  } finally {
    await browser.close();
  }
});
