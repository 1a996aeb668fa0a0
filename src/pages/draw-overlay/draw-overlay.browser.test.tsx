/*
 * Tests the drawing overlay in a real browser, from pointer and key events to canvas pixels and
 * calls to a fake main process. Most tests go through openOverlay, which renders the overlay under
 * a fake clock, so frames, fading and closing advance only when a test lets time pass. Positions
 * are given in CSS pixels of the page, while the main process gets screen points, converted with
 * the zoom and origin in `place`.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import type { GlobalRectangle, Point } from '#contracts/base/geometry';
import { installFakePageBridge } from '#page-services/testing/fake-page-bridge';
import { createPointer } from '#ui-kit/testing/pointer.ts';
import { DrawOverlay } from './draw-overlay';
import { drawWithPointer } from './testing/draw-with-pointer';

/**
 * The fake clock runs an animation frame every 16 ms.
 */
const FRAME_MS = 16;
/** A display to the right of the primary one, with the application's zoom factor. */
const place = { scale: 1.25, origin: { x: 1000, y: 40 } };

beforeEach(() => {
  vi.useFakeTimers();
  // The overlay derives its zoom from innerWidth / screen.width, so this width makes it calculate
  // exactly 1.25.
  vi.spyOn(screen, 'width', 'get').mockReturnValue(innerWidth / place.scale);
});
afterEach(() => void vi.useRealTimers());

async function openOverlay(targetBounds: GlobalRectangle | null = null) {
  const main = installFakePageBridge({
    getDrawColor: () => '#0000FF',
    drawAnnotationFinish: () => {},
    requestCloseDrawing: () => {},
    closeDrawOverlay: () => {},
  });
  const { container } = await render(<DrawOverlay />);
  const canvas = container.querySelector('canvas')!;
  // Null means that no window is recorded, so the whole page is the drawing area.
  main.push('draw-target-bounds', targetBounds);
  // The overlay reports that it is ready in its first animation frame, so one frame must pass.
  await vi.advanceTimersByTimeAsync(FRAME_MS);
  const pass = (durationMs: number) => vi.advanceTimersByTimeAsync(durationMs);
  return {
    main,
    pass,
    draw: async (...path: Point[]) => {
      // Isn't awaited yet, because the clock stands still until time is passed below, one frame
      // for each point.
      const drawn = drawWithPointer(canvas, path, place);
      await pass(path.length * FRAME_MS);
      await drawn;
      // Lifting the pen adds the last point, but only the next frame paints it.
      await pass(FRAME_MS);
    },
    /** Returns red, green, blue and opacity of a pixel. */
    colorAt: ({ x, y }: Point) => [
      ...canvas.getContext('2d')!.getImageData(x * devicePixelRatio, y * devicePixelRatio, 1, 1).data,
    ],
  };
}

test('a stroke shows under the pen and reaches the main process in points of the screen', async () => {
  const { main, draw, colorAt } = await openOverlay();
  expect(main.callsOf('drawOverlayReady')).toHaveLength(1);
  await draw({ x: 50, y: 100 }, { x: 150, y: 100 }, { x: 250, y: 100 });
  // The canvas has one pixel per device pixel, and colorAt scales the position accordingly. The
  // third check lies 30 pixels below the line, where nothing may be painted.
  expect(colorAt({ x: 50, y: 100 })).toEqual([0, 0, 255, 255]);
  expect(colorAt({ x: 249, y: 100 })).toEqual([0, 0, 255, 255]);
  expect(colorAt({ x: 150, y: 130 })).toEqual([0, 0, 0, 0]);

  const [start] = main.callsOf('drawAnnotationStart')[0]!;
  // The stroke starts at 50, 100 on the page: 1000 + 50 / 1.25 = 1040 and 40 + 100 / 1.25 = 120.
  expect(start).toMatchObject({ color: '#0000FF', screenX: 1040, screenY: 120 });
  expect(start.id).toMatch(/^stroke-\d+\.\d{3}-[a-z0-9]{6}$/);
  // The pen trails behind the pointer, but lifting moves it there, so the last point is exactly
  // 1000 + 250 / 1.25 = 1200.
  expect(main.callsOf('drawAnnotationPoint').at(-1)).toEqual([{ id: start.id, screenX: 1200, screenY: 120 }]);
  expect(main.callsOf('drawAnnotationEnd')).toEqual([[start.id]]);
});

test('a stroke ends also where the pen is lifted beside the overlay', async () => {
  // Nothing advances a fake clock in this test, so the frames need real time.
  vi.useRealTimers();
  const main = installFakePageBridge({ getDrawColor: () => '#0000FF' });
  await render(<DrawOverlay />);
  const pointer = createPointer();
  await pointer.moveTo({ x: 50, y: 100 });
  await pointer.press();
  await pointer.moveTo({ x: -50, y: 100 });
  await pointer.release();
  await expect.poll(() => main.callsOf('drawAnnotationEnd')).toHaveLength(1);
});

test('on a recorded window, strokes stay inside it', async () => {
  // On the page, this window spans x from (1080 - 1000) * 1.25 = 100 to 300, and y from 50 to 250.
  const { main, draw, colorAt } = await openOverlay({ x: 1080, y: 80, width: 160, height: 160 });
  // Starts at x 20, outside the window. Moving inside later doesn't begin a stroke.
  await draw({ x: 20, y: 100 }, { x: 150, y: 100 });
  expect(main.callsOf('drawAnnotationStart')).toEqual([]);
  // The position at x 900 is outside, so the pen keeps its last target inside the window.
  await draw({ x: 150, y: 100 }, { x: 200, y: 100 }, { x: 900, y: 100 });
  expect(colorAt({ x: 200, y: 100 })).toEqual([0, 0, 255, 255]);
  expect(colorAt({ x: 310, y: 100 })).toEqual([0, 0, 0, 0]);
  // A size of 0 means that the window isn't visible. Nothing can be drawn then, so the number of
  // started strokes stays at 1.
  main.push('draw-target-bounds', { x: 0, y: 0, width: 0, height: 0 });
  await draw({ x: 150, y: 100 }, { x: 200, y: 100 });
  expect(main.callsOf('drawAnnotationStart')).toHaveLength(1);
});

test('strokes fade together once the last has ended, and then no frame is drawn', async () => {
  const { draw, pass, colorAt } = await openOverlay();
  const opacity = (at: Point) => colorAt(at)[3]!;
  const [first, second] = [
    { x: 50, y: 50 },
    { x: 50, y: 150 },
  ];
  await draw(first, { x: 100, y: 50 });
  await pass(900);
  await draw(second, { x: 100, y: 150 });
  await pass(1000);
  // The first stroke ended over 1900 ms ago but is still opaque, because drawing the second one
  // kept it visible.
  expect([opacity(first), opacity(second)]).toEqual([255, 255]);
  await pass(500);
  expect(opacity(first)).toBeGreaterThan(60);
  expect(opacity(first)).toBeLessThan(200);
  await pass(400);
  expect([opacity(first), opacity(second)]).toEqual([0, 0]);
  // The overlay requests another frame only while strokes remain.
  expect(vi.getTimerCount()).toBe(0);
});

test('the overlay asks to be closed once its strokes have faded, at once without any', async () => {
  const drawnOn = await openOverlay();
  await drawnOn.draw({ x: 50, y: 50 }, { x: 100, y: 50 });
  drawnOn.main.push('draw-finish');
  // Finishing starts the fade at once instead of first holding the strokes. The overlay closes
  // when the fade ends, between 740 and 750 ms later.
  await drawnOn.pass(740);
  expect(drawnOn.main.callsOf('closeDrawOverlay')).toHaveLength(0);
  await drawnOn.pass(10);
  expect(drawnOn.main.callsOf('closeDrawOverlay')).toHaveLength(1);
  expect(drawnOn.colorAt({ x: 50, y: 50 })[3]).toBeLessThan(10);

  const empty = await openOverlay();
  empty.main.push('draw-finish');
  // No time passes here, since without strokes the overlay asks to be closed immediately.
  expect(empty.main.callsOf('closeDrawOverlay')).toHaveLength(1);
});

test('Escape ends the drawing, also when the dock can’t be asked', async () => {
  const { main, pass } = await openOverlay();
  dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }));
  expect(main.callsOf('requestCloseDrawing')).toHaveLength(1);
  main.answers.requestCloseDrawing = () => {
    throw new Error('There is no dock.');
  };
  dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }));
  // Lets the rejected request reach its handler, which closes the overlay directly. The first
  // Escape didn't do so, hence one call in total.
  await pass(0);
  expect(main.callsOf('closeDrawOverlay')).toHaveLength(1);
});
