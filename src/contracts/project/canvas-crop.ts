import type { CropRegion, Rectangle } from '../base/geometry';

/** A picture on its canvas, in fractions of the canvas. */
export interface PicturePlace {
  /** Position of the visible part of the picture, which may be cropped. */
  shown: Rectangle;
  /** Position that the whole picture would have without its crop. */
  whole: Rectangle;
}

/** The part of a finished canvas that is kept, in fractions of the canvas. */
export interface CanvasCrop extends CropRegion {
  /**
   * The crop as the user drew it, and the picture's position at that time. Only set once the picture has moved, because
   * the crop moves with it.
   */
  drawn?: { crop: CropRegion; picture: PicturePlace };
}
