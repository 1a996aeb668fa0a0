/*
 * Draws small screenshots with known margins and compares the crop found in them with exact
 * pixels. A crop of null means that there is nothing to cut. The last test checks the colour found
 * along a screenshot's edge.
 */
import { expect, test } from 'vitest';
import { createTestCanvas } from '../testing/canvas';
import { analyzeBalancedCropFromBitmap } from './balanced-crop';
import { getDominantEdgeColorFromBitmap } from './screenshot-pixels';

type Drawing = (context: OffscreenCanvasRenderingContext2D) => void;

const drawScreenshot = (width: number, height: number, color: string, draw: Drawing = () => {}): ImageBitmap => {
  const { canvas, context } = createTestCanvas(width, height, color);
  draw(context);
  return canvas.transferToImageBitmap();
};

/**
 * Returns the drawing instead of running it, so that it can be handed to drawScreenshot or called
 * at once with a context.
 */
const fill =
  (color: string, x: number, y: number, width: number, height: number): Drawing =>
  (context) => {
    context.fillStyle = color;
    context.fillRect(x, y, width, height);
  };

/** Draws dark marks on 400 × 240 pixels with the margins 40 (left), 100 (right), 60 (top) and 80 (bottom). */
const drawMarks: Drawing = (context) => {
  for (let x = 40; x < 300; x += 20) fill('#222222', x, 60, 13, 100)(context);
  // The loop's last mark ends at 293. This one ends at 300, which makes the right margin 100.
  fill('#222222', 287, 60, 13, 100)(context);
};

const drawVerticalGradient: Drawing = (context) => {
  const gradient = context.createLinearGradient(0, 0, 0, 240);
  gradient.addColorStop(0, '#3060A0');
  gradient.addColorStop(1, '#A0C0F0');
  context.fillStyle = gradient;
  context.fillRect(0, 0, 400, 240);
};

/** Draws a window with many colours on 300 × 200 pixels. */
const drawWindow: Drawing = (context) => {
  for (let x = 60; x < 240; x += 20) fill(`hsl(${x * 2} 70% 45%)`, x, 40, 20, 80)(context);
};

// In the first case the smallest margin is 40, so the content from (40, 60) to (300, 160) grows by
// 40 on every side.
test.each<[name: string, bitmap: () => ImageBitmap, crop: object | null]>([
  [
    'content on one colour gets its smallest gap all round',
    () => drawScreenshot(400, 240, '#F0F0F0', drawMarks),
    { x: 0, y: 20, width: 340, height: 180 },
  ],
  [
    'content on a gradient gets the smaller gap of each direction',
    () =>
      drawScreenshot(400, 240, '#FFFFFF', (context) => {
        // Must come before the marks, or it would cover them.
        drawVerticalGradient(context);
        drawMarks(context);
      }),
    { x: 0, y: 0, width: 340, height: 220 },
  ],
  [
    'a card with something on it is cut out without a margin',
    () =>
      drawScreenshot(400, 240, '#202428', (context) => {
        fill('#FFFFFF', 100, 60, 200, 120)(context);
        // Without this bar the panel would count as empty and keep its margins, as in the next
        // case.
        fill('#222222', 140, 100, 60, 10)(context);
      }),
    { x: 100, y: 60, width: 200, height: 120 },
  ],
  [
    'an empty panel keeps its margins',
    () => drawScreenshot(400, 240, '#202428', fill('#FFFFFF', 100, 60, 200, 120)),
    { x: 40, y: 0, width: 320, height: 240 },
  ],
  [
    'a window keeps its smallest gap',
    () => drawScreenshot(300, 200, '#DDE2E8', drawWindow),
    { x: 20, y: 0, width: 260, height: 160 },
  ],
  [
    'a bar along the edge is set aside and narrows the margin',
    () =>
      drawScreenshot(300, 200, '#DDE2E8', (context) => {
        // The bar ends at 20 and the window starts at 40. This gap of 20 limits the margins in
        // both directions.
        fill('#303030', 0, 0, 300, 20)(context);
        drawWindow(context);
      }),
    { x: 40, y: 20, width: 220, height: 120 },
  ],
  ['a picture of one colour', () => drawScreenshot(300, 200, '#DDE2E8'), null],
  ['a picture too small to have content', () => drawScreenshot(300, 7, '#DDE2E8', fill('#000000', 50, 2, 3, 3)), null],
])('%s', (_, createBitmap, crop) => {
  expect(analyzeBalancedCropFromBitmap(createBitmap())).toEqual(crop);
});

test('recognised text is content even where no pixel shows it, and the crop is in pixels of a large bitmap', () => {
  // The last two regions must be ignored. The blank one covers the whole picture and would leave
  // nothing to cut.
  const textRegions = [
    { text: 'Hello', bounds: { x: 0.25, y: 0.4, width: 0.5, height: 0.2 } },
    { text: ' ', bounds: { x: 0, y: 0, width: 1, height: 1 } },
    { text: 'damaged', bounds: { x: Number.NaN, y: 0, width: 1, height: 1 } },
  ];
  // The text spans 600 to 1800 and 480 to 720. The smaller gap, 480, goes on all sides.
  expect(analyzeBalancedCropFromBitmap(drawScreenshot(2400, 1200, '#FFFFFF'), { textRegions })).toEqual({
    x: 120,
    y: 0,
    width: 2160,
    height: 1200,
  });
});

test('the edge colour is the most frequent one, with transparent pixels counted as white', () => {
  const withDots = drawScreenshot(200, 100, '#F4F1EA', (context) => {
    // The dots touch the edge but take up little of it. The large red area doesn't touch it at
    // all.
    fill('#000000', 20, 0, 4, 4)(context);
    fill('#AA0000', 50, 20, 100, 60)(context);
  });
  expect(getDominantEdgeColorFromBitmap(withDots)).toBe('#F4F1EA');
  expect(
    getDominantEdgeColorFromBitmap(drawScreenshot(100, 100, '#FFFFFF', (context) => context.clearRect(0, 0, 100, 100))),
  ).toBe('#FFFFFF');
  // A single pixel isn't enough to find a colour, so white is expected despite the black.
  expect(getDominantEdgeColorFromBitmap(drawScreenshot(1, 1, '#000000'))).toBe('#FFFFFF');
});
