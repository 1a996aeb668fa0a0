import { createScratchCanvas, type DrawingCanvas, type DrawingContext, getDrawingContext } from './canvas';

export interface ScratchSurface {
  canvas: DrawingCanvas;
  context: DrawingContext;
}

export interface ReusableSurface {
  /** Returns the canvas, cleared and without a transform, or null if the platform has none. */
  take(width: number, height: number): ScratchSurface | null;
}

/**
 * Creates a canvas that is reused for one kind of drawing. It has the requested size, or with `keepsLargest` at least
 * that size, for areas that change in every frame.
 */
export const createReusableSurface = ({ keepsLargest = false } = {}): ReusableSurface => {
  let surface: ScratchSurface | null = null;
  return {
    take: (width, height) => {
      if (!(width >= 1 && height >= 1)) return null;
      if (!surface) {
        const canvas = createScratchCanvas(width, height);
        const context = canvas && getDrawingContext(canvas);
        if (!canvas || !context) return null;
        surface = { canvas, context };
      }
      const { canvas, context } = surface;
      // Sets the size only if necessary, because this allocates a new buffer even if the size is unchanged.
      if (keepsLargest ? canvas.width < width : canvas.width !== width) canvas.width = width;
      if (keepsLargest ? canvas.height < height : canvas.height !== height) canvas.height = height;
      context.setTransform(1, 0, 0, 1, 0, 0);
      context.clearRect(0, 0, width, height);
      return surface;
    },
  };
};
