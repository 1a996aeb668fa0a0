import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { renderHook } from 'vitest-browser-react';
import { useDockTooltipGroup } from './dock-tooltip';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('the first tooltip waits, the next ones follow the pointer, and a pause starts anew', async () => {
  const { result, act } = await renderHook(() => useDockTooltipGroup());
  const wait = (durationMs: number) => act(() => vi.advanceTimersByTime(durationMs));
  const enter = (id: string) => act(() => result.current.handleMouseEnter(id));
  const leave = () => act(() => result.current.handleMouseLeave());

  await enter('display');
  await wait(699);
  expect(result.current.visibleId).toBeNull();
  await wait(1);
  expect(result.current.visibleId).toBe('display');

  await leave();
  await wait(99);
  await enter('window');
  expect(result.current.visibleId).toBe('window');

  await leave();
  await wait(100);
  expect(result.current.visibleId).toBeNull();
  await enter('area');
  await wait(500);
  await leave();
  await wait(1000);
  expect(result.current.visibleId).toBeNull();

  await enter('area');
  await act(() => result.current.clearTooltip());
  await wait(1000);
  expect(result.current.visibleId).toBeNull();
});
