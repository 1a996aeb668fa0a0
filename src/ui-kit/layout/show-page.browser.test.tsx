/*
 * Checks how `showPage` brings a page into view and what it reports when something fails. A fake
 * bridge records the calls that would leave the page, and the tests compare these. The tests of
 * visibility control when pictures are decoded and when the time limit may start.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { installFakePageBridge } from '#page-services/testing/fake-page-bridge';
import { twoFrames } from '#page-services/window/animation-frames';
import { showPage } from './show-page';

/**
 * Its name matters: the first test looks for it in the reported component stack.
 */
function Broken(): never {
  throw new Error('No frame to show');
}

afterEach(() => vi.restoreAllMocks());

test('a page that can not be drawn says so, offers to load again, and reports what happened', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const main = installFakePageBridge({ reportError: () => {} });
  showPage(<Broken />);

  await expect.element(page.getByRole('dialog', { name: 'Something went wrong' })).toBeVisible();
  await expect.element(page.getByText('No frame to show', { exact: true })).toBeVisible();
  await expect.element(page.getByRole('button', { name: 'Reload' })).toBeVisible();
  expect(main.callsOf('reportError').map(([{ scope, extra }]) => [scope, extra?.includes('Broken')])).toEqual([
    ['renderer.boundary', true],
  ]);
  expect(main.callsOf('trackException')).toMatchObject([[{ source: 'renderer_crash', message: 'No frame to show' }]]);
});

test('failures that nobody handles reach the log', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const main = installFakePageBridge({ reportError: () => {} });
  showPage('Ready');
  await expect.element(page.getByText('Ready')).toBeVisible();

  // Has a message but no `error` object, so only the text can be reported.
  dispatchEvent(new ErrorEvent('error', { message: 'Script error.' }));
  // The reason is given separately from the promise, which is resolved, so nothing is really
  // rejected.
  dispatchEvent(
    new PromiseRejectionEvent('unhandledrejection', { promise: Promise.resolve(), reason: new TypeError('No disk') }),
  );
  expect(main.callsOf('reportError').map(([{ scope, message }]) => [scope, message])).toEqual([
    ['window.error', 'Script error.'],
    ['window.unhandledrejection', 'No disk'],
  ]);
  expect(main.callsOf('trackException').map(([{ source, name }]) => [source, name])).toEqual([
    ['js_error', 'NonErrorRejection'],
    ['unhandled_rejection', 'TypeError'],
  ]);
});

test('a page comes into view in one piece: once nothing in it is busy and its pictures are decoded', async () => {
  let endDecoding = () => {};
  const decoding = new Promise<void>((resolve) => {
    endDecoding = resolve;
  });
  // Decoding now ends when the test says so.
  const decode = vi.spyOn(HTMLImageElement.prototype, 'decode').mockReturnValue(decoding);
  const tools = page.getByText('Tools');
  // Without `opacityProperty`, an element in a page with opacity 0 would count as visible.
  const isInView = () => tools.element().checkVisibility({ opacityProperty: true });

  const editor = (
    <div aria-busy>
      Tools
      <img src="data:," alt="" />
    </div>
  );
  // The second promise never settles, so the time limit never starts and can't be what shows the
  // page.
  const shown = showPage(editor, new Promise(() => {}));
  await expect.element(tools).toBeInTheDocument();
  await twoFrames();
  // Decoding must not have begun either, because it waits until nothing is busy.
  expect([isInView(), decode.mock.calls.length]).toEqual([false, 0]);
  tools.element().ariaBusy = 'false';
  await vi.waitFor(() => expect(decode).toHaveBeenCalled());
  // No longer busy, but the picture is still being decoded.
  expect(isInView()).toBe(false);
  endDecoding();
  await shown;
  expect(isInView()).toBe(true);
});

test('a page that stays busy comes into view as far as it is', async () => {
  // Without a second argument the time limit starts at once, and ends the wait although the
  // element stays busy.
  await showPage(<div aria-busy>Loading</div>);
  await expect.element(page.getByText('Loading')).toBeVisible();
});

test('a list that comes over the network does not hold up its page', async () => {
  const library = (
    <>
      Sections
      <div aria-busy data-comes-later />
    </>
  );
  // The await is the check: with no time limit running, it would never end if the busy list were
  // waited for.
  await showPage(library, new Promise(() => {}));
});
