import type { CropRegion, Rectangle, Size } from '#contracts/base/geometry';
import type { DrawingContext } from '../base/canvas';
import { clamp, isFiniteNumber } from '../base/numbers';
import { hasArea } from '../base/rounded-rectangle';

const SMALLEST_SIDE = 0.001;

type StoredCrop = { [Side in keyof CropRegion]?: number | null | undefined };

/** Limits a crop to the picture. Without a valid crop, it is the whole picture. */
export const normalizeImageCrop = (crop?: StoredCrop | null): CropRegion => {
  const read = (value: number | null | undefined, fallback: number) => (isFiniteNumber(value) ? value : fallback);
  const x = clamp(read(crop?.x, 0), 0, 1);
  const y = clamp(read(crop?.y, 0), 0, 1);
  return {
    x,
    y,
    width: clamp(read(crop?.width, 1), SMALLEST_SIDE, 1 - x),
    height: clamp(read(crop?.height, 1), SMALLEST_SIDE, 1 - y),
  };
};

/** Returns a picture's size in its own pixels, or null if it has none. */
export const getPictureSize = (picture: CanvasImageSource): Size | null => {
  let size: Size;
  if ('naturalWidth' in picture) size = { width: picture.naturalWidth, height: picture.naturalHeight };
  else if ('videoWidth' in picture) size = { width: picture.videoWidth, height: picture.videoHeight };
  else if ('displayWidth' in picture) size = { width: picture.displayWidth, height: picture.displayHeight };
  else size = { width: Number(picture.width), height: Number(picture.height) };
  return hasArea(size) ? size : null;
};

export const drawCroppedImage = (
  context: DrawingContext,
  source: CanvasImageSource,
  crop: StoredCrop | null | undefined,
  { x, y, width, height }: Rectangle,
): void => {
  if (!hasArea({ width, height })) return;
  const { x: left, y: top, width: wide, height: high } = normalizeImageCrop(crop);
  const size = getPictureSize(source);
  if (!size) {
    // Ignores errors, which canvases throw for pictures that failed to load and for closed bitmaps.
    try {
      context.drawImage(source, x, y, width, height);
    } catch {}
  } else if (left === 0 && top === 0 && wide === 1 && high === 1) {
    context.drawImage(source, x, y, width, height);
  } else {
    context.drawImage(
      source,
      left * size.width,
      top * size.height,
      wide * size.width,
      high * size.height,
      x,
      y,
      width,
      height,
    );
  }
};

/** Returns the aspect ratio of a picture's crop, or null while the picture's size is unknown. */
export function croppedAspectOf(picture: {
  sourceWidth?: number;
  sourceHeight?: number;
  crop?: StoredCrop | null;
}): number | null {
  if (!picture.sourceWidth || !picture.sourceHeight) return null;
  const { width, height } = normalizeImageCrop(picture.crop);
  return (picture.sourceWidth / picture.sourceHeight) * (width / height);
}
