import type { Span } from '#render-model/timeline/timeline-spans';
import { EPSILON } from './timeline-layout';
import type { Box } from './timeline-scale';

export type OverlayLane = 'full' | 'top' | 'bottom';

/** An overlay as it is drawn. Short ones are drawn wider, and must not cover each other. */
interface LaneItem extends Box {
  id: string;
  /** Decides which overlay gets the top lane if nothing else does. The lowest number wins. */
  priority: number;
}

export const overlaps = (a: Span, b: Span): boolean =>
  a.startTime < b.endTime - EPSILON && a.endTime > b.startTime + EPSILON;

export const coversPart = (a: Box, b: Box): boolean =>
  a.left < b.left + b.width - EPSILON && a.left + a.width > b.left + EPSILON;

/**
 * Divides overlapping overlays between two lanes, beginning with the first item. Each gets the lane opposite the
 * overlay that it overlaps.
 */
function assignSides(first: LaneItem, items: readonly LaneItem[]): Map<LaneItem, boolean> {
  const sides = new Map([[first, true]]);
  for (const [member, side] of sides) {
    for (const item of items) if (!sides.has(item) && coversPart(member, item)) sides.set(item, !side);
  }
  return sides;
}

/** Places overlapping overlays in two lanes. As many as possible keep their lane, apart from the dragged one. */
export function assignOverlayLanes(
  items: readonly LaneItem[],
  previous: ReadonlyMap<string, OverlayLane>,
  draggedId: string | null,
): Map<string, OverlayLane> {
  const lanes = new Map<string, OverlayLane>();
  for (const first of items) {
    if (lanes.has(first.id)) continue;
    const group = [...assignSides(first, items)];
    if (group.length === 1) {
      lanes.set(first.id, 'full');
      continue;
    }
    let votes = 0;
    for (const [{ id }, side] of group) {
      if (id !== draggedId && previous.has(id)) votes += (previous.get(id) !== 'bottom') === side ? 1 : -1;
    }
    group.sort(([a], [b]) => a.priority - b.priority || a.left - b.left || (a.id < b.id ? -1 : 1));
    const topSide = votes === 0 ? group[0]![1] : votes > 0;
    for (const [{ id }, side] of group) lanes.set(id, side === topSide ? 'top' : 'bottom');
  }
  return lanes;
}
