/*
 * Imports the index where `document` doesn't exist, dynamically, so that this condition is checked
 * first.
 */
import { expect, test } from 'vitest';

test('the render model loads without a page', async () => {
  expect(typeof document).toBe('undefined');
  const { drawCursor, getZoomStateAtTime } = await import('./index');
  expect([typeof drawCursor, getZoomStateAtTime([], 0).zoomLevel]).toEqual(['function', 1]);
});
