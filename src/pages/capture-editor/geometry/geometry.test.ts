/*
 * Checks the capture editor's geometry against worked numbers: framing, resizing, cropping,
 * drawing by a drag, line handles and snapping. The tables give a box as x, y, width and height,
 * in pixels for the frame layouts and in fractions for the other cases. Small builders turn these
 * numbers and the names of held keys into the records that the functions take. The snapping tests
 * get their canvas metrics from a sample editor.
 */
import { expect, test } from 'vitest';
import type { Rectangle } from '#contracts/base/geometry';
import { layoutCaptureFrame } from '#render-model/screenshot/capture-frame-layout';
import { cropPicture, resizeBox } from '#shared/boxes/box-resize.ts';
import { resizeCropRegion } from '#shared/boxes/crop-geometry.ts';
import { clampMoveOfPoints, moveRectWithin } from '#shared/boxes/unit-geometry.ts';
import { DEFAULT_CAPTURE_SETTINGS } from '../document/capture-defaults';
import { createMeasuredEditor } from '../testing/sample-launch';
import { placeMarker, resolveDraft } from './draft-geometry';
import { buildLineShapeRecord, type Line, resolveCurveHandlePoint } from './line-geometry';
import { dragLineHandle, toggleCurveMode } from './line-handles';
import { createSnap } from './snapping';

type Four = readonly [number, number, number, number];

/**
 * The sides differ so that a mix-up of fractions and pixels shows: 0.1 is 100 pixels across but
 * only 50 down.
 */
const FRAME = { width: 1000, height: 500 };
const point = (x: number, y: number) => ({ x, y });
const box = ([x, y, width, height]: Four): Rectangle => ({ x, y, width, height });
/**
 * Allows for floating-point error in each field. The values must all be numbers, so a nested
 * record needs its own call.
 */
const near = (record: object) =>
  Object.fromEntries(Object.entries(record).map(([name, value]) => [name, expect.closeTo(value, 6)]));
const keys = (held: string) => ({ altKey: held.includes('alt'), shiftKey: held.includes('shift') });

// With "fit", padding is added on both sides: 1600 + 2 × 64 = 1728. A fixed ratio then extends one
// side and centres the image: (1728 − 900) / 2 = 414 for "1:1". The canvas size is rounded, 428 ×
// 16 / 9 to 761, but the image may start at half a pixel, 230.5.
test.each([
  ['fit', 1600, 900, 64, [1728, 1028], [64, 64, 1600, 900]],
  ['1:1', 1600, 900, 64, [1728, 1728], [64, 414, 1600, 900]],
  ['9:16', 1600, 900, 0, [1600, 2844], [0, 972, 1600, 900]],
  ['16:9', 300, 300, 64, [761, 428], [230.5, 64, 300, 300]],
] as const)('the frame "%s" around %i × %i with padding %i', (aspectRatio, width, height, padding, size, image) => {
  const layout = layoutCaptureFrame(
    { video: { ...DEFAULT_CAPTURE_SETTINGS.video, aspectRatio, padding } },
    { width, height },
  );
  expect(layout).toEqual({ width: size[0], height: size[1], imageRect: near(box(image)) });
});

// The edge opposite the handle stays put. The first box keeps its right edge at 0.6 and stops at
// the smallest width, 0.02, and the second stops at the canvas edge. With a locked ratio of 1, the
// height grows to 0.4 around the old middle, 0.45.
test.each([
  ['w', '', point(0.4, 0), undefined, [0.58, 0.4, 0.02, 0.1]],
  ['e', '', point(0.9, 0), undefined, [0.4, 0.4, 0.6, 0.1]],
  ['e', 'alt', point(0.05, 0.3), undefined, [0.35, 0.4, 0.3, 0.1]],
  ['nw', 'shift', point(-0.2, 0), undefined, [0.2, 0.3, 0.4, 0.2]],
  ['e', '', point(0.2, 0), 1, [0.4, 0.25, 0.4, 0.4]],
] as const)('handle %s with "%s" by %j and ratio %s resizes a box', (handle, held, by, lockedRatio, result) => {
  const { altKey, shiftKey } = keys(held);
  const options = { smallest: { width: 0.02, height: 0.02 }, fromCenter: altKey, keepRatio: shiftKey, lockedRatio };
  expect(resizeBox(box([0.4, 0.4, 0.2, 0.1]), handle, by, options)).toEqual(near(box(result)));
});

// Parts beyond the canvas must not make the layer jump back inside. The box keeps its left edge at
// −0.2 and can't move further out, while its vertical move is free.
test('a layer that a crop has cut through is moved and resized where it lies', () => {
  const cut = box([-0.2, 0.4, 0.5, 0.1]);
  const options = { smallest: { width: 0.02, height: 0.02 }, fromCenter: false, keepRatio: false };
  expect(resizeBox(cut, 'e', point(0.1, 0), options)).toEqual(near(box([-0.2, 0.4, 0.6, 0.1])));
  expect(moveRectWithin(cut, point(-0.1, 0.2))).toEqual(near(point(-0.2, 0.6)));
  expect(clampMoveOfPoints([point(-0.2, 0.5), point(1.3, 0.5)], point(0.1, 0.6))).toEqual(near(point(0.1, 0.5)));
});

// The left edge moves by 0.1 of 0.4, a quarter of the picture, so the crop starts at 0.25. The top
// can't move up, because the crop already starts at the picture's edge.
test("cropping an image layer keeps the picture's scale and never leaves it", () => {
  const cropped = cropPicture(box([0.2, 0.2, 0.4, 0.4]), box([0, 0, 1, 1]), 'nw', point(0.1, -0.1));
  expect(cropped).toEqual({ rect: near(box([0.3, 0.2, 0.3, 0.4])), crop: near(box([0.25, 0, 0.75, 1])) });
});

test.each([
  [[0, 0, 1, 1], 'se', '', point(-0.5, -0.6), [0, 0, 0.5, 0.4]],
  [[0, 0, 1, 1], 'nw', '', point(1.2, 1.2), [0.95, 0.95, 0.05, 0.05]],
  [[0.3, 0.3, 0.2, 0.2], 'w', '', point(-0.5, 0), [0, 0.3, 0.5, 0.2]],
  [[0.3, 0.3, 0.2, 0.2], 'e', 'alt', point(0.1, 0), [0.2, 0.3, 0.4, 0.2]],
  [[0.3, 0.3, 0.2, 0.2], 'se', 'shift', point(0.1, 0.3), [0.3, 0.3, 0.4, 0.4]],
  [[0.3, 0.3, 0.2, 0.2], 'nw', 'shift', point(-0.2, 0), [0.2, 0.2, 0.3, 0.3]],
  [[0.3, 0.3, 0.2, 0.2], 'center', '', point(2, -2), [0.8, 0, 0.2, 0.2]],
] as const)('crop %j by handle %s with "%s"', (crop, handle, held, by, result) => {
  expect(resizeCropRegion(box(crop), handle, by, keys(held))).toEqual(near(box(result)));
});

// Squares are square in pixels: the drag reaches 400 pixels across, but only 250 are left below,
// which gives 0.25 × 0.5. A blur 0.008 high is exactly the required 4 pixels, and one of 0.006 is
// only 3. The arrow's length, about 0.014, is below the minimum of 0.02, which is measured in
// fractions.
test.each([
  ['rectangle', 'alt', point(0.6, 0.55), [0.4, 0.45, 0.2, 0.1]],
  ['rectangle', 'shift', point(0.9, 0.6), [0.5, 0.5, 0.25, 0.5]],
  ['circle', '', point(0.51, 0.52), [0.5, 0.5, 0.01, 0.02]],
  ['line', 'shift', point(0.6, 0.51), [0.5, 0.5, Math.hypot(100, 5) / 1000, 0.002]],
  ['rectangle', '', point(0.5, 0.5), null],
  ['blur', '', point(0.9, 0.508), [0.5, 0.5, 0.4, 0.008]],
  ['blur', '', point(0.9, 0.506), null],
  ['arrow', '', point(0.51, 0.51), null],
] as const)('a %s drawn with "%s" from the middle to %j', (tool, held, current, result) => {
  const draft = resolveDraft(tool, { start: point(0.5, 0.5), current, ...keys(held) }, FRAME);
  expect(draft.isLargeEnough ? draft.box : null).toEqual(result && near(box(result)));
});

// At scale 0.5 the fixed 25.6 pixels win over 24 × 0.5 = 12; at scale 4 the exported minimum wins
// with 96.
test.each([
  ['as large as on any stage', 0.5, [0.9744, 0.9488, 0.0256, 0.0512]],
  ['large enough to be read in a small file', 4, [0.904, 0.808, 0.096, 0.192]],
] as const)('a marker in the corner lies wholly on the canvas, %s', (_, scale, result) => {
  expect(placeMarker(point(1, 1), { ...FRAME, scaleX: scale, scaleY: scale })).toEqual(near(box(result)));
});

const straight: Line = { start: point(0.2, 0.5), end: point(0.6, 0.5), control: null, mode: 'smooth' };

// The smooth curve's control point lies at 0.1, twice as far out as the handle at 0.3; in corner
// mode both coincide. The box must follow the drawn line, so its top stays at 0.3.
test('a bent line passes under the pointer and is bounded by its curve, in either mode', () => {
  const bent = dragLineHandle(straight, 'curve', { by: point(0, -0.2), ...keys('') }, FRAME);
  for (const line of [bent, toggleCurveMode(bent), toggleCurveMode(toggleCurveMode(bent))]) {
    expect(resolveCurveHandlePoint(line)).toEqual(near(point(0.4, 0.3)));
    expect(buildLineShapeRecord(line, FRAME)).toMatchObject(near(box([0.2, 0.3, 0.4, 0.2])));
  }
});

test("with Shift and Alt, a line's ends turn about its middle in steps that look like 45°", () => {
  const { start, end } = dragLineHandle(straight, 'end', { by: point(-0.1, 0.18), ...keys('shift alt') }, FRAME);
  // From the middle, the pointer is 100 pixels across and 90 down, about 42°, which snaps to 45°.
  // The length is kept, so each axis gets length / √2 pixels.
  const reach = Math.hypot(100, 90) / Math.SQRT2;
  expect(end).toEqual(near(point(0.4 + reach / 1000, 0.5 + reach / 500)));
  expect(start).toEqual(near(point(0.4 - reach / 1000, 0.5 - reach / 500)));
});

// The box is 0.1 wide, so at 0.445 its middle, 0.495, snaps to 0.5, and at 0.61 its right edge
// snaps to 0.7. The guide is the line that was hit, not the box's new position.
test.each([
  ['the edge of the canvas', 0.01, 0, 0],
  ['its middle', 0.445, 0.45, 0.5],
  ["another layer's edge", 0.61, 0.6, 0.7],
  ['nothing further than the limit', 0.2, 0.2, null],
  ['no middle with an edge', 0.505, 0.505, null],
])('a moved box snaps to %s', (_, x, snapped, guide) => {
  const snap = createSnap(createMeasuredEditor().view.getState().metrics!, [box([0.7, 0, 0.2, 0.1])]);
  expect(snap(box([x, 0.3, 0.1, 0.1]))).toEqual({ position: near(point(snapped, 0.3)), guides: { x: guide, y: null } });
});

test('a blur over one line of text does not snap to the blur of the line above', () => {
  const snap = createSnap(createMeasuredEditor().view.getState().metrics!, [box([0.2, 0.3, 0.1, 0.012])]);
  // Compared without tolerance: a position that doesn't snap must come back unchanged.
  expect(snap(box([0.6, 0.318, 0.1, 0.012])).position).toEqual(point(0.6, 0.318));
});

test('a straight line snaps to the height of another', () => {
  const snap = createSnap(createMeasuredEditor().view.getState().metrics!, [box([0.1, 0.3, 0.2, 0])]);
  expect(snap(box([0.6, 0.302, 0.2, 0])).position).toEqual(near(point(0.6, 0.3)));
});
