/*
 * Draws small framed videos on a 400 × 200 canvas and checks single pixels, whole images or the
 * rows of a shape. Each test goes through `draw`, which paints a list of changes over one another
 * with one backdrop, so whatever the backdrop keeps from an earlier draw can reach the last image.
 * Comparing that image with a single fresh draw shows whether it does.
 */
import { expect, test } from 'vitest';
import { defaultSettings, plainBackground } from '../gallery/compose';
import { createTestCanvas, findBrokenRows } from '../testing/canvas';
import { FrameBackdrop } from './frame-backdrop';
import { drawFramedVideo, type FramedVideo } from './framed-video';

const canvas = { width: 400, height: 200 };
/**
 * Centred at zoom 1, so the tests can read pixel positions straight from the frame: it spans 60 to
 * 340 across and 30 to 170 down.
 */
const still = { canvasWidth: 400, canvasHeight: 200, centerX: 200, centerY: 100, zoom: 1 };
const source = createTestCanvas(400, 200, '#FF0000').canvas;
const settings = { ...defaultSettings, background: { ...plainBackground, color: '#FFFFFF' } };

const draw = (changes: Partial<FramedVideo>[]) => {
  const surface = createTestCanvas(400, 200, '#000000');
  const backdrop = new FrameBackdrop();
  for (const change of changes) {
    drawFramedVideo(surface.context, backdrop, {
      canvas,
      camera: still,
      frame: { x: 60, y: 30, width: 280, height: 140 },
      padding: 30,
      borderRadius: 10,
      settings,
      layoutScale: 0.2,
      source,
      sourceRect: { x: 0, y: 0, ...canvas },
      time: 0,
      ...change,
    });
  }
  return surface;
};

const countDifferences = (one: ReturnType<typeof draw>, other: ReturnType<typeof draw>): number => {
  const [a, b] = [one, other].map(({ context }) => context.getImageData(0, 0, 400, 200).data);
  // Counts colour levels, not pixels: one changed pixel can add up to four.
  return a!.filter((level, index) => level !== b![index]).length;
};

test('a frame looks the same however often it is drawn, and follows each change at once', () => {
  const zoomed = { camera: { ...still, zoom: 1.2 } };
  const blue = { settings: { ...settings, background: { ...settings.background, color: '#0000FF' } } };
  expect(countDifferences(draw([{}, {}, {}]), draw([{}]))).toBe(0);
  expect(countDifferences(draw([{}, {}, zoomed]), draw([zoomed]))).toBe(0);
  // Without this check, the one above would also pass if the zoom changed nothing.
  expect(countDifferences(draw([zoomed]), draw([{}]))).toBeGreaterThan(1000);
  expect(draw([{}, {}, blue]).pixel(2, 2)[2]).toBeGreaterThan(240);
});

test('the video lies on its shadow, which a video without padding and corners has not', () => {
  const { pixel } = draw([{}]);
  expect(pixel(200, 100)).toEqual([255, 0, 0]);
  // The frame ends at y = 170, so 173 lies in the shadow just below it and 195 near its faint end.
  // On white, a lower red level means more shadow.
  expect(pixel(200, 173)[0]).toBeLessThan(pixel(200, 195)[0]! - 20);
  expect(draw([{ padding: 0, borderRadius: 0 }]).pixel(200, 173)).toEqual([255, 255, 255]);
});

test.each([
  ['outside', '#FFFFFF', '#000000'],
  ['inside', '#000000', '#FFFFFF'],
] as const)('no line runs between the video and a stroke %s it', (position, own, ground) => {
  const stroke = { enabled: true, width: 40, color: '#FFFFFF', position };
  // A shadow would darken the ground, and in the `inside` case dark pixels count as the shape.
  const video = { ...defaultSettings.video, stroke, shadow: { enabled: false } };
  const settings = { video, background: { ...plainBackground, color: ground } };
  // Fractional edges give partly covered pixels, where a gap would show. The stroke is 40 × 0.2 =
  // 8 pixels wide.
  const frame = { x: 60.4, y: 30.3, width: 279.1, height: 139.2 };
  for (const borderRadius of [30, 0]) {
    const { context } = draw([{ frame, borderRadius, settings, source: createTestCanvas(400, 200, own).canvas }]);
    // With an outside stroke the shape is the white video plus its stroke; with an inside stroke
    // it is the black video within it.
    const isShape = (red: number) => red >= 250 === (position === 'outside');
    expect(findBrokenRows(context.getImageData(0, 0, 400, 200), isShape)).toEqual([]);
  }
});

test('damaged values draw what they can and never throw', () => {
  const broken = { x: Number.NaN, y: 0, width: Number.NaN, height: 10 };
  expect(draw([{ frame: broken }]).pixel(200, 100)).toEqual([255, 255, 255]);
  // The last draw decides the pixel; the one before it only has to get through without an error.
  expect(draw([{ sourceRect: broken }, { layoutScale: Number.NaN }]).pixel(200, 100)).toEqual([255, 0, 0]);
  // Pixel (61, 31) is red only if the corner is square; a radius of 10 would cut it off.
  expect(draw([{ borderRadius: -0.003 }, { borderRadius: Number.NaN }]).pixel(61, 31)).toEqual([255, 0, 0]);
});
