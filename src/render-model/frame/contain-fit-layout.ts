import type { HorizontalAlignment, VerticalAlignment } from '#contracts/base/geometry';
import type { FrameAspectRatio } from '#contracts/project/project-settings';
import { isFiniteNumber } from '../base/numbers';

/** Where a video or screenshot lies on its canvas, in canvas pixels. */
interface ContainFitLayout {
  drawWidth: number;
  drawHeight: number;
  videoX: number;
  videoY: number;
}

/** A picture that nearly fills the space is stretched to fill it, so that no thin line of background shows. */
const fill = (size: number, space: number): number => (size < space && space - size < 1 ? space : size);

/** Where a picture starts along one side of the space inside the padding. */
export const placeInPadding = (space: number, padding: number, size: number, side: string | undefined): number => {
  if (side === 'left' || side === 'top') return padding;
  if (side === 'right' || side === 'bottom') return padding + space - size;
  return padding + (space - size) / 2;
};

/** Fits a picture whole into its canvas less the padding. Custom canvases also scale it and pin it to a side. */
export const computeContainFitLayout = (input: {
  sourceWidth: number;
  sourceHeight: number;
  canvasWidth: number;
  canvasHeight: number;
  padding: number;
  aspectRatioMode: FrameAspectRatio;
  /** Percent. */
  videoScale?: number;
  horizontalAlignment?: HorizontalAlignment;
  verticalAlignment?: VerticalAlignment;
}): ContainFitLayout => {
  const { sourceWidth, sourceHeight, canvasWidth, canvasHeight, padding } = input;
  const spaceX = canvasWidth - 2 * padding;
  const spaceY = canvasHeight - 2 * padding;
  const aspect = sourceWidth / sourceHeight;
  const isCustom = input.aspectRatioMode === 'custom';
  const scale = isCustom && isFiniteNumber(input.videoScale) ? input.videoScale / 100 : 1;
  const drawWidth = fill(Math.min(spaceX, spaceY * aspect), spaceX) * scale;
  const drawHeight = fill(Math.min(spaceY, spaceX / aspect), spaceY) * scale;
  return {
    drawWidth,
    drawHeight,
    videoX: placeInPadding(spaceX, padding, drawWidth, isCustom ? input.horizontalAlignment : undefined),
    videoY: placeInPadding(spaceY, padding, drawHeight, isCustom ? input.verticalAlignment : undefined),
  };
};
