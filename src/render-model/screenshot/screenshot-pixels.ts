import { getBoundsHeight, getBoundsWidth, type PixelBounds } from '../base/pixel-bounds';

const LONGEST_SIDE = 1200;
/** Largest squared distance at which two colours count as equal. */
const SAME_COLOR_DISTANCE = 108;
const BORDER_BAND = 3;
const BUCKET = 16;

export type Color = readonly [red: number, green: number, blue: number];

const white: Color = [255, 255, 255];

export const colorsMatch = (a: Color, b: Color): boolean =>
  (a[0] - b[0]) ** 2 + (a[1] - b[1]) ** 2 + (a[2] - b[2]) ** 2 <= SAME_COLOR_DISTANCE;

/** A screenshot's colours on white, scaled down so that they can be analysed quickly. */
export class ScreenshotPixels {
  readonly width: number;
  readonly height: number;
  /** Red, green and blue of each pixel. */
  readonly #levels: Float32Array;

  constructor({ data, width, height }: ImageData) {
    this.width = width;
    this.height = height;
    this.#levels = new Float32Array(3 * width * height);
    for (let from = 0, to = 0; from < data.length; from += 4, to += 3) {
      const opacity = data[from + 3]! / 255;
      for (let channel = 0; channel < 3; channel++) {
        this.#levels[to + channel] = data[from + channel]! * opacity + 255 * (1 - opacity);
      }
    }
  }

  get bounds(): PixelBounds {
    return { left: 0, top: 0, right: this.width - 1, bottom: this.height - 1 };
  }

  colorAt(x: number, y: number): Color {
    const index = 3 * (y * this.width + x);
    return [this.#levels[index]!, this.#levels[index + 1]!, this.#levels[index + 2]!];
  }

  matches(x: number, y: number, color: Color): boolean {
    return colorsMatch(this.colorAt(x, y), color);
  }

  /** Returns the average colour of a block of three by three pixels. */
  blockColor(left: number, top: number): Color {
    const sum = [0, 0, 0];
    for (let y = top; y < top + 3; y++) {
      for (let x = left; x < left + 3; x++) {
        for (const [channel, level] of this.colorAt(x, y).entries()) sum[channel]! += level / 9;
      }
    }
    return [sum[0]!, sum[1]!, sum[2]!];
  }
}

/** Reads a bitmap's colours, or returns null if the platform has no canvases. */
export const readScreenshotPixels = (bitmap: ImageBitmap): ScreenshotPixels | null => {
  const scale = Math.min(1, LONGEST_SIDE / Math.max(bitmap.width, bitmap.height));
  const shrink = (side: number) => Math.max(1, Math.round(side * scale));
  const canvas = new OffscreenCanvas(shrink(bitmap.width), shrink(bitmap.height));
  const context = canvas.getContext('2d', { willReadFrequently: true });
  if (!context) return null;
  // Uses medium quality, because the lower one could skip thin lines.
  context.imageSmoothingQuality = 'medium';
  context.drawImage(bitmap, 0, 0, canvas.width, canvas.height);
  return new ScreenshotPixels(context.getImageData(0, 0, canvas.width, canvas.height));
};

/** Returns the most frequent colour along a rectangle's edges. */
export const getDominantBorderColor = (pixels: ScreenshotPixels, bounds: PixelBounds): Color => {
  const { left, top, right, bottom } = bounds;
  const band = Math.min(BORDER_BAND, Math.floor(Math.min(getBoundsWidth(bounds), getBoundsHeight(bounds)) / 2));
  const buckets = new Map<number, { count: number; red: number; green: number; blue: number }>();
  const sample = (x: number, y: number) => {
    const [red, green, blue] = pixels.colorAt(x, y).map(Math.round) as [number, number, number];
    const key = [red, green, blue].reduce((sum, level) => sum * 32 + Math.round(level / BUCKET), 0);
    const bucket = buckets.get(key) ?? { count: 0, red: 0, green: 0, blue: 0 };
    buckets.set(key, bucket);
    bucket.count++;
    bucket.red += red;
    bucket.green += green;
    bucket.blue += blue;
  };
  for (let y = top; y <= bottom; y++) {
    for (let depth = 0; depth < band; depth++) {
      sample(left + depth, y);
      sample(right - depth, y);
    }
  }
  for (let x = left; x <= right; x++) {
    for (let depth = 0; depth < band; depth++) {
      sample(x, top + depth);
      sample(x, bottom - depth);
    }
  }
  let winner: { count: number; red: number; green: number; blue: number } | null = null;
  for (const bucket of buckets.values()) if (!winner || bucket.count > winner.count) winner = bucket;
  return winner ? [winner.red / winner.count, winner.green / winner.count, winner.blue / winner.count] : white;
};

/** Returns the colour at a screenshot's edges, for the coloured band around it. */
export const getDominantEdgeColorFromBitmap = (bitmap: ImageBitmap): string => {
  const pixels = readScreenshotPixels(bitmap);
  if (!pixels) return '#000000';
  const digits = getDominantBorderColor(pixels, pixels.bounds).map((level) =>
    Math.round(level).toString(16).padStart(2, '0'),
  );
  return `#${digits.join('').toUpperCase()}`;
};
