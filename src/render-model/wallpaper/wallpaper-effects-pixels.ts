/*
 * Applies the wallpaper effects that need the picture's pixel values. Dithering changes the pixels
 * and writes them back, while the character effect only reads them, draws coloured characters on a
 * separate layer and blends that over the picture. Both judge brightness by the same weighted sum
 * of the colour channels, and their patterns grow with the canvas's shorter side.
 */
import type { WallpaperEffectSetting } from '#contracts/project/background-settings';
import type { DrawingContext } from '../base/canvas';
import { clamp } from '../base/numbers';
import { createLayer, getEffectScale } from './wallpaper-effects-layers';

/**
 * Browsers refuse to return pixels once a picture from another origin was drawn without
 * permission. The error's text is meant for users, and the original error is kept as its cause.
 */
const readPixels = (context: DrawingContext, width: number, height: number): ImageData => {
  try {
    return context.getImageData(0, 0, width, height);
  } catch (cause) {
    throw new Error('This wallpaper cannot be processed safely. Re-import it or choose another wallpaper.', { cause });
  }
};

const getLuma = (red: number, green: number, blue: number): number => 0.299 * red + 0.587 * green + 0.114 * blue;

/**
 * A 4 × 4 pattern stored row by row, with each value from 0 to 15 once, so that thresholds are
 * spread evenly.
 */
const bayerMatrix = [0, 8, 2, 10, 12, 4, 14, 6, 3, 11, 1, 9, 15, 7, 13, 5];
const GREY_STEP = 85;

/** Reduces the picture to four levels of brightness, mixed by an ordered dithering pattern. */
export const applyDither = (
  context: DrawingContext,
  width: number,
  height: number,
  { amount }: WallpaperEffectSetting,
): void => {
  const strength = amount / 100;
  if (!(strength > 0)) return;
  const image = readPixels(context, width, height);
  const { data } = image;
  const cell = Math.max(1, 4 * getEffectScale(width, height));
  // The pattern column of every x is computed once, as it is the same in all rows.
  const columns = Uint8Array.from({ length: width }, (_, x) => Math.floor(x / cell) % 4);
  for (let y = 0; y < height; y++) {
    const row = 4 * (Math.floor(y / cell) % 4);
    for (let x = 0; x < width; x++) {
      const index = 4 * (y * width + x);
      const luma = getLuma(data[index]!, data[index + 1]!, data[index + 2]!);
      // Ranges from -42.5 to about 37.2. A luma of 100 thus becomes level 85 where the matrix has
      // 0, and level 170 where it has 15. An even grey area turns into a mix of both.
      const threshold = GREY_STEP * (bayerMatrix[row + columns[x]!]! / 16 - 0.5);
      const level = GREY_STEP * Math.round(clamp(luma + threshold, 0, 255) / GREY_STEP);
      // Adding the same shift to all three channels keeps their differences, and so the tint,
      // until a channel reaches its limit. At an amount of 50, going from 100 to 85 shifts by
      // -7.5.
      const shift = (level - luma) * strength;
      // A clamped array limits the value to 0–255.
      data[index]! += shift;
      data[index + 1]! += shift;
      data[index + 2]! += shift;
    }
  }
  context.putImageData(image, 0, 0);
};

/** Characters from the lightest to the densest. */
const asciiRamp = '.:-=+*#%@';
const ASCII_BRIGHTENING = 1.6;

/** Returns the average colour of a cell, taken from every second pixel in both directions. */
const averageCell = (
  { data, width }: ImageData,
  left: number,
  top: number,
  right: number,
  bottom: number,
): readonly [red: number, green: number, blue: number] => {
  let [red, green, blue, count] = [0, 0, 0, 0];
  for (let y = top; y < bottom; y += 2) {
    for (let x = left; x < right; x += 2) {
      const index = 4 * (y * width + x);
      red += data[index]!;
      green += data[index + 1]!;
      blue += data[index + 2]!;
      count++;
    }
  }
  return [red / count, green / count, blue / count];
};

/** Draws characters over the picture, in its colours. Brighter parts get denser characters. */
export const applyAscii = (
  context: DrawingContext,
  width: number,
  height: number,
  { amount, opacity = 100 }: WallpaperEffectSetting,
): void => {
  // At least 1, so that the loops below advance. NaN passes through `Math.max` and is caught by
  // the check after the layer is created.
  const cell = Math.max(1, Math.round((8 + (amount / 100) * 16) * getEffectScale(width, height)));
  const image = readPixels(context, width, height);
  const layer = createLayer(width, height);
  if (!layer || !(cell >= 1)) return;
  layer.font = `${Math.round(1.3 * cell)}px monospace`;
  layer.textAlign = 'center';
  layer.textBaseline = 'middle';
  for (let top = 0; top < height; top += cell) {
    for (let left = 0; left < width; left += cell) {
      // Cells at the right and bottom edges are cut off at the canvas. Each still has at least one
      // pixel, so the average never divides by zero.
      const color = averageCell(image, left, top, Math.min(width, left + cell), Math.min(height, top + cell));
      // A luma of 128 gives index 4, "+". Full white would give 9, one past the end, and is
      // limited to 8.
      const density = Math.min(asciiRamp.length - 1, Math.floor((getLuma(...color) / 255) * asciiRamp.length));
      // Characters cover only part of their cell, so their colour is raised: 100 becomes 160, and
      // 200 stops at 255.
      const [red, green, blue] = color.map((level) => Math.floor(Math.min(255, level * ASCII_BRIGHTENING)));
      layer.fillStyle = `rgb(${red}, ${green}, ${blue})`;
      layer.fillText(asciiRamp[density]!, left + cell / 2, top + cell / 2);
    }
  }
  context.save();
  // This mode can only lighten the picture, and the empty parts of the layer leave it unchanged.
  context.globalCompositeOperation = 'screen';
  context.globalAlpha = clamp(opacity / 100, 0, 1);
  context.drawImage(layer.canvas, 0, 0);
  context.restore();
};
