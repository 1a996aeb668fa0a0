/** Snaps a dragged layer to the edges and centres of the canvas and of other layers. All values are CSS pixels. */
import type { Point, Rectangle, Size } from '#contracts/base/geometry';
import { clamp } from '#render-model/base/numbers';
import { hasArea } from '#render-model/base/rounded-rectangle';

/** A layer snaps to a guide within the first distance and is released beyond the second. */
const [CAPTURE_PX, HOLD_PX] = [4, 10];

type Axis = 'x' | 'y';

export interface SnapTarget extends Rectangle {
  id: string;
}

interface SnapGuide {
  id: string;
  /** Centre of the layer when it is aligned. */
  center: number;
  line: number;
  /** Start of the snap target on the other axis. The displayed line covers at least the target. */
  rangeStart: number;
  rangeEnd: number;
}

/** Ids of the guides to which the layer has snapped. */
export type SnapState = Record<Axis, string | null>;

interface SnapGuideSegment {
  line: number;
  start: number;
  end: number;
}

export interface ActiveSnapGuides {
  vertical: SnapGuideSegment | null;
  horizontal: SnapGuideSegment | null;
}

export interface SnapField {
  bounds: Size;
  padding: number;
  targets: readonly SnapTarget[];
}

const lengthOn = (axis: Axis, { width, height }: Size) => (axis === 'x' ? width : height);
const across = (axis: Axis): Axis => (axis === 'x' ? 'y' : 'x');

/** Returns the guides that align the start, centre and end of a layer with those of a target. */
function getLayerSnapGuides(axis: Axis, layerSize: number, target: SnapTarget): SnapGuide[] {
  const [start, length] = [target[axis], lengthOn(axis, target)];
  const rangeStart = target[across(axis)];
  const rangeEnd = rangeStart + lengthOn(across(axis), target);
  return [0, 0.5, 1].map((share) => {
    const line = start + share * length;
    return {
      id: `${target.id}:${axis}:${share}`,
      line,
      center: line + (0.5 - share) * layerSize,
      rangeStart,
      rangeEnd,
    };
  });
}

function getCanvasSnapGuides(axis: Axis, layerSize: number, { bounds, padding }: SnapField): SnapGuide[] {
  const inner = lengthOn(axis, bounds) - 2 * padding;
  const padded = axis === 'x' ? { x: padding, width: inner } : { y: padding, height: inner };
  const guides = getLayerSnapGuides(axis, layerSize, { id: 'canvas', x: 0, y: 0, ...bounds, ...padded });
  return layerSize > inner ? guides.slice(1, 2) : guides;
}

function resolveSnapGuide(
  axis: Axis,
  rawCenter: number,
  layer: Size,
  { field, heldId }: { field: SnapField; heldId: string | null },
) {
  const layerSize = lengthOn(axis, layer);
  const ofCanvas = getCanvasSnapGuides(axis, layerSize, field);
  const center = clamp(rawCenter, ofCanvas[0]!.center, ofCanvas.at(-1)!.center);
  const ofTargets = field.targets.filter(hasArea).flatMap((target) => getLayerSnapGuides(axis, layerSize, target));
  const guides = [...ofCanvas, ...ofTargets];
  const distanceOf = (guide: SnapGuide) => Math.abs(guide.center - center);
  const held = guides.find((guide) => guide.id === heldId && distanceOf(guide) <= HOLD_PX);
  const nearest = guides.reduce((best, guide) => (distanceOf(guide) < distanceOf(best) ? guide : best));
  const guide = held ?? (distanceOf(nearest) <= CAPTURE_PX ? nearest : null);
  return { center: guide?.center ?? center, guide };
}

/** Returns the line to display for a guide. It covers both the layer and the target. */
const getGuideLineExtent = (guide: SnapGuide | null, center: number, size: number): SnapGuideSegment | null =>
  guide && {
    line: guide.line,
    start: Math.min(guide.rangeStart, center - size / 2),
    end: Math.max(guide.rangeEnd, center + size / 2),
  };

/** Snaps a layer. Also keeps it within the padding, or centred if it is too large. */
export function resolveOverlaySnap(
  rawCenter: Point,
  layer: Size,
  field: SnapField,
  snapState: SnapState,
): { center: Point; snapState: SnapState; guides: ActiveSnapGuides } {
  const x = resolveSnapGuide('x', rawCenter.x, layer, { field, heldId: snapState.x });
  const y = resolveSnapGuide('y', rawCenter.y, layer, { field, heldId: snapState.y });
  return {
    center: { x: x.center, y: y.center },
    snapState: { x: x.guide?.id ?? null, y: y.guide?.id ?? null },
    guides: {
      vertical: getGuideLineExtent(x.guide, y.center, layer.height),
      horizontal: getGuideLineExtent(y.guide, x.center, layer.width),
    },
  };
}
