/*
 * Assigns lanes to one fixed set of overlays, varying only their previous lanes and the dragged
 * one, to show what decides who gets the top.
 */
import { expect, test } from 'vitest';
import { assignOverlayLanes, type OverlayLane } from './overlay-lanes';

/**
 * The blur overlaps both first and second, so these two share the lane opposite it. The last item
 * begins at 8, where second ends, which doesn't count as overlap.
 */
const items = [
  { id: 'blur', left: 2, width: 4, priority: 0 },
  { id: 'first', left: 0, width: 4, priority: 2 },
  { id: 'second', left: 5, width: 3, priority: 2 },
  { id: 'touching', left: 8, width: 1, priority: 2 },
];

// Any previous lane but the bottom votes for the top. In the last case the blur's vote is left
// out: it would make a tie, which its lower priority number would win.
test.each<[string, Record<string, OverlayLane>, string | null, OverlayLane[]]>([
  ['a blur goes on top at first', {}, null, ['top', 'bottom', 'bottom']],
  ['a newcomer goes below those that were alone', { first: 'full', second: 'full' }, null, ['bottom', 'top', 'top']],
  ['the dragged one gives way', { blur: 'full', first: 'full' }, 'blur', ['bottom', 'top', 'top']],
])('of overlays that overlap, %s', (_name, previous, draggedId, expected) => {
  const lanes = assignOverlayLanes(items, new Map(Object.entries(previous)), draggedId);
  expect(items.map(({ id }) => lanes.get(id))).toEqual([...expected, 'full']);
});
