/*
 * Checks in a real browser which part of a selected item a press reaches: a corner, an edge or the
 * item. `showBox` renders the frame in a box whose top left corner is at (100, 100) and returns a
 * function that presses at a point and tells who heard it. The positions in the tests are
 * therefore window coordinates, and the box covers x from 100 up to 300.
 */
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { BoundingBoxChrome, type BoundingBoxChromeProps } from './bounding-box-chrome';

/**
 * The parent logs presses too, after the handle's own callback, because the event bubbles. It adds
 * "item true" if the press began on a handle and "item false" otherwise.
 */
async function showBox(props: Partial<BoundingBoxChromeProps>, height = 100, handleReach = 0) {
  const pressed: string[] = [];
  await render(
    <div
      style={{
        position: 'absolute',
        top: 100,
        left: 100,
        width: 200,
        height,
        ['--handle-reach' as string]: `${handleReach}px`,
      }}
      onPointerDown={({ target }) => pressed.push(`item ${(target as Element).hasAttribute('data-overlay-handle')}`)}
    >
      <BoundingBoxChrome
        isSelected
        showHandles
        onCornerPointerDown={(corner) => pressed.push(corner)}
        onEdgePointerDown={(edge) => pressed.push(edge)}
        {...props}
      />
    </div>,
  );
  // Finds the topmost element as a real press would, so overlaps count. The one array is emptied
  // and returned again: read a result before the next press.
  const pressAt = (x: number, y: number) => {
    pressed.length = 0;
    document.elementFromPoint(x, y)!.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
    return pressed;
  };
  return pressAt;
}

test.each([
  { what: 'a corner, outside the box', at: [97, 97], hears: ['nw', 'item true'] },
  { what: 'a corner before its edges', at: [303, 199], hears: ['se', 'item true'] },
  { what: 'an edge, inside the box', at: [200, 104], hears: ['n', 'item true'] },
  { what: 'the item itself', at: [200, 106], hears: ['item false'] },
] as const)('a press reaches $what', async ({ at: [x, y], hears }) => {
  const pressAt = await showBox({});
  expect(pressAt(x, y)).toEqual(hears);
});

test.each([
  [12, 0],
  [14, 0],
  [20, 0],
  [30, 0],
  [20, 10],
  [30, 6],
])(
  'a box of %d pixels in height with handles enlarged by %d is moved by its middle and resized by its ends',
  async (height, reach) => {
    const pressAt = await showBox({}, height, reach);
    // `join` copies each result as text, before the next press empties the shared array.
    const pressed = [0.3, 0.5, 0.7].map((share) => pressAt(200, 100 + share * height).join());
    expect(pressed).toEqual(Array(3).fill('item false'));
    expect([pressAt(200, 101)[0], pressAt(299, 100 + height / 2)[0]]).toEqual(['n', 'e']);
  },
);

test.each([0, 10])('the end of a low box with handles enlarged by %d pixels changes only its width', async (reach) => {
  const pressAt = await showBox({}, 8, reach);
  expect([3, 4, 5].map((y) => pressAt(299, 100 + y)[0])).toEqual(['e', 'e', 'e']);
  // The box ends at y = 108. With a reach of 10, the corners are pressed at y = 89 and y = 119.
  expect([pressAt(301, 99 - reach)[0], pressAt(301, 109 + reach)[0]]).toEqual(['ne', 'se']);
});

test.each([6, 10])('handles enlarged by %d pixels keep the corners clear of the edges', async (reach) => {
  const pressAt = await showBox({}, 100, reach);
  // With a reach of 6, `end` is 9: the corner must answer from 91 to 109 on both axes.
  const end = 3 + reach;
  const corner = [
    [0, 0],
    [end, 0],
    [0, end],
    [end, end],
    [-end, -end],
  ] as const;
  expect(corner.map(([x, y]) => pressAt(100 + x, 100 + y)[0])).toEqual(corner.map(() => 'nw'));
  // Mirrors the points from 299 and 199, the last pixels inside the box.
  expect(corner.map(([x, y]) => pressAt(299 - x, 199 - y)[0])).toEqual(corner.map(() => 'se'));
  expect([pressAt(200, 100 - end)[0], pressAt(300 + end - 1, 150)[0]]).toEqual(['n', 'e']);
  expect(pressAt(200, 150)).toEqual(['item false']);
});

test('handles out of use let the press through', async () => {
  const disabled = await showBox({ handlesEnabled: false });
  expect(disabled(102, 102)).toEqual(['item false']);
});

test('only the listed corners are drawn', async () => {
  const pressAt = await showBox({ corners: ['nw', 'se'] });
  expect(pressAt(102, 102)[0]).toBe('nw');
  // Without its corner, this place belongs to the item; the edges don't stretch into it.
  expect(pressAt(298, 102)[0]).toBe('item false');
  expect(pressAt(298, 150)[0]).toBe('e');
});
