import type { PageRectangle, Point } from '#contracts/base/geometry';

type Corner = 'nw' | 'ne' | 'sw' | 'se';
type Edge = 'n' | 's' | 'w' | 'e';
export type Handle = Corner | Edge;

/** Effect of a drag: drawing, moving or resizing the selection. */
export type DragMode = 'draw' | 'move' | `resize-${Handle}`;

/** Maximum distance in CSS pixels at which an edge can be grabbed. */
const TOLERANCE = 10;

type Side = 'start' | 'inside' | 'end' | 'outside';

function sideOf(position: number, start: number, length: number): Side {
  if (Math.abs(position - start) < TOLERANCE) return 'start';
  if (Math.abs(position - start - length) < TOLERANCE) return 'end';
  return position > start && position < start + length ? 'inside' : 'outside';
}

/** Returns the kind of drag that a press at the given point would start. */
export function hitTestSelection(selection: PageRectangle | null, { x, y }: Point): DragMode {
  if (!selection) return 'draw';
  const column = sideOf(x, selection.x, selection.width);
  const row = sideOf(y, selection.y, selection.height);
  if (column === 'outside' || row === 'outside') return 'draw';
  if (column === 'inside' && row === 'inside') return 'move';
  const vertical = { start: 'n', inside: '', end: 's' } as const;
  const horizontal = { start: 'w', inside: '', end: 'e' } as const;
  return `resize-${vertical[row]}${horizontal[column]}` as DragMode;
}

export const handleOf = (mode: DragMode): Handle | null =>
  mode.startsWith('resize-') ? (mode.slice('resize-'.length) as Handle) : null;

/** -1 for the left or top edge, 1 for the right or bottom one, and 0 for none. */
export type EdgeDirection = -1 | 0 | 1;

export const edgesOf = (handle: Handle): { x: EdgeDirection; y: EdgeDirection } => ({
  x: handle.includes('w') ? -1 : handle.includes('e') ? 1 : 0,
  y: handle.includes('n') ? -1 : handle.includes('s') ? 1 : 0,
});

const pointerShapes = {
  draw: 'crosshair',
  move: 'move',
  'resize-nw': 'nwse-resize',
  'resize-se': 'nwse-resize',
  'resize-ne': 'nesw-resize',
  'resize-sw': 'nesw-resize',
  'resize-n': 'ns-resize',
  'resize-s': 'ns-resize',
  'resize-w': 'ew-resize',
  'resize-e': 'ew-resize',
} as const satisfies Record<DragMode, string>;

export type PointerShape = (typeof pointerShapes)[DragMode];

export const cursorForPoint = (selection: PageRectangle | null, point: Point): PointerShape =>
  pointerShapes[hitTestSelection(selection, point)];
