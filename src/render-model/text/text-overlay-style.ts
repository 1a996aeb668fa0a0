/*
 * Resolves a stored text overlay into a style and a layout in pixels of a concrete frame. Stored
 * lengths refer to a frame 1080 pixels high: `getTextOverlayStyle` replaces missing or invalid
 * values and scales the lengths, then `getTextOverlayLayout` wraps the text in that style and adds
 * the padding to get the box. Drawing and box measurement both use this layout, so a change here
 * affects both.
 */
import type { HorizontalAlignment } from '#contracts/base/geometry';
import type { TextOverlay } from '#contracts/project/overlays';
import { hexToRgba, normalizeHexColor } from '../base/colors';
import { clamp, isFiniteNumber } from '../base/numbers';
import {
  layoutTextBlock,
  normalizeTextAlign,
  normalizeTextFontFamilyName,
  normalizeTextFontSize,
  normalizeTextFontWeight,
  normalizeTextOpacity,
  type TextBlockLayout,
} from './text-layout';

/** Height of the frame in whose pixels font sizes are given. */
export const TEXT_OVERLAY_REFERENCE_HEIGHT = 1080;
/**
 * Also laid out in place of blank text, so that an empty overlay still has a box.
 */
export const TEXT_OVERLAY_PLACEHOLDER = 'Type your text...';
const DEFAULT_TEXT_OVERLAY_FONT_SIZE = 48;
const DEFAULT_TEXT_OVERLAY_BACKGROUND_PADDING = 12;

/** Position at which a text's lines are aligned, from the left side of its box (0) to the right side (1). */
export const TEXT_ANCHORS = { left: 0, center: 0.5, right: 1 } as const satisfies Record<HorizontalAlignment, number>;

const DEFAULT_FONT_WEIGHT = 600;
const DEFAULT_BACKGROUND_RADIUS = 12;
/**
 * Horizontal padding relative to vertical padding: 12 above and below gives 16 at each side.
 */
const HORIZONTAL_PADDING_RATIO = 4 / 3;

export const DEFAULT_TEXT_OVERLAY = {
  text: TEXT_OVERLAY_PLACEHOLDER,
  color: '#FFFFFF',
  opacity: 100,
  fontFamily: 'Inter',
  fontWeight: DEFAULT_FONT_WEIGHT,
  fontSize: DEFAULT_TEXT_OVERLAY_FONT_SIZE,
  textAlign: 'center',
  animationStyle: 'fade',
  backgroundEnabled: false,
  backgroundColor: '#000000',
  backgroundOpacity: 100,
  backgroundRadius: DEFAULT_BACKGROUND_RADIUS,
  backgroundPadding: DEFAULT_TEXT_OVERLAY_BACKGROUND_PADDING,
} as const satisfies Partial<TextOverlay>;

/** A text's style in pixels of a frame with a certain height. */
interface TextOverlayStyle {
  fontFamily: string;
  fontWeight: number;
  /**
   * Already scaled, so it can lie outside the limits for stored sizes: 12 becomes 6 in a frame 540
   * pixels high.
   */
  fontSize: number;
  textAlign: HorizontalAlignment;
  color: string;
  backgroundEnabled: boolean;
  backgroundColor: string;
  backgroundRadius: number;
  /**
   * Zero without a background, like the vertical padding, so that the box closely surrounds the
   * text.
   */
  backgroundPaddingX: number;
  backgroundPaddingY: number;
}

export interface TextOverlayLayout extends TextBlockLayout {
  style: TextOverlayStyle;
  /**
   * Includes the padding and is at most the frame's width.
   */
  boxWidth: number;
  /**
   * Includes the padding and isn't limited to the frame's height.
   */
  boxHeight: number;
}

/**
 * A height of 540 gives 0.5. Negative heights count as 0, and an infinite one is lowered to a
 * finite number.
 */
const toScale = (destHeight: number): number => clamp(destHeight, 0, Number.MAX_VALUE) / TEXT_OVERLAY_REFERENCE_HEIGHT;

/**
 * Negative lengths become 0, and a stored 0 is kept. Only missing or non-finite values take the
 * fallback.
 */
const readLength = (value: number | null | undefined, fallback: number): number =>
  isFiniteNumber(value) ? Math.max(0, value) : fallback;

export const getTextOverlayStyle = (overlay: TextOverlay, destHeight: number): TextOverlayStyle => {
  const scale = toScale(destHeight);
  const backgroundEnabled = overlay.backgroundEnabled === true;
  const backgroundPaddingY = backgroundEnabled
    ? readLength(overlay.backgroundPadding, DEFAULT_TEXT_OVERLAY_BACKGROUND_PADDING) * scale
    : 0;
  // The font size is normalized before it is scaled, so its limits mean the same in every frame: a
  // stored 300 becomes 240, then 480 at a height of 2160.
  return {
    fontFamily: normalizeTextFontFamilyName(overlay.fontFamily),
    fontWeight: normalizeTextFontWeight(overlay.fontWeight, DEFAULT_FONT_WEIGHT),
    fontSize: normalizeTextFontSize(overlay.fontSize, DEFAULT_TEXT_OVERLAY_FONT_SIZE) * scale,
    textAlign: normalizeTextAlign(overlay.textAlign),
    color: hexToRgba(normalizeHexColor(overlay.color, '#FFFFFF'), normalizeTextOpacity(overlay.opacity)),
    backgroundEnabled,
    backgroundColor: hexToRgba(
      normalizeHexColor(overlay.backgroundColor, '#000000'),
      normalizeTextOpacity(overlay.backgroundOpacity),
    ),
    backgroundRadius: readLength(overlay.backgroundRadius, DEFAULT_BACKGROUND_RADIUS) * scale,
    backgroundPaddingX: HORIZONTAL_PADDING_RATIO * backgroundPaddingY,
    backgroundPaddingY,
  };
};

/** Returns the layout of a text in the whole frame, without the limits of its own box. */
export const getTextOverlayLayout = (
  overlay: TextOverlay,
  destWidth: number,
  destHeight: number,
): TextOverlayLayout => {
  const scale = toScale(destHeight);
  const style = getTextOverlayStyle(overlay, destHeight);
  const widestWrap = Math.max(1, destWidth - 2 * style.backgroundPaddingX);
  // A width set on the overlay is kept between 1 and the widest line that the frame allows. Null
  // means that the box follows its lines.
  const textWidth = isFiniteNumber(overlay.textWidth)
    ? Math.max(1, Math.min(widestWrap, overlay.textWidth * scale))
    : null;
  // Text of spaces alone counts as blank, but other text keeps its spaces at both ends.
  const block = layoutTextBlock({
    text: overlay.text?.trim() ? overlay.text : TEXT_OVERLAY_PLACEHOLDER,
    fontFamily: style.fontFamily,
    fontWeight: style.fontWeight,
    fontSize: style.fontSize,
    wrapWidth: textWidth ?? widestWrap,
  });
  // A set width counts even if the lines are shorter. Otherwise two reference pixels are added to
  // the widest line: at scale 1, a line of 300 with a padding of 16 gives a box of 302 + 32 = 334.
  const contentWidth = textWidth ?? Math.min(widestWrap, block.naturalWidth + 2 * scale);
  return {
    ...block,
    style,
    boxWidth: Math.min(destWidth, contentWidth + 2 * style.backgroundPaddingX),
    boxHeight: block.blockHeight + 2 * style.backgroundPaddingY,
  };
};
