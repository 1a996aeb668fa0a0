/*
 * Checks drags in a browser with synthetic pointer events and simulated key presses. `beginDrag`
 * starts a drag at x 100 and records its callbacks as strings in `heard`, so that a test compares
 * both which callbacks ran and in what order.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { renderHook } from 'vitest-browser-react';
import { usePointerDrag } from './pointer-drag';

/**
 * Bubbling carries the event from the body to the window, which the drag's blur listener needs
 * because it doesn't listen in the capture phase.
 */
const send = (type: string, clientX = 0, pointerId = 1) =>
  document.body.dispatchEvent(new PointerEvent(type, { bubbles: true, clientX, pointerId }));

async function beginDrag() {
  const heard: string[] = [];
  const { result, unmount } = await renderHook(usePointerDrag);
  result.current(
    { clientX: 100, clientY: 0, pointerId: 1 },
    {
      onMove: ({ x }) => heard.push(`move ${x}`),
      onRelease: ({ x }) => heard.push(`release ${x}`),
      onEnd: () => heard.push('end'),
      onEscape: () => heard.push('escape'),
    },
  );
  return { heard, unmount };
}

test('a drag follows its own pointer until the release', async () => {
  const { heard } = await beginDrag();
  send('pointermove', 130);
  send('pointerup', 500, 2);
  send('pointerup', 140);
  send('pointermove', 150);
  expect(heard).toEqual(['move 30', 'release 40', 'end']);
});

test('Escape breaks a drag off, and does nothing else until the next time', async () => {
  const { heard } = await beginDrag();
  const listening = new AbortController();
  // Sits on the window like the drag's own key listener, so it hears Escape only once that one is
  // gone.
  addEventListener('keydown', ({ key }) => heard.push(key), listening);
  await userEvent.keyboard('{Escape}');
  send('pointerup', 140);
  await userEvent.keyboard('{Escape}');
  listening.abort();
  expect(heard).toEqual(['escape', 'end', 'Escape']);
});

test.each(['pointercancel', 'blur', 'unmount'])('%s ends a drag without a release', async (cause) => {
  const { heard, unmount } = await beginDrag();
  if (cause === 'unmount') await unmount();
  else send(cause);
  send('pointerup', 140);
  expect(heard).toEqual(['end']);
});
