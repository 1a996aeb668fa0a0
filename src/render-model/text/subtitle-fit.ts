import type { SubtitleCaption, SubtitlePreset } from '#contracts/project/subtitles';
import { isFiniteNumber } from '../base/numbers';
import {
  getSubtitleMetrics,
  measureSpacedText,
  SUBTITLE_REFERENCE_HEIGHT,
  type SubtitleMetrics,
} from './subtitle-layout';
import { getMeasurer } from './text-layout';

/** Minimum margin at each side of a caption, in pixels of the reference height. */
const SIDE_MARGIN = 20;

interface Fit {
  inputs: readonly unknown[];
  preset: SubtitlePreset;
}

let lastFit: Fit | undefined;
let wordWidths = { key: '', byText: new Map<string, number>() };

/**
 * Returns how much a caption's font must shrink so that it fits on one line, on two lines, or at least in the frame.
 */
const findFactor = (
  widths: readonly number[],
  spaceWidth: number,
  { widestLine, frameWidth }: { widestLine: number; frameWidth: number },
): number => {
  const sum = (words: readonly number[]) =>
    words.reduce((total, width) => total + width, Math.max(0, words.length - 1) * spaceWidth);
  const whole = sum(widths);
  if (whole <= widestLine) return 1;
  const getLongerLine = (split: number) => Math.max(sum(widths.slice(0, split)), sum(widths.slice(split)));
  const evenest = Math.min(whole, ...widths.slice(1).map((_, index) => getLongerLine(index + 1)));
  return Math.min(1, Math.max(widestLine / evenest, frameWidth / getLongerLine(Math.ceil(widths.length / 2))));
};

const shrinkToFit = (
  captions: readonly SubtitleCaption[],
  preset: SubtitlePreset,
  frameWidth: number,
  metrics: SubtitleMetrics,
  measure: (text: string) => number,
): SubtitlePreset => {
  const widestLine = Math.min(metrics.widestLine, frameWidth);
  const spaceWidth = measure(' ');
  let factor = 1;
  // Runs for every caption at each edit, so it allocates no further lists.
  for (const { lines } of captions) {
    const widths: number[] = [];
    for (const line of lines) {
      for (const { text } of line) if (text) widths.push(measure(text));
    }
    factor = Math.min(factor, findFactor(widths, spaceWidth, { widestLine, frameWidth }));
  }
  if (!isFiniteNumber(factor) || (factor === 1 && widestLine === preset.maxWidth)) return preset;
  return { ...preset, maxWidth: widestLine, fontSize: Math.max(1, Math.floor(preset.fontSize * factor)) };
};

/** Returns the style with a font small enough for all captions of the video to fit into a frame of this shape. */
export const fitSubtitlePreset = (
  captions: readonly SubtitleCaption[],
  preset: SubtitlePreset,
  aspectRatio: number,
): SubtitlePreset => {
  const measurer = getMeasurer();
  const frameWidth = SUBTITLE_REFERENCE_HEIGHT * aspectRatio - 2 * SIDE_MARGIN;
  if (!measurer || captions.length === 0 || !(frameWidth > 0)) return preset;
  const metrics = getSubtitleMetrics(preset, SUBTITLE_REFERENCE_HEIGHT);
  const { font, letterSpacing } = metrics;
  measurer.font = font;
  // Part of the cache key, because the width changes when the font has loaded.
  const fontWidth = measurer.measureText('Ay').width;
  const inputs = [captions, preset, frameWidth, fontWidth];
  if (!lastFit?.inputs.every((input, index) => input === inputs[index])) {
    const key = JSON.stringify([font, letterSpacing, fontWidth, preset.uppercase]);
    if (wordWidths.key !== key) wordWidths = { key, byText: new Map() };
    const { byText } = wordWidths;
    const measure = (text: string): number => {
      let width = byText.get(text);
      if (width === undefined) {
        width = measureSpacedText(measurer, preset.uppercase ? text.toUpperCase() : text, letterSpacing);
        byText.set(text, width);
      }
      return width;
    };
    lastFit = { inputs, preset: shrinkToFit(captions, preset, frameWidth, metrics, measure) };
  }
  return lastFit.preset;
};
