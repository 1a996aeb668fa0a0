/*
 * Compares the converter's fixed-point result with a floating-point calculation of the same
 * colours. Pixels are written into the converter's own memory, converted in one call, and then
 * each level in the three planes is checked against the mean of the pixels it covers.
 */
import { expect, test } from 'vitest';
import { I420Converter } from './i420-converter';

const range = (length: number) => Array.from({ length }, (_, index) => index);

/**
 * Returns a test colour for each pixel: first the corners of the colour cube in whole blocks, then colours that differ
 * in each pixel.
 */
const colorAt = (x: number, y: number) =>
  [0, 1, 2].map((channel) =>
    y < 2 ? 255 * ((x >> (channel + 1)) & 1) : (x * (37 + 60 * channel) + y * y * (91 - 29 * channel)) % 256,
  );

/** Converts a colour as BT.709 defines it, in limited range. */
function toLevels([red, green, blue]: number[]): number[] {
  const luma = 0.2126 * red! + 0.7152 * green! + 0.0722 * blue!;
  // The divisors are 2 · (1 − 0.0722) and 2 · (1 − 0.2126), which limit the differences to ±127.5.
  // Pure blue has luma 18.4, so its blue difference is 224 · 236.6 / 1.8556 / 255 = 112, stored as
  // 240.
  const levels = [219 * luma, (224 * (blue! - luma)) / 1.8556, (224 * (red! - luma)) / 1.5748];
  return levels.map((level, plane) => (plane === 0 ? 16 : 128) + level / 255);
}

// A width of 302 isn't a multiple of 8, so this case also covers padded rows, with a stride of 304
// pixels.
test.each([
  { width: 16, height: 4, isBlueFirst: false },
  { width: 16, height: 4, isBlueFirst: true },
  { width: 2, height: 2, isBlueFirst: false },
  { width: 302, height: 66, isBlueFirst: true },
])(
  'every level of $width × $height pixels is the nearest one (blue first: $isBlueFirst)',
  ({ isBlueFirst, ...size }) => {
    const converter = new I420Converter(size, isBlueFirst);
    const places = range(size.height).flatMap((y) => range(size.width).map((x) => [x, y] as const));
    for (const [x, y] of places) {
      const color = isBlueFirst ? colorAt(x, y).reverse() : colorAt(x, y);
      converter.bytes.set([...color, 255], y * converter.pixelLayout[0].stride + 4 * x);
    }
    converter.convert();

    const errors = places.flatMap(([x, y]) =>
      converter.planeLayout.map(({ offset, stride }, plane) => {
        const side = plane === 0 ? 1 : 2;
        const [column, row] = [Math.floor(x / side), Math.floor(y / side)];
        const block = range(side * side).map((index) =>
          colorAt(column * side + (index % 2), row * side + (index >> 1)),
        );
        const mean = block.reduce((sum, color) => sum + toLevels(color)[plane]!, 0) / block.length;
        return Math.abs(converter.bytes[offset + row * stride + column]! - mean);
      }),
    );
    // Perfect rounding is off by up to 0.5. The rest allows for the rounded integer weights.
    expect(errors.reduce((most, error) => Math.max(most, error))).toBeLessThan(0.52);
  },
);
