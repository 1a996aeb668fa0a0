/*
 * Checks the wallpaper code in a real browser: first by reading single pixels of backgrounds and
 * effects drawn straight onto a canvas, then by requesting rasters that a worker renders. The
 * raster tests share one module's cache, job queue and worker, so what an earlier test leaves
 * there affects the later ones. Their requests therefore use colours that no other test renders,
 * and the test of the broken worker has to come first.
 */
import { describe, expect, test, vi } from 'vitest';
import type { BackgroundSettings, WallpaperEffectsSettings } from '#contracts/project/background-settings';
import { createTestCanvas } from '../testing/canvas';
import { drawWallpaperBackground } from './wallpaper-background';
import { applyWallpaperEffects } from './wallpaper-effects';
import { WALLPAPER_EFFECTS_ERROR_EVENT } from './wallpaper-errors';
import {
  observeWallpaperRasters,
  renderWallpaperBackgroundToBlob,
  requestWallpaperBackgroundRaster,
  type WallpaperRasterSample,
  wallpaperBackgroundRasterKey,
} from './wallpaper-rasters';

/**
 * Red is the first colour and blue the second, so the two ends of a gradient can be told apart by
 * channel.
 */
const solid: BackgroundSettings = {
  type: 'solid',
  color: '#FF0000',
  secondaryColor: '#0000FF',
  gradientAngle: 0,
  pattern: 'none',
  patternOpacity: 0.1,
};

describe('the background', () => {
  const draw = (background: Partial<BackgroundSettings>, picture?: CanvasImageSource) => {
    const surface = createTestCanvas(400, 200);
    drawWallpaperBackground(surface.context, { ...solid, ...background }, { width: 400, height: 200 }, picture);
    return surface.pixel;
  };

  test('runs a gradient from edge to edge', () => {
    const pixel = draw({ type: 'gradient' });
    expect(pixel(0, 100)[0]).toBeGreaterThan(252);
    // A precision of -0.5 accepts a difference below 10^0.5 / 2, about 1.58, so 126 to 129 pass
    // for the middle between 255 and 0.
    expect(pixel(200, 10)[0]).toBeCloseTo(127.5, -0.5);
    expect(pixel(399, 100)[2]).toBeGreaterThan(252);
  });

  test('shows a picture whatever its type, and the crop of one that the user chose', () => {
    const { canvas, context } = createTestCanvas(400, 200, '#00FF00');
    context.fillStyle = '#0000FF';
    context.fillRect(200, 0, 200, 200);
    // Scale 2 with the focus at the top right shows the source from x 200 to 400 and y 0 to 100,
    // which is entirely blue.
    const crop = { wallpaperUploadUrl: '/a.png', wallpaperTransform: { scale: 2, focalX: 1, focalY: 0 } };
    expect(draw({ type: 'gradient' }, canvas)(10, 10)).toEqual([0, 255, 0]);
    expect(draw(crop, canvas)(10, 10)).toEqual([0, 0, 255]);
    // A picture marked as the desktop's is shown whole, so the same crop has no effect and the
    // green left half is back.
    expect(draw({ ...crop, wallpaperUploadSource: 'desktop' }, canvas)(10, 10)).toEqual([0, 255, 0]);
  });

  test('falls back to colour for damaged settings and broken pictures', () => {
    const stops = [Number.NaN, 200].map((position) => ({ color: 'no colour', position }));
    expect(draw({ type: 'gradient', gradientStops: stops, gradientAngle: Number.NaN })(10, 10)).toEqual([34, 34, 34]);
    // Parsing JSON gets a null past the type check, as stored settings could contain one. The
    // gradient then starts with the plain `color`, which is red.
    expect(draw(JSON.parse('{"type": "gradient", "gradientStops": null}'))(0, 100)[0]).toBeGreaterThan(252);
    // An image without a source has no pixels to draw, so the red must show.
    expect(draw({}, new Image())(10, 10)).toEqual([255, 0, 0]);
  });
});

describe('wallpaper effects', () => {
  // Returns the whole surface after applying the effects to one flat colour. The default is the
  // grey 128 in all three channels.
  const apply = (effects: WallpaperEffectsSettings, color = '#808080') => {
    const surface = createTestCanvas(500, 500, color);
    applyWallpaperEffects(surface.context, 500, 500, effects);
    return surface;
  };
  const on = (amount: number, extra = {}) => ({ enabled: true, amount, ...extra });

  test('dither leaves two greys around the middle one', () => {
    const { pixel } = apply({ dither: on(100) });
    // Takes 16 samples in a 4 by 4 grid, 4 pixels apart: index 7 reads x 12, y 4.
    const greys = new Set(
      Array.from({ length: 16 }, (_, index) => pixel(4 * (index % 4), 4 * Math.floor(index / 4))[0]),
    );
    // Without a compare function, `sort` orders numbers as text, so 170 comes before 85. The two
    // greys are one and two thirds of 255, with 128 between them.
    expect([...greys].sort()).toEqual([170, 85]);
  });

  test('noise is the grain of its seed', () => {
    // On medium grey the overlay gives roughly the grain itself, and half strength averages that
    // with 128: grain 214 gives (128 + 214) / 2 = 171.
    const overlayAt = (seed: number, x: number, y: number) => apply({ noise: on(100, { seed }) }).pixel(x, y)[0]!;
    // Expected values for the grey levels 0, 214 and 37 (seed 0) and 90 (seed 1), at half strength and overlaid on a
    // medium grey.
    expect([overlayAt(0, 0, 0), overlayAt(0, 1, 0), overlayAt(0, 0, 1), overlayAt(1, 0, 0)]).toEqual(
      [64, 171, 83, 109].map((grey) => expect.closeTo(grey, -0.8)),
    );
  });

  test('monochrome takes the colour, pixelate the detail, blur the edges', () => {
    const [red, green, blue] = apply({ monochrome: on(100) }, '#FF8040').pixel(9, 9);
    // Compares only the channels with each other, so the test leaves open how bright the grey is.
    expect([red === green, green === blue]).toEqual([true, true]);

    // Draws black up to x 261 and white from x 262, then applies the effects across that edge.
    const drawEdge = (effects: WallpaperEffectsSettings) => {
      const { context, pixel } = createTestCanvas(500, 500, '#000000');
      context.fillStyle = '#FFFFFF';
      context.fillRect(262, 0, 238, 500);
      applyWallpaperEffects(context, 500, 500, effects);
      return pixel;
    };
    // This pixel is 10 to the left of the edge and would stay 0 if the blur carried no white over.
    expect(drawEdge({ blur: on(50) })(252, 250)[0]).toBeGreaterThan(30);
    const pixelated = drawEdge({ pixelate: on(100) });
    // The two pixels start on opposite sides of the edge, one black and one white, so equal values
    // show that the detail between them is gone.
    expect(pixelated(252, 250)).toEqual(pixelated(279, 250));
  });

  test('ASCII art brightens, and does nothing at opacity 0', () => {
    // Searches a stretch of 60 pixels for the brightest, because characters cover only some of the
    // pixels in a row.
    const pixels = Array.from({ length: 60 }, (_, x) => x);
    const brightest = (opacity: number) => {
      const { pixel } = apply({ ascii: on(100, { opacity }) });
      return Math.max(...pixels.map((x) => pixel(x, 12)[0]!));
    };
    expect(brightest(100)).toBeGreaterThan(200);
    expect(brightest(0)).toBe(128);
  });
});

describe('rasters from the worker', () => {
  // The size is fixed, so only the colour makes keys differ. `extra` is applied last and can
  // replace the background after the key was made from the colour.
  const request = (slot: string, color: string, extra = {}) => {
    const background = { ...solid, color };
    const key = wallpaperBackgroundRasterKey(background, 64, 32, null);
    return requestWallpaperBackgroundRaster({
      slot,
      key,
      background,
      width: 64,
      height: 32,
      wallpaper: null,
      ...extra,
    });
  };
  // Settles only through the callbacks. A background that is already cached is returned at once
  // without calling them, so the promise would stay pending; use a colour that isn't rendered yet.
  // It rejects with the message text, not an `Error`.
  const renderAndWait = (slot: string, color: string) =>
    new Promise<void>((onReady, onError) => request(slot, color, { onReady, onError }));

  // Needs a module that has no worker yet. If a test before it had rendered something, the living
  // worker would be reused and the broken one never created.
  test('come from a new worker after one that did not start', async () => {
    const RealWorker = Worker;
    // A normal function, because an arrow function can't be called with `new`. The worker it
    // returns becomes the result of `new`. The real class has to be kept beforehand, since
    // `Worker` now names the mock.
    const start = vi.spyOn(globalThis, 'Worker').mockImplementationOnce(function startBroken() {
      return new RealWorker('data:text/javascript,throw new Error("no script")');
    });
    await expect(renderAndWait('first', '#0A0000')).rejects.toContain('no script');
    start.mockRestore();
    // Asks for the same key again, which works only if the failed job was removed from the queue.
    await renderAndWait('first', '#0A0000');
  });

  test('are rendered once and kept, and what a surface no longer wants is never rendered', async () => {
    const samples: WallpaperRasterSample[] = [];
    observeWallpaperRasters((sample) => samples.push(sample));
    const dropped = vi.fn();
    // Keeps the worker busy, so the requests below wait in the queue. All of them are made before
    // any reply can arrive.
    const first = renderAndWait('one', '#010000');
    request('two', '#020000', { onReady: dropped });
    request('two', '#030000', { onReady: dropped });
    // By the time the worker is free, place `two` wants the last colour, so its two earlier jobs
    // are dropped. Places `two` and `three` share one job, which makes two renders in total.
    await Promise.all([first, renderAndWait('two', '#040000'), renderAndWait('three', '#040000')]);
    expect(dropped).not.toHaveBeenCalled();
    expect(samples.map(({ details }) => details.outcome)).toEqual(['ready', 'ready']);
    expect(request('four', '#040000')?.width).toBe(64);
  });

  test('give the last picture of a surface until the new one is there', async () => {
    await renderAndWait('surface', '#050000');
    const last = request('surface', '#050000');
    // Compares identity: the new key is still rendering, so the very bitmap of the previous one
    // comes back.
    expect(request('surface', '#060000')).toBe(last);
    expect(request('surface', '#070000', { allowStaleFallback: false })).toBeNull();
  });

  test('are rendered again after one that could not be sent to the worker', async () => {
    // A function can't be copied to a worker, so `postMessage` throws before the worker sees the
    // job.
    const background = { ...solid, color: () => {} };
    // The promise's resolve function serves as `onError`, so it fulfils with the message of the
    // failure.
    const failure = new Promise((onError) => request('broken', '#080000', { background, onError }));
    expect(await failure).toContain('could not be cloned');
    // Would wait forever if the failed send left the queue marked as busy.
    await renderAndWait('broken', '#090000');
  });

  test('become a PNG file for exports, with the picture in it', async () => {
    const picture = createTestCanvas(8, 8, '#00FF00').canvas;
    const wallpaperUrl = URL.createObjectURL(await picture.convertToBlob());
    // The effect is switched on but at amount 0, so the green must come through unchanged.
    const effects = { monochrome: { enabled: true, amount: 0 } };
    const file = await renderWallpaperBackgroundToBlob({
      background: { ...solid, effects },
      width: 64,
      height: 32,
      wallpaperUrl,
    });
    const { context, pixel } = createTestCanvas(64, 32);
    context.drawImage(await createImageBitmap(file), 0, 0);
    // Reads the last pixel at the bottom right, which is green only if the 8 by 8 picture was
    // enlarged to fill the file.
    expect([file.type, pixel(63, 31)]).toEqual(['image/png', [0, 255, 0]]);
  });

  test('tell the page when a picture cannot be decoded, each time it is asked for', async () => {
    const messages: unknown[] = [];
    const listen = (event: Event) => messages.push((event as CustomEvent).detail);
    addEventListener(WALLPAPER_EFFECTS_ERROR_EVENT, listen);
    const render = () =>
      renderWallpaperBackgroundToBlob({
        background: solid,
        width: 8,
        height: 8,
        wallpaperUrl: 'data:image/png,broken',
      });
    await expect(render()).rejects.toThrow('Wallpaper image could not be decoded.');
    // The second call has to wait for the first. Two calls at once would share one loading image
    // and report its failure only once.
    await expect(render()).rejects.toThrow('Wallpaper image could not be decoded.');
    removeEventListener(WALLPAPER_EFFECTS_ERROR_EVENT, listen);
    expect(messages).toEqual(Array(2).fill('Wallpaper image could not be decoded.'));
  });
});
