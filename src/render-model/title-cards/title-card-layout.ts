/*
 * Computes where a title card's texts and pictures go, in pixels of the card's canvas. The card's
 * area with its margin comes first, and both layout functions need it. Text is measured with the
 * layer's font, wrapped into lines, placed as one block and then cut into tokens with their own
 * positions for animation. Pictures only need a size and a place. Both kinds share the same
 * placement rule for each axis.
 */
import type { HorizontalAlignment, Point, Rectangle, Size } from '#contracts/base/geometry';
import type { FillerBlock, FillerImageLayer, FillerTextLayer } from '#contracts/project/filler-block';
import type { DrawingContext } from '../base/canvas';
import { hexToRgba } from '../base/colors';
import { clamp, isFiniteNumber } from '../base/numbers';
import { splitAtLineBreaks } from '../text/line-breaks';
import { resolveTextAnimationSettings, splitTextForAnimation } from '../text/text-animation';
import { isRightToLeft, orderFromLeft } from '../text/text-direction';
import { buildFont, normalizeTextAlign, normalizeTextFontFamilyName, normalizeTextFontSize } from '../text/text-layout';
import { TITLE_CARD_DEFAULTS } from './title-card-layers';

const NARROWEST_TEXT_BOX = 40;
const NARROWEST_TEXT_AREA = 80;
/** Additional space in a box that fits its text. */
const TEXT_SLACK = 8;

/**
 * Fractions of a width, used both to find the alignment point in the box and to step back from it
 * to a line's left edge.
 */
const anchors: Readonly<Record<HorizontalAlignment, number>> = { left: 0, center: 0.5, right: 1 };

/**
 * Size of a card's canvas and the margin around its layers, in pixels of the reference canvas, which fits into 1920 ×
 * 1080.
 */
export interface TitleCardArea extends Size {
  inset: number;
}

/** A word or character that is animated separately. `y` is the top of its line. */
interface FillerTextToken extends Point {
  text: string;
  width: number;
}

interface FillerTextLayout {
  center: Point;
  boxWidth: number;
  font: string;
  fontSize: number;
  textColor: string;
  textAlign: HorizontalAlignment;
  direction: 'ltr' | 'rtl';
  lines: string[];
  lineHeight: number;
  /** Horizontal position at which the lines are aligned. */
  textX: number;
  /** Top of the first line. */
  startY: number;
  /**
   * Widest line allowed when the layer has no width of its own, and the upper limit for a width
   * that it does have.
   */
  maxTextWidth: number;
  /** Words or characters in the order in which they appear, without whitespace. */
  tokens: FillerTextToken[];
}

/**
 * The margin is at most half the shorter side, so opposite margins can't cross. On 1920 × 1080, a
 * padding of 700 becomes 540.
 */
export const getTitleCardArea = ({ padding }: FillerBlock, { width, height }: Size): TitleCardArea => ({
  width,
  height,
  inset: clamp(padding ?? TITLE_CARD_DEFAULTS.padding, 0, Math.floor(Math.min(width, height) / 2)),
});

/**
 * Returns a box's centre along one axis: at the given fraction, or by its alignment. A box that is too large is
 * centred.
 */
const placeCenter = (
  space: number,
  inset: number,
  size: number,
  position: number | undefined,
  side: string,
): number => {
  // Range in which the centre keeps the whole box inside the margins. With a space of 1000, an
  // inset of 24 and a size of 200, it runs from 124 to 876, so a position of 0.05 gives 124
  // instead of 50.
  const [lowest, highest] = [inset + size / 2, space - inset - size / 2];
  // Has to come before the clamp, whose limits would be reversed. A size of 980 in the example
  // above gives 514 and 486.
  if (highest < lowest) return space / 2;
  if (isFiniteNumber(position)) return clamp(position * space, lowest, highest);
  if (side === 'left' || side === 'top') return lowest;
  return side === 'right' || side === 'bottom' ? highest : space / 2;
};

/** Wraps a text at spaces. A word that is wider than a line isn't split. */
const wrapWords = (text: string, wrapWidth: number, measure: (text: string) => number): string[] =>
  text.split(/\r?\n/).flatMap((paragraph) => {
    const lines: string[] = [];
    for (const word of paragraph.trim().split(/\s+/)) {
      for (const [index, piece] of splitAtLineBreaks(word).entries()) {
        // Only the first piece of a word follows a space; later pieces continue the word directly.
        // Before the first line exists, this text starts with "undefined", but the length check
        // below keeps it from being used.
        const longer = `${lines.at(-1)}${index === 0 ? ' ' : ''}${piece}`;
        if (lines.length > 0 && measure(longer) <= wrapWidth) lines[lines.length - 1] = longer;
        else lines.push(piece);
      }
    }
    return lines;
  });

/** Measures and wraps a text layer. Changes the context's font. */
export const layoutFillerText = (
  context: DrawingContext,
  layer: FillerTextLayer,
  area: TitleCardArea,
): FillerTextLayout => {
  const fontSize = normalizeTextFontSize(layer.fontSize, TITLE_CARD_DEFAULTS.fontSize);
  const fontWeight = clamp(Math.round(layer.fontWeight ?? TITLE_CARD_DEFAULTS.fontWeight), 100, 900);
  const font = buildFont(normalizeTextFontFamilyName(layer.fontFamily), fontWeight, fontSize);
  // Must be set before the first measurement, since `measureText` uses the context's current font.
  context.font = font;
  const measure = (text: string) => context.measureText(text).width;

  // The minimum wins on tiny canvases: a width of 100 with an inset of 24 leaves 52, but 80 is
  // used. It also keeps the upper limit above the narrowest box in the clamps below.
  const maxTextWidth = Math.max(NARROWEST_TEXT_AREA, area.width - 2 * area.inset);
  const ownWidth = isFiniteNumber(layer.width)
    ? clamp(Math.round(layer.width), NARROWEST_TEXT_BOX, maxTextWidth)
    : null;
  const text = layer.text?.trim() ? layer.text : TITLE_CARD_DEFAULTS.text;
  const lines = wrapWords(text, ownWidth ?? maxTextWidth, measure);
  const isFromRight = isRightToLeft(text);
  const lineWidths = lines.map(measure);
  // Without a width of its own, the box fits the longest line. A word that is wider than the limit
  // sticks out of the box.
  const boxWidth = ownWidth ?? clamp(Math.max(...lineWidths) + TEXT_SLACK, NARROWEST_TEXT_BOX, maxTextWidth);
  // The fixed 4 pixels matter for small fonts: size 48 gives 58, while size 12 gives 16 instead of
  // 14.
  const lineHeight = Math.max(Math.round(1.2 * fontSize), fontSize + 4);
  const blockHeight = lines.length * lineHeight;
  const center = {
    x: placeCenter(area.width, area.inset, boxWidth, layer.positionX, layer.horizontalAlignment),
    y: placeCenter(area.height, area.inset, blockHeight, layer.positionY, layer.verticalAlignment),
  };

  const textAlign = normalizeTextAlign(layer.textAlign);
  // A box 200 wide around 500 gives 400, 500 or 600 for left, centre and right.
  const textX = center.x + (anchors[textAlign] - 0.5) * boxWidth;
  const startY = center.y - blockHeight / 2;
  const { unit } = resolveTextAnimationSettings(layer.animation, layer.animationSettings, layer.animationDuration);
  const tokens: FillerTextToken[] = [];
  for (const [index, line] of lines.entries()) {
    const pieces = splitTextForAnimation(line, unit).map((piece) => ({ ...piece, x: 0, width: measure(piece.text) }));
    let x = textX - anchors[textAlign] * lineWidths[index]!;
    for (const place of orderFromLeft(
      pieces.map((piece) => piece.text),
      isFromRight,
    )) {
      // Positions add up from left to right, while `pieces` keeps the reading order, which the
      // tokens then inherit. Whitespace has to advance `x` as well, although it is dropped below.
      pieces[place]!.x = x;
      x += pieces[place]!.width;
    }
    for (const { text: piece, isWhitespace, x: left, width } of pieces) {
      if (!isWhitespace) tokens.push({ text: piece, x: left, y: startY + index * lineHeight, width });
    }
  }
  const textColor = hexToRgba(layer.color, layer.opacity ?? 100);
  return {
    center,
    boxWidth,
    font,
    fontSize,
    textColor,
    textAlign,
    direction: isFromRight ? 'rtl' : 'ltr',
    lines,
    lineHeight,
    textX,
    startY,
    maxTextWidth,
    tokens,
  };
};

/**
 * Sides are at least 1 pixel. The shared placement returns centres, so half the size is subtracted
 * to get the top left corner.
 */
export const layoutFillerImage = (layer: FillerImageLayer, area: TitleCardArea): Rectangle => {
  const width = Math.max(1, layer.width ?? TITLE_CARD_DEFAULTS.imageSize);
  const height = Math.max(1, layer.height ?? TITLE_CARD_DEFAULTS.imageSize);
  // A position counts only if both coordinates are valid; otherwise both axes follow the
  // alignment. In text layers, each axis is decided separately.
  const position = isFiniteNumber(layer.positionX) && isFiniteNumber(layer.positionY) ? layer : null;
  return {
    x: placeCenter(area.width, area.inset, width, position?.positionX, layer.horizontalAlignment) - width / 2,
    y: placeCenter(area.height, area.inset, height, position?.positionY, layer.verticalAlignment) - height / 2,
    width,
    height,
  };
};
