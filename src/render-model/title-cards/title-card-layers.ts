/*
 * Turns a title card's stored fields into the layers to draw and the picture URLs they need. A
 * card without a layer list gets a single text layer built from its own text fields, so later
 * steps can treat both kinds of card alike. The URL list uses the same layer lookup and puts the
 * background first.
 */
import type { FillerBlock, FillerLayer, FillerTextLayer } from '#contracts/project/filler-block';
import { DEFAULT_TEXT_FONT_FAMILY } from '../text/text-fonts';

export const TITLE_CARD_DEFAULTS = {
  text: 'Type your text...',
  textColor: '#FFFFFF',
  fontWeight: 400,
  fontSize: 48,
  padding: 24,
  imageSize: 200,
} as const;

/**
 * Animation, position and width are left out when undefined, so the layer doesn't even have these
 * keys. The id is derived from the card's id and therefore stays the same from call to call. A
 * missing text becomes an empty one here, and the text layout later shows the placeholder instead.
 */
const buildDefaultTextLayer = (card: FillerBlock): FillerTextLayer => ({
  id: `${card.id}-default-text`,
  type: 'text',
  text: card.text ?? '',
  verticalAlignment: card.textVerticalAlignment ?? 'middle',
  horizontalAlignment: card.textHorizontalAlignment ?? 'center',
  textAlign: card.textAlign ?? 'center',
  color: card.textColor ?? TITLE_CARD_DEFAULTS.textColor,
  opacity: card.textOpacity ?? 100,
  fontFamily: card.textFontFamily ?? DEFAULT_TEXT_FONT_FAMILY,
  fontWeight: card.textFontWeight ?? TITLE_CARD_DEFAULTS.fontWeight,
  fontSize: card.textFontSize ?? TITLE_CARD_DEFAULTS.fontSize,
  ...(card.textAnimation !== undefined && { animation: card.textAnimation }),
  ...(card.textAnimationDuration !== undefined && { animationDuration: card.textAnimationDuration }),
  ...(card.textAnimationSettings !== undefined && { animationSettings: card.textAnimationSettings }),
  ...(card.textPositionX !== undefined && { positionX: card.textPositionX }),
  ...(card.textPositionY !== undefined && { positionY: card.textPositionY }),
  ...(card.textWidth !== undefined && { width: card.textWidth }),
});

/** Returns a card's layers from back to front. In older cards without a list, the card's own text is the only layer. */
export const getFillerLayers = (card: FillerBlock): readonly FillerLayer[] =>
  card.layers ?? [buildDefaultTextLayer(card)];

/**
 * A stored upload URL is ignored while another background mode is chosen. An empty URL gives null
 * too.
 */
export const getFillerBackgroundUrl = (card: FillerBlock): string | null =>
  (card.backgroundMode === 'upload' && card.backgroundUploadUrl) || null;

/** Returns the URLs of all pictures in a card. */
export const listFillerPictureUrls = (card: FillerBlock): string[] =>
  [getFillerBackgroundUrl(card), ...getFillerLayers(card).map((layer) => layer.type === 'image' && layer.src)].filter(
    (url): url is string => Boolean(url),
  );
