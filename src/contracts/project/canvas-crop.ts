import type { CropRegion, Rectangle } from '../base/geometry';

/** A picture on its canvas, in fractions of the canvas. */
export interface PicturePlace {
  /** The part of the picture that its own crop leaves. */
  shown: Rectangle;
  /** What all of the picture would fill. */
  whole: Rectangle;
}

/** The part of a finished canvas that is kept, in fractions of the canvas. */
export interface CanvasCrop extends CropRegion {
  /** How the crop was drawn. Present once the picture has moved since, and the crop with it. */
  drawn?: { crop: CropRegion; picture: PicturePlace };
}
