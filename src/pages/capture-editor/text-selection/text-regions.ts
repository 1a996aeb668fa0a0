/** Recognised words on the screenshot: selecting them with a gesture, and joining them into text. */
import type { Point, Rectangle, Size } from '#contracts/base/geometry';
import type { OcrTextRegion } from '#contracts/capture/screenshot';
import type { CaptureManifest } from '#contracts/project/capture-manifest';
import { clamp } from '#render-model/base/numbers';
import { hasArea } from '#render-model/base/rounded-rectangle';
import { FULL_CROP_REGION } from '#render-model/frame/canvas-crop';
import { isRightToLeft, orderFromLeft } from '#render-model/text/text-direction';
import { mapRectBetweenRects, rectBetween, rectsTouch, rectToPixels } from '#shared/boxes/unit-geometry.ts';
import { listShownTexts } from '../document/framing';
import type { CaptureCanvasMetrics } from '../geometry/canvas-metrics';
import { resolveTextLayerBox } from '../geometry/text-geometry';

export interface MappedTextRegion {
  /** Index in the result of the text recognition. Identifies the word in the selection. */
  index: number;
  text: string;
  /** Visible part of the word, in fractions of the displayed screenshot. */
  box: Rectangle;
  line: number | undefined;
}

interface Visibility {
  covers: readonly Rectangle[];
  area: Rectangle;
}

/**
 * Returns the layers that hide words. Their boxes are fractions of the canvas. Numbered markers are left out, because
 * they point at words.
 */
const listCovers = (document: CaptureManifest, metrics: CaptureCanvasMetrics): Rectangle[] => [
  ...document.blurOverlays,
  ...document.imageOverlays,
  ...document.shapeOverlays.filter(({ kind, fillColor }) => fillColor && kind !== 'numbered'),
  ...listShownTexts(document)
    .filter(({ backgroundEnabled }) => backgroundEnabled)
    .map((text) => resolveTextLayerBox(text, metrics)),
];

/** Whether a cover hides part of a word. One that only touches the word's upper or lower edge lies on the next line. */
const hides = (cover: Rectangle, { y, height, ...word }: Rectangle): boolean =>
  rectsTouch(cover, { ...word, y: y + height / 4, height: height / 2 });

/** Returns the part of a rectangle that lies inside an area. It has no size if there is none. */
function clipRect({ x, y, width, height }: Rectangle, area: Rectangle): Rectangle {
  const clip = (point: Point) => ({
    x: clamp(point.x, area.x, area.x + area.width),
    y: clamp(point.y, area.y, area.y + area.height),
  });
  return rectBetween(clip({ x, y }), clip({ x: x + width, y: y + height }));
}

/** Returns what hides words and the area in which they are visible, in fractions of the displayed screenshot. */
export function resolveVisibility(document: CaptureManifest, metrics: CaptureCanvasMetrics): Visibility {
  const toImage = (box: Rectangle) => mapRectBetweenRects(box, metrics.imageRect, FULL_CROP_REGION);
  return {
    covers: listCovers(document, metrics).map(toImage),
    area: clipRect(toImage(document.canvasCropRegion ?? FULL_CROP_REGION), FULL_CROP_REGION),
  };
}

/**
 * Maps words to the visible part of the screenshot. Words that are cropped away or covered are left out, and those that
 * a crop cuts stay complete.
 */
export const mapTextRegions = (
  regions: readonly OcrTextRegion[],
  pngSize: Size,
  visible: Rectangle,
  { covers, area }: Visibility = { covers: [], area: FULL_CROP_REGION },
) =>
  regions.flatMap(({ text, bounds, line }, index): MappedTextRegion[] => {
    const word = mapRectBetweenRects(rectToPixels(bounds, pngSize), visible, FULL_CROP_REGION);
    const box = clipRect(word, area);
    // Compares the covers with the whole word, because its text would include a covered part that a crop has cut off.
    return hasArea(box) && !covers.some((cover) => hides(cover, word)) ? [{ index, text, box, line }] : [];
  });

const lineKeyOf = ({ line, index }: MappedTextRegion) => (typeof line === 'number' ? line : `alone:${index}`);

/** Groups words into lines, each from left to right. The lines are in the order of their first words in the list. */
function groupOcrLines(regions: readonly MappedTextRegion[]): MappedTextRegion[][] {
  const lines = new Map<number | string, MappedTextRegion[]>();
  for (const region of regions) lines.set(lineKeyOf(region), [...(lines.get(lineKeyOf(region)) ?? []), region]);
  return [...lines.values()].map((line) => line.sort((a, b) => a.box.x - b.box.x));
}

/**
 * Joins the words of a line, which are given from left to right, in reading order. Most of the words decide in which
 * direction the line is read.
 */
function joinWords(words: readonly string[]): string {
  const pieces = words.filter(Boolean).flatMap((word, index) => (index === 0 ? [word] : [' ', word]));
  const fromRight = words.filter(isRightToLeft);
  const isLineRightToLeft =
    fromRight.length > 0 && 2 * fromRight.length >= words.filter((word) => /\p{L}/u.test(word)).length;
  return orderFromLeft(pieces, isLineRightToLeft)
    .map((index) => pieces[index])
    .join('');
}

export const joinOcrText = (regions: readonly MappedTextRegion[]): string =>
  groupOcrLines(regions)
    .map((line) => joinWords(line.map(({ text }) => text.trim())))
    .filter(Boolean)
    .join('\n');

/** Returns the indexes of the words that a rectangle touches, or of all words in the touched lines. */
export function pickRegions(regions: readonly MappedTextRegion[], area: Rectangle, unit: 'word' | 'line'): number[] {
  const touched = regions.filter(({ box }) => rectsTouch(box, area));
  const lines = new Set(touched.map(lineKeyOf));
  return (unit === 'word' ? touched : regions.filter((region) => lines.has(lineKeyOf(region)))).map(
    ({ index }) => index,
  );
}
