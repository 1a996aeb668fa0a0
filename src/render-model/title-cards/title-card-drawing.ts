import type { Point, Size } from '#contracts/base/geometry';
import type { FillerBlock, FillerImageLayer, FillerLayer, FillerTextLayer } from '#contracts/project/filler-block';
import { type DrawingContext, getTransformScale } from '../base/canvas';
import { normalizeHexColor } from '../base/colors';
import type { AnimationRenderState } from '../overlays/entrance-animation';
import { getBidirectionalImageAnimationRenderState } from '../overlays/image-animation';
import { drawCroppedImage, getPictureSize } from '../overlays/image-crop';
import { getFillerTextAnimationStateForSegment, normalizeTextAnimationType } from '../text/text-animation';
import { drawFillerBackground } from '../timeline/filler-blocks';
import { drawWallpaperCover } from '../wallpaper/wallpaper-cover';
import { getFillerBackgroundUrl, getFillerLayers } from './title-card-layers';
import { getTitleCardArea, layoutFillerImage, layoutFillerText, type TitleCardArea } from './title-card-layout';
import { getFillerFadeSeconds, getTitleCardTransitionState } from './title-card-transition';

const LEAST_BLUR_PX = 0.05;
/** Distance that a blur reaches, in multiples of its radius. */
const BLUR_REACH = 3;

/** Draws a layer of a title card at a time after the card's start and before its end. */
type LayerPainter = (elapsed: number, remaining: number) => void;

/** Fills a card with its uploaded picture, or else with its colour or gradient. */
export const drawTitleCardBackground = (
  context: DrawingContext,
  card: FillerBlock,
  area: Size,
  picture?: CanvasImageSource | null,
): void => {
  const size = picture && getPictureSize(picture);
  if (picture && size) drawWallpaperCover(context, { picture, size }, area);
  else drawFillerBackground(context, card, area, normalizeHexColor(card.backgroundColor));
};

const drawAnimated = (context: DrawingContext, center: Point, state: AnimationRenderState, draw: () => void): void => {
  if (!(state.opacity > 0)) return;
  context.save();
  // Scales the blur with the transform, because canvases measure filters in their own pixels.
  if (state.blur > LEAST_BLUR_PX) context.filter = `blur(${(state.blur * getTransformScale(context)).toFixed(2)}px)`;
  context.globalAlpha *= state.opacity;
  context.translate(center.x + state.translateX, center.y + state.translateY);
  context.scale(state.scale, state.scale);
  context.translate(-center.x, -center.y);
  draw();
  context.restore();
};

const createTextPainter = (context: DrawingContext, layer: FillerTextLayer, area: TitleCardArea): LayerPainter => {
  const { center, lines, lineHeight, textX, startY, tokens, ...layout } = layoutFillerText(context, layer, area);
  // Centres the text in its line like a text field does, so that it doesn't move when the editor starts typing.
  const leading = (lineHeight - layout.fontSize) / 2;
  const isStaggered = normalizeTextAnimationType(layer.animation) === 'stagger';
  return (elapsed, remaining) => {
    const stateOf = (index: number) =>
      getFillerTextAnimationStateForSegment(layer, elapsed, remaining, { index, segmentCount: tokens.length });
    context.font = layout.font;
    context.fillStyle = layout.textColor;
    context.textBaseline = 'top';
    context.textAlign = isStaggered ? 'left' : layout.textAlign;
    context.direction = layout.direction;
    if (isStaggered) {
      for (const [index, { text, x, y, width }] of tokens.entries()) {
        const middle = { x: x + width / 2, y: y + lineHeight / 2 };
        const state = stateOf(index);
        drawAnimated(context, middle, state, () => {
          // Limits the area of the blur, which would otherwise be calculated for the whole canvas.
          const reach = layout.fontSize + (BLUR_REACH * state.blur) / state.scale;
          context.beginPath();
          context.rect(x - reach, y - reach, width + 2 * reach, lineHeight + 2 * reach);
          if (state.blur > LEAST_BLUR_PX) context.clip();
          context.fillText(text, x, y + leading);
        });
      }
      return;
    }
    drawAnimated(context, center, stateOf(0), () => {
      for (const [index, line] of lines.entries()) {
        context.fillText(line, textX, startY + index * lineHeight + leading, layout.maxTextWidth);
      }
    });
  };
};

const createImagePainter = (
  context: DrawingContext,
  layer: FillerImageLayer,
  area: TitleCardArea,
  picture: CanvasImageSource,
): LayerPainter => {
  const box = layoutFillerImage(layer, area);
  return (elapsed, remaining) =>
    drawAnimated(
      context,
      { x: box.x + box.width / 2, y: box.y + box.height / 2 },
      getBidirectionalImageAnimationRenderState(layer, elapsed, remaining),
      () => drawCroppedImage(context, picture, layer.crop, box),
    );
};

/** Prepares a title card's layer for drawing. Returns null for an image whose picture is missing. */
export const createLayerPainter = (
  context: DrawingContext,
  layer: FillerLayer,
  area: TitleCardArea,
  pictures: ReadonlyMap<string, CanvasImageSource>,
): LayerPainter | null => {
  if (layer.type === 'text') return createTextPainter(context, layer, area);
  const picture = pictures.get(layer.src);
  return picture ? createImagePainter(context, layer, area, picture) : null;
};

export const countTitleCardFrames = ({ duration }: FillerBlock, fps: number): number =>
  Math.max(1, Math.round(duration * fps));

export interface TitleCardJob {
  filler: FillerBlock;
  fps: number;
  /** Number of segments in the video. A card whose `sequenceIndex` is this number is at the video's end. */
  sequenceCount: number;
  /** Pictures by their URL. Missing ones aren't drawn. */
  pictures: ReadonlyMap<string, CanvasImageSource>;
  /**
   * Last frame of the video before the card, from which the card fades in. `endFrameSource` is the first frame after
   * it.
   */
  startFrameSource?: CanvasImageSource | null | undefined;
  endFrameSource?: CanvasImageSource | null | undefined;
  /** True if another card follows. This card then fades out over the frame from which it faded in. */
  isFollowedByCard?: boolean;
  /**
   * Canvas pixels per pixel of the reference canvas, which fits into 1920 × 1080 and for which a card's lengths are
   * set.
   */
  layoutScale?: number;
}

/** Prepares a card on a canvas. Returns a function that draws any of its frames, which fill the canvas. */
export const createTitleCardPainter = (context: DrawingContext, job: TitleCardJob): ((frameIndex: number) => void) => {
  const { filler, fps, pictures, startFrameSource, endFrameSource, isFollowedByCard = false, layoutScale = 1 } = job;
  const { width, height } = context.canvas;
  const area = getTitleCardArea(filler, { width: width / layoutScale, height: height / layoutScale });
  const layers = getFillerLayers(filler).flatMap((layer) => createLayerPainter(context, layer, area, pictures) ?? []);
  const background = pictures.get(getFillerBackgroundUrl(filler) ?? '');
  const ends = { isFirst: filler.sequenceIndex === 0, isLast: filler.sequenceIndex === job.sequenceCount };
  const exitSeconds = getFillerFadeSeconds(filler.duration, filler.animationDuration) + 1 / Math.max(1, fps);
  const lastIndex = countTitleCardFrames(filler, fps) - 1;

  return (frameIndex) => {
    const elapsed = (lastIndex > 0 ? frameIndex / lastIndex : 1) * filler.duration;
    const remaining = Math.max(0, filler.duration - elapsed);
    const isBeforeVideo = !isFollowedByCard && remaining <= exitSeconds;
    const behind = (isBeforeVideo && endFrameSource) || startFrameSource || endFrameSource;
    const { opacity, translateX } = getTitleCardTransitionState(filler, elapsed, area.width, ends);
    context.save();
    context.setTransform(1, 0, 0, 1, 0, 0);
    context.clearRect(0, 0, width, height);
    if (behind) context.drawImage(behind, 0, 0, width, height);
    context.scale(layoutScale, layoutScale);
    context.translate(translateX, 0);
    context.globalAlpha = opacity;
    context.imageSmoothingQuality = 'high';
    drawTitleCardBackground(context, filler, area, background);
    for (const paint of layers) paint(elapsed, remaining);
    context.restore();
  };
};
