/*
 * Suggests motion between two successive frames by adding faint copies: of the whole picture when
 * the zoomed view moves, and of the cursor along its own way. Both functions need the state of the
 * last frame from their caller and add no copies without it. The picture's blur reads back the
 * canvas, so whatever should stay sharp has to be drawn after it. Its two scratch surfaces are
 * shared by all calls.
 */
import type { Point } from '#contracts/base/geometry';
import type { VideoTime } from '#contracts/base/time-axes';
import { lerp } from '#render-model/base/numbers';
import { createReusableSurface } from '#render-model/base/scratch-canvas';
import { findOverlayRects, measureMotion } from '#render-model/compose/frame-motion-blur';
import type { FrameScene } from '#render-model/compose/frame-scene';
import type { StagedFrame } from '#render-model/compose/stage-frame';
import { drawProjectedCursorOverlay } from '#render-model/cursor/cursor-drawing';
import { planGhostStamps } from '#render-model/motion/ghosts';
import { clipAround } from '#render-model/motion/motion-blur';
import { projectCanvasPointThroughCamera } from '#render-model/zoom/camera-projection';

const GHOST_ALPHA = 0.3;
const INVISIBLE_ALPHA = 0.01;
/** From this number of copies or this intensity on, motion blur is drawn at half the size, which nobody notices. */
const [MANY_STAMPS, STRONG_INTENSITY] = [4, 0.35];
/**
 * In the composition's units. A cursor that moved no farther gets no trail.
 */
const SHORTEST_TRAIL = 2;
/** Limit for the cursor's trail, as a fraction of the canvas's shorter side. */
const LONGEST_TRAIL_SHARE = 0.08;

/**
 * Two surfaces are needed because each copy is taken from the unchanged frame while the copies add
 * up on the other.
 */
const frameSurface = createReusableSurface();
const ghostSurface = createReusableSurface();

/** Draws motion blur: faint copies of the frame along the way that the zoomed view has moved since the last frame. */
export function drawMotionBlur(
  context: CanvasRenderingContext2D,
  scene: FrameScene,
  staged: StagedFrame,
  time: VideoTime,
): void {
  const { previousView: from, view: to, canvas } = staged;
  const motion = measureMotion(staged);
  if (!from || !motion) return;
  // Zooming counts a quarter as much as panning. A pan of 0.2 with a zoom of 0.8 gives 0.2 + 0.25
  // * 0.8 = 0.4, which is enough for drawing at half the size.
  const blurIntensity = Math.min(1, motion.panIntensity + 0.25 * motion.zoomIntensity);
  const size = { canvasWidth: canvas.width, canvasHeight: canvas.height };
  const stamps = planGhostStamps({ previous: from, current: to, ...size, blurIntensity, baseAlpha: GHOST_ALPHA });
  // Also returns if there are no stamps, as `every` is true for an empty list.
  if (stamps.every(({ alpha }) => alpha < INVISIBLE_ALPHA)) return;
  const scale = stamps.length >= MANY_STAMPS || blurIntensity >= STRONG_INTENSITY ? 0.5 : 1;
  const [width, height] = [context.canvas.width * scale, context.canvas.height * scale];
  const [frame, ghosts] = [frameSurface.take(width, height), ghostSurface.take(width, height)];
  if (!frame || !ghosts) return;

  frame.context.drawImage(context.canvas, 0, 0, width, height);
  // Maps the composition's units to the pixels of the surfaces, which can be half as many per side
  // as the canvas has.
  const toSurface = new DOMMatrix().scale(scale).multiply(context.getTransform());
  for (const { t, alpha } of stamps) {
    const zoom = lerp(from.zoomLevel, to.zoomLevel, t);
    // Finds where the view at `t` would have shown the current picture. At t = 1 nothing moves. At
    // t = 0, with the center going from 760 to 800 at a zoom of 2, the copy is shifted by (800 -
    // 760) * 2 = 80.
    const shiftX = (to.zoomCenterX - lerp(from.zoomCenterX, to.zoomCenterX, t)) * zoom;
    const shiftY = (to.zoomCenterY - lerp(from.zoomCenterY, to.zoomCenterY, t)) * zoom;
    const growth = zoom / to.zoomLevel;
    // Read from right to left: the frame's pixels are taken back to the composition's units,
    // scaled around the canvas's center and shifted there, and then mapped to pixels again.
    ghosts.context.setTransform(
      toSurface
        .translate(shiftX, shiftY)
        .scale(growth, growth, 1, canvas.width / 2, canvas.height / 2)
        .multiply(toSurface.inverse()),
    );
    ghosts.context.globalAlpha = alpha;
    ghosts.context.drawImage(frame.canvas, 0, 0);
  }

  context.save();
  // Overlays are looked up in both views, since the copies also reach the places where they were
  // in the last frame.
  const overlays = [to, from].flatMap((view) => findOverlayRects(scene, { ...staged, view }, time));
  if (overlays.length > 0) clipAround(context, [0, 0, canvas.width, canvas.height], overlays);
  // The clip above is set in the composition's units and survives this reset. The copies are then
  // stretched over the canvas in its own pixels.
  context.resetTransform();
  context.imageSmoothingQuality = 'low';
  context.drawImage(ghosts.canvas, 0, 0, context.canvas.width, context.canvas.height);
  context.restore();
}

/** Draws the cursor with two faint copies on the way from its last position. Returns its position on the canvas. */
export function drawCursorWithTrail(
  context: CanvasRenderingContext2D,
  { cursorSettings }: FrameScene,
  { cursor, camera, canvas }: StagedFrame,
  { previous, opacity }: { previous: Point | null; opacity: number },
): Point | null {
  // Returning null also keeps the next frame from drawing a trail out of a hidden cursor.
  if (!cursor || !(opacity > 0)) return null;
  const draw = (at: Point, alpha: number) =>
    drawProjectedCursorOverlay(context, at, camera, {
      ...cursor,
      cursorSettings,
      opacity: cursor.opacity * opacity * alpha,
    });
  // Distances are measured after the camera's projection, so a moving camera causes a trail even
  // if the cursor rests in the video.
  const point = projectCanvasPointThroughCamera(cursor.x, cursor.y, camera);
  const distance = previous ? Math.hypot(point.x - previous.x, point.y - previous.y) : 0;
  if (previous && distance > SHORTEST_TRAIL) {
    const longest = LONGEST_TRAIL_SHARE * Math.min(canvas.width, canvas.height);
    const strength = Math.min(1, distance / longest);
    // The farther copy is drawn first, so that the nearer one and then the cursor itself lie on
    // top.
    for (const share of [1, 0.5]) {
      // Divided by the zoom because `draw` projects the point again. With a distance of 100, a
      // limit of 86.4 and a zoom of 2, the far copy goes back by 0.432 of the way, which is 43.2
      // before and 86.4 after the projection.
      const back = (share * Math.min(distance, longest)) / distance / camera.zoom;
      // At full strength, the far copy gets 0.1 * 0.55 * 0.75 = 0.041 and the near one 0.1 * 0.775
      // * 0.75 = 0.058.
      const alpha = 0.1 * strength * (1 - 0.45 * share) * (1 - 0.25 * strength);
      const [x, y] = [cursor.x - (point.x - previous.x) * back, cursor.y - (point.y - previous.y) * back];
      draw({ x, y }, alpha);
    }
  }
  return draw(cursor, 1);
}
