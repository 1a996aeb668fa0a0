/*
 * Checks mosaic averaging on tiny pictures whose means can be worked out by hand, including boxes
 * at the limits and transparent pixels.
 */
import { expect, test } from 'vitest';
import { averageIntoCells } from './mosaic-cells';

const greys = (levels: number[]) => Uint8ClampedArray.from(levels.flatMap((level) => [level, level, level, 255]));
/**
 * The left half averages (0 + 20 + 40 + 60) / 4 = 30, the right half 600 / 4 = 150.
 */
const picture = { width: 4, height: 2, data: greys([0, 20, 100, 200, 40, 60, 100, 200]) };

test.each([
  ['the whole picture', { x: 0, y: 0, width: 4, height: 2 }, [30, 150]],
  ['less than a pixel for each cell', { x: 1, y: 1, width: 0.4, height: 0.4 }, [60, 60]],
  ['a box that reaches beyond the picture', { x: 2, y: -2, width: 4, height: 8 }, [150, 200]],
])('two cells over %s', (_, box, levels) => {
  const cells = { width: 2, height: 1, data: new Uint8ClampedArray(8) };
  averageIntoCells(picture, box, cells);
  expect(cells.data).toEqual(greys(levels));
});

test('a cell is transparent only where the whole picture is, and as dark as that looks on the stage', () => {
  const cells = { width: 3, height: 1, data: new Uint8ClampedArray(12) };
  // Grey level and alpha, two pixels for each cell. The second cell gives (0 + 80) / 2 = 40, the
  // third 200 × 51 / 255 = 40.
  const pixels = [
    [0, 0],
    [0, 0],
    [0, 0],
    [80, 255],
    [200, 51],
    [200, 51],
  ] as const;
  const data = Uint8ClampedArray.from(pixels.flatMap(([level, alpha]) => [level, level, level, alpha]));
  averageIntoCells({ width: 6, height: 1, data }, { x: 0, y: 0, width: 6, height: 1 }, cells);
  expect([...cells.data]).toEqual([0, 0, 0, 0, 40, 40, 40, 255, 40, 40, 40, 255]);
});
