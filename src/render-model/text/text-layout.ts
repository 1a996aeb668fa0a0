/*
 * Turns text, a font and a wrap width into lines plus the numbers that place them, and brings
 * stored text settings into valid ranges. `layoutTextBlock` builds the font string, sets it on one
 * measuring context shared by the whole module, wraps each paragraph, and takes line metrics from
 * that same context. The font has to be set before any width is measured, because the context
 * keeps whichever font came last. Without a canvas, widths and heights are estimated from the font
 * size.
 */
import {
  HORIZONTAL_ALIGNMENTS,
  type HorizontalAlignment,
  VERTICAL_ALIGNMENTS,
  type VerticalAlignment,
} from '#contracts/base/geometry';
import { isOneOf } from '#contracts/base/is-one-of';
import { createScratchCanvas, type DrawingContext, getDrawingContext } from '../base/canvas';
import { clamp, isFiniteNumber } from '../base/numbers';
import { splitCharacters } from './text-characters';
import { DEFAULT_TEXT_FONT_FAMILY } from './text-fonts';

export const MIN_TEXT_FONT_SIZE = 12;
export const MAX_TEXT_FONT_SIZE = 240;
export const TEXT_FONT_SIZE_OPTIONS: readonly number[] = [16, 20, 24, 32, 40, 48, 56, 64, 72, 84, 96];
export const TEXT_FONT_WEIGHT_OPTIONS: readonly { label: string; value: number }[] = [
  { label: 'Thin', value: 100 },
  { label: 'Light', value: 300 },
  { label: 'Regular', value: 400 },
  { label: 'Medium', value: 500 },
  { label: 'Semibold', value: 600 },
  { label: 'Bold', value: 700 },
  { label: 'Black', value: 900 },
];

/** Average width of a character in multiples of the font size, for platforms without a canvas. */
const ESTIMATED_CHARACTER_WIDTH = 0.56;

export interface TextBlockLayout {
  /** Value for the `font` property of a canvas. */
  font: string;
  fontSize: number;
  lines: string[];
  lineHeight: number;
  /** Distance from a line's top to its baseline. */
  baselineOffset: number;
  blockHeight: number;
  /**
   * Width of the widest line after wrapping, without padding.
   */
  naturalWidth: number;
}

export const normalizeTextAlign = (value: unknown): HorizontalAlignment =>
  isOneOf(HORIZONTAL_ALIGNMENTS, value) ? value : 'center';

export const normalizeTextVerticalAlignment = (value: unknown): VerticalAlignment =>
  isOneOf(VERTICAL_ALIGNMENTS, value) ? value : 'middle';

/** Returns the family's name without quotes. Unknown families are kept. */
export const normalizeTextFontFamilyName = (value: string | null | undefined): string =>
  (value?.trim() || DEFAULT_TEXT_FONT_FAMILY).replace(/['"]/g, '');

/**
 * Rounds before clamping, so 11.6 becomes 12 and 300 becomes 240. A missing size sends the
 * fallback through the same steps, while NaN or infinity returns the fallback untouched.
 */
export const normalizeTextFontSize = (value: number | null | undefined, fallback: number): number => {
  const size = Math.round(value ?? fallback);
  return isFiniteNumber(size) ? clamp(size, MIN_TEXT_FONT_SIZE, MAX_TEXT_FONT_SIZE) : fallback;
};

/**
 * Only exact matches with an option count after rounding: 600.4 gives 600, but 650 gives the
 * fallback, which isn't checked itself.
 */
export const normalizeTextFontWeight = (value: number | null | undefined, fallback = 400): number => {
  const weight = Math.round(value ?? fallback);
  return TEXT_FONT_WEIGHT_OPTIONS.some((option) => option.value === weight) ? weight : fallback;
};

/**
 * Opacity is in percent. A stored 0 stays 0, since `??` replaces only null and undefined.
 */
export const normalizeTextOpacity = (value: number | null | undefined): number => {
  const opacity = Math.round(value ?? 100);
  return isFiniteNumber(opacity) ? clamp(opacity, 0, 100) : 100;
};

/**
 * Undefined means not tried yet, and null means that there is no context. Keeping them apart stops
 * a failed creation from being repeated for each text.
 */
let sharedMeasurer: DrawingContext | null | undefined;

/** Returns the shared context for measuring text in this page or worker. */
export const getMeasurer = (): DrawingContext | null => {
  if (sharedMeasurer === undefined) {
    // One pixel is enough, because the canvas is only used to measure.
    const canvas = createScratchCanvas(1, 1);
    sharedMeasurer = canvas && getDrawingContext(canvas);
  }
  return sharedMeasurer;
};

/**
 * Quotes and backslashes are removed from the name because they would break the quoted string. A
 * canvas ignores a font that it can't parse and keeps the previous one.
 */
export const buildFont = (family: string, weight: number, size: number): string => {
  const families =
    family === DEFAULT_TEXT_FONT_FAMILY
      ? '"Inter Variable", Inter, Arial, sans-serif'
      : `"${family.replace(/["\\]/g, '')}", Arial, sans-serif`;
  return `${weight} ${size}px ${families}`;
};

type MeasureWidth = (text: string) => number;

/** Splits a word that is wider than a line. */
const breakWord = (word: string, wrapWidth: number, measureWidth: MeasureWidth): string[] => {
  if (measureWidth(word) <= wrapWidth) return [word];
  const pieces: string[] = [];
  let piece = '';
  for (const character of splitCharacters(word)) {
    // The check for a non-empty piece lets a character wider than the line stand alone instead of
    // adding an empty piece before it. With characters of 10 pixels and a width of 25, "abcde"
    // becomes "ab", "cd", "e".
    if (piece && measureWidth(piece + character) > wrapWidth) {
      pieces.push(piece);
      piece = character;
    } else {
      piece += character;
    }
  }
  return [...pieces, piece];
};

/** Wraps a paragraph. Spaces at a line break are dropped, since they would shift centred and right-aligned lines. */
const wrapParagraph = (paragraph: string, wrapWidth: number, measureWidth: MeasureWidth): string[] => {
  const lines: string[] = [];
  let line = '';
  let spaces = '';
  for (const run of paragraph.match(/\s+|\S+/g) ?? []) {
    if (!run.trim()) {
      // Held back until the next word shows whether it stays on this line.
      spaces = run;
      continue;
    }
    for (const piece of breakWord(run, wrapWidth, measureWidth)) {
      // With characters of 10 pixels and a width of 50, "ab cd ef" keeps "ab cd" (50) and moves
      // "ef" down, because all three would need 80.
      if (line + spaces && measureWidth(line + spaces + piece) > wrapWidth) {
        lines.push(line);
        line = piece;
      } else {
        line += spaces + piece;
      }
      // Cleared after the first piece, so that no spaces get between the pieces of a broken word.
      spaces = '';
    }
  }
  // Trailing spaces stay if they fit. An empty paragraph gives one empty line, which keeps blank
  // lines in the block's height.
  return [...lines, measureWidth(line + spaces) > wrapWidth ? line : line + spaces];
};

const measureLine = (measurer: DrawingContext | null, fontSize: number): { ascent: number; descent: number } => {
  const metrics = measurer?.measureText('Hg');
  const ascent = metrics?.fontBoundingBoxAscent ?? Number.NaN;
  const descent = metrics?.fontBoundingBoxDescent ?? Number.NaN;
  // Missing metrics become NaN, which fails the comparison and leads to the estimate.
  return ascent + descent > 0 && isFiniteNumber(ascent + descent)
    ? { ascent, descent }
    : { ascent: 0.8 * fontSize, descent: 0.2 * fontSize };
};

/** Measures and wraps a text for a canvas. Sizes are in pixels of that canvas. */
export const layoutTextBlock = ({
  text,
  fontFamily,
  fontWeight,
  fontSize,
  wrapWidth,
  scale = 1,
}: {
  text: string;
  fontFamily: string;
  fontWeight: number;
  fontSize: number;
  wrapWidth: number;
  /** Scale of the canvas. It increases the minimum distance between lines. */
  scale?: number;
}): TextBlockLayout => {
  const font = buildFont(fontFamily, fontWeight, fontSize);
  const measurer = getMeasurer();
  if (measurer) measurer.font = font;
  const measureWidth: MeasureWidth = (line) =>
    measurer ? measurer.measureText(line).width : line.length * fontSize * ESTIMATED_CHARACTER_WIDTH;

  const lines = text.split(/\r?\n/).flatMap((paragraph) => wrapParagraph(paragraph, wrapWidth, measureWidth));
  // The larger value wins: a size of 48 gives max(58, 52) = 58, and a size of 12 gives max(14, 16)
  // = 16 at scale 1.
  const lineHeight = Math.max(Math.round(1.2 * fontSize), fontSize + 4 * scale);
  const { ascent, descent } = measureLine(measurer, fontSize);
  // The baseline offset centres ascent and descent in the line. With a line height of 58, an
  // ascent of 38.4 and a descent of 9.6, it is (58 - 48) / 2 + 38.4 = 43.4.
  return {
    font,
    fontSize,
    lines,
    lineHeight,
    baselineOffset: (lineHeight - (ascent + descent)) / 2 + ascent,
    blockHeight: lines.length * lineHeight,
    naturalWidth: Math.max(0, ...lines.map(measureWidth)),
  };
};
