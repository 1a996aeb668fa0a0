/*
 * Runs the window picker in a browser against a fake page bridge, with three windows spread over
 * two displays. `openPicker` renders it and returns helpers for mouse events, while keys are
 * pressed through the browser. The tests compare the visible label or instruction, and the calls
 * that the bridge has recorded.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { Point } from '#contracts/base/geometry';
import type { WindowInfo } from '#contracts/capture/screen-sources';
import { installFakePageBridge } from '#page-services/testing/fake-page-bridge';
import { WindowPicker } from './window-picker';

/** Position of the overlay, on a display to the right of the primary one. */
const overlay = { x: 1000, y: 0, width: 800, height: 600 };
/**
 * Listed frontmost first, so this window wins wherever it overlaps the next one.
 */
const front: WindowInfo = { id: 7, owner: 'Notes', name: 'Ideas', x: 1100, y: 60, width: 400, height: 300 };
const behind: WindowInfo = { id: 8, owner: 'Terminal', name: 'make', x: 1200, y: 120, width: 400, height: 300 };
/**
 * Ends at x = 500, left of the overlay, so it can only be reached by the keyboard.
 */
const elsewhere: WindowInfo = { id: 9, owner: 'Mail', name: 'Inbox', x: 100, y: 100, width: 400, height: 300 };
const inBoth = { x: 1300, y: 200 };
/**
 * Right of `front`, which ends at x = 1500, but within `behind`, which ends at 1600 and at y =
 * 420.
 */
const onlyBehind = { x: 1590, y: 410 };

/**
 * A test can pass a promise to hold back the reply. The default position is outside the overlay,
 * so nothing is highlighted at first.
 */
async function openPicker(cursor: Point | Promise<Point> = { x: 0, y: 0 }) {
  const main = installFakePageBridge({
    getOverlayBounds: () => overlay,
    getCursorPoint: () => cursor,
    getWindowBounds: () => [front, behind, elsewhere],
    getWindowIcons: () => ({}),
    findWindowSourceId: (id) => `window:${id}:0`,
    reportError: () => {},
  });
  const screen = await render(<WindowPicker />);
  const send = async (type: 'mousemove' | 'click', { x, y }: Point) => {
    const layer = screen.getByText('Press ESC to cancel').element().parentElement!;
    // The picker compares screen coordinates, so these are set directly. The event must bubble to
    // reach React's listener at the root.
    layer.dispatchEvent(new MouseEvent(type, { bubbles: true, screenX: x, screenY: y }));
  };
  return { main, screen, send, instruction: screen.getByText('Click on a window to record it') };
}

type Picker = Awaited<ReturnType<typeof openPicker>>;

test('the window in front under the pointer is highlighted where it lies, and a click picks it', async () => {
  const { main, screen, send, instruction } = await openPicker(inBoth);
  const label = screen.getByText('Notes');
  await expect.element(label).toBeVisible();
  const highlight = label.element().parentElement!.parentElement!.getBoundingClientRect();
  // `front` starts 100 points right of the overlay's edge at 1000. Shares of the page are
  // compared, since the highlight is placed in percent and the page needn't be 800 pixels wide.
  expect(highlight.left / innerWidth).toBeCloseTo(100 / 800);
  expect(highlight.bottom / innerHeight).toBeCloseTo(360 / 600);

  await send('mousemove', onlyBehind);
  await expect.element(screen.getByText('Terminal')).toBeVisible();
  // Within the overlay but outside both windows, so the click at this position below must not add
  // a selection.
  await send('mousemove', { x: 1790, y: 590 });
  await expect.element(instruction).toBeVisible();

  await send('click', { x: 1790, y: 590 });
  await send('click', inBoth);
  await expect.poll(() => main.callsOf('sendWindowSelection')).toEqual([[{ windowId: 7, sourceId: 'window:7:0' }]]);
});

// The late reply is dropped after a mouse move. After a choice by keys it is stored, but the
// focused target takes precedence over the pointer.
test.each([
  ['a move of the mouse', (send: Picker['send']) => send('mousemove', onlyBehind)],
  ['a choice by keys', () => userEvent.keyboard('{Tab}{Tab}')],
])('%s counts over a reply that tells late where the mouse was before', async (_what, aim) => {
  let reply: (cursor: Point) => void = () => {};
  const { screen, send, instruction } = await openPicker(new Promise((resolve) => (reply = resolve)));
  await expect.element(instruction).toBeVisible();
  await aim(send);
  reply(inBoth);
  // Gives the reply time to be rendered. Otherwise, the check could pass on the state before it.
  await new Promise(requestAnimationFrame);
  await new Promise(requestAnimationFrame);
  await expect.element(screen.getByText('Terminal')).toBeVisible();
});

test('a window is picked by the keyboard, among those of all displays', async () => {
  // Only 0.4 points from the move event below, which is within the tolerance for a resting mouse,
  // so that event must not clear the focus.
  const { main, screen, send, instruction } = await openPicker({ x: 1010.4, y: 20 });
  await expect.element(instruction).toBeVisible();
  await userEvent.keyboard('{Tab}{Tab}');
  await send('mousemove', { x: 1010, y: 20 });
  await expect.element(screen.getByText('Terminal')).toBeVisible();
  await userEvent.keyboard('{Enter}');
  await expect.poll(() => main.callsOf('sendWindowSelection')).toEqual([[{ windowId: 8, sourceId: 'window:8:0' }]]);
  await userEvent.keyboard('{Tab}');
  // This window doesn't overlap the overlay, so its full name replaces the instruction instead of
  // a highlight.
  await expect.element(screen.getByText('Mail, Inbox')).toBeVisible();
  await userEvent.keyboard('{Enter}');
  await expect.poll(() => main.callsOf('sendWindowSelection')[1]).toEqual([{ windowId: 9, sourceId: 'window:9:0' }]);
  await userEvent.keyboard('{Tab}');
  await expect.element(instruction).toBeVisible();
  await userEvent.keyboard('{Escape}');
  expect(main.callsOf('cancelWindowSelection')).toHaveLength(1);
});

test('each opening forgets the last one and waits for the new list of windows', async () => {
  const { main, screen, send } = await openPicker(inBoth);
  await expect.element(screen.getByText('Notes')).toBeVisible();
  main.push('window:shown-change', false);
  let answer = (_windows: WindowInfo[]) => {};
  // Keeps the second load pending until the test calls `answer`, so that the click falls into the
  // loading phase.
  main.answers.getWindowBounds = () =>
    new Promise((resolve) => {
      answer = resolve;
    });
  main.push('window:shown-change', true);
  await expect.element(screen.getByText('Looking for windows…')).toBeVisible();
  await send('click', inBoth);
  answer([behind]);
  await expect.element(screen.getByText('Terminal')).toBeVisible();
  expect(main.callsOf('sendWindowSelection')).toEqual([]);
});

// A failed load still ends the loading phase, and Escape works independently of the list.
test('without a list of windows, the picker can be left', async () => {
  const { main, instruction } = await openPicker();
  main.answers.getWindowBounds = () => {
    throw new Error('The helper has crashed.');
  };
  main.push('window:shown-change', true);
  await expect.element(instruction).toBeVisible();
  await userEvent.keyboard('{Escape}');
  expect(main.callsOf('cancelWindowSelection')).toHaveLength(1);
});
