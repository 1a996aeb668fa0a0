/*
 * Turns a project's title cards into the list that an export shows. Cards without a finite
 * positive duration or a finite index are dropped first, then each remaining card is rebuilt with
 * its values in range, and only then is its index compared with the number of segments. That order
 * matters, because normalizing cuts off the fraction of an index: with two segments, 2.5 becomes 2
 * and stays, while 3 is dropped. Sorting comes last and works on new objects, so the project's own
 * cards and their order stay unchanged.
 */
import { isOneOf } from '#contracts/base/is-one-of';
import { FILLER_ANIMATION_STYLES, type FillerBlock } from '#contracts/project/filler-block';
import { normalizeHexColor } from '#render-model/base/colors';
import { clamp, isFiniteNumber } from '#render-model/base/numbers';
import {
  normalizeTextAlign,
  normalizeTextFontSize,
  normalizeTextOpacity,
  normalizeTextVerticalAlignment,
} from '#render-model/text/text-layout';
import { compareFillersWithinSequence } from '#render-model/timeline/filler-blocks';
import { TITLE_CARD_DEFAULTS } from '#render-model/title-cards/title-card-layers';

/**
 * Applied after rounding, so a padding of 612.4 becomes 500 and one of -3 becomes 0.
 */
const LARGEST_PADDING = 500;
/**
 * Applies only to a card that has a finite text width: 12 becomes 40, but a missing width stays
 * missing.
 */
const NARROWEST_TEXT = 40;

/** Returns a title card with all values in range, and without damaged optional fields. */
const normalizeExportFillerBlock = ({
  backgroundSecondaryColor,
  backgroundGradientAngle,
  backgroundGradientStops: stops,
  backgroundUploadUrl,
  textPositionX,
  textPositionY,
  textWidth,
  ...card
}: FillerBlock): FillerBlock => {
  // Needed before the other background colors, since the secondary color and the gradient stops
  // fall back on it.
  const backgroundColor = normalizeHexColor(card.backgroundColor);
  const toColor = (color: string) => normalizeHexColor(color, backgroundColor);
  // The fields taken out of `card` above return only if they pass their check, because spreading
  // `false` adds nothing. A gradient with a single stop is therefore left out entirely. Blank text
  // gets the default through `||`, whereas a padding of 0 survives `??`.
  return {
    ...card,
    sequenceIndex: Math.trunc(card.sequenceIndex),
    animationStyle: isOneOf(FILLER_ANIMATION_STYLES, card.animationStyle) ? card.animationStyle : 'fade',
    animationDuration: isFiniteNumber(card.animationDuration) ? Math.max(0, card.animationDuration) : 1,
    backgroundMode: card.backgroundMode === 'upload' ? 'upload' : 'fill',
    backgroundColor,
    ...(typeof backgroundSecondaryColor === 'string' && {
      backgroundSecondaryColor: toColor(backgroundSecondaryColor),
    }),
    ...(isFiniteNumber(backgroundGradientAngle) && { backgroundGradientAngle }),
    ...(Array.isArray(stops) &&
      stops.length >= 2 && {
        backgroundGradientStops: stops.map(({ color, position }) => ({
          color: toColor(color),
          position: clamp(position, 0, 100),
        })),
      }),
    ...(typeof backgroundUploadUrl === 'string' && { backgroundUploadUrl }),
    text: card.text?.trim() || TITLE_CARD_DEFAULTS.text,
    padding: clamp(Math.round(card.padding ?? TITLE_CARD_DEFAULTS.padding), 0, LARGEST_PADDING),
    textColor: normalizeHexColor(card.textColor, TITLE_CARD_DEFAULTS.textColor),
    textOpacity: normalizeTextOpacity(card.textOpacity),
    textAlign: normalizeTextAlign(card.textAlign),
    textHorizontalAlignment: normalizeTextAlign(card.textHorizontalAlignment),
    textVerticalAlignment: normalizeTextVerticalAlignment(card.textVerticalAlignment),
    textFontWeight: clamp(Math.round(card.textFontWeight ?? TITLE_CARD_DEFAULTS.fontWeight), 100, 900),
    textFontSize: normalizeTextFontSize(card.textFontSize, TITLE_CARD_DEFAULTS.fontSize),
    ...(isFiniteNumber(textPositionX) && { textPositionX: clamp(textPositionX, 0, 1) }),
    ...(isFiniteNumber(textPositionY) && { textPositionY: clamp(textPositionY, 0, 1) }),
    ...(isFiniteNumber(textWidth) && { textWidth: Math.max(NARROWEST_TEXT, Math.round(textWidth)) }),
  };
};

/** Returns the title cards that an export with this many segments shows, in playing order. */
export const planFillers = (fillers: readonly FillerBlock[], segmentCount: number): FillerBlock[] =>
  fillers
    .filter(({ duration, sequenceIndex }) => isFiniteNumber(duration) && duration > 0 && isFiniteNumber(sequenceIndex))
    .map(normalizeExportFillerBlock)
    .filter(({ sequenceIndex }) => sequenceIndex >= 0 && sequenceIndex <= segmentCount)
    .sort((a, b) => a.sequenceIndex - b.sequenceIndex || compareFillersWithinSequence(a, b));
