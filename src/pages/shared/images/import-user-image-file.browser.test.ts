/*
 * Checks in a real browser that an SVG keeps its own size for the layout while its PNG gets enough
 * pixels to be sharp.
 */
import { expect, test } from 'vitest';
import { importUserImageFile } from './import-user-image-file';

const importVector = (width: number, height: number) => {
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"><path d="M0 0h9v9z"/></svg>`;
  return importUserImageFile(new Blob([drawing], { type: 'image/svg+xml' }), { output: 'object-url' });
};

// 24 × 12 is scaled by 3840 / 24 = 160. 5000 × 2000 is already long enough and stays. 10,000 ×
// 10,000 is reduced by √(40,000,000 / 100,000,000) ≈ 0.632, for the layout too.
test.each([
  { own: [24, 12], given: [24, 12], pixels: [3840, 1920] },
  { own: [5000, 2000], given: [5000, 2000], pixels: [5000, 2000] },
  { own: [10_000, 10_000], given: [6325, 6325], pixels: [6325, 6325] },
])('a vector picture of $own pixels is placed by $given and drawn with $pixels', async ({ own, given, pixels }) => {
  const { src, width, height } = await importVector(own[0]!, own[1]!);
  const { naturalWidth, naturalHeight } = await new Promise<HTMLImageElement>((resolve) => {
    const image = new Image();
    image.onload = () => resolve(image);
    image.src = src;
  });
  expect({ given: [width, height], pixels: [naturalWidth, naturalHeight] }).toEqual({ given, pixels });
});
