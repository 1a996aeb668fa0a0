import { expect, test } from 'vitest';
import { item } from '../testing/sample-scale';
import { assignOverlayLanes, type OverlayLane } from './overlay-lanes';

const items = [
  { ...item('blur', 2, 6), priority: 0 },
  { ...item('first', 0, 4), priority: 2 },
  { ...item('second', 5, 8), priority: 2 },
  { ...item('touching', 8, 9), priority: 2 },
];

test.each<[string, Record<string, OverlayLane>, string | null, OverlayLane[]]>([
  ['a blur goes on top at first', {}, null, ['top', 'bottom', 'bottom']],
  ['a newcomer goes below those that were alone', { first: 'full', second: 'full' }, null, ['bottom', 'top', 'top']],
  ['the dragged one gives way', { blur: 'full', first: 'full' }, 'blur', ['bottom', 'top', 'top']],
])('of overlays that overlap, %s', (_name, previous, draggedId, expected) => {
  const lanes = assignOverlayLanes(items, new Map(Object.entries(previous)), draggedId);
  expect(items.map(({ id }) => lanes.get(id))).toEqual([...expected, 'full']);
});
