import { clamp } from '#render-model/base/numbers';
import type { Box } from './timeline-scale';

/** Minimum width of a block that the user has to grab, at any zoom. */
export const MIN_BLOCK_WIDTH_PX = 30;

/** A narrower zoom or title card has no handles, because they would leave no room to move it by. */
export const MIN_HANDLES_WIDTH_PX = 15;

const BAR_WIDTH_PX = 4;
const WIDEST_PADDING_PX = 24;
const WIDEST_ZOOM_PADDING_PX = 20;
/** Width of a handle with a scissors icon, and the padding around its bar and icon. */
const GRIP_HANDLE_WIDTH_PX = 56;
const GRIP_PADDING_PX = 12;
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

/** Widens the box of a short block, so that the user can grab it. The box doesn't go beyond `end`. */
export function widenShortBox(box: Box, contentWidth: number, end = 100): Box {
  const width = contentWidth > 0 ? (100 * MIN_BLOCK_WIDTH_PX) / contentWidth : 0;
  return box.width < width ? { left: Math.min(box.left, end - width), width } : box;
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

/**
 * Returns the padding around a handle's bar. Each handle takes at most a third of its block, because the block is moved
 * by its middle.
 */
export const getHandlePadding = (blockWidthPx: number, barWidthPx = BAR_WIDTH_PX): number =>
  clamp(Math.floor((blockWidthPx / 3 - barWidthPx) / 2), 0, WIDEST_PADDING_PX);

/** Returns the size of a zoom block's handles. Their bars grow with the block between 16 and 88 pixels. */
export function getBlockHandleMetrics(blockWidthPx: number) {
  const handleBarWidthPx = blockWidthPx <= 28 ? 3 : BAR_WIDTH_PX;
  return {
    handlePaddingPx: Math.min(WIDEST_ZOOM_PADDING_PX, getHandlePadding(blockWidthPx, handleBarWidthPx)),
    handleBarWidthPx,
    handleBarHeightPx: Math.round(12 + 8 * clamp((blockWidthPx - 16) / 72, 0, 1)),
  };
}

/** Returns the two trim handles of a block and the space that they leave for its label. */
export function getTrimHandles(blockWidthPx: number, isStartTrimmed: boolean, isEndTrimmed: boolean) {
  const handle = (isTrimmed: boolean) => {
    const hasGrip = isTrimmed && GRIP_HANDLE_WIDTH_PX <= blockWidthPx / 3;
    const paddingPx = hasGrip ? GRIP_PADDING_PX : getHandlePadding(blockWidthPx);
    return { hasGrip, paddingPx, widthPx: hasGrip ? GRIP_HANDLE_WIDTH_PX : 2 * paddingPx + BAR_WIDTH_PX };
  };
  const [start, end] = [handle(isStartTrimmed), handle(isEndTrimmed)];
  return { start, end, labelWidthPx: blockWidthPx - start.widthPx - end.widthPx };
}
