/*
 * Checks where the loupe stands and which point it magnifies, using one selection and viewport for
 * all cases.
 */
import { expect, test } from 'vitest';
import type { DragMode } from './drag-mode';
import { focusOfLoupe, placeLoupe } from './loupe-placement';

const viewport = { width: 1000, height: 800 };
const selection = { x: 200, y: 200, width: 400, height: 300 };

// Each row has the mode, pointer, loupe corner and magnified point. Drawing at 590, 480 puts the
// corner at 590 + 50 - 40 = 600 and 480 - 50 - 40 = 390.
test.each<[DragMode, { x: number; y: number }, number[], number[]]>([
  ['draw', { x: 590, y: 480 }, [600, 390], [600, 500]],
  ['draw', { x: 210, y: 220 }, [220, 130], [200, 200]],
  ['resize-se', { x: 595, y: 505 }, [605, 515], [600, 500]],
  ['resize-n', { x: 333, y: 195 }, [293, 105], [333, 200]],
  // At the edge of the display, the loupe stays visible.
  ['resize-w', { x: 0, y: 400 }, [8, 360], [200, 400]],
])('the loupe of "%s" at %o stands at %o and aims at %o', (mode, pointer, place, focus) => {
  expect(Object.values(placeLoupe(mode, pointer, viewport))).toEqual(place);
  expect(Object.values(focusOfLoupe(mode, pointer, selection))).toEqual(focus);
});
