import type { SubtitlePreset, SubtitleWord } from '#contracts/project/subtitles';
import type { DrawingContext } from '../base/canvas';
import { isFiniteNumber } from '../base/numbers';
import { hasJoinedLetters, splitCharacters } from './text-characters';
import { isRightToLeft } from './text-direction';

export const SUBTITLE_REFERENCE_HEIGHT = 1080;
const MOST_LAYOUTS = 16;

/** A caption style in pixels of one frame. */
export interface SubtitleMetrics {
  /** Factor for the style's lengths, which are set for a frame with a height of 1080. */
  scale: number;
  font: string;
  fontSize: number;
  lineDistance: number;
  outlineWidth: number;
  widestLine: number;
  letterSpacing: number;
}

/** A word in the layout. It has no times, because a word's times can change while its layout stays cached. */
interface PlacedWord {
  index: number;
  /** The parts to draw: the whole word, or its characters if there is letter spacing. */
  pieces: { text: string; x: number }[];
  width: number;
}

export interface SubtitleLayout {
  lines: { words: PlacedWord[]; width: number }[];
  spaceWidth: number;
  ascent: number;
  descent: number;
}

const layouts = new Map<string, SubtitleLayout>();

export const getSubtitleMetrics = (preset: SubtitlePreset, frameHeight: number): SubtitleMetrics => {
  const scale = frameHeight / SUBTITLE_REFERENCE_HEIGHT;
  const fontSize = Math.round(preset.fontSize * scale);
  const family = preset.fontFamily ? `"${preset.fontFamily.replace(/["\\]/g, '')}", ` : '';
  return {
    scale,
    font: `${preset.fontWeight ?? 700} ${fontSize}px ${family}Inter, Arial, sans-serif`,
    fontSize,
    lineDistance: fontSize * preset.lineHeight,
    outlineWidth: Math.max(1, Math.round(preset.strokeWidth * scale)),
    widestLine: preset.maxWidth * scale,
    letterSpacing: fontSize * preset.letterSpacing,
  };
};

/** Returns the parts of a text and its width, including the spacing after each part. */
const placeSpacedText = (context: DrawingContext, text: string, letterSpacing: number): Omit<PlacedWord, 'index'> => {
  let width = 0;
  const isDrawnWhole = letterSpacing === 0 || hasJoinedLetters(text) || isRightToLeft(text);
  const pieces = (isDrawnWhole ? [text] : splitCharacters(text)).map((piece) => {
    const x = width;
    width += context.measureText(piece).width + letterSpacing;
    return { text: piece, x };
  });
  return { pieces, width };
};

export const measureSpacedText = (context: DrawingContext, text: string, letterSpacing: number): number =>
  placeSpacedText(context, text, letterSpacing).width;

const sumWidths = (words: readonly PlacedWord[], spaceWidth: number): number =>
  words.reduce((sum, { width }) => sum + width, Math.max(0, words.length - 1) * spaceWidth);

/**
 * Returns the index of the second line's first word: the most even split in which both lines fit, or else the middle.
 */
const findSplit = (words: readonly PlacedWord[], spaceWidth: number, widestLine: number): number => {
  let best = { split: Math.ceil(words.length / 2), difference: Number.POSITIVE_INFINITY };
  for (let split = 1; split < words.length; split++) {
    const first = sumWidths(words.slice(0, split), spaceWidth);
    const second = sumWidths(words.slice(split), spaceWidth);
    const difference = Math.abs(first - second);
    if (Math.max(first, second) <= widestLine && difference < best.difference) best = { split, difference };
  }
  return best.split;
};

const layOut = (
  context: DrawingContext,
  words: readonly SubtitleWord[],
  { widestLine, letterSpacing, fontSize }: SubtitleMetrics,
  uppercase: boolean,
  spaceWidth: number,
): SubtitleLayout => {
  const placed = words.map(({ text }, index): PlacedWord => {
    return { index, ...placeSpacedText(context, uppercase ? text.toUpperCase() : text, letterSpacing) };
  });
  const split = sumWidths(placed, spaceWidth) <= widestLine ? 0 : findSplit(placed, spaceWidth, widestLine);
  const lines = split > 0 ? [placed.slice(0, split), placed.slice(split)] : [placed];
  const { fontBoundingBoxAscent, fontBoundingBoxDescent } = context.measureText('Ay');
  return {
    spaceWidth,
    // The widths of the lines exclude the letter spacing after the last character.
    lines: lines
      .filter((line) => line.length > 0)
      .map((line) => ({ words: line, width: sumWidths(line, spaceWidth) - letterSpacing })),
    ascent: isFiniteNumber(fontBoundingBoxAscent) ? fontBoundingBoxAscent : 0.8 * fontSize,
    descent: isFiniteNumber(fontBoundingBoxDescent) ? fontBoundingBoxDescent : 0.2 * fontSize,
  };
};

/** Arranges a caption's words on one or two lines. The context's font must be set. */
export const getSubtitleLayout = (
  context: DrawingContext,
  words: readonly SubtitleWord[],
  metrics: SubtitleMetrics,
  uppercase: boolean,
): SubtitleLayout => {
  const { font, widestLine, letterSpacing } = metrics;
  // Width of a space. It is part of the cache key, because it changes when the font has loaded.
  const spaceWidth = measureSpacedText(context, ' ', letterSpacing);
  const texts = words.flatMap(({ id, text }) => [id, text]);
  const key = JSON.stringify([font, widestLine, spaceWidth, letterSpacing, uppercase, ...texts]);
  let layout = layouts.get(key);
  if (!layout) {
    layout = layOut(context, words, metrics, uppercase, spaceWidth);
    layouts.set(key, layout);
    if (layouts.size > MOST_LAYOUTS) layouts.delete(layouts.keys().next().value!);
  }
  return layout;
};
