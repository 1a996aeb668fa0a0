/*
 * Draws on real canvases and reads single pixels back to check motion blur and title card
 * backgrounds. The blur test smears a white bar and looks beside it, on it and inside a protected
 * hole. The other test samples a gradient near its ends and its middle.
 */
import { expect, test } from 'vitest';
import { drawFillerBackground } from './filler-blocks';
import { applyCurrentFrameMotionBlur, computeMotionBlurComponents } from './motion-blur';

const createContext = (width: number, height: number): OffscreenCanvasRenderingContext2D =>
  new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!;

const redAt = (context: OffscreenCanvasRenderingContext2D, x: number, y: number): number =>
  context.getImageData(x, y, 1, 1).data[0]!;

/** A white upright bar on black, smeared by a camera that moves right. */
const smear = (width: number, holes: Parameters<typeof applyCurrentFrameMotionBlur>[7]) => {
  const context = createContext(400, 200);
  context.fillRect(0, 0, 400, 200);
  context.fillStyle = 'white';
  context.fillRect(200, 0, 4, 200);
  // The blur reads from a separate copy of the frame, while its result goes onto the original
  // canvas.
  const frame = createContext(400, 200);
  frame.drawImage(context.canvas, 0, 0);
  const view = { zoomCenterY: 100, zoomLevel: 1 };
  const components = computeMotionBlurComponents(
    { ...view, time: 0, zoomCenterX: 100 },
    { ...view, time: 0.03, zoomCenterX: 200 },
    400,
    200,
  );
  // The camera moves 100 pixels to the right in 0.03 seconds, so the picture moves left and the
  // trail lies to the right of the bar.
  applyCurrentFrameMotionBlur(context, frame.canvas, components, 0, 0, width, 200, holes);
  return context;
};

test('a fast pan leaves a trail along the motion, and none in protected areas', () => {
  const blurred = smear(400, [{ x: 190, y: 100, w: 40, h: 50 }]);
  expect([redAt(blurred, 208, 50), redAt(blurred, 190, 50)]).toEqual([expect.any(Number), 0]);
  expect(redAt(blurred, 208, 50)).toBeGreaterThan(20);
  // Both points lie in the hole, which covers x 190 to 230 and y 100 to 150: no trail beside the
  // bar, and the bar itself still fully white.
  expect([redAt(blurred, 208, 120), redAt(blurred, 201, 120)]).toEqual([0, 255]);
  // An area of zero width means that nothing is drawn.
  expect(redAt(smear(0, []), 208, 50)).toBe(0);
});

test('a title card is filled with its gradient, or with the fallback', () => {
  const context = createContext(200, 100);
  const card = { id: 'card', sequenceIndex: 0, duration: 1, backgroundColor: '#000000', backgroundGradientAngle: 0 };
  drawFillerBackground(context, { ...card, backgroundSecondaryColor: '#FF0000' }, 200, 100, 'white');
  expect(redAt(context, 2, 50)).toBeLessThan(25);
  expect(redAt(context, 197, 50)).toBeGreaterThan(230);
  // Halfway between black and red, and read near the top edge: at angle 0 the colour changes from
  // left to right.
  expect(Math.abs(redAt(context, 100, 2) - 128)).toBeLessThan(4);
  // Without a second colour the fallback is expected, even though the card has a black
  // `backgroundColor`.
  drawFillerBackground(context, card, 200, 100, '#400000');
  expect(redAt(context, 2, 50)).toBe(0x40);
});
