import { expect, test } from 'vitest';
import { createTestCanvas } from '../testing/canvas';
import { getCachedImage } from './image-cache';

test('a picture from another origin leaves the canvas that it is drawn on readable', async () => {
  const address = new URL('/lumarek-logoTemplate.png', location.href);
  address.hostname = 'files.localhost';
  await new Promise<void>((resolve) => getCachedImage(address.href, resolve));
  const { context } = createTestCanvas(16, 16);
  context.drawImage(getCachedImage(address.href)!, 0, 0);
  expect(() => context.getImageData(0, 0, 16, 16)).not.toThrow();
});
