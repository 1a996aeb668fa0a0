/*
 * Adds motion blur to a frame whose video and cursor are already drawn, as long as the zoomed view
 * has moved. One kind smears the pixels on the canvas; the other draws the video again at
 * positions in between. Both spare the areas of overlays, so that text stays sharp and blurred
 * areas stay covered. The camera bubble and captions follow later and remain sharp.
 */
import type { VideoTime } from '#contracts/base/time-axes';
import type { DrawingContext } from '../base/canvas';
import { clamp, lerp } from '../base/numbers';
import { addRoundedRectangle } from '../base/rounded-rectangle';
import { applyCamera } from '../frame/frame-backdrop';
import { drawVideoContent, type FramedVideo } from '../frame/framed-video';
import {
  applyCurrentFrameMotionBlur,
  clipAround,
  computeMotionBlurComponents,
  type MotionBlurComponents,
  type MotionBlurRect,
} from '../motion/motion-blur';
import { buildMotionBlurProtectionRects } from '../motion/motion-blur-protection';
import { getTextOverlayOpacity } from '../text/text-overlay-render';
import { projectCanvasPointThroughCamera } from '../zoom/camera-projection';
import type { FrameScene } from './frame-scene';
import type { StagedFrame } from './stage-frame';

/**
 * The copies lie at 1/8 to 7/8 of the way, so none coincides with the previous or the present
 * view.
 */
const GHOST_COUNT = 7;
const GHOST_OPACITY = 0.3;

/** Returns how the zoomed view has moved since the previous frame, or null if it hasn't. */
export const measureMotion = ({ previousView, view, canvas }: StagedFrame): MotionBlurComponents | null => {
  const motion = computeMotionBlurComponents(previousView, view, canvas.width, canvas.height);
  // Null lets the caller skip the blur, and allows an unchanged frame to be left as it is.
  return motion.panIntensity > 0 || motion.zoomIntensity > 0 ? motion : null;
};

/** Returns the areas of the overlays, which must stay free of motion blur. */
export const findOverlayRects = (
  scene: FrameScene,
  { video, view, canvas }: StagedFrame,
  time: VideoTime,
): MotionBlurRect[] =>
  buildMotionBlurProtectionRects({
    blurOverlays: scene.blurOverlays,
    imageOverlays: scene.imageOverlays,
    textOverlays: scene.textOverlays.filter((overlay) => getTextOverlayOpacity(overlay, time) > 0.0001),
    time,
    videoRect: { x: video.x, y: video.y, w: video.width, h: video.height },
    camera: view,
    canvasWidth: canvas.width,
    canvasHeight: canvas.height,
  });

/**
 * Limits the zoomed video to the canvas. With a corner at −960 and a zoomed width of 3840, the
 * right edge at 2880 becomes 1920, which gives x = 0 and w = 1920. A video fully outside gets a
 * width or height of 0, never a negative one.
 */
const findVideoOnScreen = ({ video, camera, canvas }: StagedFrame): MotionBlurRect => {
  const corner = projectCanvasPointThroughCamera(video.x, video.y, camera);
  const [x, y] = [clamp(corner.x, 0, canvas.width), clamp(corner.y, 0, canvas.height)];
  const right = clamp(corner.x + video.width * camera.zoom, 0, canvas.width);
  const bottom = clamp(corner.y + video.height * camera.zoom, 0, canvas.height);
  return { x, y, w: right - x, h: bottom - y };
};

/** Blurs the drawn video along the movement of the zoomed view. */
export const smearFrame = (
  context: DrawingContext,
  scene: FrameScene,
  staged: StagedFrame,
  time: VideoTime,
  motion: MotionBlurComponents,
): void => {
  // Converts lengths to canvas pixels, because the blur reads the canvas.
  const scale = scene.layoutScale;
  const toPixels = ({ x, y, w, h }: MotionBlurRect) => ({ x: x * scale, y: y * scale, w: w * scale, h: h * scale });
  const protectionRects = findOverlayRects(scene, staged, time).map(toPixels);
  // Only lengths and positions are scaled; the intensities stay as measured.
  const inPixels = {
    ...motion,
    panX: motion.panX * scale,
    panY: motion.panY * scale,
    screenFocalX: motion.screenFocalX * scale,
    screenFocalY: motion.screenFocalY * scale,
  };
  context.save();
  // The rectangles are already in canvas pixels. The layout scale still set on the context would
  // otherwise apply to them a second time.
  context.setTransform(1, 0, 0, 1, 0, 0);
  context.imageSmoothingQuality = 'low';
  applyCurrentFrameMotionBlur(context, context.canvas, inPixels, toPixels(findVideoOnScreen(staged)), {
    protectionRects,
  });
  context.restore();
};

/** Draws faint copies of the video between its previous position and the present one. */
export const drawMotionGhosts = (
  context: DrawingContext,
  scene: FrameScene,
  staged: StagedFrame,
  framed: FramedVideo,
  { panIntensity, zoomIntensity }: MotionBlurComponents,
): void => {
  const { previousView: from, view: to, canvas, camera } = staged;
  // The first frame has no earlier view to start from.
  if (!from) return;
  // Zooming counts a quarter as much as panning: intensities of 0.5 and 1 give 0.75. The limit of
  // 1 caps the opacity of the copies.
  const strength = Math.min(1, panIntensity + 0.25 * zoomIntensity);
  context.save();
  context.imageSmoothingQuality = 'low';
  const area = [0, 0, canvas.width, canvas.height] as const;
  // Keeps all copies off the overlays of the present frame. This clip holds until the last
  // restore.
  clipAround(context, area, findOverlayRects(scene, staged, framed.time));
  for (let ghost = 1; ghost <= GHOST_COUNT; ghost++) {
    const way = ghost / (GHOST_COUNT + 1);
    const view = {
      ...to,
      zoomCenterX: lerp(from.zoomCenterX, to.zoomCenterX, way),
      zoomCenterY: lerp(from.zoomCenterY, to.zoomCenterY, way),
      zoomLevel: lerp(from.zoomLevel, to.zoomLevel, way),
    };
    // Clips can only shrink and transforms add up, so each copy needs its own saved state.
    // Otherwise it would inherit the camera and the cut-outs of the copy before.
    context.save();
    // Leaves out the copy's own overlays, because a faint mosaic doesn't hide the faint video below it.
    clipAround(context, area, findOverlayRects(scene, { ...staged, view }, framed.time));
    // Copies grow stronger towards the present view. At full strength the first has an opacity of
    // 0.3 × 1/8 = 0.0375 and the last 0.2625.
    context.globalAlpha = GHOST_OPACITY * strength * way;
    applyCamera(
      context,
      { ...camera, centerX: view.zoomCenterX, centerY: view.zoomCenterY, zoom: view.zoomLevel },
      canvas,
    );
    // Set after the camera, so that the rounded edge moves and grows with the copy.
    context.beginPath();
    addRoundedRectangle(context, staged.video, staged.borderRadius);
    context.clip();
    drawVideoContent(context, framed);
    context.restore();
  }
  context.restore();
};
