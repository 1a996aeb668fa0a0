import { expect, test } from 'vitest';
import { getTrimHandles, snapToPixels } from './block-metrics';

test('at every width, the handles of a block leave its middle free to be clicked', () => {
  const widths = Array.from({ length: 200 }, (_, index) => 18 + index);
  expect(widths.filter((widthPx) => getTrimHandles(widthPx, false, false).labelWidthPx < 2)).toEqual([]);
});

test('a box that moves by less than a pixel stays as it is, and neighbours still meet', () => {
  const [first, second] = [10.01, 10.54].map((left) => snapToPixels({ left, width: 0.53 }, 1000));
  expect(snapToPixels({ left: 9.99, width: 0.53 }, 1000)).toEqual(first);
  expect(first!.left + first!.width).toBeCloseTo(second!.left, 9);
});
