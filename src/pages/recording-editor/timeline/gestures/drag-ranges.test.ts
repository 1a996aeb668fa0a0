/*
 * Checks how far each kind of timeline block can be dragged and what limits it: neighbours, title
 * cards, the footage that exists and a least width. Most cases apply one drag of `by` seconds to
 * an original range and compare the resulting start and end. Voiceovers take two steps, as when a
 * gesture is committed: the drag may overlap other clips, and the drop then resolves that. Scales
 * matter, because least widths are given in pixels and must be converted to seconds.
 */
import { expect, test } from 'vitest';
import { createFootageMap } from '#render-model/timeline/footage-map';
import { rangesOf } from '../../testing/sample-editor';
import { card, item, SWAPPED, scaleOf, span } from '../testing/sample-scale';
import { dragOverlay, dragSegmentEdge, dragVoiceover, dragZoom, placeDroppedVoiceover } from './drag-ranges';

/** Timeline on which one second is ten pixels wide. */
const plain = scaleOf([item('a', 0, 100)]);

// At ten pixels per second, 16 px are 1.6 seconds, so the start stops at 15 - 1.6 = 13.4 and the
// end at 10 + 1.6 = 11.6.
test.each([
  ['move', -5, [8, 13]],
  ['move', 10, [15, 20]],
  ['start', -5, [8, 15]],
  ['start', 10, [13.4, 15]],
  ['end', 10, [10, 20]],
  ['end', -10, [10, 11.6]],
] as const)('a zoom between two others, dragged by its %s part by %d, stays clear and 16 px wide', (part, by, to) => {
  const zooms = [item('before', 4, 8), item('zoom', 10, 15), item('after', 20, 25)];
  expect(rangesOf([dragZoom(plain, zooms, { id: 'zoom', part, original: span(10, 15) }, by).live])).toEqual([to]);
});

// A moved zoom keeps its length in footage. In the second case, 8 to 32 is still four seconds: two
// before the cut at 10 and two from 30 on.
test.each([
  ['a title card', scaleOf([item('a', 0, 10), item('b', 10, 20)], { cards: [card(1, 5)] }), span(2, 6), 9, [6, 10]],
  ['no cut', scaleOf([item('a', 0, 10), item('b', 30, 40)]), span(2, 6), 6, [8, 32]],
  ['the start of its segment, after a swap', scaleOf(SWAPPED), span(2, 6), -9, [0, 4]],
  ['the end of its segment, after a swap', scaleOf(SWAPPED), span(12, 16), 9, [16, 20]],
])('a moved zoom stops at %s', (_name, scale, original, by, to) => {
  expect(rangesOf([dragZoom(scale, [], { id: 'zoom', part: 'move', original }, by).live])).toEqual([to]);
});

test.each([
  ['opens only as far as the segment before', 'b', 'start', -30, [20, 70]],
  ['opens only as far as it once reached', 'b', 'end', 30, [30, 75]],
  ['leaves 16 px at its speed', 'b', 'end', -50, [30, 31.424]],
  ['leaves a segment alone that is shorter than that', 'c', 'start', 1, [80, 80.5]],
] as const)("a segment's edge %s", (_name, id, part, by, to) => {
  const scale = scaleOf([item('a', 0, 20), { ...item('b', 30, 70), speed: 2 }, item('c', 80, 80.5)], {
    baselines: { b: span(10, 75) },
    cards: [card(0, 4)],
  });
  const placed = scale.layout.segmentsById.get(id)!;
  expect(
    rangesOf([dragSegmentEdge(scale, { placed, duration: 100 }, { id, part, original: placed.segment }, by)]),
  ).toEqual([to]);
});

/**
 * The middle clip was recorded from 2 to 10, so it can be reopened on both sides, but its start
 * meets the first clip before it reaches 2.
 */
const clips = [
  { clip: { ...item('first', 1, 3), audioUrl: '' }, baseline: span(1, 3) },
  { clip: { ...item('clip', 5, 9), audioUrl: '' }, baseline: span(2, 10) },
  { clip: { ...item('last', 12, 20), audioUrl: '' }, baseline: span(12, 20) },
];

// A dropped clip keeps 0.1 seconds of distance: moved to 11 to 15, it would cover the last clip,
// and so it ends at 11.9 instead of 12.
test.each([
  ['dropped on the next stops short of it', 'move', 6, [7.9, 11.9]],
  ['dropped on the one before stays behind it', 'move', -4, [3.1, 7.1]],
  ['passes over a neighbour', 'move', 200, [96, 100]],
  ['reopens its start up to a neighbour', 'start', -9, [3.1, 9]],
  ['reopens its end as far as it was recorded', 'end', 9, [5, 10]],
] as const)('a voiceover %s', (_name, part, by, to) => {
  const drag = { id: 'clip', part, original: span(5, 9) };
  expect(rangesOf([placeDroppedVoiceover(clips, 100, drag, dragVoiceover(plain, clips, drag, by))])).toEqual([to]);
});

// A neighbour that already touches the edge doesn't stop it, or the edge could not be pulled out
// at all. The end still stops at 10, where the recording ends.
test.each([
  ['start', -2, [3, 9]],
  ['end', 2, [5, 10]],
] as const)('the %s of a voiceover that touches the next can be pulled over that', (part, by, to) => {
  const touching = [span(1, 5), span(5, 9), span(9, 12)].map((range, index) => ({
    clip: { ...item(`${index}`, range.startTime, range.endTime), audioUrl: '' },
    baseline: index === 1 ? span(2, 10) : range,
  }));
  const drag = { id: '1', part, original: span(5, 9) };
  expect(rangesOf([placeDroppedVoiceover(touching, 100, drag, dragVoiceover(plain, touching, drag, by))])).toEqual([
    to,
  ]);
});

test('a voiceover dropped where it has no room returns', () => {
  const drag = { id: 'first', part: 'move', original: span(1, 3) } as const;
  // Between 11 and 12 there is just one second of room, too little for a clip of two seconds.
  const tight = [...clips, { clip: { ...item('next', 9.5, 11), audioUrl: '' }, baseline: span(9.5, 11) }];
  expect(placeDroppedVoiceover(tight, 100, drag, span(11.5, 13.5))).toEqual(span(1, 3));
});

// Blur and image overlap from 8 to 12. The text may share the time of one of them, but not of
// both, so it stops at 12.
test.each([
  ['passes under one other, and stops where two overlap', 'move', -30, [12, 22]],
  ['stops at a title card', 'move', 30, [40, 50]],
  ['grows up to a title card', 'end', 30, [30, 50]],
  ['can be cut to a second', 'start', 30, [39, 40]],
] as const)('an overlay %s', (_name, part, by, to) => {
  const footage = createFootageMap([[span(0, 50)], [span(50, 90)]]);
  const overlays = { blur: [item('blur', 5, 12)], image: [item('image', 8, 25)], text: [item('text', 30, 40)] };
  expect(rangesOf([dragOverlay(footage, overlays, { id: 'text', part, original: span(30, 40) }, by)])).toEqual([to]);
});

// Distances count in footage: moving by 3 puts the end 2 seconds behind the cut, at 72. An end
// that lands exactly on the cut stays at 10, while a start there goes to 70.
test.each([
  ['move', 3, [8, 72]],
  ['move', 5, [70, 74]],
  ['end', 1, [5, 10]],
  ['end', 4, [5, 73]],
  ['end', 30, [5, 80]],
] as const)('an overlay beside a deleted minute, dragged by its %s part by %d, goes on behind it', (part, by, to) => {
  const footage = createFootageMap([[span(0, 10), span(70, 90)]]);
  const overlays = { blur: [item('blur', 80, 85)], image: [item('image', 80, 85)], text: [] };
  expect(rangesOf([dragOverlay(footage, overlays, { id: 'text', part, original: span(5, 9) }, by)])).toEqual([to]);
});

// Without movement, the range keeps its end at 40, although the footage stops at 30. Once the end
// moves, it counts from 30: pulled back by 4, it lies at 26. Dragging the start leaves the end
// alone.
test.each([
  ['move', 0, [5, 40]],
  ['move', -2, [3, 28]],
  ['start', 4, [9, 40]],
  ['end', -4, [5, 26]],
] as const)('a blurred area that lies over a cut and beyond the end, dragged by its %s part by %d', (part, by, to) => {
  const footage = createFootageMap([[span(0, 10), span(20, 30)]]);
  const overlays = { blur: [item('blur', 5, 40)], image: [], text: [] };
  expect(rangesOf([dragOverlay(footage, overlays, { id: 'blur', part, original: span(5, 40) }, by)])).toEqual([to]);
});
