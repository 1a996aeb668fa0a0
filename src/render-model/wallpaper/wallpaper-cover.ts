import type { WallpaperCropTransform } from '#contracts/project/background-settings';
import type { DrawingContext } from '../base/canvas';
import { clamp, isFiniteNumber } from '../base/numbers';
import { hasArea } from '../base/rounded-rectangle';

type StoredTransform = { [Field in keyof WallpaperCropTransform]?: number | null | undefined };

export const normalizeWallpaperCropTransform = (transform?: StoredTransform | null): WallpaperCropTransform => {
  const read = (value: number | null | undefined, fallback: number, lowest: number, highest: number) =>
    isFiniteNumber(value) ? clamp(value, lowest, highest) : fallback;
  return {
    scale: read(transform?.scale, 1, 1, 2),
    focalX: read(transform?.focalX, 0.5, 0, 1),
    focalY: read(transform?.focalY, 0.5, 0, 1),
  };
};

/** The part of a picture that covers a target without distortion. */
export const getCoverSourceRect = (
  imageWidth: number,
  imageHeight: number,
  targetWidth: number,
  targetHeight: number,
  transform?: StoredTransform | null,
): { sx: number; sy: number; sw: number; sh: number } => {
  const { scale, focalX, focalY } = normalizeWallpaperCropTransform(transform);
  const aspect = targetWidth / targetHeight;
  const isWider = imageWidth / imageHeight > aspect;
  const sw = (isWider ? imageHeight * aspect : imageWidth) / scale;
  const sh = (isWider ? imageHeight : imageWidth / aspect) / scale;
  return { sx: (imageWidth - sw) * focalX, sy: (imageHeight - sh) * focalY, sw, sh };
};

export const drawWallpaperCover = (
  context: DrawingContext,
  image: CanvasImageSource,
  imageWidth: number,
  imageHeight: number,
  targetWidth: number,
  targetHeight: number,
  transform?: StoredTransform | null,
): void => {
  if (!hasArea({ width: imageWidth, height: imageHeight })) return;
  if (!hasArea({ width: targetWidth, height: targetHeight })) return;
  const { sx, sy, sw, sh } = getCoverSourceRect(imageWidth, imageHeight, targetWidth, targetHeight, transform);
  context.drawImage(image, sx, sy, sw, sh, 0, 0, targetWidth, targetHeight);
};
