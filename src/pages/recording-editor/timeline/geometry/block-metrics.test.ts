/*
 * Sweeps block widths to check the room for a label, then rounds box edges to whole pixels.
 */
import { expect, test } from 'vitest';
import { getTrimHandles, snapToPixels } from './block-metrics';

test('the handles of a block leave a third of it free, also with scissors', () => {
  // At 12 px the 4 px bar alone fills a third, and from 168 px a third holds the 56 px scissors
  // handle.
  const widths = Array.from({ length: 200 }, (_, index) => 12 + index);
  for (const [isStartTrimmed, isEndTrimmed] of [
    [false, false],
    [true, false],
    [true, true],
  ] as const) {
    const handles = widths.map((widthPx) => ({ widthPx, ...getTrimHandles(widthPx, isStartTrimmed, isEndTrimmed) }));
    expect(handles.filter(({ widthPx, labelWidthPx }) => labelWidthPx < widthPx / 3)).toEqual([]);
    expect(handles.at(-1)).toMatchObject({ start: { hasGrip: isStartTrimmed }, end: { hasGrip: isEndTrimmed } });
  }
});

test('a box that moves by less than a pixel stays as it is, and neighbours still meet', () => {
  // At 10 px per percent, the edges 10.01 and 10.54 round to 100 and 105 px, and both boxes round
  // the edge they share.
  const [first, second] = [10.01, 10.54].map((left) => snapToPixels({ left, width: 0.53 }, 1000));
  expect(snapToPixels({ left: 9.99, width: 0.53 }, 1000)).toEqual(first);
  expect(first!.left + first!.width).toBeCloseTo(second!.left, 9);
});
