/** Functions that change a line or arrow when one of its three handles is used. */
import type { Point, Size } from '#contracts/base/geometry';
import { distanceBetween, mix } from '#render-model/base/vectors';
import { addPoints, clampPoint, toPixels } from '#shared/boxes/unit-geometry.ts';
import { controlPointThrough, type Line, resolveCurveHandlePoint, snapToAngleStep } from './line-geometry';

export type LineHandle = 'start' | 'curve' | 'end';

interface HandleDrag {
  by: Point;
  shiftKey: boolean;
  altKey: boolean;
}

export const lineHandlePointOf = (line: Line, handle: LineHandle): Point =>
  handle === 'curve' ? resolveCurveHandlePoint(line) : line[handle];

/** Shortest line on the screen that has room for three handles and still some to be dragged by. */
const SHORTEST_BENDABLE_PX = 48;

/** Returns the handles of a line. A short one has only its ends, so that a drag at its middle moves it. */
export function listLineHandles(line: Line, frame: Size): LineHandle[] {
  const [start, middle, end] = [line.start, resolveCurveHandlePoint(line), line.end].map((point) =>
    toPixels(point, frame),
  );
  const isShort = distanceBetween(start!, middle!) + distanceBetween(middle!, end!) < SHORTEST_BENDABLE_PX;
  return isShort ? ['start', 'end'] : ['start', 'curve', 'end'];
}

const bendLineThrough = (line: Line, point: Point): Line => ({
  ...line,
  control: line.mode === 'corner' ? point : controlPointThrough(line.start, point, line.end),
});

function nearerRightAngle({ start, end }: Line, point: Point, frame: Size): Point {
  const first = { x: start.x, y: end.y };
  const second = { x: end.x, y: start.y };
  const distanceTo = (corner: Point) => distanceBetween(toPixels(corner, frame), toPixels(point, frame));
  return distanceTo(first) <= distanceTo(second) ? first : second;
}

/** Drags a handle of a line. Shift snaps to steps of 45° or a right angle, and Alt mirrors the other end. */
export function dragLineHandle(
  line: Line,
  handle: LineHandle,
  { by, shiftKey, altKey }: HandleDrag,
  frame: Size,
): Line {
  const wanted = clampPoint(addPoints(lineHandlePointOf(line, handle), by));
  if (handle === 'curve') {
    return bendLineThrough(line, shiftKey && line.mode === 'corner' ? nearerRightAngle(line, wanted, frame) : wanted);
  }
  const other = handle === 'start' ? 'end' : 'start';
  const middle = mix(line.start, line.end, 0.5);
  const dragged = shiftKey ? snapToAngleStep(altKey ? middle : line[other], wanted, frame) : wanted;
  return { ...line, [handle]: dragged, [other]: altKey ? clampPoint(mix(dragged, middle, 2)) : line[other] };
}

/** Switches a bent line between a smooth curve and a corner. The handle stays in place. */
export const toggleCurveMode = (line: Line): Line =>
  bendLineThrough({ ...line, mode: line.mode === 'corner' ? 'smooth' : 'corner' }, resolveCurveHandlePoint(line));
