/*
 * Drops title cards and segments at pixel offsets of one shared timeline, where 10 px are a
 * second. The target found for a segment is then passed on to getMoveGap, so both steps must agree
 * on what an index means.
 */
import { expect, test } from 'vitest';
import { card, item, scaleOf } from '../testing/sample-scale';
import { getMoveGap } from './block-spacing';
import { findFillerDropSlot, getSegmentDropTarget } from './drop-targets';

// In pixels, segment a covers 0 to 300, b 300 to 600, the title card 600 to 700, and c 700 to 1000.
const scale = scaleOf([item('a', 0, 30), item('b', 30, 60), item('c', 60, 90)], { cards: [card(2, 10)] });

// The slots lie at 0, 300, 700 and 1000 px, and each reaches 96 px. So 390 still belongs to slot
// 1, but 400 is too far from it.
test.each([
  [-50, 0],
  [390, 1],
  [400, null],
  [690, 2],
  [1090, 3],
  [1130, null],
])('a title card dropped at %d px lands in slot %s', (x, slot) => {
  expect(findFillerDropSlot(scale, x)).toBe(slot);
});

// The card attracts a segment from 568 to 732 px, and its middle at 650 decides between before and
// after. Elsewhere the middles of the other segments count: a passes b at 450.
test.each([
  ['a', 440, { toIndex: 0 }, null],
  ['a', 460, { toIndex: 1 }, { leftId: 'b', time: 60 }],
  ['a', 640, { toIndex: 1, beforeFillerId: 'card 2' }, { leftId: 'b', time: 60 }],
  ['a', 720, { toIndex: 1, afterFillerId: 'card 2' }, { leftId: 'card 2', time: 70 }],
  ['a', 1200, { toIndex: 2 }, { leftId: 'c', time: 100 }],
  ['c', 640, { toIndex: 2, beforeFillerId: 'card 2' }, { leftId: 'b', time: 60 }],
  ['c', 200, { toIndex: 1 }, { leftId: 'a', time: 30 }],
  ['c', 100, { toIndex: 0 }, { rightId: 'a', time: 0 }],
])('segment %s carried to %d px opens a gap where it would land', (id, x, target, gap) => {
  expect(getSegmentDropTarget(scale, id, x)).toEqual(target);
  // A null gap is compared as null, which means that the segment stays in place.
  expect(getMoveGap(scale.layout, id, target)).toEqual(gap && expect.objectContaining(gap));
});
