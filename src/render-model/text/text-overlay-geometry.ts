import type { HorizontalAlignment, Point, Rectangle, Size, VerticalAlignment } from '#contracts/base/geometry';
import type { TextOverlay } from '#contracts/project/overlays';
import { clamp } from '../base/numbers';
import { isSameShape, resizeInPlace } from '../overlays/overlay-frame';
import { getTextOverlayLayout, TEXT_ANCHORS, TEXT_OVERLAY_REFERENCE_HEIGHT } from './text-overlay-style';

const SAME_SIZE = 0.0005;
/** Margin at the frame's edges, in fractions of the frame. */
const EDGE_MARGIN = 0.04;

/** Returns the size of a text's box in fractions of a frame of this shape. */
const measureText = (overlay: TextOverlay, aspectRatio: number): Size => {
  const referenceWidth = clamp(TEXT_OVERLAY_REFERENCE_HEIGHT * aspectRatio, 1, Number.MAX_SAFE_INTEGER);
  const { boxWidth, boxHeight } = getTextOverlayLayout(overlay, referenceWidth, TEXT_OVERLAY_REFERENCE_HEIGHT);
  return {
    width: Math.min(1, boxWidth / referenceWidth),
    height: Math.min(1, boxHeight / TEXT_OVERLAY_REFERENCE_HEIGHT),
  };
};

/** Fits the overlay's box to its text, around the same centre or anchor. Returns the same object if it already fits. */
export const normalizeTextOverlayGeometry = <Fitted extends TextOverlay>(
  overlay: Fitted,
  aspectRatio: number,
  anchor = 0.5,
): Fitted => {
  const { width, height } = measureText(overlay, aspectRatio);
  if (Math.abs(width - overlay.width) < SAME_SIZE && Math.abs(height - overlay.height) < SAME_SIZE) return overlay;
  return {
    ...overlay,
    x: overlay.x + anchor * (overlay.width - width),
    y: overlay.y + (overlay.height - height) / 2,
    width,
    height,
  };
};

/** Adapts a text overlay to a frame of another shape. */
export const moveTextToFrame = <Moved extends TextOverlay>(overlay: Moved, aspectRatio: number): Moved =>
  resizeInPlace(overlay, measureText(overlay, aspectRatio));

/** Returns a text as it looks in a frame of this shape. `ownAspect` is the aspect ratio for which its box was set. */
export const fitTextOverlay = (
  overlay: TextOverlay,
  aspect: number,
  ownAspect = overlay.frameAspect ?? aspect,
): TextOverlay =>
  isSameShape(aspect, ownAspect) ? normalizeTextOverlayGeometry(overlay, aspect) : moveTextToFrame(overlay, aspect);

/** Returns the position of a box that is aligned to a side or the middle of the frame. */
export const alignTextOverlayOrigin = (
  { x, y, width, height }: Rectangle,
  alignment: HorizontalAlignment | VerticalAlignment,
): Point => {
  const place = (start: number, size: number) => clamp(start, 0, Math.max(0, 1 - size));
  switch (alignment) {
    case 'top':
      return { x, y: place(EDGE_MARGIN, height) };
    case 'middle':
      return { x, y: place((1 - height) / 2, height) };
    case 'bottom':
      return { x, y: place(1 - EDGE_MARGIN - height, height) };
    case 'left':
      return { x: place(EDGE_MARGIN, width), y };
    case 'center':
      return { x: place((1 - width) / 2, width), y };
    case 'right':
      return { x: place(1 - EDGE_MARGIN - width, width), y };
  }
};

const HORIZONTAL = ['left', 'center', 'right'] as const satisfies HorizontalAlignment[];
const VERTICAL = ['top', 'middle', 'bottom'] as const satisfies VerticalAlignment[];

/**
 * Fits a box to its edited text. A box at an aligned position is aligned again. Others grow from the side to which
 * their lines are aligned.
 */
export function refitTextOverlay<Edited extends TextOverlay>(overlay: Edited, aspectRatio: number): Edited {
  const textAlign = overlay.textAlign ?? 'center';
  const fitted = normalizeTextOverlayGeometry(overlay, aspectRatio, TEXT_ANCHORS[textAlign]);
  if (fitted === overlay) return overlay;
  const isAligned = (side: HorizontalAlignment | VerticalAlignment) => {
    const { x, y } = alignTextOverlayOrigin(overlay, side);
    return Math.abs(x - overlay.x) < SAME_SIZE && Math.abs(y - overlay.y) < SAME_SIZE;
  };
  // Prefers the alignment of the lines, because a box as wide as the frame matches every alignment.
  const column = [textAlign, ...HORIZONTAL].find(isAligned);
  const row = VERTICAL.find(isAligned);
  return {
    ...fitted,
    ...(column && { x: alignTextOverlayOrigin(fitted, column).x }),
    ...(row && { y: alignTextOverlayOrigin(fitted, row).y }),
  };
}
