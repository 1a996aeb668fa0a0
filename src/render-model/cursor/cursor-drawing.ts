import type { Point } from '#contracts/base/geometry';
import type { CursorSettings } from '#contracts/project/cursor-settings';
import { type DrawingContext, getTransformScale } from '../base/canvas';
import { createReusableSurface } from '../base/scratch-canvas';
import { type CameraProjection, projectCanvasPointThroughCamera } from '../zoom/camera-projection';
import {
  buildCursorGlyphSvg,
  type CursorGlyph,
  drawCursorGlyph,
  getCursorGlyph,
  prepareCursorGlyphs,
} from './cursor-glyphs';
import { CURSOR_BASE_SIZE_PX } from './cursor-settings';
import { GLYPH_BOX } from './cursor-shapes';
import { drawVectorCursor } from './cursor-vector-glyphs';

/** Length in a cursor's vector drawing that corresponds to the cursor's size. */
const UNITS_PER_SIZE = 20;
/** Space for the shadow around a cursor, in units of its vector drawing. */
const SHADOW_ROOM = 10;

let isPrepared = false;

/** Prepares the drawings of all cursors before the first frame. */
export const preloadSmoothCursorAssets = (): void => {
  if (isPrepared) return;
  isPrepared = true;
  prepareCursorGlyphs();
};

const previewUrls = new Map<string, string>();

/** Returns the arrow of a style as a picture, for buttons. */
export const getCursorPreviewDataUrl = (style: string): string => {
  let url = previewUrls.get(style);
  if (!url) {
    url = `data:image/svg+xml;base64,${btoa(buildCursorGlyphSvg(getCursorGlyph(style)))}`;
    previewUrls.set(style, url);
  }
  return url;
};

const fadeSurface = createReusableSurface({ keepsLargest: true });

/** Draws a translucent cursor as a single picture. Drawn in layers, its outline would show through the shape. */
const drawFadedGlyph = (context: DrawingContext, glyph: CursorGlyph): void => {
  const scale = getTransformScale(context);
  const sidePx = Math.ceil((GLYPH_BOX + 2 * SHADOW_ROOM) * scale);
  const surface = fadeSurface.take(sidePx, sidePx);
  if (!surface) {
    drawCursorGlyph(context, glyph);
    return;
  }
  const left = glyph.shape.hotspot.x + SHADOW_ROOM;
  const top = glyph.shape.hotspot.y + SHADOW_ROOM;
  surface.context.setTransform(scale, 0, 0, scale, left * scale, top * scale);
  drawCursorGlyph(surface.context, glyph);
  context.drawImage(surface.canvas, 0, 0, sidePx, sidePx, -left, -top, sidePx / scale, sidePx / scale);
};

/** Draws a cursor with its hotspot at the origin. */
const drawSmoothCursorAsset = (context: DrawingContext, size: number, style: string, cursorType = 'default'): void => {
  const glyph = getCursorGlyph(style, cursorType);
  const scale = size / UNITS_PER_SIZE;
  context.scale(scale, scale);
  if (context.globalAlpha > 0.999) drawCursorGlyph(context, glyph);
  else drawFadedGlyph(context, glyph);
};

interface CursorDrawOptions {
  cursorSettings: CursorSettings;
  cursorType?: string;
  opacity?: number;
  scale?: number;
  /** Tilt in radians. Calculate it once per frame with `computeCursorSwayRotation`. */
  rotation?: number;
}

/** Draws a cursor with its hotspot at a point. */
export const drawCursor = (
  context: DrawingContext,
  { x, y }: Point,
  { cursorSettings, cursorType, opacity = 1, scale = 1, rotation = 0 }: CursorDrawOptions,
): void => {
  if (!(opacity > 0 && scale > 0 && Number.isFinite(x) && Number.isFinite(y))) return;
  const size = CURSOR_BASE_SIZE_PX * cursorSettings.size * scale;
  context.save();
  context.globalAlpha *= opacity;
  context.translate(x, y);
  if (Math.abs(rotation) > 1e-4) context.rotate(rotation);
  if (cursorSettings.mode === 'smooth') drawSmoothCursorAsset(context, size, cursorSettings.style, cursorType);
  else drawVectorCursor(context, size, cursorType);
  context.restore();
};

/** Draws the cursor at its position in the zoomed view, scaled like the canvas. */
export const drawProjectedCursorOverlay = (
  context: DrawingContext,
  point: Point,
  camera: CameraProjection,
  options: CursorDrawOptions,
): Point => {
  const projected = projectCanvasPointThroughCamera(point.x, point.y, camera);
  context.save();
  context.translate(projected.x, projected.y);
  context.scale(camera.zoom, camera.zoom);
  drawCursor(context, { x: 0, y: 0 }, options);
  context.restore();
  return projected;
};
