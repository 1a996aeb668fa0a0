/*
 * Draws a picture so that it covers a whole target, cutting off what doesn't fit. The stored zoom
 * and focal point are first brought into their valid ranges, then turned into a source rectangle
 * with the target's proportions, which is stretched over the target.
 */
import type { Size } from '#contracts/base/geometry';
import type { WallpaperCropTransform } from '#contracts/project/background-settings';
import type { DrawingContext } from '../base/canvas';
import { clamp, isFiniteNumber } from '../base/numbers';
import { hasArea } from '../base/rounded-rectangle';

type StoredTransform = { [Field in keyof WallpaperCropTransform]?: number | null | undefined };

export const normalizeWallpaperCropTransform = (transform?: StoredTransform | null): WallpaperCropTransform => {
  // Missing or invalid values get the fallback, and others are limited. A scale of at least 1 and
  // focal values from 0 to 1 keep the source rectangle inside the picture.
  const read = (value: number | null | undefined, fallback: number, lowest: number, highest: number) =>
    isFiniteNumber(value) ? clamp(value, lowest, highest) : fallback;
  return {
    scale: read(transform?.scale, 1, 1, 2),
    focalX: read(transform?.focalX, 0.5, 0, 1),
    focalY: read(transform?.focalY, 0.5, 0, 1),
  };
};

/** Returns the part of a picture that fills a target without distortion. */
export const getCoverSourceRect = (
  image: Size,
  target: Size,
  transform?: StoredTransform | null,
): { sx: number; sy: number; sw: number; sh: number } => {
  const { scale, focalX, focalY } = normalizeWallpaperCropTransform(transform);
  const aspect = target.width / target.height;
  const isWider = image.width / image.height > aspect;
  // A 4000 × 2000 picture on a square target gives 2000 × 2000, or 1000 × 1000 at scale 2. With
  // both focal values at 0.5, the latter starts at 1500, 500.
  const sw = (isWider ? image.height * aspect : image.width) / scale;
  const sh = (isWider ? image.height : image.width / aspect) / scale;
  return { sx: (image.width - sw) * focalX, sy: (image.height - sh) * focalY, sw, sh };
};

export const drawWallpaperCover = (
  context: DrawingContext,
  { picture, size }: { picture: CanvasImageSource; size: Size },
  target: Size,
  transform?: StoredTransform | null,
): void => {
  if (!hasArea(size) || !hasArea(target)) return;
  const { sx, sy, sw, sh } = getCoverSourceRect(size, target, transform);
  context.drawImage(picture, sx, sy, sw, sh, 0, 0, target.width, target.height);
};
