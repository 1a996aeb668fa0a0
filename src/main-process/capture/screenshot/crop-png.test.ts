/*
 * Cuts a part out of a one-coloured picture with a P3 profile, with and without scaling, and
 * compares size, profile and stored colour with the original.
 */
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { cropPng } from './crop-png';

test('a part keeps its pixels, and the colour profile of the display with them', async () => {
  const background = { r: 250, g: 10, b: 20 };
  const screenshot = await sharp({ create: { width: 300, height: 200, channels: 3, background } })
    .withIccProfile('p3')
    .png()
    .toBuffer();
  const { icc } = await sharp(screenshot).metadata();
  // Ignoring the profile gives the stored values. A conversion would hide a change to them.
  const readFirstPixel = async (png: Buffer) =>
    [...(await sharp(png, { ignoreIcc: true }).raw().toBuffer())].slice(0, 3);
  const part = { x: 250, y: 30, width: 40, height: 60 };

  // The second size doubles the width and halves the height, so the proportions aren't kept.
  for (const size of [undefined, { width: 80, height: 30 }]) {
    const cut = await cropPng(screenshot, part, size);
    expect(await sharp(cut).metadata()).toMatchObject({ ...(size ?? { width: 40, height: 60 }), icc });
    expect(await readFirstPixel(cut)).toEqual(await readFirstPixel(screenshot));
  }
});
