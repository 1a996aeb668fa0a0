/*
 * Emits page events on a double to check that a page's end is reported once, as "closed" or
 * "lost".
 */
import { expect, test } from 'vitest';
import { WebContents } from '../../testing/electron-double';
import { onPageEnd } from './on-page-end';

test.each([
  ['destroyed', 'closed'],
  ['render-process-gone', 'lost'],
  ['did-navigate', 'lost'],
])('after "%s" the page counts as %s, once', (event, end) => {
  const page = new WebContents();
  const ends: string[] = [];
  onPageEnd(page as never, (each) => ends.push(each));
  const stopWaiting = onPageEnd(page as never, () => ends.push('unwanted'));
  stopWaiting();
  page.emit(event);
  page.emit('destroyed');
  expect(ends).toEqual([end]);
});

test('a page that has died is lost, though its window is destroyed for that', () => {
  const page = new WebContents();
  const ends: string[] = [];
  // Registered first but must run second: onPageEnd puts its own listener in front, so the loss is
  // reported before the window's destruction can look like a close.
  page.on('render-process-gone', () => page.destroy());
  onPageEnd(page as never, (each) => ends.push(each));
  page.emit('render-process-gone');
  expect(ends).toEqual(['lost']);
});
