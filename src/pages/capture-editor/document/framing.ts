/** Changes of the frame and of the screenshot's crop. The layers follow the screenshot's pixels. */
import type { CropRegion, Rectangle } from '#contracts/base/geometry';
import type { PicturePlace } from '#contracts/project/canvas-crop';
import type { CaptureManifest, CaptureTextLayer } from '#contracts/project/capture-manifest';
import type { ProjectSettings } from '#contracts/project/project-settings';
import { FULL_CROP_REGION } from '#render-model/frame/canvas-crop';
import { isSameShape } from '#render-model/overlays/overlay-frame';
import {
  layoutCaptureFrame,
  resolvePngSize,
  resolveVisibleSource,
} from '#render-model/screenshot/capture-frame-layout';
import { moveCanvasCrop } from '#shared/boxes/crop-geometry.ts';
import {
  isUnitPoint,
  mapPointBetweenRects,
  mapRectBetweenRects,
  rectToFractions,
  sameRect,
} from '#shared/boxes/unit-geometry.ts';
import { CANVAS_CENTER, findPlaceByHand, remapLayersForFrame } from './layer-edits';
import { type CaptureLayerRef, type CaptureLayerSnapshot, findLayers, listLayers } from './layers';

function placeScreenshot(document: CaptureManifest): PicturePlace {
  const visible = resolveVisibleSource(document);
  const layout = layoutCaptureFrame(document.settings, visible);
  const shown = rectToFractions(layout.imageRect, layout);
  const png = { x: 0, y: 0, ...resolvePngSize(document.pngDimensions) };
  return { shown, whole: mapRectBetweenRects(png, visible, shown) };
}

/** What the whole PNG would fill of the canvas, which shows a part of it. In fractions. */
const placePng = (document: CaptureManifest): Rectangle => placeScreenshot(document).whole;

/**
 * Keeps each layer on the pixels that it points at or hides, also when these are cropped away, and the canvas crop on
 * those that it cuts off.
 */
function moveLayersWithScreenshot(before: CaptureManifest, after: CaptureManifest): CaptureManifest {
  const [from, to] = [placeScreenshot(before), placeScreenshot(after)];
  const moved = sameRect(from.whole, to.whole) ? after : remapLayersForFrame(after, { from: from.whole, to: to.whole });
  const crop = after.canvasCropRegion;
  return crop ? { ...moved, canvasCropRegion: moveCanvasCrop(crop, from, to) } : moved;
}

export const cropScreenshot = (
  document: CaptureManifest,
  cropRegion: CropRegion | null,
  source: 'manual' | 'balance' = 'manual',
): CaptureManifest =>
  moveLayersWithScreenshot(document, { ...document, cropRegion, cropRegionSource: cropRegion ? source : null });

/** Layers as they were when they were copied. */
export interface CopiedLayers {
  refs: readonly CaptureLayerRef[];
  document: CaptureManifest;
  /** What the whole PNG would have filled of the canvas then. */
  png: Rectangle;
}

export const copyLayers = (document: CaptureManifest, refs: readonly CaptureLayerRef[]): CopiedLayers => ({
  refs,
  document,
  png: placePng(document),
});

/** Copies lie on the same pixels as the layers that they were made from, however these were cropped or framed since. */
export function placeCopies({ refs, document, png }: CopiedLayers, target: CaptureManifest): CaptureLayerSnapshot[] {
  const to = placePng(target);
  return findLayers(sameRect(png, to) ? document : remapLayersForFrame(document, { from: png, to }), refs);
}

/** Once the canvas has been saved as the PNG, as far as its crop keeps it. */
export const keepCopiesAfterSave = (copies: CopiedLayers, saved: CaptureManifest): CopiedLayers => ({
  ...copies,
  png: mapRectBetweenRects(saved.canvasCropRegion ?? FULL_CROP_REGION, placePng(saved), copies.png),
});

/**
 * Leaves out texts on a part of the screenshot that is cropped away. The other layers are clipped there, but a text is
 * always laid out within the canvas and would reappear at its edge.
 */
export function listShownTexts(document: CaptureManifest): CaptureTextLayer[] {
  const png = placePng(document);
  return document.textOverlays.filter((text) => {
    const place = { ...CANVAS_CENTER, ...findPlaceByHand(text) };
    return isUnitPoint(place) || !isUnitPoint(mapPointBetweenRects(place, png, FULL_CROP_REGION));
  });
}

/** The layers that can be seen, and so be hit or aligned with. */
export function listShownLayers(document: CaptureManifest): CaptureLayerSnapshot[] {
  const texts = new Set(listShownTexts(document));
  return listLayers(document).filter(({ kind, data }) => kind !== 'text' || texts.has(data));
}

export const isBalanced = ({ settings }: Pick<CaptureManifest, 'settings'>): boolean =>
  settings.video.balance?.enabled === true;

/** Whether the canvas gets another shape by its ratio. With the padding alone, a crop of it keeps its meaning. */
function changesRatio(document: CaptureManifest, { video }: ProjectSettings): boolean {
  const { aspectRatio, customCanvasWidth, customCanvasHeight } = video;
  const reshaped = { ...document.settings.video, aspectRatio, customCanvasWidth, customCanvasHeight };
  const visible = resolveVisibleSource(document);
  const [from, to] = [document.settings.video, reshaped].map((frame) => layoutCaptureFrame({ video: frame }, visible));
  return !isSameShape(from!.width / from!.height, to!.width / to!.height);
}

/** Turning balance off also removes the crop that it made, and another ratio the crop of the canvas. */
export function changeSettings(document: CaptureManifest, patch: Partial<ProjectSettings>): CaptureManifest {
  const settings = { ...document.settings, ...patch };
  const losesCrop = document.cropRegionSource === 'balance' && isBalanced(document) && !isBalanced({ settings });
  const crop = losesCrop && { cropRegion: null, cropRegionSource: null };
  const canvasCrop = document.canvasCropRegion && changesRatio(document, settings) && { canvasCropRegion: null };
  return moveLayersWithScreenshot(document, { ...document, settings, ...crop, ...canvasCrop });
}

/** Balance is on, but its crop isn't known yet. */
export const awaitsBalancedCrop = (document: CaptureManifest): boolean => isBalanced(document) && !document.cropRegion;

/** Gives a document the crop that it awaits, in pixels of its PNG. */
export function takeBalancedCrop(document: CaptureManifest, crop: Rectangle): CaptureManifest {
  if (!awaitsBalancedCrop(document)) return document;
  const size = document.pngDimensions ?? { width: crop.x + crop.width, height: crop.y + crop.height };
  return cropScreenshot(document, rectToFractions(crop, size), 'balance');
}
