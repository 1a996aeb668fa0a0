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
import { CANVAS_CENTER, findManualPosition, remapLayersForFrame } from './layer-edits';
import { type CaptureLayerRef, type CaptureLayerSnapshot, findLayers, listLayers } from './layers';

function locateScreenshot(document: CaptureManifest): PicturePlace {
  const visible = resolveVisibleSource(document);
  const layout = layoutCaptureFrame(document.settings, visible);
  const shown = rectToFractions(layout.imageRect, layout);
  const png = { x: 0, y: 0, ...resolvePngSize(document.pngDimensions) };
  return { shown, whole: mapRectBetweenRects(png, visible, shown) };
}

/** Returns the area of the whole PNG, including its cropped parts, in fractions of the canvas. */
const locateWholePng = (document: CaptureManifest): Rectangle => locateScreenshot(document).whole;

/**
 * Moves the layers after a change of frame or crop, so that each keeps covering the same pixels, even cropped ones. The
 * canvas crop keeps cutting off the same pixels.
 */
function moveLayersWithScreenshot(before: CaptureManifest, after: CaptureManifest): CaptureManifest {
  const [from, to] = [locateScreenshot(before), locateScreenshot(after)];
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
  /** Area that the whole PNG covered on the canvas at the time of copying, in fractions. */
  png: Rectangle;
}

export const copyLayers = (document: CaptureManifest, refs: readonly CaptureLayerRef[]): CopiedLayers => ({
  refs,
  document,
  png: locateWholePng(document),
});

/** Returns copied layers for insertion. They cover the same pixels as the originals, even after a crop. */
export function placeCopies({ refs, document, png }: CopiedLayers, target: CaptureManifest): CaptureLayerSnapshot[] {
  const to = locateWholePng(target);
  return findLayers(sameRect(png, to) ? document : remapLayersForFrame(document, { from: png, to }), refs);
}

/** Adapts copied layers after a Save, which has turned the visible part of the canvas into the new PNG. */
export const adaptCopiesToSavedPng = (copies: CopiedLayers, saved: CaptureManifest): CopiedLayers => ({
  ...copies,
  png: mapRectBetweenRects(saved.canvasCropRegion ?? FULL_CROP_REGION, locateWholePng(saved), copies.png),
});

/**
 * Returns all texts except those on a cropped part of the screenshot. A text is always laid out within the canvas, so
 * it would reappear at the edge.
 */
export function listShownTexts(document: CaptureManifest): CaptureTextLayer[] {
  const png = locateWholePng(document);
  return document.textOverlays.filter((text) => {
    const place = { ...CANVAS_CENTER, ...findManualPosition(text) };
    return isUnitPoint(place) || !isUnitPoint(mapPointBetweenRects(place, png, FULL_CROP_REGION));
  });
}

/** Returns the layers that are visible, and so can be pressed or aligned with. */
export function listShownLayers(document: CaptureManifest): CaptureLayerSnapshot[] {
  const texts = new Set(listShownTexts(document));
  return listLayers(document).filter(({ kind, data }) => kind !== 'text' || texts.has(data));
}

export const isBalanced = ({ settings }: Pick<CaptureManifest, 'settings'>): boolean =>
  settings.video.balance?.enabled === true;

/** Whether new settings choose another aspect ratio for the canvas, which makes a canvas crop invalid. */
function changesAspectRatio(document: CaptureManifest, { video }: ProjectSettings): boolean {
  const { aspectRatio, customCanvasWidth, customCanvasHeight } = video;
  const reshaped = { ...document.settings.video, aspectRatio, customCanvasWidth, customCanvasHeight };
  const visible = resolveVisibleSource(document);
  const [from, to] = [document.settings.video, reshaped].map((frame) => layoutCaptureFrame({ video: frame }, visible));
  return !isSameShape(from!.width / from!.height, to!.width / to!.height);
}

/** Changes settings. Switching the automatic crop off removes it, and another aspect ratio removes the canvas crop. */
export function changeSettings(document: CaptureManifest, patch: Partial<ProjectSettings>): CaptureManifest {
  const settings = { ...document.settings, ...patch };
  const losesCrop = document.cropRegionSource === 'balance' && isBalanced(document) && !isBalanced({ settings });
  const crop = losesCrop && { cropRegion: null, cropRegionSource: null };
  const canvasCrop = document.canvasCropRegion && changesAspectRatio(document, settings) && { canvasCropRegion: null };
  return moveLayersWithScreenshot(document, { ...document, settings, ...crop, ...canvasCrop });
}

/** Whether the automatic crop is switched on, but hasn't been computed yet. */
export const awaitsBalancedCrop = (document: CaptureManifest): boolean => isBalanced(document) && !document.cropRegion;

/** Adds the computed automatic crop, in pixels of the PNG, to a document that still lacks it. */
export function applyBalancedCrop(document: CaptureManifest, crop: Rectangle): CaptureManifest {
  if (!awaitsBalancedCrop(document)) return document;
  const size = document.pngDimensions ?? { width: crop.x + crop.width, height: crop.y + crop.height };
  return cropScreenshot(document, rectToFractions(crop, size), 'balance');
}
