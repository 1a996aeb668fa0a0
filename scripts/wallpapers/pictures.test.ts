/*
 * Checks the wallpaper files on disk against the catalogue. Each full picture must measure 3840 by
 * 2160 pixels, each thumbnail must have more than 1000 bytes, and the full pictures together must
 * stay below 8,000,000 bytes. A missing file fails the test too, because reading it throws.
 */
import { readFileSync } from 'node:fs';
import path from 'node:path';
import { expect, test } from 'vitest';
import { CUSTOM_WALLPAPERS, MAC_WALLPAPERS } from '#contracts/project/wallpaper-catalogue';

const publicFolder = path.resolve(import.meta.dirname, '../../src/pages/public');

/** Reads the size of a lossy WebP file: 14 bits for each side, after the marker of the first frame. */
const readWebpSize = (file: Buffer): number[] => {
  // The width is in the two bytes after the marker and the height in the next two, both
  // little-endian. The mask drops the upper two bits of each, which hold a scale.
  const marker = file.indexOf(Buffer.from([0x9d, 0x01, 0x2a]));
  return [marker + 3, marker + 5].map((offset) => file.readUInt16LE(offset) & 0x3fff);
};

test('every wallpaper of the catalogue is there, in 4K and small enough to ship', () => {
  const entries = [...MAC_WALLPAPERS, ...CUSTOM_WALLPAPERS];
  const pictures = entries.map(({ full }) => readFileSync(path.join(publicFolder, full)));
  for (const [index, picture] of pictures.entries()) {
    // The path stands on both sides so that a failure names the picture.
    expect([entries[index]!.full, ...readWebpSize(picture)]).toEqual([entries[index]!.full, 3840, 2160]);
    expect(readFileSync(path.join(publicFolder, entries[index]!.thumb)).length).toBeGreaterThan(1000);
  }
  expect(pictures.reduce((sum, { length }) => sum + length, 0)).toBeLessThan(8_000_000);
});
