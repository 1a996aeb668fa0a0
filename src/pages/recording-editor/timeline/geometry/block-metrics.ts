import { clamp } from '#render-model/base/numbers';
import type { Box } from './timeline-scale';

/** Minimum width of a block that the user has to grab. */
export const MIN_BLOCK_PERCENT = 2;

export const BAR_WIDTH_PX = 4;
const GRIP_WIDTH_PX = 28;
/** Width from which a block has wide handles. Two of them take 104 px, and the rest must be wide enough to click on. */
const WIDE_HANDLES_FROM_PX = 128;
const LABEL_WIDTH_PX = { full: 110, time: 52 };

export type LabelMode = 'full' | 'time' | 'hidden';

/**
 * Converts percent of the timeline's width to pixels. Returns infinity until the width is measured, so that the first
 * render shows complete labels.
 */
export const percentToPixels = (percent: number, contentWidth: number): number =>
  contentWidth > 0 ? (Math.max(0, percent) / 100) * contentWidth : Number.POSITIVE_INFINITY;

/**
 * Rounds a box to whole pixels from the start of its group of blocks. A short trim in a long project moves every block,
 * but most of them by less than a pixel.
 */
export function snapToPixels({ left, width }: Box, contentWidth: number, origin = 0): Box {
  if (contentWidth <= 0) return { left: left - origin, width };
  const pixelsPerPercent = contentWidth / 100;
  const leftPx = Math.round((left - origin) * pixelsPerPercent) + 0;
  const widthPx = Math.round((left + width - origin) * pixelsPerPercent) - leftPx;
  return { left: leftPx / pixelsPerPercent, width: widthPx / pixelsPerPercent };
}

/**
 * Returns a factor from 0.5 to 1 for the tolerance of a group of blocks or bars. With equal tolerances, a series of
 * short trims would cause all groups to be drawn again at the same moment.
 */
export const getToleranceFactor = (group: number): number => 0.5 + ((group * 5) % 8) / 14;

export function getLabelMode(widthPx: number, fullPx: number, timePx: number): LabelMode {
  if (widthPx >= fullPx) return 'full';
  return widthPx >= timePx ? 'time' : 'hidden';
}

/** Whether another box covers the label in the middle of a block. */
export function isLabelCovered(block: Box, mode: LabelMode, contentWidth: number, others: readonly Box[]): boolean {
  if (mode === 'hidden') return false;
  const centre = block.left + block.width / 2;
  const reach = Math.min(block.width, (LABEL_WIDTH_PX[mode] / contentWidth) * 100) / 2 - 0.01;
  return others.some(({ left, width }) => centre + reach > left && centre - reach < left + width);
}

/** Returns the size of a zoom block's handles, which grow with the block between 16 and 88 pixels. */
export function getBlockHandleMetrics(blockWidthPx: number) {
  const growth = clamp((blockWidthPx - 16) / 72, 0, 1);
  return {
    handlePaddingPx: Math.round(1 + 19 * growth),
    handleBarWidthPx: blockWidthPx <= 28 ? 3 : BAR_WIDTH_PX,
    handleBarHeightPx: Math.round(12 + 8 * growth),
  };
}

/** Returns the padding around a handle's bar. In a very narrow block it shrinks, so that the handles never overlap. */
export const getHandlePadding = (blockWidthPx: number): number =>
  blockWidthPx < WIDE_HANDLES_FROM_PX ? clamp(Math.floor(blockWidthPx / 4) - 3, 1, 8) : 24;

/** Returns the two trim handles of a block and the space that they leave for its label. */
export function getTrimHandles(blockWidthPx: number, isStartTrimmed: boolean, isEndTrimmed: boolean) {
  const handle = (hasGrip: boolean) => {
    const paddingPx = hasGrip ? 12 : getHandlePadding(blockWidthPx);
    return { hasGrip, paddingPx, widthPx: 2 * paddingPx + BAR_WIDTH_PX + (hasGrip ? GRIP_WIDTH_PX : 0) };
  };
  const gripsFit = handle(isStartTrimmed).widthPx + handle(isEndTrimmed).widthPx <= blockWidthPx;
  const [start, end] = [handle(isStartTrimmed && gripsFit), handle(isEndTrimmed && gripsFit)];
  return { start, end, labelWidthPx: blockWidthPx - start.widthPx - end.widthPx };
}
