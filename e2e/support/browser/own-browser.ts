import { type Browser, chromium, type Page } from 'playwright';
import { getBrowserOptions } from './browser-options';

/** Runs the work with a browser of the person's own, which has nothing to do with the application's windows. */
export async function withOwnBrowser(work: (browser: Browser) => Promise<void>): Promise<void> {
  const browser = await chromium.launch(getBrowserOptions());
  try {
    await work(browser);
  } finally {
    await browser.close();
  }
}

export async function openDesktopPage(browser: Browser, address: string): Promise<Page> {
  const context = await browser.newContext({ viewport: { width: 1600, height: 1000 } });
  // A tab that has signed somebody in closes itself, on a busy machine before the scenario has read it.
  await context.addInitScript('window.close = () => {}');
  const page = await context.newPage();
  await page.goto(address);
  await page.getByRole('link', { name: 'Mailbox' }).waitFor();
  return page;
}

/** Clicks what opens a new tab, and returns that tab. */
export async function followToNewTab(page: Page, role: 'button' | 'link', name: string): Promise<Page> {
  const [tab] = await Promise.all([page.context().waitForEvent('page'), page.getByRole(role, { name }).click()]);
  return tab;
}
