import type { Rectangle, Size } from '#contracts/base/geometry';
import type { ProjectSettings } from '#contracts/project/project-settings';
import { type DrawingContext, getTransformScale } from '../base/canvas';
import { clamp } from '../base/numbers';
import type { PixelBox } from '../base/pixel-bounds';
import { growRectangle, hasArea } from '../base/rounded-rectangle';
import { createReusableSurface, type ScratchSurface } from '../base/scratch-canvas';
import { clipToPixels } from '../base/smooth-clip';
import { drawWallpaperBackground } from '../wallpaper/wallpaper-background';
import type { CameraProjection } from '../zoom/camera-projection';
import { DEFAULT_SHADOW_SIZE, drawFrameShadow, shadowLayersForSize } from './shadow-geometry';

/** Smaller paddings and corner radii count as 0. */
const NONE = 0.0001;

/** A framed video or screenshot on its canvas. Lengths are in canvas pixels before the zoom. */
export interface FrameView {
  canvas: Size;
  camera: CameraProjection;
  frame: Rectangle;
  borderRadius: number;
  padding: number;
  /**
   * The project's settings. Pass the same object while nothing changes, because drawings are cached by its identity.
   */
  settings: ProjectSettings;
  /**
   * Canvas pixels per pixel of the reference canvas, which fits into 1920 × 1080 and for which settings such as padding
   * are made.
   */
  layoutScale: number;
  /** The decoded background picture; null for a colour or gradient. */
  wallpaper?: CanvasImageSource | null;
}

export type CameraAim = Pick<CameraProjection, 'centerX' | 'centerY' | 'zoom'>;

export const applyCamera = (context: DrawingContext, { centerX, centerY, zoom }: CameraAim, canvas: Size) => {
  context.translate(canvas.width / 2, canvas.height / 2);
  context.scale(zoom, zoom);
  context.translate(-centerX, -centerY);
};

/** Whether the zoomed view shows nothing outside a part of the canvas. */
const showsOnly = (inner: Rectangle, { canvas, camera }: FrameView): boolean => {
  const reachX = canvas.width / 2 / camera.zoom;
  const reachY = canvas.height / 2 / camera.zoom;
  return (
    camera.centerX - reachX >= inner.x &&
    camera.centerX + reachX <= inner.x + inner.width &&
    camera.centerY - reachY >= inner.y &&
    camera.centerY + reachY <= inner.y + inner.height
  );
};

/** Minimum share of the canvas from which on a still background is cached during a zoom, too. */
const KEPT_FROM_SHARE = 0.25;

/** Returns the areas of the canvas around a part of the frame that is opaque. */
function findPixelsAround(context: DrawingContext, part: Rectangle, { canvas, camera }: FrameView): PixelBox[] {
  const { width, height } = context.canvas;
  if (!hasArea(part)) return [{ left: 0, top: 0, right: width, bottom: height }];
  context.save();
  applyCamera(context, camera, canvas);
  const { a, d, e, f } = context.getTransform();
  context.restore();
  const left = clamp(Math.ceil(part.x * a + e), 0, width);
  const right = clamp(Math.floor((part.x + part.width) * a + e), left, width);
  const top = clamp(Math.ceil(part.y * d + f), 0, height);
  const bottom = clamp(Math.floor((part.y + part.height) * d + f), top, height);
  const boxes = [
    { left: 0, top: 0, right: width, bottom: top },
    { left: 0, top: bottom, right: width, bottom: height },
    { left: 0, top, right: left, bottom },
    { left: right, top, right: width, bottom },
  ];
  return boxes.filter((box) => box.left < box.right && box.top < box.bottom);
}

type Fingerprint = readonly unknown[];

const isSame = (a: Fingerprint | null, b: Fingerprint): boolean =>
  Boolean(a?.every((value, index) => Object.is(value, b[index])));

/**
 * Draws the background and the shadow of a video. Both cost more than the rest of a frame, so the shadow is cached
 * while its shape stays the same, and the whole picture while nothing moves. Use one instance for each canvas. The area
 * inside the frame isn't drawn, so draw something opaque there next.
 */
export class FrameBackdrop {
  readonly #shadow = createReusableSurface();
  #shadowPrint: Fingerprint | null = null;
  #shadowSurface: ScratchSurface | null = null;
  readonly #still = createReusableSurface();
  #stillSurface: ScratchSurface | null = null;
  #lastPrint: Fingerprint | null = null;

  draw(context: DrawingContext, view: FrameView): void {
    const inside = growRectangle(view.frame, -Math.max(0, view.borderRadius));
    if (showsOnly(inside, view)) return;
    const boxes = findPixelsAround(context, inside, view);
    const still = this.#takeStill(context, view, boxes);
    for (const box of boxes) {
      context.save();
      clipToPixels(context, box);
      if (still) {
        context.setTransform(1, 0, 0, 1, 0, 0);
        context.drawImage(still.canvas, 0, 0);
      } else {
        this.#drawAfresh(context, view);
      }
      context.restore();
    }
  }

  /**
   * Returns the cached picture of the background, or null while something moves. Pauses of a frame or two during a zoom
   * are too short to cache.
   */
  #takeStill(context: DrawingContext, view: FrameView, boxes: readonly PixelBox[]): ScratchSurface | null {
    const print = this.#describe(context, view);
    const pixels = boxes.reduce((sum, { left, top, right, bottom }) => sum + (right - left) * (bottom - top), 0);
    const { width, height } = context.canvas;
    const isWorthKeeping = view.camera.zoom <= 1 || pixels >= KEPT_FROM_SHARE * width * height;
    if (isWorthKeeping && isSame(this.#lastPrint, print)) {
      this.#stillSurface ??= this.#drawStill(context, view);
      return this.#stillSurface;
    }
    this.#lastPrint = print;
    this.#stillSurface = null;
    return null;
  }

  #describe(
    context: DrawingContext,
    { canvas, camera, frame, borderRadius, padding, ...view }: FrameView,
  ): Fingerprint {
    const { a, b, c, d, e, f } = context.getTransform();
    return [
      ...[a, b, c, d, e, f, context.canvas.width, context.canvas.height, canvas.width, canvas.height],
      ...[camera.centerX, camera.centerY, camera.zoom, frame.x, frame.y, frame.width, frame.height],
      ...[borderRadius, padding, view.layoutScale, view.wallpaper],
      ...[view.settings.background, view.settings.video.shadow],
    ];
  }

  #drawStill(context: DrawingContext, view: FrameView): ScratchSurface | null {
    const surface = this.#still.take(context.canvas.width, context.canvas.height);
    if (!surface) return null;
    surface.context.setTransform(context.getTransform());
    this.#drawAfresh(surface.context, view);
    return surface;
  }

  #drawAfresh(context: DrawingContext, view: FrameView): void {
    const { canvas, camera, settings, wallpaper } = view;
    // Scale without the zoom, so that the shadow drawn with it can be cached for the whole zoom.
    const deviceScale = getTransformScale(context);
    const drawBackground = () => drawWallpaperBackground(context, settings.background, canvas, wallpaper);
    // Fills the area beyond the canvas if the zoomed view shows any of it. Otherwise the previous frame would stay
    // visible there.
    if (!showsOnly(growRectangle({ x: 0, y: 0, ...canvas }, NONE), view)) drawBackground();
    context.save();
    applyCamera(context, camera, canvas);
    drawBackground();
    this.#drawShadow(context, view, deviceScale);
    context.restore();
  }

  #drawShadow(context: DrawingContext, view: FrameView, deviceScale: number): void {
    const { frame, borderRadius, padding, settings, layoutScale } = view;
    const { shadow } = settings.video;
    // Draws no shadow around a video that fills the canvas, where it would only be a faint edge.
    if (!shadow.enabled || !hasArea(frame) || !(padding > NONE || borderRadius > NONE)) return;
    const room = Math.max(
      ...shadowLayersForSize(shadow.size ?? DEFAULT_SHADOW_SIZE).map(({ blur, offsetY }) => 1.5 * blur + offsetY),
    );
    const margin = Math.ceil(room * layoutScale * deviceScale) / deviceScale;
    const print = [frame.width, frame.height, borderRadius, shadow, layoutScale, deviceScale];
    if (!isSame(this.#shadowPrint, print)) {
      this.#shadowPrint = print;
      this.#shadowSurface = this.#shadow.take(
        Math.ceil((frame.width + 2 * margin) * deviceScale),
        Math.ceil((frame.height + 2 * margin) * deviceScale),
      );
      if (this.#shadowSurface) {
        const { context: shadowContext } = this.#shadowSurface;
        shadowContext.scale(deviceScale, deviceScale);
        drawFrameShadow(shadowContext, { ...frame, x: margin, y: margin }, borderRadius, shadow, layoutScale);
      }
    }
    if (!this.#shadowSurface) {
      drawFrameShadow(context, frame, borderRadius, shadow, layoutScale);
      return;
    }
    const { canvas } = this.#shadowSurface;
    const [width, height] = [canvas.width / deviceScale, canvas.height / deviceScale];
    context.drawImage(canvas, frame.x - margin, frame.y - margin, width, height);
  }
}
