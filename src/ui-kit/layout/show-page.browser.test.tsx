import { afterEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { installFakePageBridge } from '#page-services/testing/fake-page-bridge';
import { showPage } from './show-page';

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

  dispatchEvent(new ErrorEvent('error', { message: 'Script error.' }));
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
