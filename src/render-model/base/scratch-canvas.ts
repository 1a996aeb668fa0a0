import { createScratchCanvas, type DrawingCanvas, type DrawingContext, getDrawingContext } from './canvas';

export interface ScratchSurface {
  canvas: DrawingCanvas;
  context: DrawingContext;
}

export interface ReusableSurface {
  /** The canvas, cleared and with the identity transform, or null where there is none. */
  take(width: number, height: number): ScratchSurface | null;
}

/**
 * A canvas that one kind of drawing uses again and again. It has the size asked for, or with `keepsLargest` at least
 * that size, for areas that change from frame to frame.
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
      // Setting a size costs a new buffer, even when it is the same.
      if (keepsLargest ? canvas.width < width : canvas.width !== width) canvas.width = width;
      if (keepsLargest ? canvas.height < height : canvas.height !== height) canvas.height = height;
      context.setTransform(1, 0, 0, 1, 0, 0);
      context.clearRect(0, 0, width, height);
      return surface;
    },
  };
};
