import { expect, test } from 'vitest';
import { createTestCanvas } from '#render-model/testing/canvas';
import { findFrameStart, HeldPicture, startsAtOrAfter } from './held-picture';

function makeFrame(color: string, timestamp: number, duration = 33_333): VideoFrame {
  const canvas = new OffscreenCanvas(64, 36);
  const context = canvas.getContext('2d')!;
  context.fillStyle = color;
  context.fillRect(0, 0, canvas.width, canvas.height);
  return new VideoFrame(canvas, { timestamp, duration });
}

test('a frame from the worker is shown, unless another came before it was ready', async () => {
  let arrivals = 0;
  const picture = new HeldPicture(() => arrivals++);
  const readPixel = () => {
    const surface = createTestCanvas(64, 36);
    surface.context.drawImage(picture.source, 0, 0);
    return surface.pixel(5, 5);
  };
  picture.convertNow(makeFrame('red', 0), 'video');
  await picture.convertInWorker(makeFrame('lime', 1000), 'video');
  expect(readPixel()).toEqual([0, 255, 0]);
  expect(arrivals).toBe(1);

  const late = picture.convertInWorker(makeFrame('blue', 2000), 'video');
  expect(picture.isConverting).toBe(true);
  picture.convertNow(makeFrame('white', 3000), 'video');
  await late;
  expect(readPixel()).toEqual([255, 255, 255]);
  expect([arrivals, picture.isConverting]).toEqual([1, false]);

  picture.convertNow(makeFrame('transparent', 4000), 'video');
  expect(readPixel()).toEqual([0, 0, 0]);
});

test.each([
  ['the frame at the playhead', 1.02, 33_333, 1],
  ['one that begins right there', 1, 33_333, 1],
  ['one whose start is the playhead, rounded down', 0.9999, 33_333, 1],
  ['the one before a seek', 1.04, 33_333, null],
  ['one after the playhead', 0.98, 33_333, null],
  ['a screen that stands still', 5, 9_000_000, null],
])('the start of %s', (_, time, duration, expected) => {
  const frame = makeFrame('red', 1_000_000, duration);
  const start = findFrameStart(frame, time);
  expect(start).toEqual(expected && (time === expected ? time : expect.closeTo(expected, 5)));
  // A clip that ends where the frame starts must leave the frame out.
  if (start !== null) expect(startsAtOrAfter(frame, start)).toBe(true);
  frame.close();
});
