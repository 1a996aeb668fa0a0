import type { HorizontalAlignment, Point, Rectangle, Size } from '#contracts/base/geometry';
import type { CaptureTextLayer } from '#contracts/project/capture-manifest';
import { hexToRgba } from '#render-model/base/colors';
import { clamp, isFiniteNumber } from '#render-model/base/numbers';
import {
  layoutTextBlock,
  normalizeTextAlign,
  normalizeTextFontFamilyName,
  normalizeTextFontSize,
  normalizeTextOpacity,
  normalizeTextVerticalAlignment,
} from '#render-model/text/text-layout';
import { centerOf, rectToFractions } from '#shared/boxes/unit-geometry.ts';
import { DEFAULT_CAPTURE_TEXT_LAYER } from '../document/capture-defaults';
import { type CaptureCanvasMetrics, naturalSizeOf } from './canvas-metrics';

const TEXT_BACKGROUND_HORIZONTAL_PADDING_RATIO = 4 / 3;
const NARROWEST_TEXT_PX = 40;
/** Additional width of a text that has no fixed width. */
const TEXT_SLACK_PX = 8;

const shares = { left: 0, top: 0, center: 0.5, middle: 0.5, right: 1, bottom: 1 };

/** Layout of a text layer, in pixels of the canvas. */
export interface CaptureTextLayout {
  /** Area of the text, including the padding of its background. */
  box: Rectangle;
  font: string;
  fontSize: number;
  color: string;
  textAlign: HorizontalAlignment;
  lines: readonly string[];
  lineHeight: number;
  /** Distance from the top of a line to its baseline. */
  baselineOffset: number;
  /** Horizontal position at which every line is anchored, according to `textAlign`. */
  textX: number;
  maxTextWidth: number;
  /** Null if the text has no background. */
  backgroundColor: string | null;
  backgroundRadius: number;
  backgroundPaddingX: number;
  backgroundPaddingY: number;
}

export const resolveTextDisplay = ({ text }: Pick<CaptureTextLayer, 'text'>): string =>
  text.trim() ? text : DEFAULT_CAPTURE_TEXT_LAYER.text;

const readLength = (value: number, fallback: number) => (isFiniteNumber(value) ? Math.max(0, value) : fallback);

/**
 * Limits the centre of a text block so that the block stays inside the available space. A block that is too large is
 * centred.
 */
const clampCenter = (center: number, size: number, room: number): number =>
  size > room ? room / 2 : clamp(center, size / 2, room - size / 2);

function placeBlock(size: number, room: number, position: number | undefined, alignmentShare: number): number {
  return clampCenter((isFiniteNumber(position) ? position : alignmentShare) * room, size, room) - size / 2;
}

/**
 * Lays out a text on the canvas at export scale 1. Exports scale the drawing, so that lines break at the same words.
 */
export function layoutTextOverlay(layer: CaptureTextLayer, canvas: Size): CaptureTextLayout {
  const defaults = DEFAULT_CAPTURE_TEXT_LAYER;
  const hasBackground = layer.backgroundEnabled === true;
  const paddingY = hasBackground ? readLength(layer.backgroundPadding, defaults.backgroundPadding) : 0;
  const paddingX = paddingY * TEXT_BACKGROUND_HORIZONTAL_PADDING_RATIO;
  const widest = Math.max(NARROWEST_TEXT_PX, canvas.width - 2 * paddingX);
  const fixedWidth = isFiniteNumber(layer.width) ? clamp(Math.round(layer.width), NARROWEST_TEXT_PX, widest) : null;
  const block = layoutTextBlock({
    text: resolveTextDisplay(layer),
    fontFamily: normalizeTextFontFamilyName(layer.fontFamily),
    fontWeight: isFiniteNumber(layer.fontWeight) ? clamp(Math.round(layer.fontWeight), 100, 900) : defaults.fontWeight,
    fontSize: normalizeTextFontSize(layer.fontSize, defaults.fontSize),
    wrapWidth: fixedWidth ?? widest,
  });
  const textWidth = fixedWidth ?? clamp(block.naturalWidth + TEXT_SLACK_PX, NARROWEST_TEXT_PX, widest);
  const [width, height] = [textWidth + 2 * paddingX, block.blockHeight + 2 * paddingY];
  const x = placeBlock(width, canvas.width, layer.positionX, shares[normalizeTextAlign(layer.horizontalAlignment)]);
  const verticalShare = shares[normalizeTextVerticalAlignment(layer.verticalAlignment)];
  const y = placeBlock(height, canvas.height, layer.positionY, verticalShare);
  const textAlign = normalizeTextAlign(layer.textAlign);
  return {
    box: { x, y, width, height },
    font: block.font,
    fontSize: block.fontSize,
    color: hexToRgba(layer.color, normalizeTextOpacity(layer.opacity)),
    textAlign,
    lines: block.lines,
    lineHeight: block.lineHeight,
    baselineOffset: block.baselineOffset,
    textX: x + paddingX + shares[textAlign] * textWidth,
    maxTextWidth: textWidth,
    backgroundColor: hasBackground
      ? hexToRgba(layer.backgroundColor, normalizeTextOpacity(layer.backgroundOpacity), defaults.backgroundColor)
      : null,
    backgroundRadius: Math.min(readLength(layer.backgroundRadius, defaults.backgroundRadius), width / 2, height / 2),
    backgroundPaddingX: paddingX,
    backgroundPaddingY: paddingY,
  };
}

const layouts = new WeakMap<CaptureTextLayer, { canvas: Size; layout: CaptureTextLayout }>();

/** Returns a text's layout, cached for each layer and canvas size. The font must be loaded before the first call. */
export function resolveTextLayout(layer: CaptureTextLayer, metrics: CaptureCanvasMetrics): CaptureTextLayout {
  const canvas = naturalSizeOf(metrics);
  const known = layouts.get(layer);
  if (known?.canvas.width === canvas.width && known.canvas.height === canvas.height) return known.layout;
  const layout = layoutTextOverlay(layer, canvas);
  layouts.set(layer, { canvas, layout });
  return layout;
}

/** Returns the area of a text, in fractions of the canvas. */
export const resolveTextLayerBox = (layer: CaptureTextLayer, metrics: CaptureCanvasMetrics): Rectangle =>
  rectToFractions(resolveTextLayout(layer, metrics).box, naturalSizeOf(metrics));

const ROUNDING_ERROR = 1e-9;

/**
 * Moves the middle of a text, which stays on the canvas. A direction in which the text doesn't move keeps its alignment, so
 * that a centred headline can be put lower and still follows the canvas.
 */
function moveTextCenter(layer: CaptureTextLayer, metrics: CaptureCanvasMetrics, from: Point, by: Point) {
  const { width, height } = resolveTextLayerBox(layer, metrics);
  const isMoved = (position: number | undefined, distance: number) =>
    isFiniteNumber(position) || Math.abs(distance) > ROUNDING_ERROR;
  return {
    ...(isMoved(layer.positionX, by.x) && { positionX: clampCenter(from.x + by.x, width, 1) }),
    ...(isMoved(layer.positionY, by.y) && { positionY: clampCenter(from.y + by.y, height, 1) }),
  };
}

export const moveTextLayer = (layer: CaptureTextLayer, metrics: CaptureCanvasMetrics, by: Point) =>
  moveTextCenter(layer, metrics, centerOf(resolveTextLayerBox(layer, metrics)), by);

/** Gives a text a fixed width by moving one of its sides, in fractions of the canvas. The other side stays in place. */
export function resizeTextLayer(layer: CaptureTextLayer, metrics: CaptureCanvasMetrics, side: 'w' | 'e', by: number) {
  const { box, backgroundPaddingX } = resolveTextLayout(layer, metrics);
  const outwards = side === 'e' ? 1 : -1;
  const largest = Math.max(NARROWEST_TEXT_PX, metrics.naturalWidth);
  const smallest = Math.min(NARROWEST_TEXT_PX + 2 * backgroundPaddingX, largest);
  const boxWidth = clamp(box.width + outwards * by * metrics.naturalWidth, smallest, largest);
  const width = Math.round(Math.max(NARROWEST_TEXT_PX, boxWidth - 2 * backgroundPaddingX));
  const shift = { x: (outwards * (boxWidth - box.width)) / (2 * metrics.naturalWidth), y: 0 };
  const center = centerOf(resolveTextLayerBox(layer, metrics));
  return { width, ...moveTextCenter({ ...layer, width }, metrics, center, shift) };
}
