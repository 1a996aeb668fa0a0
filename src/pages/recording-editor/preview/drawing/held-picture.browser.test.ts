/*
 * Checks which picture HeldPicture shows when conversions on the page and in the worker overlap.
 * The colour of one pixel tells the frames apart.
 */
import { expect, test } from 'vitest';
import { createTestCanvas } from '#render-model/testing/canvas';
import { HeldPicture } from './held-picture';

function makeFrame(color: string, timestamp: number): VideoFrame {
  const canvas = new OffscreenCanvas(64, 36);
  const context = canvas.getContext('2d')!;
  context.fillStyle = color;
  context.fillRect(0, 0, canvas.width, canvas.height);
  return new VideoFrame(canvas, { timestamp });
}

test('a frame from the worker is shown, unless another came before it was ready', async () => {
  let arrivals = 0;
  const picture = new HeldPicture(() => arrivals++);
  const readPixel = () => {
    const surface = createTestCanvas(64, 36);
    surface.context.drawImage(picture.source, 0, 0);
    return surface.pixel(5, 5);
  };
  // Gives the picture a URL. Without one, convertInWorker would convert on the page and not report
  // an arrival.
  picture.convertNow(makeFrame('red', 0), 'video');
  await picture.convertInWorker(makeFrame('lime', 1000), 'video');
  expect(readPixel()).toEqual([0, 255, 0]);
  expect(arrivals).toBe(1);

  const late = picture.convertInWorker(makeFrame('blue', 2000), 'video');
  expect(picture.isConverting).toBe(true);
  // Makes the running conversion outdated: its blue bitmaps are closed on arrival, and the
  // callback isn't called again.
  picture.convertNow(makeFrame('white', 3000), 'video');
  await late;
  expect(readPixel()).toEqual([255, 255, 255]);
  expect([arrivals, picture.isConverting]).toEqual([1, false]);

  // The canvas keeps its size and so isn't cleared by resizing. White would show through without
  // the black fill.
  picture.convertNow(makeFrame('transparent', 4000), 'video');
  expect(readPixel()).toEqual([0, 0, 0]);
});
