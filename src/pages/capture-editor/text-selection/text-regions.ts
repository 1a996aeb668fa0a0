/** Recognised words on the screenshot: selecting them with a gesture, and joining them into text. */
import type { Rectangle, Size } from '#contracts/base/geometry';
import type { OcrTextRegion } from '#contracts/capture/screenshot';
import type { CaptureManifest } from '#contracts/project/capture-manifest';
import { hasArea } from '#render-model/base/rounded-rectangle';
import { FULL_CROP_REGION } from '#render-model/frame/canvas-crop';
import { isRightToLeft, orderFromLeft } from '#render-model/text/text-direction';
import { clampPoint, mapRectBetweenRects, rectBetween, rectsTouch, rectToPixels } from '#shared/boxes/unit-geometry.ts';

export interface MappedTextRegion {
  /** Index in the result of the text recognition. Identifies the word in the selection. */
  index: number;
  text: string;
  /** Visible part of the word, in fractions of the displayed screenshot. */
  box: Rectangle;
  line: number | undefined;
}

/**
 * Returns the layers that hide words. Their boxes are fractions of the canvas. Numbered markers are left out, because
 * they point at words.
 */
export const listCovers = ({ blurOverlays, imageOverlays, shapeOverlays }: CaptureManifest): Rectangle[] => [
  ...blurOverlays,
  ...imageOverlays,
  ...shapeOverlays.filter(({ kind, fillColor }) => fillColor && kind !== 'numbered'),
];

/** Whether a cover hides part of a word. One that only touches the word's upper or lower edge lies on the next line. */
const hides = (cover: Rectangle, { y, height, ...word }: Rectangle): boolean =>
  rectsTouch(cover, { ...word, y: y + height / 4, height: height / 2 });

/**
 * Maps words to the visible part of the screenshot. Words that are cropped away or covered are left out, and those that
 * the crop cuts stay complete. Covers are fractions of the displayed screenshot.
 */
export const mapTextRegions = (
  regions: readonly OcrTextRegion[],
  pngSize: Size,
  visible: Rectangle,
  covers: readonly Rectangle[] = [],
) =>
  regions.flatMap(({ text, bounds, line }, index): MappedTextRegion[] => {
    const { x, y, width, height } = mapRectBetweenRects(rectToPixels(bounds, pngSize), visible, FULL_CROP_REGION);
    const box = rectBetween(clampPoint({ x, y }), clampPoint({ x: x + width, y: y + height }));
    return hasArea(box) && !covers.some((cover) => hides(cover, box)) ? [{ index, text, box, line }] : [];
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
