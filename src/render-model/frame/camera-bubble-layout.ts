import type { Point, Rectangle, Size } from '#contracts/base/geometry';
import { getOwn } from '#contracts/base/get-own';
import type { CameraSettings } from '#contracts/capture/camera-bubble';
import {
  easeCameraCornerMotion,
  easeCameraMotion,
  easeCameraScreenMotion,
  easeCameraSlideMotion,
} from '../base/easing';
import { clamp, lerp } from '../base/numbers';
import { buildGhostTrail } from '../motion/ghosts';
import { normalizeCameraTransitionStyle } from './camera-bubble-transitions';

/** Height of a camera bubble with scale 100, as a fraction of the shorter side of the area in which it is placed. */
const HEIGHT_SHARE = 0.25;
/** Duration of the camera bubble's move between two corners, whatever the settings say. */
export const CORNER_MOVE_SECONDS = 0.5;

const shapeAspects: Readonly<Record<string, number>> = { '9:16': 9 / 16, '16:9': 16 / 9 };

/** Position and shape of a camera bubble in pixels of the reference canvas, which fits into 1920 × 1080. */
export interface CameraOverlayRect {
  x: number;
  y: number;
  w: number;
  h: number;
  radius: number;
  /** Aspect ratio of the part cut from the camera's picture. */
  aspect: number;
  isScreen: boolean;
}

export interface CameraOverlayPlacement {
  rect: CameraOverlayRect;
  opacity: number;
  /** Faded copies behind a moving camera bubble, which are drawn first. */
  ghostRects: readonly { rect: CameraOverlayRect; alpha: number }[];
}

type CameraMoveMode = 'screen-slide' | 'corner-to-corner' | 'position' | 'slide';

/** The animation of a camera bubble from one layout to the next. */
export interface CameraTransition {
  previousSettings: CameraSettings;
  mode: CameraMoveMode;
  /** Progress of the animation from 0 to 1, before easing. */
  progress: number;
}

const easings: Readonly<Record<CameraMoveMode, (progress: number) => number>> = {
  'screen-slide': easeCameraScreenMotion,
  'corner-to-corner': easeCameraCornerMotion,
  position: easeCameraMotion,
  slide: easeCameraSlideMotion,
};

const positionModeOf = ({ positionMode }: CameraSettings) => positionMode ?? 'canvas';

/** Compares two layouts of the camera bubble and describes the animation between them. */
export const describeCameraMove = (
  from: CameraSettings,
  to: CameraSettings,
): { isChanged: boolean; mode: CameraMoveMode } => {
  const changesCorner =
    from.verticalAlignment !== to.verticalAlignment ||
    from.horizontalAlignment !== to.horizontalAlignment ||
    positionModeOf(from) !== positionModeOf(to);
  const isChanged =
    changesCorner || (['scale', 'padding', 'radius', 'shape'] as const).some((key) => from[key] !== to[key]);
  if (from.positionMode === 'screen' || to.positionMode === 'screen') return { isChanged, mode: 'screen-slide' };
  if (normalizeCameraTransitionStyle(to.positionTransitionStyle) === 'slide') return { isChanged, mode: 'slide' };
  return { isChanged, mode: changesCorner ? 'corner-to-corner' : 'position' };
};

const align = (start: number, space: number, size: number, padding: number, side: string): number => {
  if (side === 'left' || side === 'top') return start + padding;
  if (side === 'center' || side === 'middle') return start + (space - size) / 2;
  return start + space - size - padding;
};

/** Returns the camera bubble's final position. `video` is the video's rectangle before the zoom. */
const computeCameraOverlayRect = (settings: CameraSettings, canvas: Size, video: Rectangle): CameraOverlayRect => {
  const radius = settings.radius || 0;
  if (settings.positionMode === 'screen') {
    const { width, height } = canvas;
    return { x: 0, y: 0, w: width, h: height, radius, aspect: width / height, isScreen: true };
  }
  const area = settings.positionMode === 'video' ? video : { x: 0, y: 0, ...canvas };
  const aspect = getOwn(shapeAspects, settings.shape) ?? 1;
  const h = Math.max(1, (HEIGHT_SHARE * Math.min(area.width, area.height) * (settings.scale || 100)) / 100);
  const w = Math.max(1, h * aspect);
  const padding = settings.padding || 0;
  const x = align(area.x, area.width, w, padding, settings.horizontalAlignment);
  const y = align(area.y, area.height, h, padding, settings.verticalAlignment);
  return { x, y, w, h, radius, aspect, isScreen: false };
};

const mixRects = (from: CameraOverlayRect, to: CameraOverlayRect, share: number): CameraOverlayRect => ({
  x: lerp(from.x, to.x, share),
  y: lerp(from.y, to.y, share),
  w: lerp(from.w, to.w, share),
  h: lerp(from.h, to.h, share),
  radius: lerp(from.radius, to.radius, share),
  aspect: lerp(from.aspect, to.aspect, share),
  isScreen: to.isScreen,
});

const centerOf = ({ x, y, w, h }: CameraOverlayRect): Point => ({ x: x + w / 2, y: y + h / 2 });

/**
 * Returns the camera bubble's position in a frame. A bubble on the video moves to the canvas during a zoom; `blend` is
 * the progress of this move from 0 to 1.
 */
export const computeCameraOverlayPlacement = ({
  settings,
  canvas,
  video,
  blend,
  transition,
  opacity = 1,
}: {
  settings: CameraSettings;
  canvas: Size;
  video: Rectangle;
  blend: number;
  transition?: CameraTransition | null | undefined;
  opacity?: number;
}): CameraOverlayPlacement => {
  const place = (layout: CameraSettings): CameraOverlayRect => {
    const rect = computeCameraOverlayRect(layout, canvas, video);
    if (layout.positionMode !== 'video' || !(blend > 0)) return rect;
    const onCanvas = computeCameraOverlayRect({ ...layout, positionMode: 'canvas' }, canvas, video);
    return mixRects(rect, onCanvas, clamp(blend, 0, 1));
  };
  const target = place(settings);
  if (!transition) return { rect: target, opacity, ghostRects: [] };

  const origin = place(transition.previousSettings);
  const rectAt = (way: number) => mixRects(origin, target, way);
  const applyEasing = easings[transition.mode];
  const trail = buildGhostTrail({
    rawT: transition.progress,
    prevCenter: centerOf(rectAt(0)),
    targetCenter: centerOf(rectAt(1)),
    canvasShortSide: Math.min(canvas.width, canvas.height),
    applyEasing,
    lerp: rectAt,
  });
  const ghostRects = trail.map(({ value, alpha }) => ({ rect: value, alpha }));
  return { rect: rectAt(applyEasing(transition.progress)), opacity, ghostRects };
};
