/*
 * Checks the image cache with pictures that a browser really loads. The tests wait for `onLoad`
 * and then ask again, since only a later call can return the picture.
 */
import { expect, test } from 'vitest';
import { createTestCanvas } from '../testing/canvas';
import { getCachedImage } from './image-cache';

test('a picture from another origin leaves the canvas that it is drawn on readable', async () => {
  const address = new URL('/lumarek-logoTemplate.png', location.href);
  // A different host name makes a different origin, so drawing the picture without CORS would make
  // `getImageData` throw.
  address.hostname = 'files.localhost';
  await new Promise<void>((resolve) => getCachedImage(address.href, resolve));
  const { context } = createTestCanvas(16, 16);
  context.drawImage(getCachedImage(address.href)!, 0, 0);
  expect(() => context.getImageData(0, 0, 16, 16)).not.toThrow();
});

test('a picture that is still loading is announced once, and a broken one never', async () => {
  const src = URL.createObjectURL(await createTestCanvas(4, 4).canvas.convertToBlob());
  const ask = (onLoad?: () => void) => ['data:image/png;base64,AAAA', src].map((each) => getCachedImage(each, onLoad));
  let calls = 0;
  await new Promise<void>((resolve) => {
    const onLoad = () => {
      calls++;
      resolve();
    };
    ask(onLoad);
    // Passes the same function while loading. The waiting callbacks are a set, so it is still
    // called just once.
    ask(onLoad);
  });
  expect([calls, ...ask().map(Boolean)]).toEqual([1, false, true]);
});
