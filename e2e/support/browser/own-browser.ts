import { type Browser, chromium, type Page } from 'playwright';
import { getBrowserOptions } from './browser-options';

/** Runs a function with a separate browser, as a person uses it beside the application. */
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
  // Keeps tabs open that close themselves after the sign-in, perhaps before the scenario has read them.
  await context.addInitScript('window.close = () => {}');
  const page = await context.newPage();
  await page.goto(address);
  await page.getByRole('link', { name: 'Mailbox' }).waitFor();
  return page;
}

/** Clicks an element that opens a new tab, and returns the tab. */
export async function followToNewTab(page: Page, role: 'button' | 'link', name: string): Promise<Page> {
  const [tab] = await Promise.all([page.context().waitForEvent('page'), page.getByRole(role, { name }).click()]);
  return tab;
}
