/*
 * Renders two React hooks against a fake page bridge whose replies and events the tests control.
 * Replies come from the functions given to `installFakePageBridge`, later changes from
 * `main.push`, so a test can decide which of the two arrives first. Pushes run inside `act`, so
 * their result can be checked at once, while replies are polled for because they arrive
 * asynchronously.
 */
import { expect, test } from 'vitest';
import { renderHook } from 'vitest-browser-react';
import type { GlobalShortcutStatus } from '#contracts/capture/permissions';
import { useGlobalShortcutConflict } from '../preferences/use-global-shortcut-conflict';
import { installFakePageBridge } from '../testing/fake-page-bridge';
import { useWindowShown } from './window-shown';

test('a page follows whether its window is shown; an event overrides an older reply', async () => {
  // Does nothing until the hook has asked and the promise below has put its resolver here, so it
  // must be called after `renderHook`.
  let answer = (_isShown: boolean) => {};
  const main = installFakePageBridge({
    isWindowShown: () =>
      new Promise<boolean>((resolve) => {
        answer = resolve;
      }),
  });
  const { result, act } = await renderHook(() => useWindowShown());
  expect(result.current).toBe(true);
  await act(() => main.push('window:shown-change', false));
  // The late reply says true and the event said false, so a hook that took the reply would fail
  // here.
  await act(() => answer(true));
  expect(result.current).toBe(false);
});

test('a page that loads in a hidden window knows it', async () => {
  installFakePageBridge({ isWindowShown: () => false });
  const { result } = await renderHook(() => useWindowShown());
  await expect.poll(() => result.current).toBe(false);
});

test('a shortcut conflict shows until the person has come back from solving it', async () => {
  const status = (...blocked: string[]): GlobalShortcutStatus => ({ style: 'option', blocked });
  const main = installFakePageBridge({
    getGlobalShortcutStatus: () => status('Alt+Shift+2'),
    recheckGlobalShortcuts: () => status(),
  });
  const { result, act } = await renderHook(() => useGlobalShortcutConflict());
  await expect.poll(() => result.current).toBe(true);
  // The focus event stands for the person's return. It leads to the recheck, whose reply blocks
  // nothing.
  dispatchEvent(new Event('focus'));
  await expect.poll(() => result.current).toBe(false);
  await act(() => main.push('global-shortcut:status-updated', status('Alt+Shift+3')));
  expect(result.current).toBe(true);
});
