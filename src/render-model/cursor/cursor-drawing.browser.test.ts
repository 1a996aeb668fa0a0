/*
 * Draws cursors on a canvas of one flat colour and judges them by the pixels read back, so that
 * the tests depend on what is visible and not on how the shapes are stored. Most tests place the
 * hotspot at (200, 200), the canvas's middle, and then measure the bounds of the changed pixels or
 * compare whole pictures. The sway tests need no pixels: they feed positions and times to the tilt
 * calculation, which remembers earlier calls by context, so the order of their calls matters.
 */
import { describe, expect, test } from 'vitest';
import { drawCursor, drawProjectedCursorOverlay, getCursorPreviewDataUrl } from './cursor-drawing';
import { normalizeCursorSettings, type StoredCursorSettings } from './cursor-settings';
import { cursorShapes } from './cursor-shapes';
import { computeCursorSwayRotation } from './cursor-sway';

type Context = OffscreenCanvasRenderingContext2D;

const createContext = (): Context => {
  const context = new OffscreenCanvas(400, 400).getContext('2d', { willReadFrequently: true })!;
  context.fillStyle = '#3377CC';
  context.fillRect(0, 0, 400, 400);
  return context;
};

const pixelAt = (context: Context, x: number, y: number): number[] => [
  ...context.getImageData(x, y, 1, 1).data.slice(0, 3),
];
const background = [0x33, 0x77, 0xcc];

/** Returns the bounds of all pixels that clearly differ from the background. */
const findDrawn = (context: Context) => {
  const { data, width } = context.getImageData(0, 0, 400, 400);
  // Inside-out bounds, which the first drawn pixel replaces. If nothing is drawn, `right` stays
  // -1, and a test below relies on that.
  const bounds = { left: 400, top: 400, right: -1, bottom: -1 };
  for (let index = 0; index < data.length; index += 4) {
    // One channel that differs by 90 is enough. Over this blue of 204, a black shadow counts from
    // about 44% opacity on, so its faint rim doesn't widen the bounds.
    if (background.every((value, channel) => Math.abs(data[index + channel]! - value) < 90)) continue;
    const [x, y] = [(index / 4) % width, Math.floor(index / 4 / width)];
    bounds.left = Math.min(bounds.left, x);
    bounds.top = Math.min(bounds.top, y);
    // The right and bottom bounds lie one past the last pixel, so differences give true widths and
    // heights.
    bounds.right = Math.max(bounds.right, x + 1);
    bounds.bottom = Math.max(bounds.bottom, y + 1);
  }
  return bounds;
};

const draw = (settings: StoredCursorSettings, cursorType = 'default', opacity = 1) => {
  const context = createContext();
  drawCursor(context, { x: 200, y: 200 }, { cursorSettings: normalizeCursorSettings(settings), cursorType, opacity });
  return context;
};

describe('the hotspot lies on the cursor point', () => {
  // The bounds leave room for the additional rim that some styles have outside the outline.
  test.each(['default', 'shadow', 'soft', 'contrast'])('in the style "%s"', (style) => {
    const arrow = findDrawn(draw({ style }));
    expect(arrow.top).toBeGreaterThanOrEqual(196);
    expect(arrow.top).toBeLessThanOrEqual(202);
    expect(arrow.left).toBeGreaterThanOrEqual(193);
    expect(arrow.left).toBeLessThanOrEqual(202);
    const fingertip = findDrawn(draw({ style }, 'pointer'));
    expect(Math.abs(fingertip.top - 200)).toBeLessThanOrEqual(3);
    const resize = findDrawn(draw({ style }, 'ew-resize'));
    expect(Math.abs((resize.left + resize.right) / 2 - 200)).toBeLessThanOrEqual(1);
  });
});

test('every shape is drawn, and a type without one gets the arrow', () => {
  // Joined into a string, pixel data can be compared by value, also in a `Set`.
  const pictureOf = (cursorType: string) => draw({}, cursorType).getImageData(0, 0, 400, 400).data.join();
  const pictures = Object.keys(cursorShapes).map(pictureOf);
  expect(new Set(pictures).size).toBe(Object.keys(cursorShapes).length);
  expect(pictureOf('col-resize')).toBe(pictureOf('ew-resize'));
  expect(pictureOf('wait')).toBe(pictureOf('default'));
  // Plain objects inherit a property of this name, so a lookup by bare key would find something
  // that isn't a shape.
  expect(pictureOf('constructor')).toBe(pictureOf('default'));
});

test('a fading cursor lets the background through evenly', () => {
  // A point in the arrow's fill, 6 pixels right of the hotspot and 25 below it.
  const inside = [206, 225] as const;
  expect(pixelAt(draw({}), ...inside)).toEqual([11, 11, 13]);
  const faded = pixelAt(draw({}, 'default', 0.5), ...inside);
  for (const [channel, value] of faded.entries()) {
    // Half of the background plus half of the fill, which is about 12: for red, (51 + 12) / 2 =
    // 31.5. An outline showing through the fill would shift this value.
    expect(Math.abs(value - (background[channel]! + 12) / 2)).toBeLessThanOrEqual(3);
  }
});

test('the camera shows the cursor at its place and as large as the rest', () => {
  const at = (zoom: number) => {
    const context = createContext();
    const camera = { canvasWidth: 400, canvasHeight: 400, centerX: 100, centerY: 100, zoom };
    // The point lies 10 right of and 10 above the camera's centre, which appears at (200, 200).
    // Zoom 3 makes that 30, hence (230, 170).
    const point = drawProjectedCursorOverlay(context, { x: 110, y: 90 }, camera, {
      cursorSettings: normalizeCursorSettings({ size: 1 }),
    });
    return { point, drawn: findDrawn(context) };
  };
  const [plain, zoomed] = [at(1), at(3)];
  expect([plain.point, zoomed.point]).toEqual([
    { x: 210, y: 190 },
    { x: 230, y: 170 },
  ]);
  const heightOf = ({ top, bottom }: ReturnType<typeof findDrawn>) => bottom - top;
  // With 0 digits the ratio may be off by less than 0.5, which allows for bounds in whole pixels.
  expect(heightOf(zoomed.drawn) / heightOf(plain.drawn)).toBeCloseTo(3, 0);
});

test.each([
  ['no opacity', 0, 1, 200],
  ['no size', 1, 0, 200],
  ['no place', 1, 1, Number.NaN],
])('a cursor of %s draws nothing', (_, opacity, scale, x) => {
  const context = createContext();
  drawCursor(context, { x, y: 200 }, { cursorSettings: normalizeCursorSettings(), opacity, scale });
  expect(findDrawn(context).right).toBe(-1);
});

test('the plain cursors of the other mode have a shape for each type', () => {
  const types = ['default', 'pointer', 'text', 'grab', 'grabbing', 'crosshair', 'move', 'no-drop', 'wait', 'help'];
  const pictures = [...types, 'ew-resize', 'ns-resize', 'nwse-resize', 'nesw-resize', 'zoom-in', 'zoom-out'].map(
    (type) => draw({ mode: 'disable' }, type).getImageData(0, 0, 400, 400).data.join(),
  );
  expect(new Set(pictures).size).toBe(pictures.length);
});

test('the preview of a style is a picture that pages can show', async () => {
  const image = new Image();
  image.src = getCursorPreviewDataUrl('soft');
  // Rejects if the browser can't read the picture.
  await image.decode();
  expect([image.naturalWidth, image.naturalHeight]).toEqual([34, 34]);
  expect(getCursorPreviewDataUrl('contrast')).not.toBe(image.src);
});

describe('sway', () => {
  const settings = { swayEnabled: true, swayStrength: 0.35 };
  // Moves the cursor at `speed` pixels per millisecond and returns the last tilt. Without a given
  // context, each call gets a new one and thus starts at rest.
  const swayFor = (frames: number, speed: number, context = createContext()) => {
    let rotation = 0;
    for (let frame = 0; frame <= frames; frame++) {
      const timeMs = frame * 16.7;
      rotation = computeCursorSwayRotation(context, timeMs * speed, 0, timeMs, settings);
    }
    return rotation;
  };

  test('tilts with the speed, up to 18 degrees', () => {
    expect(swayFor(60, 0.5)).toBeCloseTo(0.1925, 4);
    expect(swayFor(60, -3)).toBeCloseTo(-Math.PI / 10, 4);
  });

  test('dies away at rest, and starts anew when it was off', () => {
    const context = createContext();
    const moving = swayFor(60, 0.5, context);
    const last = 60 * 16.7;
    // The position equals that of the last frame, 1002 × 0.5 = 501, so the cursor rests and keeps
    // 76% of its tilt.
    expect(computeCursorSwayRotation(context, last / 2, 0, last + 16.7, settings)).toBeCloseTo(0.76 * moving, 6);
    // A leap after a long pause doesn't count as speed: the tilt just goes on shrinking.
    expect(computeCursorSwayRotation(context, 9999, 0, last + 500, settings)).toBeCloseTo(0.76 * 0.78 * moving, 6);
    expect(computeCursorSwayRotation(context, 0, 0, last, { ...settings, swayEnabled: false })).toBe(0);
    // The disabled call before this one dropped the state, so there is no earlier position to get
    // a speed from.
    expect(computeCursorSwayRotation(context, 500, 0, last + 510, settings)).toBe(0);
  });
});
