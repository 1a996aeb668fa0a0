/*
 * Finds the crop that centres a screenshot's content. The pixels are read, the background is
 * modelled with recognised text as a hint, and the content is separated from blocks at the edges.
 * Margins are then measured in bitmap pixels and reduced step by step, by the card check and by
 * the edge blocks. Bounds in analysed pixels include their last pixel, while boxes on the bitmap
 * end after it.
 */
import type { Rectangle } from '#contracts/base/geometry';
import type { OcrTextRegion } from '#contracts/capture/screenshot';
import {
  boundsOverlap,
  containsBounds,
  type PixelBounds,
  type PixelBox,
  shrinkBounds,
  uniteBounds,
} from '../base/pixel-bounds';
import { type BackgroundModel, modelBackground } from './screenshot-background';
import { findScreenshotContent, getTextBounds } from './screenshot-content';
import { colorsMatch, getDominantBorderColor, readScreenshotPixels, type ScreenshotPixels } from './screenshot-pixels';

const SHORTEST_SIDE = 8;
/**
 * Keeps the checked border off the panel's outermost pixels, which may be blended with the
 * background.
 */
const CARD_INSET = 3;

const isDefined = (bounds: PixelBounds | null): bounds is PixelBounds => bounds !== null;

/** Whether a screenshot's content is a single panel of one colour with something on it. */
const isFramedCard = (
  pixels: ScreenshotPixels,
  background: BackgroundModel,
  content: PixelBounds,
  textBox: PixelBounds | null,
): boolean => {
  const inner = shrinkBounds(content, CARD_INSET);
  const { left, top, right, bottom } = inner;
  if (right - left < SHORTEST_SIDE || bottom - top < SHORTEST_SIDE) return false;
  const color = getDominantBorderColor(pixels, inner);
  const behind = background.colorAt((content.left + content.right) / 2, (content.top + content.bottom) / 2);
  // If the border looks like the background behind it, there is no panel, just loose content.
  if (colorsMatch(color, behind)) return false;

  let [matching, all, matchingBorder, border] = [0, 0, 0, 0];
  for (let y = top; y <= bottom; y++) {
    for (let x = left; x <= right; x++) {
      const isMatch = pixels.matches(x, y, color);
      const isBorder = x === left || x === right || y === top || y === bottom;
      all++;
      if (isMatch) matching++;
      if (isBorder) border++;
      if (isMatch && isBorder) matchingBorder++;
    }
  }
  // An empty panel isn't a card. Text counts even if no pixel differs in colour.
  const hasContent = matching < all || (textBox !== null && containsBounds(inner, textBox));
  // Of 1000 pixels with 120 on the border, at least 250 and 96 must have the panel's colour.
  return matching >= 0.25 * all && matchingBorder >= 0.8 * border && hasContent;
};

/** Creates a function that converts bounds in the analysed pixels into boxes on the bitmap, which may be larger. */
const createScaler = (pixels: ScreenshotPixels, bitmap: ImageBitmap) => {
  // Adds 1 to the right and bottom to get the end of the last pixel. At half size, pixels 300 to
  // 899 become 600 to 1800.
  const scale = (
    { left, top, right, bottom }: PixelBounds,
    start: typeof Math.floor,
    end: typeof Math.floor,
  ): PixelBox => ({
    left: start((left * bitmap.width) / pixels.width),
    top: start((top * bitmap.height) / pixels.height),
    right: end(((right + 1) * bitmap.width) / pixels.width),
    bottom: end(((bottom + 1) * bitmap.height) / pixels.height),
  });
  return {
    // Content is rounded outwards so that none of it is cut off, and the background inwards so
    // that margins stay within it.
    outwards: (bounds: PixelBounds) => scale(bounds, Math.floor, Math.ceil),
    inwards: (bounds: PixelBounds) => scale(bounds, Math.ceil, Math.floor),
  };
};

/**
 * Returns the larger of the horizontal and vertical gaps, or 0 if the boxes touch or overlap. A
 * bar that ends at 20 above a window that starts at 40 gives 20.
 */
const getSeparation = (box: PixelBox, edge: PixelBox): number =>
  Math.max(0, box.left - edge.right, edge.left - box.right, box.top - edge.bottom, edge.top - box.bottom);

/**
 * Returns the bounds of a screenshot's content, and the separate blocks at the edges. Blocks that touch the content
 * belong to it.
 */
const findContentBox = (
  pixels: ScreenshotPixels,
  background: BackgroundModel,
  textBounds: readonly PixelBounds[],
): { box: PixelBounds; edges: PixelBounds[]; textBox: PixelBounds | null } | null => {
  const { content, edges } = findScreenshotContent(pixels, background, textBounds);
  // Text inside an edge block belongs to that block and must not enlarge the content.
  const textBox = uniteBounds(textBounds.filter((text) => !edges.some((edge) => containsBounds(edge, text))));
  const box = uniteBounds([...content, textBox].filter(isDefined));
  if (!box) return null;
  if (!edges.some((edge) => boundsOverlap(edge, box))) return { box, edges, textBox };
  // One overlapping block is enough to merge all blocks and texts into the content, so no edges
  // are left to limit the margins.
  return { box: uniteBounds([box, ...edges, ...textBounds])!, edges: [], textBox };
};

/**
 * Returns the crop that leaves equal margins around a screenshot's content, or null if there is nothing to cut. Content
 * with a panel of its own gets no margin.
 */
export const analyzeBalancedCropFromBitmap = (
  bitmap: ImageBitmap,
  { textRegions = [] }: { textRegions?: readonly OcrTextRegion[] } = {},
): Rectangle | null => {
  const pixels = readScreenshotPixels(bitmap);
  if (!pixels) return null;
  if (Math.min(pixels.width, pixels.height, bitmap.width, bitmap.height) < SHORTEST_SIDE) return null;
  const textBounds = getTextBounds(pixels, textRegions);
  const hint = uniteBounds(textBounds);
  const background = modelBackground(pixels, hint);
  const found = findContentBox(pixels, background, textBounds);
  if (!found) return null;

  const scale = createScaler(pixels, bitmap);
  const box = scale.outwards(found.box);
  const around = scale.inwards(background.bounds);
  // Takes the smaller gap so that both sides can get it. It is 0 where content reaches past the
  // background.
  let horizontal = Math.max(0, Math.min(box.left - around.left, around.right - box.right));
  let vertical = Math.max(0, Math.min(box.top - around.top, around.bottom - box.bottom));
  if (!background.isGradient) {
    // Judges the card against a background modelled without the text hint. Without text, the first
    // model already is that.
    const plainBackground = hint ? modelBackground(pixels, null) : background;
    const isCard = isFramedCard(pixels, plainBackground, found.box, found.textBox);
    // On one colour, all four margins are equal. On a gradient, each direction keeps its own.
    horizontal = isCard ? 0 : Math.min(horizontal, vertical);
    vertical = horizontal;
  }
  // Keeps the margins from reaching into a block that was set aside.
  for (const edge of found.edges) {
    const separation = getSeparation(box, scale.outwards(edge));
    horizontal = Math.min(horizontal, separation);
    vertical = Math.min(vertical, separation);
  }

  const crop = {
    x: box.left - horizontal,
    y: box.top - vertical,
    width: box.right - box.left + 2 * horizontal,
    height: box.bottom - box.top + 2 * vertical,
  };
  return crop.width === bitmap.width && crop.height === bitmap.height ? null : crop;
};
