/*
 * Fits a composition into the available room and derives two sizes from that fit: whole CSS pixels
 * for display, and even pixel counts for the canvas.
 */
import type { Size } from '#contracts/base/geometry';

const CAPPED_LONG_SIDE = 2560;
const SMALLEST_SCALE = 0.01;

interface PreviewBackingSize {
  cssWidth: number;
  cssHeight: number;
  backingWidth: number;
  backingHeight: number;
}

/**
 * Rounds first and then goes up to the next even number, at least 2: 562.5 becomes 563 and then
 * 564.
 */
const toEvenDimension = (length: number): number => {
  const whole = Math.max(2, Math.round(length));
  return whole + (whole % 2);
};

/** Returns the displayed size of a composition in the available space, and the number of pixels of its canvas. */
export function computePreviewBackingSize(
  logical: Size,
  room: Size,
  mode: 'capped' | 'uncapped',
  pixelRatio: number,
): PreviewBackingSize {
  const [width, height] = [Math.max(1, logical.width), Math.max(1, logical.height)];
  const fit = Math.min(1, Math.max(1, room.width) / width, Math.max(1, room.height) / height);
  const largestScale = mode === 'capped' ? CAPPED_LONG_SIDE / Math.max(width, height) : Infinity;
  // A density below 1 counts as 1. For 1920 × 1080 at density 2 the cap wins: min(2, 2560 / 1920)
  // = 1.33, so 2560 × 1440.
  const scale = Math.max(SMALLEST_SCALE, Math.min(fit * Math.max(1, pixelRatio), largestScale));
  return {
    cssWidth: Math.round(width * fit),
    cssHeight: Math.round(height * fit),
    backingWidth: toEvenDimension(width * scale),
    backingHeight: toEvenDimension(height * scale),
  };
}
