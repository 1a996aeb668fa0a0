/*
 * Checks snapping by sending a layer through a row of places and comparing the resulting centres
 * and guide lines. Each call receives the snap state of the one before, so the order of the places
 * matters.
 */
import { expect, test } from 'vitest';
import { resolveOverlaySnap, type SnapTarget } from './snap-guides';

const layer = { width: 100, height: 40 };
const bounds = { width: 1000, height: 600 };
const other = { id: 'other', x: 200, y: 50, width: 300, height: 20 };

/** Drags a layer through several places and returns its centres after snapping. */
function drag(places: number[], { padding = 0, targets = [] as SnapTarget[], size = layer } = {}) {
  // Starts away from all guides used here, so the first place begins without a hold.
  let snapped = resolveOverlaySnap({ x: 800, y: 200 }, size, { bounds, padding, targets }, { x: null, y: null });
  const centers = places.map((x) => {
    snapped = resolveOverlaySnap({ x, y: 200 }, size, { bounds, padding, targets }, snapped.snapState);
    return snapped.center.x;
  });
  return { centers, guides: snapped.guides };
}

// In the first case, 504 is 4 px from the middle and snaps, 510 is still held at exactly 10, and
// 511 is free. In the last, the guides at 500 and 506 are both 3 px away, and the stage wins
// because its guides come first.
test.each([
  ['is taken within 4 px and let go beyond 10', [505, 504, 510, 511, 505], {}, [505, 500, 500, 511, 505]],
  ['stays inside the padding', [-50, 2000], { padding: 24 }, [74, 926]],
  ['stays in the middle when it is too wide', [100], { padding: 24, size: { width: 960, height: 40 } }, [500]],
  ['aligns start, middle and end with another layer', [253, 347, 452], { targets: [other] }, [250, 350, 450]],
  ['does not abut another layer', [152], { targets: [other] }, [152]],
  ['ignores a layer without a size', [253], { targets: [{ ...other, height: 0 }] }, [253]],
  ['prefers the stage at equal distances', [503], { targets: [{ ...other, x: 456 }] }, [500]],
])('a dragged layer %s', (_, places, options, expected) => {
  expect(drag(places, options).centers).toEqual(expected);
});

test('a guide of the stage runs across it, and one of a layer reaches over both layers', () => {
  expect(drag([500]).guides).toEqual({ vertical: { line: 500, start: 0, end: 600 }, horizontal: null });
  // The layer covers 180 to 220 vertically and the target 50 to 70, so the line runs from 50 to
  // 220.
  expect(drag([250], { targets: [other] }).guides.vertical).toEqual({ line: 200, start: 50, end: 220 });
});
