import type { HorizontalAlignment, VerticalAlignment } from '#contracts/base/geometry';
import type { FrameAspectRatio } from '#contracts/project/project-settings';
import { isFiniteNumber } from '../base/numbers';

/** Position of a video or screenshot on its canvas, in canvas pixels. */
interface ContainFitLayout {
  drawWidth: number;
  drawHeight: number;
  videoX: number;
  videoY: number;
}

/** Largest rounding error: a canvas has whole pixels, and a video and its smaller copy have even sides. */
const MOST_ROUNDING_PX = 2;
const ROUNDING_ERROR = 0.001;

/** Returns the start of a picture along one axis, in the space inside the padding. */
const placeInPadding = (space: number, padding: number, size: number, side: string | undefined): number => {
  if (side === 'left' || side === 'top') return padding;
  if (side === 'right' || side === 'bottom') return padding + space - size;
  return padding + (space - size) / 2;
};

/**
 * Fits a whole picture into its canvas inside the padding. In custom canvases, it can also be scaled and aligned. A
 * picture that misses the space's shape by a rounding error fills it, so that no thin line of background is visible.
 */
export const computeContainFitLayout = (input: {
  sourceWidth: number;
  sourceHeight: number;
  canvasWidth: number;
  canvasHeight: number;
  padding: number;
  aspectRatioMode: FrameAspectRatio;
  /** Size of the video in percent. */
  videoScale?: number;
  horizontalAlignment?: HorizontalAlignment;
  verticalAlignment?: VerticalAlignment;
  /** Size of a canvas pixel, if the lengths are in other units. */
  pixel?: number;
}): ContainFitLayout => {
  const { sourceWidth, sourceHeight, canvasWidth, canvasHeight, padding, pixel = 1 } = input;
  const spaceX = canvasWidth - 2 * padding;
  const spaceY = canvasHeight - 2 * padding;
  const aspect = sourceWidth / sourceHeight;
  const isCustom = input.aspectRatioMode === 'custom';
  const scale = isCustom && isFiniteNumber(input.videoScale) ? input.videoScale / 100 : 1;
  const miss = Math.min(Math.abs(spaceX - spaceY * aspect), Math.abs(spaceY - spaceX / aspect));
  const isFilled = miss < MOST_ROUNDING_PX * pixel + ROUNDING_ERROR;
  const drawWidth = (isFilled ? spaceX : Math.min(spaceX, spaceY * aspect)) * scale;
  const drawHeight = (isFilled ? spaceY : Math.min(spaceY, spaceX / aspect)) * scale;
  return {
    drawWidth,
    drawHeight,
    videoX: placeInPadding(spaceX, padding, drawWidth, isCustom ? input.horizontalAlignment : undefined),
    videoY: placeInPadding(spaceY, padding, drawHeight, isCustom ? input.verticalAlignment : undefined),
  };
};
