/** Pulls a dragged layer onto the edges and middles of the stage and of the other layers. All in CSS pixels. */
import type { Point, Rectangle, Size } from '#contracts/base/geometry';
import { clamp } from '#render-model/base/numbers';
import { hasArea } from '#render-model/base/rounded-rectangle';

/** A guide takes a layer within the first distance and lets it go beyond the second. */
const [CAPTURE_PX, HOLD_PX] = [4, 10];

type Axis = 'x' | 'y';

export interface SnapTarget extends Rectangle {
  id: string;
}

interface SnapGuide {
  id: string;
  /** Where the layer's centre is when it is aligned. */
  center: number;
  line: number;
  /** What the line covers at least, on the other axis. */
  rangeStart: number;
  rangeEnd: number;
}

/** The guides that hold the layer, by their ids. */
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

/** Start on start, middle on middle and end on end of a box. */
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

/** A line reaches over both the layer and what it is aligned to. */
const getGuideLineExtent = (guide: SnapGuide | null, center: number, size: number): SnapGuideSegment | null =>
  guide && {
    line: guide.line,
    start: Math.min(guide.rangeStart, center - size / 2),
    end: Math.max(guide.rangeEnd, center + size / 2),
  };

/** Also keeps the layer inside the padding, or in the middle when it doesn't fit there. */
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
