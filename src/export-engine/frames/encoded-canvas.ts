import type { Rectangle, Size } from '#contracts/base/geometry';

export function createOpaqueContext({ width, height }: Size): OffscreenCanvasRenderingContext2D {
  const context = new OffscreenCanvas(width, height).getContext('2d', { alpha: false });
  if (!context) throw new Error(`Failed to create a canvas of ${width} × ${height} pixels for the export.`);
  return context;
}

/** The part of the composed canvas that is encoded: what the crop leaves, or the canvas itself. */
export class EncodedCanvas {
  readonly canvas: OffscreenCanvas;
  private readonly copy: (() => void) | undefined;

  constructor(composed: OffscreenCanvas, crop: Rectangle | null) {
    const context = crop && createOpaqueContext(crop);
    this.canvas = context?.canvas ?? composed;
    this.copy = context ? () => context.drawImage(composed, -crop.x, -crop.y) : undefined;
  }

  /** Updates the encoded part. Call this after the composed canvas has changed. */
  update(): void {
    this.copy?.();
  }
}
