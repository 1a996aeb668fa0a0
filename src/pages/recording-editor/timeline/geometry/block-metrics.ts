import { clamp } from '#render-model/base/numbers';
import type { Box } from './timeline-scale';

/** A block that has to be grabbed is drawn at least this wide. */
export const MIN_BLOCK_PERCENT = 2;

export const BAR_WIDTH_PX = 4;
const GRIP_WIDTH_PX = 28;
/** Two wide handles take 104 px, and have to leave something of the block to click on. */
const WIDE_HANDLES_FROM_PX = 128;
const LABEL_WIDTH_PX = { full: 110, time: 52 };

export type LabelMode = 'full' | 'time' | 'hidden';

/** Infinite until the content is measured, so that the first render shows full labels. */
export const percentToPixels = (percent: number, contentWidth: number): number =>
  contentWidth > 0 ? (Math.max(0, percent) / 100) * contentWidth : Number.POSITIVE_INFINITY;

/**
 * The box as it is painted, from the origin of its group. A short trim in a long project moves every block, but few of
 * them by a pixel.
 */
export function snapToPixels({ left, width }: Box, contentWidth: number, origin = 0): Box {
  if (contentWidth <= 0) return { left: left - origin, width };
  const pixelsPerPercent = contentWidth / 100;
  const leftPx = Math.round((left - origin) * pixelsPerPercent) + 0;
  const widthPx = Math.round((left + width - origin) * pixelsPerPercent) - leftPx;
  return { left: leftPx / pixelsPerPercent, width: widthPx / pixelsPerPercent };
}

/**
 * A factor from 0.5 to 1 for the tolerance of a group of blocks or bars. All groups get a little narrower or wider with
 * each short trim. With one tolerance for all, they would all exceed it, and be drawn anew, at the same edit.
 */
export const getStagger = (group: number): number => 0.5 + ((group * 5) % 8) / 14;

export function getLabelMode(widthPx: number, fullPx: number, timePx: number): LabelMode {
  if (widthPx >= fullPx) return 'full';
  return widthPx >= timePx ? 'time' : 'hidden';
}

/** Whether any of the other boxes lies over the label in the middle of a block. */
export function isLabelCovered(block: Box, mode: LabelMode, contentWidth: number, others: readonly Box[]): boolean {
  if (mode === 'hidden') return false;
  const centre = block.left + block.width / 2;
  const reach = Math.min(block.width, (LABEL_WIDTH_PX[mode] / contentWidth) * 100) / 2 - 0.01;
  return others.some(({ left, width }) => centre + reach > left && centre - reach < left + width);
}

/** The handles of a zoom block grow with it between 16 and 88 pixels. */
export function getBlockHandleMetrics(blockWidthPx: number) {
  const growth = clamp((blockWidthPx - 16) / 72, 0, 1);
  return {
    handlePaddingPx: Math.round(1 + 19 * growth),
    handleBarWidthPx: blockWidthPx <= 28 ? 3 : BAR_WIDTH_PX,
    handleBarHeightPx: Math.round(12 + 8 * growth),
  };
}

/** The padding around a handle's bar. In a very narrow block it shrinks, so that the two handles never overlap. */
export const getHoldPadding = (blockWidthPx: number): number =>
  blockWidthPx < WIDE_HANDLES_FROM_PX ? clamp(Math.floor(blockWidthPx / 4) - 3, 1, 8) : 24;

/** The two trim handles of a block, and the room that they leave for its label. */
export function getTrimHandles(blockWidthPx: number, isStartTrimmed: boolean, isEndTrimmed: boolean) {
  const handle = (hasGrip: boolean) => {
    const paddingPx = hasGrip ? 12 : getHoldPadding(blockWidthPx);
    return { hasGrip, paddingPx, widthPx: 2 * paddingPx + BAR_WIDTH_PX + (hasGrip ? GRIP_WIDTH_PX : 0) };
  };
  const gripsFit = handle(isStartTrimmed).widthPx + handle(isEndTrimmed).widthPx <= blockWidthPx;
  const [start, end] = [handle(isStartTrimmed && gripsFit), handle(isEndTrimmed && gripsFit)];
  return { start, end, labelWidthPx: blockWidthPx - start.widthPx - end.widthPx };
}
