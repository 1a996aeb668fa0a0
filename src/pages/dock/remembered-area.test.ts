/*
 * Checks which area the dock offers again: getRememberedAreaRect gives the last one at any age,
 * getRecentAreaRect only one whose last use is at most three minutes ago.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { DEFAULT_APP_PREFERENCES } from '#page-services/preferences/preferences-store';
import { getRecentAreaRect, getRememberedAreaRect, markAreaActionSucceeded, rememberAreaRect } from './remembered-area';
import { createTestDock } from './testing/create-test-dock';

const area = { displayId: 2, x: 10, y: 20, width: 300, height: 200 };

afterEach(() => {
  vi.useRealTimers();
});

test('an area counts as recent for three minutes after its last use, and stays remembered', () => {
  vi.useFakeTimers();
  const dock = createTestDock();
  rememberAreaRect(dock, area);
  // Remembering an area doesn't count as using it: `rememberedAreaUsedAt` is still null, so no
  // area is recent.
  expect(getRecentAreaRect(dock)).toBeNull();
  markAreaActionSucceeded(dock, area);
  vi.advanceTimersByTime(180_000);
  expect(getRecentAreaRect(dock)).toEqual(area);
  // The limit is inclusive: an age of 180,000 ms is still recent, 180,001 ms is not.
  vi.advanceTimersByTime(1);
  expect(getRecentAreaRect(dock)).toBeNull();
  expect(getRememberedAreaRect(dock)).toEqual(area);
});

test('an empty area replaces nothing', () => {
  const dock = createTestDock();
  rememberAreaRect(dock, area);
  expect(rememberAreaRect(dock, { ...area, width: 0 })).toBeNull();
  expect(rememberAreaRect(dock, { ...area, x: Number.NaN })).toBeNull();
  expect(getRememberedAreaRect(dock)).toEqual(area);
});

test('a person who wants no area kept is offered none', () => {
  const dock = createTestDock();
  markAreaActionSucceeded(dock, area);
  dock.update({ appPreferences: { ...DEFAULT_APP_PREFERENCES, preserveLatestAreaSelection: false } });
  expect(getRememberedAreaRect(dock)).toBeNull();
  rememberAreaRect(dock, area);
  // Turning the setting on again brings nothing back, because rememberAreaRect has cleared the
  // stored area while it was off.
  dock.update({ appPreferences: DEFAULT_APP_PREFERENCES });
  expect(getRememberedAreaRect(dock)).toBeNull();
});
