/*
 * Smears a white bar on a real canvas and reads the red channel along a row. The first tests check
 * on which side the trail lies and that it fades smoothly; the last checks the limits of the area
 * and of the protected holes.
 */
import { describe, expect, test } from 'vitest';
import { createTestCanvas } from '../testing/canvas';
import { applyCurrentFrameMotionBlur, computeMotionBlurComponents, type MotionBlurRect } from './motion-blur';

const SIDE = 1000;
const camera = { time: 0.03, zoomCenterX: 500, zoomCenterY: 500, zoomLevel: 1.5 };

/** Draws a vertical white bar on black with motion blur, for a view that has moved from `before`. */
const smearBar = (before: Partial<typeof camera>, width = SIDE, protectionRects: readonly MotionBlurRect[] = []) => {
  // The same canvas serves as source and target of the blur.
  const { canvas, context, pixel } = createTestCanvas(SIDE, SIDE, '#000000');
  context.fillStyle = 'white';
  context.fillRect(800, 0, 6, SIDE);
  const components = computeMotionBlurComponents({ ...camera, time: 0, ...before }, camera, SIDE, SIDE);
  applyCurrentFrameMotionBlur(context, canvas, components, { x: 0, y: 0, w: width, h: SIDE }, { protectionRects });
  return (x: number, y = 500): number => pixel(x, y)[0]!;
};

// The bar lies right of the view's centre at 500. Zooming in moves it outwards, so its trail
// points back to the centre, at the left; zooming out does the opposite.
describe('the smear of a fast move', () => {
  test.each([
    ['a pan to the right', { zoomCenterX: 400 }, 1],
    ['a zoom inwards', { zoomLevel: 1.4 }, -1],
    ['a zoom outwards', { zoomLevel: 1.6 }, 1],
  ])('trails %s and fades without a gap', (_, before, direction) => {
    const at = smearBar(before);
    // Reads 30 pixels outwards, starting 4 from the bar's centre at 803 and so just outside its
    // edge.
    const trail = Array.from({ length: 30 }, (__, distance) => at(803 + direction * (4 + distance)));
    // Separately visible copies would show up as a jump in brightness from one pixel to the next.
    const rises = trail.slice(1).map((red, index) => red - trail[index]!);
    expect(Math.max(...rises)).toBeLessThan(4);
    expect(trail.at(-12)).toBeGreaterThan(4);
    expect(at(803 - direction * 8)).toBe(0);
    expect(at(803)).toBeGreaterThan(100);
  });

  test('stays in its area and out of protected ones, though they overlap or reach out of it', () => {
    const at = smearBar({ zoomCenterX: 400 }, 820, [
      { x: 780, y: 100, w: 60, h: 200 },
      { x: 790, y: 200, w: 60, h: 200 },
    ]);
    expect([at(812, 50), at(812, 450)].every((red) => red > 10)).toBe(true);
    // At y = 250 both holes overlap. Cutting them out in a single even-odd clip would let the blur
    // through there.
    expect([150, 250, 350].map((y) => at(812, y))).toEqual([0, 0, 0]);
    // x = 825 lies beyond the area's width of 820, including where the holes reach past it.
    expect([50, 150, 250].map((y) => at(825, y))).toEqual([0, 0, 0]);
    expect(at(802, 250)).toBe(255);
  });
});
