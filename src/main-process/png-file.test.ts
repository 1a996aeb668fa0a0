/*
 * Checks how PNG files are measured and validated, mostly with damaged copies of one generated
 * picture. The probes answer null where they can't tell, whereas `assertReadablePngFile` rejects
 * with a message that begins with the label, so the first table states both results for the same
 * bytes.
 */
import { writeFileSync } from 'node:fs';
import path from 'node:path';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { assertReadablePngFile, probePixelsPerPoint, probePngDimensions } from './png-file';
import { makePicture } from './testing/pictures';
import { sharedTemporaryFolder } from './testing/temporary-folder';

const folder = sharedTemporaryFolder();
const png = await makePicture(40, 30);
/**
 * Overwrites bytes in a copy, because all cases share the picture. Offset 12 holds the type of the
 * first chunk and offset 16 the width.
 */
const changed = (at: number, ...bytes: number[]) => {
  const copy = Buffer.from(png);
  copy.set(bytes, at);
  return copy;
};

// The size needs only the first 24 bytes: 60 bytes still give 40 × 30 although decoding fails, and
// 23 give null. The signature's 8 bytes alone count as empty.
test.each<[string, Buffer, object | null, string | null]>([
  ['a picture', png, { width: 40, height: 30 }, null],
  ['a cut header', png.subarray(0, 23), null, 'Shot could not be decoded.'],
  ['a cut picture', png.subarray(0, 60), { width: 40, height: 30 }, 'Shot could not be decoded.'],
  ['no width', changed(16, 0, 0, 0, 0), null, 'Shot could not be decoded.'],
  ['another first chunk', changed(12, 73, 69, 78, 68), null, 'Shot could not be decoded.'],
  ['the signature alone', png.subarray(0, 8), null, 'Shot is empty.'],
  ['a JPEG', changed(0, 0xff, 0xd8, 0xff), null, 'Shot is not a PNG image.'],
])('%s', async (name, content, dimensions, error) => {
  const filePath = path.join(folder, `${name}.png`);
  writeFileSync(filePath, content);
  expect(await probePngDimensions(filePath)).toEqual(dimensions);
  const check = assertReadablePngFile(filePath, 'Shot');
  await (error ? expect(check).rejects.toThrow(error) : check);
});

test.each([
  [72, 1],
  [144, 2],
  // Resolution that some programs store for pictures without one.
  [25.4, null],
])('a picture with %d dots per inch has %d pixels for a point of the screen', async (density, pixelsPerPoint) => {
  const filePath = path.join(folder, `${density}.png`);
  // The colour profile is stored before the resolution, so the probe has to read past it.
  await sharp(png).withIccProfile('p3').withMetadata({ density }).png().toFile(filePath);
  expect(await probePixelsPerPoint(filePath)).toBe(pixelsPerPoint);
});

test('a missing file has no size', async () => {
  expect(await probePngDimensions(path.join(folder, 'missing.png'))).toBeNull();
  await expect(assertReadablePngFile(path.join(folder, 'missing.png'), 'Shot')).rejects.toThrow('ENOENT');
});
