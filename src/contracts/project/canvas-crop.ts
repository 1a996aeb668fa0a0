import type { CropRegion, Rectangle } from '../base/geometry';

/** A picture on its canvas, in fractions of the canvas. */
export interface PicturePlace {
  /** Position of the visible part of the picture, which may be cropped. */
  shown: Rectangle;
  /** Position that the picture would have without its crop. */
  whole: Rectangle;
}

/** The part of a finished canvas that is kept, in fractions of the canvas. */
export interface CanvasCrop extends CropRegion {
  /**
   * The crop as the user drew it, with the picture's position at that time. Missing until the picture moves, which
   * moves the crop, too.
   */
  drawn?: { crop: CropRegion; picture: PicturePlace };
}
