/** The context of a page's canvas or of an offscreen canvas in a worker. */
export type DrawingContext = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D;
export type DrawingCanvas = HTMLCanvasElement | OffscreenCanvas;

/** Creates a canvas, or returns null where there is none, as in Node.js. */
export const createScratchCanvas = (width: number, height: number): DrawingCanvas | null => {
  if (typeof OffscreenCanvas !== 'undefined') return new OffscreenCanvas(width, height);
  if (typeof document === 'undefined') return null;
  const canvas = document.createElement('canvas');
  canvas.width = width;
  canvas.height = height;
  return canvas;
};

export const getDrawingContext = (canvas: DrawingCanvas): DrawingContext | null =>
  canvas.getContext('2d') as DrawingContext | null;

/** Returns how many canvas pixels one unit has under the present transform. */
export const getTransformScale = (context: DrawingContext): number => {
  const { a, b, c, d } = context.getTransform();
  return Math.max(Math.hypot(a, b), Math.hypot(c, d));
};
