/*
 * Checks the calculations behind motion blur without a canvas: the blur between two views, the
 * protected rectangles, and the positions and opacities of ghost copies. Most cases change one
 * property of a shared base view or overlay, so the expected numbers follow from that change
 * alone.
 */
import { describe, expect, test } from 'vitest';
import { buildGhostTrail, planGhostStamps } from './ghosts';
import { computeMotionBlurComponents } from './motion-blur';
import { buildMotionBlurProtectionRects } from './motion-blur-protection';

const current = { time: 1, zoomCenterX: 960, zoomCenterY: 540, zoomLevel: 1 };
/**
 * The previous view is 0.03 seconds older unless a case overrides the time, which is within the
 * pause allowed between frames.
 */
const blurAfter = (previous: Partial<typeof current>) =>
  computeMotionBlurComponents({ ...current, time: 0.97, ...previous }, current, 1920, 1080);

describe('the smear of a frame', () => {
  // The cases are a pause of 0.25 seconds, above the limit of 0.2; no time passing at all; and a
  // move of 0.4 pixels, under the threshold of 0.5.
  test.each([
    ['frames that are far apart', { time: 0.75, zoomCenterX: 0 }],
    ['two pictures of one moment', { time: 1, zoomCenterX: 0 }],
    ['a move of less than half a pixel', { zoomCenterX: 959.6 }],
  ])('is none between %s', (_, previous) => {
    expect(blurAfter(previous)).toMatchObject({ panX: 0, panIntensity: 0, zoomIntensity: 0, screenFocalX: 960 });
  });

  test('grows with the move up to 40 pixels', () => {
    // Full intensity is reached at 0.5 + 0.07 × 1080 = 76.1 pixels. The length is capped at 40,
    // because 0.04 × 1080 = 43.2 would be more.
    expect(blurAfter({ zoomCenterX: 960 - 76.1 })).toMatchObject({ panIntensity: expect.closeTo(1, 9), panY: 0 });
    expect(blurAfter({ zoomCenterX: 960 - 500 }).panX).toBeCloseTo(40, 9);
  });

  test('follows the zoom, inwards and outwards', () => {
    // The zoom grows by 0.011: (0.011 − 0.001) / 0.02 = 0.5, and 0.5 × 0.12 = 0.06.
    expect(blurAfter({ zoomLevel: 0.989 })).toMatchObject({
      zoomIntensity: expect.closeTo(0.5, 9),
      zoomScale: expect.closeTo(0.06, 9),
    });
    expect(blurAfter({ zoomLevel: 1.011 }).zoomScale).toBeCloseTo(-0.06, 9);
  });
});

describe('protected areas', () => {
  const overlay = { id: 'a', startTime: 0, endTime: 2, x: 0.25, y: 0.25, width: 0.25, height: 0.25, src: '' };
  const protect = (change: Partial<typeof overlay>) =>
    buildMotionBlurProtectionRects({
      imageOverlays: [{ ...overlay, ...change }],
      time: 1,
      videoRect: { x: 100, y: 100, w: 800, h: 400 },
      camera: { zoomCenterX: 500, zoomCenterY: 300, zoomLevel: 2 },
      canvasWidth: 1000,
      canvasHeight: 600,
    });

  test('lie where the camera shows the overlays, cut to the canvas', () => {
    // The left edge is at 100 + 0.25 × 800 = 300 on the canvas, and 500 + (300 − 500) × 2 = 100 on
    // the screen. The right edge stays at 500, which is the camera's centre.
    expect(protect({})).toEqual([{ x: 100, y: 100, w: 400, h: 200 }]);
    // The left edge would be at −300 and is cut to 0, leaving a width of 100.
    expect(protect({ x: 0 })).toEqual([{ x: 0, y: 100, w: 100, h: 200 }]);
    // The first overlay ends at −220, left of the canvas; the second ends before the frame's time
    // of 1.
    expect([protect({ x: -0.2 }), protect({ endTime: 0.5 })]).toEqual([[], []]);
  });
});

describe('ghosts', () => {
  const plan = (travel: number, samples = {}) =>
    planGhostStamps({
      previous: { ...current, zoomCenterX: 960 - travel },
      current,
      canvasWidth: 1920,
      canvasHeight: 1080,
      blurIntensity: 0.5,
      baseAlpha: 0.3,
      ...samples,
    });

  test('lie mostly near the current frame, and add up to one strength', () => {
    // The opacities add up to 0.525 however many copies there are, and their weighted mean
    // position stays at 0.625, so the blur doesn't get stronger with more copies.
    for (const stamps of [plan(0), plan(10), plan(500)]) {
      const total = stamps.reduce((sum, { alpha }) => sum + alpha, 0);
      expect(total).toBeCloseTo(3.5 * 0.5 * 0.3, 9);
      expect(stamps.reduce((sum, { t, alpha }) => sum + t * alpha, 0) / total).toBeCloseTo(0.625, 9);
    }
    // One copy for every 3 pixels, rounded up and kept between 2 and 7: 10 pixels give 4, while 0
    // and 500 hit the limits.
    expect([plan(0).length, plan(10).length, plan(500).length]).toEqual([2, 4, 7]);
  });

  test('may be a single one, or none without blur', () => {
    expect(plan(500, { maxSamples: 1, minSamples: 1 })).toEqual([{ t: 0.5, alpha: expect.closeTo(0.525, 9) }]);
    expect(plan(500, { blurIntensity: 0 })).toEqual([]);
  });

  test('trail a camera bubble, the oldest first and faintest', () => {
    const same = (progress: number) => progress;
    const trail = buildGhostTrail({
      rawT: 0.05,
      prevCenter: { x: 0, y: 0 },
      targetCenter: { x: 300, y: 400 },
      canvasShortSide: 1000,
      applyEasing: same,
      lerp: same,
    });
    // The copies lag by 0.14, 0.105, 0.07 and 0.035. Subtracted from 0.05, the first three fall
    // below zero and are held at 0.
    expect(trail.map(({ value }) => value)).toEqual([0, 0, 0, expect.closeTo(0.015, 9)]);
    // The bubble travels 500 pixels, half the short side, which lowers the base opacity to 0.125 ×
    // 0.75 = 0.09375.
    expect(trail.map(({ alpha }) => alpha / 0.09375)).toEqual(
      [0.2, 0.4, 0.6, 0.8].map((share) => expect.closeTo(share, 9)),
    );
  });
});
