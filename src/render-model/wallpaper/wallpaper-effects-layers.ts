/*
 * Applies the wallpaper effects that work through a second canvas. Blur, pixelation and
 * desaturation copy the picture to a layer, clear the original and draw the changed copy back,
 * while noise generates grain and blends it over the picture. If no layer can be created, the
 * picture stays as it is. Conditions such as `!(radius > 0)` also skip an effect whose amount is
 * NaN.
 */
import type { WallpaperEffectSetting } from '#contracts/project/background-settings';
import { createScratchCanvas, type DrawingContext, getDrawingContext } from '../base/canvas';
import { clamp } from '../base/numbers';

/**
 * Returns the scale for an effect's sizes, which are set for a canvas with a shorter side of 500 pixels. Previews and
 * exports then look the same.
 */
export const getEffectScale = (width: number, height: number): number => Math.max(1, Math.min(width, height)) / 500;

export const createLayer = (width: number, height: number): DrawingContext | null => {
  const canvas = createScratchCanvas(width, height);
  return canvas && getDrawingContext(canvas);
};

const BLUR_RADIUS = 40;
/** Factor by which a blurred picture is enlarged, so that its soft edges are outside the canvas. */
const BLUR_GROWTH = 0.07;

export const applyBlur = (
  context: DrawingContext,
  width: number,
  height: number,
  { amount }: WallpaperEffectSetting,
): void => {
  // At 1920 × 1080, an amount of 50 gives 0.5 × 40 × 2.16 = 43.2 pixels.
  const radius = (amount / 100) * BLUR_RADIUS * getEffectScale(width, height);
  if (!(radius > 0)) return;
  const growth = 1 + BLUR_GROWTH * clamp(amount / 100, 0, 1);
  const [layerWidth, layerHeight] = [Math.round(width * growth), Math.round(height * growth)];
  const layer = createLayer(layerWidth, layerHeight);
  if (!layer) return;
  layer.filter = `blur(${radius}px)`;
  layer.drawImage(context.canvas, 0, 0, layerWidth, layerHeight);
  context.clearRect(0, 0, width, height);
  // Cuts the canvas's size out of the middle of the layer. At full amount, a width of 1000 grows
  // to 1070, so 35 pixels are dropped on each side.
  const [left, top] = [Math.round((layerWidth - width) / 2), Math.round((layerHeight - height) / 2)];
  context.drawImage(layer.canvas, left, top, width, height, 0, 0, width, height);
};

/** Returns a grey level for a cell of the noise. It is the same on every machine. */
const hashCell = (column: number, row: number, seed: number): number => {
  // `Math.imul` keeps the low 32 bits of a product, where a plain multiplication could round them
  // away.
  let hash = Math.imul(column, 0x165667b1) + Math.imul(row, 0x27d4eb2f) + Math.imul(seed, 0x85ebca77);
  hash = Math.imul(hash ^ (hash >>> 13), 0x4bf19f61);
  return (hash ^ (hash >>> 16)) & 255;
};

export const applyNoise = (
  context: DrawingContext,
  width: number,
  height: number,
  { amount, seed = 0 }: WallpaperEffectSetting,
): void => {
  if (!(amount > 0)) return;
  const layer = createLayer(width, height);
  if (!layer) return;
  const scale = getEffectScale(width, height);
  const grain = layer.createImageData(width, height);
  const pixels = new Uint32Array(grain.data.buffer);
  let lastRow = -1;
  for (let y = 0; y < height; y++) {
    const row = Math.floor(y / scale);
    const start = y * width;
    // Rows in the same cell are identical, so the previous one is copied instead of hashed again.
    // At a scale of 2.16, rows 0 to 2 share a cell, then rows 3 and 4.
    if (row === lastRow) {
      pixels.copyWithin(start, start - width, start);
      continue;
    }
    lastRow = row;
    for (let x = 0; x < width; x++) {
      // Writes a whole pixel at once: full opacity in the top byte and the same grey in the three
      // others, so a grey of 0x80 becomes 0xff808080.
      pixels[start + x] = 0xff000000 | (hashCell(Math.floor(x / scale), row, seed) * 0x010101);
    }
  }
  layer.putImageData(grain, 0, 0);
  context.save();
  context.globalCompositeOperation = 'overlay';
  context.globalAlpha = clamp((0.5 * amount) / 100, 0, 1);
  context.drawImage(layer.canvas, 0, 0);
  context.restore();
};

export const applyPixelate = (
  context: DrawingContext,
  width: number,
  height: number,
  { amount }: WallpaperEffectSetting,
): void => {
  // An amount of 50 at 1920 × 1080 gives 17 × 2.16, rounded to 37 pixels. An amount of 0 would
  // still give blocks of 4, hence the separate check below.
  const block = Math.round((2 + (amount / 100) * 30) * getEffectScale(width, height));
  if (!(amount > 0 && block > 1)) return;
  // Whole numbers of blocks fill the canvas, so blocks may not be exactly square: here 52 × 29.
  const [columns, rows] = [Math.max(1, Math.round(width / block)), Math.max(1, Math.round(height / block))];
  const layer = createLayer(columns, rows);
  if (!layer) return;
  layer.drawImage(context.canvas, 0, 0, columns, rows);
  context.save();
  // Smoothing would blend the enlarged pixels into each other instead of leaving hard-edged
  // blocks.
  context.imageSmoothingEnabled = false;
  context.clearRect(0, 0, width, height);
  context.drawImage(layer.canvas, 0, 0, width, height);
  context.restore();
};

export const applyMonochrome = (
  context: DrawingContext,
  width: number,
  height: number,
  { amount }: WallpaperEffectSetting,
): void => {
  const saturation = 1 - amount / 100;
  if (!(saturation < 1)) return;
  const layer = createLayer(width, height);
  if (!layer) return;
  // Amounts above 100 would give a negative saturation, which isn't a valid filter value.
  layer.filter = `saturate(${Math.max(0, saturation)})`;
  layer.drawImage(context.canvas, 0, 0);
  context.clearRect(0, 0, width, height);
  context.drawImage(layer.canvas, 0, 0);
};
