/*
 * Calculates the size of a reference canvas and converts crops, given as fractions of a canvas
 * from 0 to 1, to whole pixels and back. Pictures and finished canvases share the same rounding,
 * which fixes the start first and then fits the length into what remains. They differ in their
 * shortest side and in how they treat a crop without area. Functions that can't use a crop return
 * null, the crop itself or the middle of the canvas instead of throwing.
 */
import type { CropRegion, Point, Rectangle, Size } from '#contracts/base/geometry';
import { getOwn } from '#contracts/base/get-own';
import type { CanvasCrop } from '#contracts/project/canvas-crop';
import type { FrameAspectRatio, FrameSettings } from '#contracts/project/project-settings';
import { clamp } from '../base/numbers';
import { hasArea } from '../base/rounded-rectangle';

export const FULL_CROP_REGION: Readonly<CropRegion> = { x: 0, y: 0, width: 1, height: 1 };

const REFERENCE_WIDTH = 1920;
const REFERENCE_HEIGHT = 1080;

export const ASPECT_RATIO_VALUES: Readonly<Partial<Record<FrameAspectRatio, number>>> = {
  '16:9': 16 / 9,
  '16:10': 1.6,
  '9:16': 9 / 16,
  '1:1': 1,
  '4:5': 0.8,
};

/**
 * Keeps lengths usable as divisors and canvas sides: a custom height of 0 becomes 1.
 */
const atLeastOne = (length: number): number => clamp(length, 1, Number.MAX_SAFE_INTEGER);

/**
 * An infinite or NaN value fails here even if the crop's area looks usable, because it would
 * spread into the pixel calculations.
 */
export const isValidCrop = (crop: CropRegion | null | undefined): crop is CropRegion =>
  Boolean(crop) && hasArea(crop!) && [crop!.x, crop!.y, crop!.width, crop!.height].every(Number.isFinite);

const getAspectRatio = (aspectRatio: FrameAspectRatio, sourceSize: Size | null | undefined): number => {
  if (aspectRatio !== 'fit') return getOwn(ASPECT_RATIO_VALUES, aspectRatio) ?? 16 / 9;
  // Without a source, "fit" behaves like 16:9. Sides below 1 count as 1 in the ratio, so a height
  // of 0 can't cause a division by zero.
  const { width, height } = sourceSize ?? { width: REFERENCE_WIDTH, height: REFERENCE_HEIGHT };
  return atLeastOne(width) / atLeastOne(height);
};

/**
 * Returns the size of the reference canvas, in whose pixels padding, corner radii and shadows are set. It fits into
 * 1920 × 1080, unless the user has set a custom size.
 */
export const getCanvasReferenceDimensions = (
  settings: Pick<FrameSettings, 'aspectRatio' | 'customCanvasWidth' | 'customCanvasHeight'>,
  sourceSize?: Size | null,
): Size => {
  if (settings.aspectRatio === 'custom') {
    return { width: atLeastOne(settings.customCanvasWidth), height: atLeastOne(settings.customCanvasHeight) };
  }
  const aspectRatio = getAspectRatio(settings.aspectRatio, sourceSize);
  // Tries the full width first. For 16:10 that needs 1920 / 1.6 = 1200 rows, more than 1080, so
  // the height is fixed instead and the width becomes 1080 × 1.6 = 1728.
  const height = REFERENCE_WIDTH / aspectRatio;
  return height > REFERENCE_HEIGHT
    ? { width: Math.round(REFERENCE_HEIGHT * aspectRatio), height: REFERENCE_HEIGHT }
    : { width: REFERENCE_WIDTH, height: Math.round(height) };
};

/** Converts one side of a crop to whole pixels, and keeps it inside at a minimum length. */
const toPixels = (start: number, length: number, total: number, shortest: number) => {
  // Stopping the start at total - shortest leaves room for the minimum length, even for a crop
  // that begins at the far edge: with 100 pixels and a minimum of 1, a start of 1 gives 99.
  const from = clamp(Math.round(start * total), 0, total - shortest);
  return { from, length: Math.min(Math.max(1, Math.round(length * total)), total - from) };
};

/**
 * Both the conversion to pixels and the one back to fractions must use this rounded side, or
 * snapped edges would miss whole pixels.
 */
const toWholeSide = (length: number): number => atLeastOne(Math.round(length));

/** Returns the crop, or null if it keeps the whole canvas. */
export const getEffectiveCanvasCrop = (crop: CanvasCrop | null | undefined): CropRegion | null => {
  if (!crop) return null;
  const { x, y, width, height } = crop;
  // The comparison is exact, so a crop that differs from the whole canvas by the smallest fraction
  // still counts as one.
  return x === 0 && y === 0 && width === 1 && height === 1 ? null : { x, y, width, height };
};

/** Converts a crop to whole pixels of a picture, at least one in each direction. */
export const resolvePixelCropRect = (
  crop: CropRegion | null | undefined,
  width: number,
  height: number,
): Rectangle | null => {
  if (!isValidCrop(crop)) return null;
  const horizontal = toPixels(crop.x, crop.width, toWholeSide(width), 1);
  const vertical = toPixels(crop.y, crop.height, toWholeSide(height), 1);
  return { x: horizontal.from, y: vertical.from, width: horizontal.length, height: vertical.length };
};

export const snapCropRegionToPixels = (crop: CropRegion, width: number, height: number): CropRegion => {
  const pixels = resolvePixelCropRect(crop, width, height);
  // Hands back the same object if it has no area or damaged values, so callers can compare by
  // identity.
  if (!pixels) return crop;
  const [wide, high] = [toWholeSide(width), toWholeSide(height)];
  return { x: pixels.x / wide, y: pixels.y / high, width: pixels.width / wide, height: pixels.height / high };
};

/** Returns the crop of a finished canvas with even sides, as video encoders need them. */
export const resolveCanvasCropRect = (
  crop: CropRegion | null | undefined,
  width: number,
  height: number,
): Rectangle | null => {
  // Tests only for finite numbers, not for area: an empty crop is widened to the minimum below
  // instead of being dropped.
  if (!crop || ![crop.x, crop.y, crop.width, crop.height].every(Number.isFinite)) return null;
  const cutSide = (start: number, length: number, side: number) => {
    const total = toWholeSide(side);
    // A canvas side of a single pixel can't hold two, so there the length stays 1.
    const shortest = Math.min(2, total);
    const pixels = toPixels(start, length, total, shortest);
    // Rounds odd lengths down, because rounding up could pass the far edge: 501 becomes 500. A
    // length of 1 is raised to the minimum afterwards, which fits because the start left room for
    // it.
    const even = pixels.length > 2 ? pixels.length - (pixels.length % 2) : pixels.length;
    return { from: pixels.from, length: Math.max(shortest, even) };
  };
  const horizontal = cutSide(crop.x, crop.width, width);
  const vertical = cutSide(crop.y, crop.height, height);
  return { x: horizontal.from, y: vertical.from, width: horizontal.length, height: vertical.length };
};

export const getCanvasCropCenter = (crop: CropRegion | null | undefined): Point => {
  const middle = { x: 0.5, y: 0.5 };
  if (!isValidCrop(crop)) return middle;
  // Moves the start inside before the size is limited to the rest. With x = 0.5 and a width of 2,
  // the width becomes 0.5 and the centre 0.75.
  const [x, y] = [clamp(crop.x, 0, 1), clamp(crop.y, 0, 1)];
  const size = { width: clamp(crop.width, 0, 1 - x), height: clamp(crop.height, 0, 1 - y) };
  return hasArea(size) ? { x: x + size.width / 2, y: y + size.height / 2 } : middle;
};
