import type { Point, Rectangle } from '#contracts/base/geometry';
import { clamp } from '#render-model/base/numbers';
import type { CaptureCanvasMetrics, SnapLines } from './canvas-metrics';

/** Distance within which a box snaps to a line, as a fraction of the canvas on each axis. */
const SNAP_DISTANCE = 0.012;
/**
 * Largest part of a box's own size by which it snaps. Otherwise, a blur that is dragged over a line of text would snap
 * to a blur on the next line and leave the text readable.
 */
const SNAP_PART_OF_BOX = 1 / 6;
/** Distance within which even a straight line snaps, whose box has no height or no width. */
const SHORTEST_SNAP_DISTANCE = 0.003;

/** Positions of the lines to which a moved box has snapped, in fractions of the canvas. */
export interface SnapGuides {
  x: number | null;
  y: number | null;
}

export const NO_GUIDES: SnapGuides = { x: null, y: null };

interface Span {
  start: number;
  size: number;
}

function createAxisSnap([low, middle, high, imageLow, imageHigh]: SnapLines, others: readonly Span[]) {
  const edges = [low, high, imageLow, imageHigh, ...others.flatMap(({ start, size }) => [start, start + size])];
  const centers = [middle, (imageLow + imageHigh) / 2, ...others.map(({ start, size }) => start + size / 2)];

  return ({ start, size }: Span): { start: number; guide: number | null } => {
    const anchors = [
      [start, edges],
      [start + size, edges],
      [start + size / 2, centers],
    ] as const;
    const reach = clamp(size * SNAP_PART_OF_BOX, SHORTEST_SNAP_DISTANCE, SNAP_DISTANCE);
    let best: { shift: number; guide: number } | null = null;
    for (const [anchor, candidates] of anchors) {
      for (const guide of candidates) {
        const distance = Math.abs(guide - anchor);
        if (best ? distance < Math.abs(best.shift) : distance <= reach) best = { shift: guide - anchor, guide };
      }
    }
    if (!best) return { start, guide: null };
    return { start: clamp(start + best.shift, Math.min(0, start), Math.max(start, 1 - size)), guide: best.guide };
  };
}

const across = ({ x, width }: Rectangle): Span => ({ start: x, size: width });
const down = ({ y, height }: Rectangle): Span => ({ start: y, size: height });

/** Returns a function that snaps a box's edges and centre to those of the canvas, the screenshot and other boxes. */
export function createSnap({ snapLines }: CaptureCanvasMetrics, others: readonly Rectangle[]) {
  const snapAcross = createAxisSnap(snapLines.x, others.map(across));
  const snapDown = createAxisSnap(snapLines.y, others.map(down));
  return (box: Rectangle): { position: Point; guides: SnapGuides } => {
    const [x, y] = [snapAcross(across(box)), snapDown(down(box))];
    return { position: { x: x.start, y: y.start }, guides: { x: x.guide, y: y.guide } };
  };
}
