import type { RecordingTime } from '#contracts/base/time-axes';
import type { DrawingCanvas, DrawingContext } from '../base/canvas';
import { clamp } from '../base/numbers';
import { smearPicture } from './motion-smear';

/** Longest time between two consecutive frames. After a longer pause, there is no motion blur. */
const LONGEST_FRAME_SECONDS = 0.2;
const SAME_TIME_SECONDS = 0.00001;
const STRONGEST_ZOOM_STEP = 0.12;

/** The zoomed view in one drawn frame. */
export interface MotionBlurSnapshot {
  time: RecordingTime;
  /** Horizontal centre of the view in canvas pixels. */
  zoomCenterX: number;
  zoomCenterY: number;
  zoomLevel: number;
}

export interface MotionBlurComponents {
  /** Horizontal length of the blur in canvas pixels. */
  panX: number;
  panY: number;
  panIntensity: number;
  /** Change of the zoom; positive when zooming in. */
  zoomScale: number;
  zoomIntensity: number;
  /** Horizontal centre of the zoom's blur on the screen. */
  screenFocalX: number;
  screenFocalY: number;
}

/** An area of the canvas without motion blur. */
export interface MotionBlurRect {
  x: number;
  y: number;
  w: number;
  h: number;
}

/** Returns the blur between two consecutive frames. */
export const computeMotionBlurComponents = (
  previous: MotionBlurSnapshot | null,
  current: MotionBlurSnapshot,
  canvasWidth: number,
  canvasHeight: number,
): MotionBlurComponents => {
  const still: MotionBlurComponents = {
    panX: 0,
    panY: 0,
    panIntensity: 0,
    zoomScale: 0,
    zoomIntensity: 0,
    screenFocalX: canvasWidth / 2,
    screenFocalY: canvasHeight / 2,
  };
  const elapsed = previous ? Math.abs(current.time - previous.time) : 0;
  if (!previous || !(elapsed > SAME_TIME_SECONDS && elapsed <= LONGEST_FRAME_SECONDS)) return still;

  const shortSide = Math.min(canvasWidth, canvasHeight);
  const panX = (current.zoomCenterX - previous.zoomCenterX) * current.zoomLevel;
  const panY = (current.zoomCenterY - previous.zoomCenterY) * current.zoomLevel;
  const distance = Math.hypot(panX, panY);
  const panIntensity = distance > 0.5 ? clamp((distance - 0.5) / (0.07 * shortSide), 0, 1) : 0;
  const smear = distance > 0 ? (panIntensity * Math.min(0.04 * shortSide, 40)) / distance : 0;
  const growth = current.zoomLevel - previous.zoomLevel;
  const zoomIntensity = Math.abs(growth) > 0.001 ? clamp((Math.abs(growth) - 0.001) / 0.02, 0, 1) : 0;
  return {
    ...still,
    panX: panX * smear,
    panY: panY * smear,
    panIntensity,
    zoomScale: STRONGEST_ZOOM_STEP * zoomIntensity * Math.sign(growth),
    zoomIntensity,
  };
};

/** Opacity of the sharp frame over its blurred copy. Even in fast movements it stays high enough to follow them. */
const getSharpShare = ({ panIntensity, zoomIntensity }: MotionBlurComponents): number =>
  (1 - 0.195 * panIntensity) ** 4 * (1 - 0.228 * zoomIntensity) ** 4;

/** Limits drawing to an area without its holes. Each hole is clipped separately, since they may overlap. */
export const clipAround = (
  context: DrawingContext,
  area: readonly [x: number, y: number, w: number, h: number],
  holes: readonly MotionBlurRect[],
): void => {
  context.beginPath();
  context.rect(...area);
  context.clip();
  for (const hole of holes) {
    if (!(hole.w > 0 && hole.h > 0)) continue;
    context.beginPath();
    context.rect(...area);
    context.rect(hole.x, hole.y, hole.w, hole.h);
    context.clip('evenodd');
  }
};

/** Blurs a drawn frame along its motion, except in protected areas. `frame` may be the canvas that is drawn on. */
export const applyCurrentFrameMotionBlur = (
  context: DrawingContext,
  frame: DrawingCanvas | ImageBitmap,
  components: MotionBlurComponents,
  { x, y, w, h }: MotionBlurRect,
  { protectionRects = [] }: { protectionRects?: readonly MotionBlurRect[] } = {},
): void => {
  const opacity = 1 - getSharpShare(components);
  if (!(w > 0 && h > 0 && opacity > 0)) return;
  const smear = smearPicture(frame, components);
  if (!smear) return;
  context.save();
  clipAround(context, [x, y, w, h], protectionRects);
  context.globalAlpha = opacity;
  context.drawImage(smear, 0, 0, frame.width, frame.height);
  context.restore();
};
