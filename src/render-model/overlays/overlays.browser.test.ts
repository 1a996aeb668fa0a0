/*
 * Draws pictures, blurred areas, text, shadows and rounded corners on real canvases and checks the
 * resulting pixels. Most overlays last from 1 s to 5 s, so that 3 s is a moment without a fade or
 * animation, while times just after 1 s catch the entrance. Pixels that nothing was drawn on are
 * expected to be white, and drawnBox to return null if there are no others.
 */
import { describe, expect, test } from 'vitest';
import type { TextOverlay } from '#contracts/project/overlays';
import { drawInRoundedRectangle } from '../base/smooth-clip';
import { drawFrameShadow } from '../frame/shadow-geometry';
import { createTestCanvas } from '../testing/canvas';
import { applyTextOverlaysToCanvas } from '../text/text-overlay-render';
import { applyBlurOverlaysToCanvas } from './blur-overlay-render';
import { drawCroppedImage } from './image-crop';
import { applyImageOverlaysToCanvasWithSources } from './image-overlay-render';

const red = [255, 0, 0];
/**
 * The CSS colour "green" has a green value of 128, not 255.
 */
const green = [0, 128, 0];
const white = [255, 255, 255];
const destination = { destX: 0, destY: 0, destWidth: 400, destHeight: 200 };
const span = { id: 'a', startTime: 1, endTime: 5 };

/** Creates a picture that is red on the left and green on the right. */
const createTwoColors = (): OffscreenCanvas => {
  const { canvas, context } = createTestCanvas(200, 100, 'red');
  context.fillStyle = 'green';
  context.fillRect(100, 0, 100, 100);
  return canvas;
};

describe('pictures', () => {
  test('are drawn through their crop, and a closed bitmap is skipped', () => {
    const { context, pixel } = createTestCanvas(400, 200);
    const square = { x: 0, y: 0, width: 100, height: 100 };
    // The crop's width of 2 is limited to 0.5, the part right of x = 0.5, so the green half fills
    // the whole square.
    drawCroppedImage(context, createTwoColors(), { x: 0.5, y: 0, width: 2, height: 1 }, square);
    expect([pixel(1, 50), pixel(99, 50), pixel(101, 50)]).toEqual([green, green, white]);
    const closed = createTwoColors().transferToImageBitmap();
    closed.close();
    // Needs no expectation, since an error would fail the test. A closed bitmap has a size of 0,
    // which leads to the branch that ignores errors.
    drawCroppedImage(context, closed, null, square);
  });

  test('lie in their box, grow into it and pass away at their end', () => {
    const overlay = { ...span, x: 0.25, y: 0.25, width: 0.5, height: 0.5, src: 'picture', animation: 'scale' };
    const sources = new Map([['picture', createTwoColors()]]);
    const boxAt = (time: number) => {
      const { context, drawnBox } = createTestCanvas(400, 200);
      applyImageOverlaysToCanvasWithSources({ ctx: context, overlays: [overlay], sources, time, ...destination });
      return drawnBox();
    };
    // The box spans 100 to 300 and 50 to 150. The last drawn pixels are therefore 299 and 149.
    expect(boxAt(3)).toEqual({ left: 100, top: 50, right: 299, bottom: 149 });
    // The entrance starts at a scale of 0.92, where the picture is 184 pixels wide and begins at
    // 108. After 0.05 s it is still on its way to 100.
    expect(boxAt(1.05)!.left).toBeGreaterThan(101);
    // At 1 s and 5 s the overlay counts as active, but its opacity is 0.
    expect([boxAt(0.9), boxAt(1), boxAt(5)]).toEqual([null, null, null]);
  });

  test('keep their shape in frames of other shapes, and lie whole inside them', () => {
    const overlay = { ...span, x: 0.1, y: 0.25, width: 0.5, height: 0.5, src: 'picture', frameAspect: 2 };
    const sources = new Map([['picture', createTwoColors()]]);
    const sizeIn = (destWidth: number) => {
      // Leaves 50 pixels free on both sides of the frame, so that a picture reaching out of it
      // would be noticed.
      const { context, drawnBox } = createTestCanvas(destWidth + 100, 200);
      const frame = { destX: 50, destY: 0, destWidth, destHeight: 200 };
      applyImageOverlaysToCanvasWithSources({ ctx: context, overlays: [overlay], sources, time: 3, ...frame });
      const { left, top, right, bottom } = drawnBox()!;
      expect([left >= 50, right < 50 + destWidth]).toEqual([true, true]);
      return [right - left + 1, bottom - top + 1];
    };
    // At a width of 320 the relative width becomes 0.5 * 2 / 1.6 = 0.625, which is 200 pixels
    // again. At 100 it would be 2, twice the frame, so both sides are halved.
    expect([sizeIn(400), sizeIn(320), sizeIn(100)]).toEqual([
      [200, 100],
      [200, 100],
      [100, 50],
    ]);
  });

  test('come in equally blurred in every resolution', () => {
    const animationSettings = { duration: 1, blur: 20, offsetY: 0 };
    const box = { x: 0.25, y: 0.25, width: 0.5, height: 0.5 };
    const overlay = { ...span, ...box, src: 'picture', animation: 'blur', animationSettings };
    const sources = new Map([['picture', createTwoColors()]]);
    // Measures how far the blur spreads beyond the left side of the box, which lies at 100 times
    // the scale.
    const reachAt = (scale: number) => {
      const { context, drawnBox } = createTestCanvas(400 * scale, 200 * scale);
      context.scale(scale, scale);
      applyImageOverlaysToCanvasWithSources({ ctx: context, overlays: [overlay], sources, time: 1.3, ...destination });
      return 100 * scale - drawnBox()!.left;
    };
    expect(reachAt(1)).toBeGreaterThan(5);
    // A precision of 0 allows a difference of 0.5. A blur that ignored the transform would spread
    // equally far on both canvases and give a ratio near 1.
    expect(reachAt(3) / reachAt(1)).toBeCloseTo(3, 0);
  });
});

describe('blurred areas', () => {
  const overlay = { ...span, x: 0, y: 0, width: 1, height: 1, pixelSize: 100, animationStyle: 'fade' as const };

  /** Creates a gradient from black to white, in which distant positions have different colours. */
  const createRamp = (): OffscreenCanvas => {
    const { canvas, context } = createTestCanvas(400, 200);
    const ramp = context.createLinearGradient(0, 0, 400, 0);
    ramp.addColorStop(0, 'black');
    ramp.addColorStop(1, 'white');
    context.fillStyle = ramp;
    context.fillRect(0, 0, 400, 200);
    return canvas;
  };

  // Draws the frames one after another on the same canvas, so that anything left over from an
  // earlier time can affect the last. Then counts the different colours among 90 neighbouring
  // pixels of one row.
  const countColors = (overlays: (typeof overlay)[], times: number[], extra = {}): number => {
    const { context, pixel } = createTestCanvas(400, 200, 'red');
    const source = createRamp();
    for (const time of times) {
      context.drawImage(source, 0, 0);
      const area = { sourceX: 0, sourceY: 0, sourceWidth: 400, sourceHeight: 200 };
      applyBlurOverlaysToCanvas({ ctx: context, source, overlays, time, ...area, ...destination, ...extra });
    }
    return new Set(Array.from({ length: 90 }, (_, x) => pixel(x + 2, 100).join())).size;
  };

  test('hide the picture in cells of one colour, whatever was drawn before', () => {
    const overlays = [overlay];
    expect(countColors(overlays, [3])).toBe(1);
    // At 0 s and 6 s the overlay isn't active. Those frames must not change how the last one is
    // hidden.
    expect(countColors(overlays, [0, 1, 3, 6, 3])).toBe(1);
    // The overlay is over at 6 s, so the bare gradient shows. Its 90 pixels span about 90 / 400 *
    // 255 = 57 shades.
    expect(countColors(overlays, [3, 6])).toBeGreaterThan(40);
    // Invalid settings must still give cells: without them, more than 40 colours would be counted.
    expect(countColors([{ ...overlay, pixelSize: Number.NaN, cornerRadius: -5 } as typeof overlay], [3])).toBe(7);
  });

  test('hide the picture even next to a damaged one and after a frame at no time', () => {
    const damaged = { ...overlay, startTime: Number.NaN };
    // The damaged overlay comes first, so that stopping at it would leave the picture visible.
    expect(countColors([damaged, overlay], [3])).toBe(1);
    const overlays = [overlay];
    // Puts the frame at NaN directly before the one that is checked.
    expect(countColors(overlays, [6, Number.NaN, 3])).toBe(1);
  });

  test('that a crop has cut hide the picture up to its edge, and nothing beside it', () => {
    const { context, pixel } = createTestCanvas(400, 200);
    const source = createTestCanvas(200, 100, 'black').canvas;
    const area = { sourceX: 0, sourceY: 0, sourceWidth: 200, sourceHeight: 100 };
    const frame = { destX: 100, destY: 50, destWidth: 200, destHeight: 100 };
    // The area ends at 0.55 of the frame, which is 100 + 0.55 * 200 = 210 on the canvas. Its left
    // part lies outside the frame.
    const overlays = [{ ...overlay, x: -0.45, width: 1, pixelSize: 100, animationStyle: 'none' as const }];
    applyBlurOverlaysToCanvas({ ctx: context, source, overlays, time: 3, ...area, ...frame });
    // The source was never drawn by itself, so black can only come from the overlay. Pixel 99 is
    // just outside the frame, 102 just inside it and 208 just before the area's end.
    expect([pixel(99, 100), pixel(102, 100), pixel(208, 100)]).toEqual([white, [0, 0, 0], [0, 0, 0]]);
  });

  test('begin to fade in right after a frame at their start', () => {
    const overlays = [overlay];
    const { context, pixel } = createTestCanvas(400, 200, 'white');
    const source = createTestCanvas(400, 200, 'black').canvas;
    const area = { sourceX: 0, sourceY: 0, sourceWidth: 400, sourceHeight: 200 };
    // At 1 s the opacity is 0, and at 1.1 s it is half, as the fade takes 0.2 s.
    for (const time of [1, 1.1]) {
      applyBlurOverlaysToCanvas({ ctx: context, source, overlays, time, ...area, ...destination });
    }
    // Half black on white is 127.5. The precision of -0.5 allows a difference of about 1.6, so
    // rounding either way passes.
    expect(pixel(200, 100)[0]).toBeCloseTo(127.5, -0.5);
  });
});

describe('text', () => {
  const overlay = { ...span, text: 'Hi', x: 0.25, y: 0.25, width: 0.5, height: 0.5, fontSize: 120, color: '#000000' };
  const box = { ...overlay, backgroundEnabled: true, backgroundColor: '#FF0000', backgroundRadius: 100 };
  const draw = (overlays: (typeof overlay)[], time: number) => {
    const surface = createTestCanvas(400, 200);
    applyTextOverlaysToCanvas({ ctx: surface.context, overlays, time, ...destination });
    return surface;
  };

  test('stands in the middle of its box and scales with the frame', () => {
    const { left, top, right, bottom } = draw([overlay], 3).drawnBox()!;
    expect((left + right) / 2).toBeCloseTo(200, -0.5);
    // The font size isn't in canvas pixels: 120 must give letters between 10 and 24 pixels high in
    // this frame.
    expect(bottom - top).toBeGreaterThan(10);
    expect(bottom - top).toBeLessThan(24);
    expect([draw([overlay], 0.9).drawnBox(), draw([{ ...overlay, width: 0 }], 3).drawnBox()]).toEqual([null, null]);
  });

  test('has a box with round corners', () => {
    const { pixel, drawnBox } = draw([box], 3);
    const { left, top } = drawnBox()!;
    // The corner of the drawn bounds stays white because the rounding cuts it off, while the
    // middle of the upper side is red.
    expect([pixel(200, top + 1), pixel(left, top)]).toEqual([red, white]);
  });

  test('lies in its box and in the frame, whatever the shape of that', () => {
    const boundsIn = (destWidth: number, overlays: TextOverlay[]) => {
      const { context, drawnBox } = createTestCanvas(destWidth, 200);
      const frame = { destX: 0, destY: 0, destWidth, destHeight: 200 };
      applyTextOverlaysToCanvas({ ctx: context, overlays, time: 3, ...frame });
      return drawnBox()!;
    };
    const words = { ...box, text: 'Quarterly figures', x: 0.02, width: 0.9, fontSize: 90, backgroundRadius: 0 };
    for (const destWidth of [400, 320, 120]) {
      const around = boundsIn(destWidth, [words]);
      // A white background can't be told from the empty canvas, so these bounds are those of the
      // letters alone.
      const text = boundsIn(destWidth, [{ ...words, backgroundColor: '#FFFFFF' }]);
      expect(around.left).toBeGreaterThanOrEqual(0);
      expect(around.right).toBeLessThan(destWidth);
      const margins = [text.left - around.left, around.right - text.right, text.top - around.top];
      for (const margin of [...margins, around.bottom - text.bottom]) expect(margin).toBeGreaterThan(0);
      // Limits the left, right and upper margins. The lower one only has to be above 0.
      expect(Math.max(...margins)).toBeLessThan(25);
    }
  });

  test('fades together with its box: the box does not shine through', () => {
    // Full blocks cover the middle of the box with black.
    const solid = { ...box, text: '██████████', fontSize: 240 };
    const { pixel } = draw([solid], 1.1);
    const [textRed, textGreen] = pixel(200, 100);
    // If box and text faded separately, red would shine through: half red on white is (255, 127.5,
    // 127.5), and half black on that leaves about (127.5, 64, 64). Fading as one gives equal
    // values.
    expect(textRed).toBe(textGreen);
    expect(textRed).toBeCloseTo(127.5, -0.5);
  });
});

test("a frame's shadow lies below it, soft and of the same look at every zoom", () => {
  const drawAt = (zoom: number) => {
    const { context, pixel } = createTestCanvas(800, 800);
    context.scale(zoom, zoom);
    const frame = { x: 100, y: 100, width: 200, height: 200 };
    drawFrameShadow(context, frame, 20, { enabled: true, opacity: 100, size: 20 }, 1);
    // Both points lie 10 units outside the frame, which spans 100 to 300.
    return { below: pixel(200 * zoom, 310 * zoom)[0]!, above: pixel(200 * zoom, 90 * zoom)[0]! };
  };
  const { below, above } = drawAt(1);
  expect(below).toBeLessThan(above - 20);
  // The precision of -1 allows a difference of 5. At zoom 2 the frame ends at 600, so it still
  // fits on the canvas.
  expect(drawAt(2).below).toBeCloseTo(below, -1);
});

test.each([
  ['a page', () => document.createElement('canvas'), undefined],
  ['a worker', () => new OffscreenCanvas(1, 1), undefined],
  ['an export, which has no transparency', () => new OffscreenCanvas(1, 1), { alpha: false }],
])('round corners are smooth on the canvas of %s, and nothing shows outside them', (_, createCanvas, options) => {
  const canvas = createCanvas();
  canvas.width = 200;
  canvas.height = 200;
  const context = canvas.getContext('2d', options) as CanvasRenderingContext2D;
  context.fillStyle = '#0000FF';
  context.fillRect(0, 0, 200, 200);
  context.scale(2, 2);
  // In canvas pixels, the rectangle spans 20 to 180 with a radius of 60. The callback paints
  // beyond it on purpose, so the clip alone keeps the corners blue.
  drawInRoundedRectangle(context, { x: 10, y: 10, width: 80, height: 80 }, 30, () => {
    context.fillStyle = '#FF0000';
    context.fillRect(0, 0, 100, 100);
  });
  const pixel = (x: number, y: number) => [...context.getImageData(x, y, 1, 1).data];
  expect([pixel(22, 22), pixel(10, 100), pixel(100, 100)]).toEqual([
    [0, 0, 255, 255],
    [0, 0, 255, 255],
    [255, 0, 0, 255],
  ]);
  // Reads pixels along the rounded corner, where red and blue must be mixed without a darker or lighter line.
  const row = Array.from({ length: 40 }, (_, x) => pixel(20 + x, 30));
  const mixed = row.filter(([red]) => red! > 0 && red! < 255);
  expect(mixed.length).toBeGreaterThan(0);
  // A clean mixture of red and blue adds up to 255. A gap or a doubled edge would change the sum
  // by more than the tolerance of about 3.
  for (const [red, , blue] of mixed) expect(red! + blue!).toBeCloseTo(255, -0.8);
});
