import type { CropRegion, Point, Rectangle, Size } from '#contracts/base/geometry';
import type { DrawingContext } from '../base/canvas';
import type { CursorFrameState } from '../cursor/cursor-frame-state';
import { computeCursorSwayRotation } from '../cursor/cursor-sway';
import { FrameBackdrop } from '../frame/frame-backdrop';
import type { MotionBlurSnapshot } from '../motion/motion-blur';
import {
  type CameraControllerState,
  createCameraControllerState,
  stepCameraController,
} from '../zoom/camera-controller';
import type { CameraProjection } from '../zoom/camera-projection';
import { getCursorAtMoment } from './describe-moment';
import type { FrameMoment, FrameScene } from './frame-scene';
import { aimZoomCamera, computeExportVideoLayout } from './video-layout';

/** A canvas for a series of frames, with the state that each frame leaves for the next. */
export interface Composition {
  readonly context: DrawingContext;
  readonly scene: FrameScene;
  readonly backdrop: FrameBackdrop;
  readonly camera: CameraControllerState;
  lastView: MotionBlurSnapshot | null;
  /** Description of the canvas's present content, or null if the next frame must be drawn in any case. */
  shown: { sourceKey: unknown; description: string } | null;
}

/**
 * Everything about a frame except its pictures. Lengths are in pixels of the reference canvas, which fits into 1920 ×
 * 1080, so that a cursor, a mosaic or a bubble has the same size in every resolution.
 */
export interface StagedFrame {
  canvas: Rectangle;
  video: Rectangle;
  padding: number;
  borderRadius: number;
  camera: CameraProjection;
  /** The cursor at its place on the canvas before the zoom. */
  cursor: (CursorFrameState & { rotation: number }) | null;
  view: MotionBlurSnapshot;
  /** Zoomed view of the previous frame, or null after a cut. */
  previousView: MotionBlurSnapshot | null;
}

export const createComposition = (context: DrawingContext, scene: FrameScene): Composition => ({
  context,
  scene,
  backdrop: new FrameBackdrop(),
  camera: createCameraControllerState(),
  lastView: null,
  shown: null,
});

/**
 * Makes the next frame be drawn even if it looks like the last one. Call this after drawing anything else on the
 * canvas, such as a title card.
 */
export const forgetLastFrame = (composition: Composition): void => {
  composition.lastView = null;
  composition.shown = null;
};

/** Converts a point of the recording into fractions of its crop, or null outside it. */
export const toCropped = ({ x, y }: Point, crop: CropRegion | null): Point | null => {
  if (!crop) return { x, y };
  const isInside = x >= crop.x && x <= crop.x + crop.width && y >= crop.y && y <= crop.y + crop.height;
  return isInside ? { x: (x - crop.x) / crop.width, y: (y - crop.y) / crop.height } : null;
};

const stageCursor = ({ context, scene }: Composition, moment: FrameMoment, video: Rectangle): StagedFrame['cursor'] => {
  const { cursorData, cursorSettings, cropRegion } = scene;
  if (!cursorData || !cursorSettings.enabled) return null;
  const state = getCursorAtMoment(cursorData, cursorSettings, moment);
  const point = state.visible ? toCropped(state, cropRegion) : null;
  if (!point) return null;
  const [x, y] = [video.x + point.x * video.width, video.y + point.y * video.height];
  return { ...state, x, y, rotation: computeCursorSwayRotation(context, x, y, moment.effectTimeMs, cursorSettings) };
};

/**
 * Advances the zoom and the cursor's tilt to a frame. Returns null if the padding leaves no room for the video. To
 * start in the middle of a segment, call this for its earlier frames first. `size` is that of the reference canvas,
 * which fits into 1920 × 1080, even if the context shows only a part of it.
 */
export const stageFrame = (
  composition: Composition,
  moment: FrameMoment,
  source: Size,
  size?: Size,
): StagedFrame | null => {
  const { context, scene } = composition;
  const scale = scene.layoutScale;
  const canvas = { x: 0, y: 0, width: context.canvas.width / scale, height: context.canvas.height / scale, ...size };
  const padding = Math.max(0, moment.padding) / scale;
  const borderRadius = Math.max(0, moment.borderRadius) / scale;
  const video = computeExportVideoLayout(source, canvas, scene.settings.video, padding, 1 / scale);
  if (!video) return null;

  const time = moment.effectTimeMs / 1000;
  const target = { ...aimZoomCamera(moment.zoomState, canvas, video, { borderRadius }), sourceTime: time };
  const { centerX, centerY, zoom } = stepCameraController(composition.camera, target, {
    snap: moment.snapCamera ?? false,
  });
  const camera = { canvasWidth: canvas.width, canvasHeight: canvas.height, centerX, centerY, zoom };
  const view = { time, zoomCenterX: centerX, zoomCenterY: centerY, zoomLevel: zoom };
  const previousView = moment.snapCamera ? null : composition.lastView;
  composition.lastView = view;
  return {
    canvas,
    video,
    padding,
    borderRadius,
    camera,
    cursor: stageCursor(composition, moment, video),
    view,
    previousView,
  };
};
