import { expect, test } from 'vitest';
import { arrowDirections } from '#ui-kit/arrow-keys.ts';
import { cursorForPoint, type DragMode, hitTestSelection } from './drag-mode';
import { dragSelection } from './drag-selection';
import { moveSelection, trimSelection } from './nudge-selection';

const viewport = { width: 1000, height: 800 };
const selection = { x: 200, y: 200, width: 400, height: 300 };

const shift = { shiftKey: true, altKey: false };
const option = { shiftKey: false, altKey: true };
const both = { shiftKey: true, altKey: true };
const none = { shiftKey: false, altKey: false };

/** Simulates a drag from the selection's top left corner. Returns the left, top, width and height of the result. */
function dragBy(mode: DragMode, dx: number, dy: number, keys = none) {
  const anchor = { x: 200, y: 200 };
  const start = mode === 'draw' ? { ...anchor, width: 0, height: 0 } : selection;
  const dragged = dragSelection({ mode, anchor, selection: start }, { x: 200 + dx, y: 200 + dy }, keys, viewport);
  return [dragged.x, dragged.y, dragged.width, dragged.height];
}

test.each([
  [{ x: 209, y: 191 }, 'resize-nw', 'nwse-resize'],
  [{ x: 609, y: 205 }, 'resize-ne', 'nesw-resize'],
  [{ x: 195, y: 505 }, 'resize-sw', 'nesw-resize'],
  [{ x: 400, y: 509 }, 'resize-s', 'ns-resize'],
  [{ x: 591, y: 300 }, 'resize-e', 'ew-resize'],
  [{ x: 400, y: 300 }, 'move', 'move'],
  // A press that is just too far away to grab the edge must move the selection, not discard it.
  [{ x: 210, y: 300 }, 'move', 'move'],
  [{ x: 190, y: 300 }, 'draw', 'crosshair'],
  [{ x: 400, y: 700 }, 'draw', 'crosshair'],
])('a press at %o begins "%s" under a pointer of the shape "%s"', (point, mode, shape) => {
  expect(hitTestSelection(selection, point)).toBe(mode);
  expect(cursorForPoint(selection, point)).toBe(shape);
});

test.each([
  ['draw', [150, 60], none, [200, 200, 150, 60]],
  ['draw', [-150, -60], none, [50, 140, 150, 60]],
  ['draw', [-60, -150], shift, [50, 50, 150, 150]],
  ['draw', [800, 100], shift, [200, 0, 800, 800]],
  ['move', [30, -20], none, [230, 180, 400, 300]],
  ['move', [30, -20], shift, [230, 200, 400, 300]],
  ['move', [900, -900], none, [600, 0, 400, 300]],
  ['resize-nw', [-20, 10], none, [180, 210, 420, 290]],
  ['resize-e', [-390, 50], none, [200, 200, 50, 300]],
  ['resize-w', [390, 50], none, [550, 200, 50, 300]],
  ['resize-se', [10, 20], option, [190, 180, 420, 340]],
  ['resize-n', [0, 400], option, [200, 325, 400, 50]],
  ['resize-e', [400, 0], option, [0, 200, 1000, 300]],
  // With Shift, a corner moves equally far on both axes, and outwards on an axis without movement.
  ['resize-nw', [0, 20], shift, [190, 210, 410, 290]],
  ['resize-se', [10, 30], shift, [200, 200, 420, 320]],
  ['resize-e', [10, 30], shift, [200, 200, 410, 300]],
  ['resize-se', [10, 20], both, [190, 180, 420, 340]],
] as const)('"%s" by %o with %o gives %o', (mode, [dx, dy], keys, result) => {
  expect(dragBy(mode, dx, dy, keys)).toEqual(result);
});

test('an edge that is dragged to the end of the display leaves the opposite edge where it is', () => {
  // Presses 8 pixels inside the edge, which must still stop at the display's border and not 8 pixels beyond.
  const drag = { mode: 'resize-e', anchor: { x: 592, y: 300 }, selection } as const;
  expect(dragSelection(drag, { x: 1000, y: 300 }, none, viewport)).toEqual({ ...selection, width: 800 });
});

test.each([
  ['ArrowLeft', 1, [199, 200, 400, 300], [200, 200, 399, 300]],
  ['ArrowRight', 10, [210, 200, 400, 300], [200, 200, 410, 300]],
  ['ArrowUp', 1000, [200, 0, 400, 300], [200, 200, 400, 50]],
  ['ArrowDown', 1000, [200, 500, 400, 300], [200, 200, 400, 600]],
])('%s by %d moves to %o and trims to %o', (key, step, moved, trimmed) => {
  const { x, y } = arrowDirections[key]!;
  const by = { x: x * step, y: y * step };
  expect(Object.values(moveSelection(selection, by, viewport))).toEqual(moved);
  expect(Object.values(trimSelection(selection, by, viewport))).toEqual(trimmed);
});
