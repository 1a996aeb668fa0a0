/*
 * Provides two pictures of the drawing overlay with the same strokes, taken after different waits.
 * Each installs a fake main process, renders the overlay and then draws the strokes one after
 * another with a simulated pointer.
 */
import type { Point } from '#contracts/base/geometry';
import { installFakePageBridge } from '#page-services/testing/fake-page-bridge';
import { onDesk } from '#ui-kit/gallery/desk.tsx';
import type { Picture, Pictures } from '#ui-kit/gallery/picture.ts';
import { DrawOverlay } from './draw-overlay';
import { drawWithPointer } from './testing/draw-with-pointer';

/**
 * Includes both ends, so 50 steps give 51 points.
 */
const curve = (steps: number, at: (part: number) => Point): Point[] =>
  Array.from({ length: steps + 1 }, (_, step) => at(step / steps));

/**
 * The angle covers 6.7 radians, more than a full turn of about 6.28, so the ends of the ring
 * overlap.
 */
const ring = curve(50, (part) => {
  const angle = 2.1 + part * 6.7;
  return { x: 326 + 96 * Math.cos(angle), y: 198 + 36 * Math.sin(angle) };
});
const shaft = curve(24, (part) => ({ x: 540 + 210 * part, y: 545 - 215 * part + 60 * Math.sin(3.1 * part) }));
const head = [
  ...curve(8, (part) => ({ x: 704 + 48 * part, y: 346 - 18 * part })),
  ...curve(8, (part) => ({ x: 752 + 2 * part, y: 328 + 52 * part })),
];

const strokes: [color: string, path: Point[]][] = [
  ['#FF0000', ring],
  ['#0090FF', shaft],
  ['#0090FF', head],
  ['#FFE600', [{ x: 690, y: 198 }]],
];

const drawn = (waitMs: number): Picture => ({
  width: 1200,
  height: 750,
  waitMs,
  show: () => {
    const main = installFakePageBridge({ getDrawColor: () => '#FF0000' });
    // The canvas exists only after the returned element is rendered, so drawing starts later.
    setTimeout(async () => {
      for (const [color, path] of strokes) {
        // A stroke takes its color when it begins, so earlier strokes keep theirs.
        main.push('draw-color', color);
        await drawWithPointer(document.querySelector('canvas')!, path, { scale: 1, origin: { x: 0, y: 0 } });
      }
    }, 500);
    return onDesk(<DrawOverlay />, [{ x: 60, y: 50, width: 900, height: 600 }]);
  },
});

export default { strokes: drawn(2200), fading: drawn(3200) } satisfies Pictures;
