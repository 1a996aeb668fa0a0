/*
 * Calculates the selection that results from a drag. `dragSelection` takes the pointer's distance
 * from the press and applies it to the selection at the time of the press, so that limits reached
 * earlier in the drag leave no trace when the pointer returns. Resizing handles the two axes as
 * separate spans, while moving and drawing work on the whole rectangle. In the end, `keepInside`
 * fits every result into the display, so the steps before it may exceed the borders.
 */
import type { PageRectangle, Point, Size } from '#contracts/base/geometry';
import { clamp } from '#render-model/base/numbers';
import { AREA_SELECTION_MIN_SIZE } from './area-geometry';
import { type DragMode, type EdgeDirection, edgesOf, type Handle, handleOf } from './drag-mode';

export interface Drag {
  mode: DragMode;
  /** Position of the press. `selection` is the selection at that time. */
  anchor: Point;
  selection: PageRectangle;
}

export interface DragKeys {
  shiftKey: boolean;
  altKey: boolean;
}

interface Span {
  position: number;
  size: number;
}

/** Moves one edge of the selection within the display. The opposite edge stays in place. */
function resizeSpan({ position, size }: Span, delta: number, edge: EdgeDirection, limit: number): Span {
  if (edge === 0) return { position, size };
  // Largest possible size: up to the display's start for a left or top edge, and up to its end for
  // a right or bottom one.
  const room = edge < 0 ? position + size : limit - position;
  // Multiplying by `edge` makes outward movement positive. With position 200 and size 400, moving
  // the left edge by 390 gives 10, which is raised to the minimum of 50, so the position becomes
  // 600 - 50 = 550. The minimum takes precedence over the room.
  const resized = Math.max(AREA_SELECTION_MIN_SIZE, Math.min(room, size + edge * delta));
  return { position: edge < 0 ? position + size - resized : position, size: resized };
}

/** Moves two opposite edges of the selection symmetrically. The centre stays in place. */
function resizeSpanCentred({ position, size }: Span, delta: number, edge: EdgeDirection): Span {
  if (edge === 0) return { position, size };
  // Counts the movement twice, because the opposite edge moves equally far. There is no limit
  // here: a size of 400 with the right edge moved by 400 becomes 1200, and `keepInside` reduces it
  // to a display width of 1000.
  const resized = Math.max(AREA_SELECTION_MIN_SIZE, size + 2 * edge * delta);
  return { position: position + size / 2 - resized / 2, size: resized };
}

function draw({ x, y }: Point, pointer: Point, isSquare: boolean, viewport: Size): PageRectangle {
  const width = Math.abs(pointer.x - x);
  const height = Math.abs(pointer.y - y);
  if (!isSquare) return { x: Math.min(x, pointer.x), y: Math.min(y, pointer.y), width, height };
  // The longer side determines the square, but it must fit both dimensions of the display. A drag
  // by 800 and 100 in a display of 1000 × 800 gives a side of 800, which `keepInside` then moves
  // up to fit.
  const side = Math.min(Math.max(width, height), viewport.width, viewport.height);
  return { x: pointer.x >= x ? x : x - side, y: pointer.y >= y ? y : y - side, width: side, height: side };
}

function move(selection: PageRectangle, dx: number, dy: number, isStraight: boolean): PageRectangle {
  // Equal distances count as horizontal. A straight move by 30 and -20 changes only `x`.
  const isHorizontal = Math.abs(dx) >= Math.abs(dy);
  return {
    ...selection,
    x: selection.x + (isStraight && !isHorizontal ? 0 : dx),
    y: selection.y + (isStraight && isHorizontal ? 0 : dy),
  };
}

interface ResizeOptions {
  handle: Handle;
  keys: DragKeys;
  viewport: Size;
}

function resize(selection: PageRectangle, dx: number, dy: number, options: ResizeOptions): PageRectangle {
  const { keys, viewport } = options;
  const { x, y, width, height } = selection;
  const edges = edgesOf(options.handle);
  // Only corners have an edge on both axes. Option turns this off, so Shift has no effect on a
  // resize while both keys are held.
  const isEven = keys.shiftKey && !keys.altKey && edges.x !== 0 && edges.y !== 0;
  const evenly = (Math.abs(dx) + Math.abs(dy)) / 2;
  // `Math.sign` is 0 on an axis without movement, so the edge's outward direction is used instead.
  // Dragging the top left corner by 0 and 20 gives 10 on each axis: the left edge moves out to
  // -10, the top edge in by 10.
  const deltaX = isEven ? evenly * (Math.sign(dx) || edges.x) : dx;
  const deltaY = isEven ? evenly * (Math.sign(dy) || edges.y) : dy;
  const resizeOn = keys.altKey ? resizeSpanCentred : resizeSpan;
  const across = resizeOn({ position: x, size: width }, deltaX, edges.x, viewport.width);
  const down = resizeOn({ position: y, size: height }, deltaY, edges.y, viewport.height);
  return { x: across.position, y: down.position, width: across.size, height: down.size };
}

/** Moves a selection into the display, and shrinks it if it is larger. */
export function keepInside(selection: PageRectangle, viewport: Size): PageRectangle {
  // The size is limited before the position. Otherwise, the upper limit of the position would be
  // negative for a selection larger than the display.
  const width = Math.min(selection.width, viewport.width);
  const height = Math.min(selection.height, viewport.height);
  const x = clamp(selection.x, 0, viewport.width - width);
  const y = clamp(selection.y, 0, viewport.height - height);
  return { x, y, width, height };
}

/** Returns the selection after the pointer was dragged to the given point. */
export function dragSelection(drag: Drag, pointer: Point, keys: DragKeys, viewport: Size): PageRectangle {
  const { mode, anchor, selection } = drag;
  const [dx, dy] = [pointer.x - anchor.x, pointer.y - anchor.y];
  const handle = handleOf(mode);
  const dragged = handle
    ? resize(selection, dx, dy, { handle, keys, viewport })
    : mode === 'move'
      ? move(selection, dx, dy, keys.shiftKey)
      : draw(anchor, pointer, keys.shiftKey, viewport);
  return keepInside(dragged, viewport);
}
