import type { Rectangle, Size } from '#contracts/base/geometry';
import type { VideoTime } from '#contracts/base/time-axes';
import type { BlurOverlay } from '#contracts/project/overlays';
import type { DrawingContext } from '../base/canvas';
import { clamp, isFiniteNumber } from '../base/numbers';
import { rememberFor } from '../base/remember';
import { hasArea, placeInside } from '../base/rounded-rectangle';
import { createReusableSurface, type ReusableSurface, type ScratchSurface } from '../base/scratch-canvas';
import { drawInRoundedRectangle } from '../base/smooth-clip';
import { getOverlayFadeOpacity, hasBegun, hasEnded } from './overlay-time';

const INVISIBLE = 0.0001;
const DEFAULT_CELL_PX = 14;
const SMALLEST_CELL_PX = 4;
const MOST_SCRATCHES = 12;
const ROUNDING_ERROR = 1e-6;
const BACKWARDS_TOLERANCE_SECONDS = 0.0001;

export const getBlurOverlayOpacity = (overlay: BlurOverlay, time: VideoTime): number =>
  getOverlayFadeOpacity(overlay, time, overlay.animationStyle);

/** Finds the active blur overlays while time moves forward, without searching the whole list for each frame. */
class OverlayWalk {
  readonly #ordered: readonly BlurOverlay[];
  #next = 0;
  #begun: BlurOverlay[] = [];
  #reached = Number.NEGATIVE_INFINITY;

  constructor(overlays: readonly BlurOverlay[]) {
    // Drops overlays without a valid start, which would break the sorted search and leave later areas unprotected.
    this.#ordered = overlays
      .filter(({ startTime }) => !Number.isNaN(Number(startTime)))
      .sort((a, b) => a.startTime - b.startTime);
  }

  /** Returns the overlays that are active at this time, sorted by their start. */
  moveTo(time: VideoTime): readonly BlurOverlay[] {
    if (time < this.#reached - BACKWARDS_TOLERANCE_SECONDS) {
      this.#next = 0;
      this.#begun = [];
      this.#reached = time;
    }
    this.#reached = Math.max(this.#reached, time);
    while (this.#next < this.#ordered.length && hasBegun(this.#ordered[this.#next]!, time)) {
      this.#begun.push(this.#ordered[this.#next++]!);
    }
    if (this.#begun.some((overlay) => hasEnded(overlay, time))) {
      this.#begun = this.#begun.filter((overlay) => !hasEnded(overlay, time));
    }
    return this.#begun;
  }
}

/** Keeps a small canvas for each mosaic size in use, and drops the least recently used one. */
class MosaicScratches {
  readonly #surfaces = new Map<string, ReusableSurface>();

  take(columns: number, rows: number): ScratchSurface | null {
    const key = `${columns}x${rows}`;
    const surface = this.#surfaces.get(key) ?? createReusableSurface();
    this.#surfaces.delete(key);
    this.#surfaces.set(key, surface);
    if (this.#surfaces.size > MOST_SCRATCHES) this.#surfaces.delete(this.#surfaces.keys().next().value!);
    return surface.take(columns, rows);
  }
}

const getListCache = rememberFor((overlays: readonly BlurOverlay[]) => ({
  walk: new OverlayWalk(overlays),
  scratches: new MosaicScratches(),
}));

/** Returns the cells and the corner radius of a mosaic, for a box in pixels of the target. */
export const layoutMosaic = (
  { pixelSize, cornerRadius, renderScale }: Pick<BlurOverlay, 'pixelSize' | 'cornerRadius' | 'renderScale'>,
  box: Size,
  useRenderScale: boolean,
) => {
  const scale = useRenderScale && isFiniteNumber(renderScale) ? clamp(renderScale, 0.01, 64) : 1;
  const cell = Math.max(
    SMALLEST_CELL_PX,
    Math.round((isFiniteNumber(pixelSize) ? pixelSize : DEFAULT_CELL_PX) * scale),
  );
  return {
    columns: Math.max(1, Math.round(box.width / cell)),
    rows: Math.max(1, Math.round(box.height / cell)),
    radius: isFiniteNumber(cornerRadius) ? Math.max(0, Math.round(cornerRadius)) : 0,
  };
};

/** Whether the crop of the video cuts the overlay by more than a rounding error. */
const isCutByCrop = ({ x, y, width, height }: Rectangle): boolean =>
  Math.min(x, y, 1 - x - width, 1 - y - height) < -ROUNDING_ERROR;

const findOverlap = (a: Rectangle, b: Rectangle): Rectangle => {
  const [x, y] = [Math.max(a.x, b.x), Math.max(a.y, b.y)];
  return {
    x,
    y,
    width: Math.min(a.x + a.width, b.x + b.width) - x,
    height: Math.min(a.y + a.height, b.y + b.height) - y,
  };
};

interface Mosaic extends ReturnType<typeof layoutMosaic> {
  source: CanvasImageSource;
  from: Rectangle;
  /** Part of the rectangle `from` that lies inside the source, or null if all of it does. */
  cut: Rectangle | null;
  to: Rectangle;
  opacity: number;
}

const drawMosaic = (
  context: DrawingContext,
  scratches: MosaicScratches,
  { source, from, cut, to, columns, rows, radius, opacity }: Mosaic,
): void => {
  const scratch = scratches.take(columns, rows);
  if (!scratch) return;
  // Averages the pixels of each cell. Single pixels would make the mosaic flicker while the video moves.
  scratch.context.imageSmoothingQuality = 'medium';
  // Fills cells that reach outside the source with the colour of the part inside. They would be transparent otherwise
  // and show the video.
  if (cut) scratch.context.drawImage(source, cut.x, cut.y, cut.width, cut.height, 0, 0, columns, rows);
  scratch.context.drawImage(source, from.x, from.y, from.width, from.height, 0, 0, columns, rows);
  context.save();
  context.imageSmoothingEnabled = false;
  context.globalAlpha *= opacity;
  drawInRoundedRectangle(context, to, radius, () => context.drawImage(scratch.canvas, to.x, to.y, to.width, to.height));
  context.restore();
};

/** Covers areas of the video with a mosaic of its own picture. Everything drawn afterwards stays sharp. */
export const applyBlurOverlaysToCanvas = ({
  ctx: context,
  source,
  overlays,
  time,
  sourceX,
  sourceY,
  sourceWidth,
  sourceHeight,
  destX,
  destY,
  destWidth,
  destHeight,
  useOverlayRenderScale = false,
}: {
  ctx: DrawingContext;
  source: CanvasImageSource;
  /** Areas of the video to blur. Pass the same list for each frame, because results are cached by its identity. */
  overlays: readonly BlurOverlay[];
  time: VideoTime;
  /** Left edge of the source's part that fills the target. */
  sourceX: number;
  sourceY: number;
  sourceWidth: number;
  sourceHeight: number;
  destX: number;
  destY: number;
  destWidth: number;
  destHeight: number;
  useOverlayRenderScale?: boolean;
}): void => {
  const sourceArea = { x: sourceX, y: sourceY, width: sourceWidth, height: sourceHeight };
  const destination = { x: destX, y: destY, width: destWidth, height: destHeight };
  if (overlays.length === 0 || Number.isNaN(time) || !hasArea(sourceArea) || !hasArea(destination)) return;
  const { walk, scratches } = getListCache(overlays);
  for (const overlay of walk.moveTo(time)) {
    const opacity = getBlurOverlayOpacity(overlay, time);
    if (!(opacity > INVISIBLE) || !hasArea(overlay)) continue;
    const box = placeInside(destination, overlay);
    const cells = layoutMosaic(overlay, box, useOverlayRenderScale);
    const from = placeInside(sourceArea, overlay);
    const cut = isCutByCrop(overlay) ? findOverlap(from, sourceArea) : null;
    if (cut && !hasArea(cut)) continue;
    context.save();
    if (cut) {
      context.beginPath();
      context.rect(destX, destY, destWidth, destHeight);
      context.clip();
    }
    drawMosaic(context, scratches, { source, from, cut, to: box, ...cells, opacity });
    context.restore();
  }
};
