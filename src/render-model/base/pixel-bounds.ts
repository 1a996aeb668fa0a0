/** A rectangle in whole pixels. `right` and `bottom` are the last column and row inside. */
export interface PixelBounds {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

/** A rectangle in whole pixels. `right` and `bottom` are exclusive, as for canvases. */
export type PixelBox = PixelBounds;

export const getBoundsWidth = ({ left, right }: PixelBounds): number => right - left + 1;
export const getBoundsHeight = ({ top, bottom }: PixelBounds): number => bottom - top + 1;

export const uniteBounds = (bounds: readonly PixelBounds[]): PixelBounds | null =>
  bounds.length === 0
    ? null
    : bounds.reduce((a, b) => ({
        left: Math.min(a.left, b.left),
        top: Math.min(a.top, b.top),
        right: Math.max(a.right, b.right),
        bottom: Math.max(a.bottom, b.bottom),
      }));

export const containsBounds = (outer: PixelBounds, inner: PixelBounds): boolean =>
  outer.left <= inner.left && outer.top <= inner.top && outer.right >= inner.right && outer.bottom >= inner.bottom;

export const boundsOverlap = (a: PixelBounds, b: PixelBounds): boolean =>
  a.left <= b.right && b.left <= a.right && a.top <= b.bottom && b.top <= a.bottom;

/** Moves each side of the bounds inwards. */
export const shrinkBounds = ({ left, top, right, bottom }: PixelBounds, by: number): PixelBounds => ({
  left: left + by,
  top: top + by,
  right: right - by,
  bottom: bottom - by,
});
