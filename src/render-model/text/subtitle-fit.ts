import type { Size } from '#contracts/base/geometry';
import type { SubtitleCaption, SubtitlePreset } from '#contracts/project/subtitles';
import { clamp } from '../base/numbers';
import { EXPORT_RESOLUTION_WIDTHS } from '../frame/export-resolutions';
import { getSubtitleMetrics, measureSpacedText, SUBTITLE_REFERENCE_HEIGHT } from './subtitle-layout';
import { getMeasurer } from './text-layout';

/** Minimum margin at each side of a caption, in pixels of a frame with a height of 1080. */
const SIDE_MARGIN = 20;

/** Measures captions of one style against one frame, in pixels of a frame with a height of 1080. */
export interface CaptionRuler {
  measure(text: string): number;
  /**
   * Returns the style's font size, or the largest smaller one at which a caption of words with these widths fits into the
   * frame. As in the drawing, lines break after half of the words, or anywhere if both lines then fit into `widestLine`.
   */
  findFontSize(wordWidths: readonly number[], widestLine?: number): number;
}

let lastRuler: { inputs: readonly unknown[]; ruler: CaptionRuler } | undefined;
let lastFit: { inputs: readonly unknown[]; preset: SubtitlePreset } | undefined;
let wordWidths = { key: '', byText: new Map<string, number>() };

const isSameInput = (inputs: readonly unknown[]) => (input: unknown, index: number) => input === inputs[index];

const getFrameWidth = ({ width, height }: Size): number =>
  (SUBTITLE_REFERENCE_HEIGHT * width) / height - 2 * SIDE_MARGIN;

/**
 * Returns the largest rounding error of the font size, in pixels of a frame with a height of 1080. Each export rounds
 * the size to whole pixels.
 */
function getRoundingError({ width, height }: Size): number {
  const smallestExport = (EXPORT_RESOLUTION_WIDTHS['720p'] * height) / Math.max(width, height);
  return (0.5 * SUBTITLE_REFERENCE_HEIGHT) / Math.min(height, smallestExport);
}

/**
 * Returns a ruler for captions of this style in this frame, and the same one until font or frame change. Returns null
 * if text can't be measured or the frame has no room.
 */
export function getCaptionRuler(preset: SubtitlePreset, canvas: Size): CaptionRuler | null {
  const measurer = getMeasurer();
  const frameWidth = getFrameWidth(canvas);
  if (!measurer || !(frameWidth > 0)) return null;
  const { font, letterSpacing } = getSubtitleMetrics(preset, SUBTITLE_REFERENCE_HEIGHT);
  measurer.font = font;
  // Identifies the caption style. Includes the width of a sample text, which changes when the font has loaded.
  const style = [font, letterSpacing, preset.uppercase, measurer.measureText('Ay').width];
  const inputs = [...style, preset.fontSize, canvas.width, canvas.height];
  if (lastRuler?.inputs.every(isSameInput(inputs))) return lastRuler.ruler;

  const key = JSON.stringify(style);
  if (wordWidths.key !== key) wordWidths = { key, byText: new Map() };
  const { byText } = wordWidths;
  const measure = (text: string): number => {
    let width = byText.get(text);
    if (width === undefined) {
      measurer.font = font;
      width = measureSpacedText(measurer, preset.uppercase ? text.toUpperCase() : text, letterSpacing);
      byText.set(text, width);
    }
    return width;
  };
  const spaceWidth = measure(' ');
  const roundingError = getRoundingError(canvas);

  const ruler: CaptionRuler = {
    measure,
    // Runs for every caption at each edit, so it allocates no lists.
    findFontSize(widths, widestLine = 0) {
      const count = widths.length;
      let whole = (count - 1) * spaceWidth;
      for (const width of widths) whole += width;
      let [evenest, middle, first] = [whole, whole, -spaceWidth];
      for (let split = 1; split < count; split++) {
        first += widths[split - 1]! + spaceWidth;
        const longerLine = Math.max(first, whole - first - spaceWidth);
        evenest = Math.min(evenest, longerLine);
        if (split === Math.ceil(count / 2)) middle = longerLine;
      }
      const scale = Math.max(widestLine / evenest, frameWidth / middle);
      return clamp(Math.floor(preset.fontSize * scale - roundingError), 1, preset.fontSize);
    },
  };
  lastRuler = { inputs, ruler };
  return ruler;
}

/** Returns the style with a font small enough for all captions of the video to fit into their frame. */
export const fitSubtitlePreset = (
  captions: readonly SubtitleCaption[],
  preset: SubtitlePreset,
  canvas: Size,
): SubtitlePreset => {
  const ruler = captions.length > 0 && getCaptionRuler(preset, canvas);
  if (!ruler) return preset;
  const inputs = [captions, preset, ruler];
  if (!lastFit?.inputs.every(isSameInput(inputs))) {
    const maxWidth = Math.min(preset.maxWidth, getFrameWidth(canvas));
    let { fontSize } = preset;
    for (const { lines } of captions) {
      const widths: number[] = [];
      for (const line of lines) {
        for (const { text } of line) if (text) widths.push(ruler.measure(text));
      }
      if (widths.length > 0) fontSize = Math.min(fontSize, ruler.findFontSize(widths, maxWidth));
    }
    const isFitting = fontSize === preset.fontSize && maxWidth === preset.maxWidth;
    lastFit = { inputs, preset: isFitting ? preset : { ...preset, maxWidth, fontSize } };
  }
  return lastFit.preset;
};
