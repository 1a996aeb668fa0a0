/*
 * Feeds the screencast one frame from a plain event emitter and checks that a lossless picture
 * follows it.
 */
import { EventEmitter } from 'node:events';
import { expect, test, vi } from 'vitest';
import type { DevToolsSession } from './devtools-pipe';
import { startScreencast } from './screencast';

test('a page that has come to rest is shown as it is, also when the browser has dropped its last frame', async () => {
  vi.useFakeTimers();
  const session = Object.assign(new EventEmitter(), { attempt: () => {} });
  const pictures: string[] = [];
  const stop = startScreencast(session as unknown as DevToolsSession, {
    isOpaque: false,
    takeLosslessPicture: async () => Buffer.from('at rest'),
    onPicture: (file) => pictures.push(String(file)),
  });
  const data = Buffer.from('half-way').toString('base64');
  session.emit('Page.screencastFrame', { data, sessionId: 1 });
  // Fires the 250 ms rest timer and lets the lossless picture arrive; stopping earlier would clear
  // the timer and leave only 'half-way'.
  await vi.runAllTimersAsync();
  stop();
  vi.useRealTimers();
  expect(pictures).toEqual(['half-way', 'at rest']);
});
