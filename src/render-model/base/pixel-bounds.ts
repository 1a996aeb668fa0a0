/** A rectangle of whole pixels. Right and bottom are its last column and row. */
export interface PixelBounds {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

/** A rectangle of whole pixels whose right and bottom are exclusive, as a canvas measures. */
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

/** The bounds with each side moved inwards. */
export const shrinkBounds = ({ left, top, right, bottom }: PixelBounds, by: number): PixelBounds => ({
  left: left + by,
  top: top + by,
  right: right - by,
  bottom: bottom - by,
});
