/*
 * Draws title cards between the video's segments and works out how they and the cursor blend with
 * the neighboring video. A card's `sequenceIndex` is compared with 0 and with the number of
 * segments to tell whether there is video before and after it.
 */
import type { Size } from '#contracts/base/geometry';
import { createLayerPainter, drawTitleCardBackground } from '#render-model/title-cards/title-card-drawing';
import {
  getFillerBackgroundUrl,
  getFillerLayers,
  listFillerPictureUrls,
} from '#render-model/title-cards/title-card-layers';
import { getTitleCardArea } from '#render-model/title-cards/title-card-layout';
import {
  getTitleCardTransitionState,
  type TitleCardTransitionState,
} from '#render-model/title-cards/title-card-transition';
import type { FillerTimelinePosition } from '../playback/preview-position';
import { loadPictures } from './preview-moment';

const CURSOR_FADE_SECONDS = 0.22;

/**
 * With three segments, a card at index 0 comes before all of them and one at index 3 after them.
 * Without segments, a card at index 0 is both first and last.
 */
export const getFillerTransitionState = (
  { filler, offsetSeconds }: FillerTimelinePosition,
  segmentCount: number,
  width: number,
): TitleCardTransitionState =>
  getTitleCardTransitionState(filler, offsetSeconds, width, {
    isFirst: filler.sequenceIndex === 0,
    isLast: filler.sequenceIndex === segmentCount,
  });

/** Returns the cursor's opacity on a title card. The cursor fades out and in together with the video. */
export function getCursorOpacityOnCard(
  { filler, offsetSeconds }: FillerTimelinePosition,
  segmentCount: number,
): number {
  // Infinity stands for a side without video, so that the cursor doesn't fade there.
  const sinceVideo = filler.sequenceIndex === 0 ? Infinity : offsetSeconds;
  const untilVideo = filler.sequenceIndex === segmentCount ? Infinity : filler.duration - offsetSeconds;
  // The nearer video decides. At 0.11 seconds into a card of 2 seconds that follows video, the
  // opacity is 1 - 0.11 / 0.22 = 0.5. From 0.22 seconds on, it is 0.
  return Math.max(0, 1 - Math.min(sinceVideo, untilVideo) / CURSOR_FADE_SECONDS);
}

/** Draws a title card as in an export. Leaves out the text that is being edited, which its text field shows. */
export function drawTitleCard(
  context: CanvasRenderingContext2D,
  { filler, offsetSeconds }: FillerTimelinePosition,
  { opacity, translateX }: TitleCardTransitionState,
  frame: { canvas: Size; typedLayerId: string | null; onPictureLoaded: () => void },
): void {
  const { canvas, typedLayerId, onPictureLoaded } = frame;
  const area = getTitleCardArea(filler, canvas);
  const pictures = loadPictures(listFillerPictureUrls(filler), onPictureLoaded);
  // Shift and opacity apply to the background and the layers alike, and must not leak into what is
  // drawn afterwards.
  context.save();
  context.translate(translateX, 0);
  context.globalAlpha = opacity;
  drawTitleCardBackground(context, filler, area, pictures.get(getFillerBackgroundUrl(filler) ?? ''));
  for (const layer of getFillerLayers(filler)) {
    if (layer.id === typedLayerId) continue;
    // Painters get the time since the card's start and the time left, which stays at 0 if the
    // offset exceeds the duration.
    createLayerPainter(context, layer, area, pictures)?.(offsetSeconds, Math.max(0, filler.duration - offsetSeconds));
  }
  context.restore();
}
