import type { SubtitleCaption, SubtitlePreset } from '#contracts/project/subtitles';
import { isFiniteNumber } from '../base/numbers';
import {
  getSubtitleMetrics,
  measureSpacedText,
  SUBTITLE_REFERENCE_HEIGHT,
  type SubtitleMetrics,
} from './subtitle-layout';
import { getMeasurer } from './text-layout';

/** The least room at each side of a caption, in pixels of the reference height. */
const SIDE_MARGIN = 20;

interface Fit {
  inputs: readonly unknown[];
  preset: SubtitlePreset;
}

let lastFit: Fit | undefined;
let wordWidths = { key: '', byText: new Map<string, number>() };

/** By how much a caption has to shrink at least: until it fits on one line, on two, or at worst in the frame. */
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
  // Each edit asks this of every caption, so it makes no further lists.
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

/** The style, with a font that is small enough for every caption of the video to lie inside a frame of this shape. */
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
  // It differs once the font has arrived.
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
