/*
 * Tests loading, changing and following preferences against a browser's real `localStorage`. The
 * first test installs a fake bridge, so old values go to the main process; the other two run
 * without one, where the page's own document holds the preferences. Storage and bridge are reset
 * before each test, since both outlive a test and decide which path the code takes.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { installFakePageBridge } from '../testing/fake-page-bridge';
import {
  DEFAULT_APP_PREFERENCES,
  loadAppPreferences,
  subscribeAppPreferences,
  updateAppPreferences,
} from './preferences-store';

const DOCUMENT_KEY = 'lumarek.preferences.document';

beforeEach(() => {
  localStorage.clear();
  globalThis.pageBridge = undefined;
});

test('choices that an older version kept in the page are handed over once', async () => {
  localStorage.setItem('orvelle.exportShowDevSettings', 'true');
  localStorage.setItem('orvelle.exportWorkerJobMode', 'off');
  // Plain objects inherit `toString`, so this text would pass a simple lookup in the table of
  // accepted values. It must count as unknown and stay in storage.
  localStorage.setItem('orvelle.exportDecoderMode', 'toString');
  const main = installFakePageBridge({
    getAppPreferences: () => DEFAULT_APP_PREFERENCES,
    importLegacyAppPreferences: ([first]) => ({
      preferences: { ...DEFAULT_APP_PREFERENCES, exportWorkerJobMode: 'off' },
      importedIds: [first?.importId ?? ''],
    }),
  });

  expect((await loadAppPreferences()).exportWorkerJobMode).toBe('off');
  expect(main.callsOf('importLegacyAppPreferences')).toEqual([
    [
      [
        {
          importId: `${location.pathname}:orvelle.exportWorkerJobMode`,
          key: 'exportWorkerJobMode',
          value: 'off',
        },
        {
          importId: `${location.pathname}:orvelle.exportShowDevSettings`,
          key: 'exportShowDevSettings',
          value: true,
        },
      ],
    ],
  ]);
  // Both valid entries were sent, but the fake confirms just the first, so the second stays for a
  // later load.
  expect(Object.keys(localStorage).sort()).toEqual(['orvelle.exportDecoderMode', 'orvelle.exportShowDevSettings']);
});

test('outside the application a page keeps its preferences itself', async () => {
  // The reader accepts only version 1, so `startAtLogin` from this document must not show up.
  localStorage.setItem(DOCUMENT_KEY, JSON.stringify({ version: 2, values: { startAtLogin: true } }));
  localStorage.setItem('orvelle.previewUncappedResolution', 'true');
  expect(await loadAppPreferences()).toEqual({ ...DEFAULT_APP_PREFERENCES, previewUncappedResolution: true });

  const changed = { ...DEFAULT_APP_PREFERENCES, previewUncappedResolution: true, loopPlayback: true };
  expect(await updateAppPreferences({ loopPlayback: true })).toEqual(changed);
  expect(await loadAppPreferences()).toEqual(changed);
  expect(Object.keys(localStorage)).toEqual([DOCUMENT_KEY]);
});

test('outside the application a page hears the changes of other pages', async () => {
  const hear = vi.fn();
  const stop = subscribeAppPreferences(hear);
  // Browsers send storage events to the other documents of an origin, not to the writer, so the
  // write has to come from a second page.
  const otherPage = document.body.appendChild(document.createElement('iframe'));
  const changed = { version: 1, values: { loopPlayback: true } };
  otherPage.contentWindow?.localStorage.setItem('unrelated', '1');
  otherPage.contentWindow?.localStorage.setItem(DOCUMENT_KEY, JSON.stringify(changed));
  await expect.poll(() => hear.mock.calls).toEqual([[{ ...DEFAULT_APP_PREFERENCES, loopPlayback: true }]]);
  stop();
  otherPage.remove();
});
