/*
 * Cuts a fixed part out of the sample screen and composes it like a captured screenshot. The
 * canvas size follows from the cut-out, and the layers go on from back to front: backdrop, stroke
 * and rounded frame, a filled inset band, then the picture.
 */
import type { ProjectSettings } from '#contracts/project/project-settings';
import { drawInRoundedRectangle } from '../base/smooth-clip';
import { FrameBackdrop } from '../frame/frame-backdrop';
import { drawStrokedFrame } from '../frame/framed-video';
import { resolveAutoCaptureFramePadding, resolveCaptureFrameMetrics } from '../screenshot/capture-framing';
import { getDominantEdgeColorFromBitmap } from '../screenshot/screenshot-pixels';
import { drawSampleScreen } from './sample-screen';

/** Draws a part of the sample screen as a framed screenshot. */
export const composeScreenshot = async (
  settings: ProjectSettings,
  wallpaper: CanvasImageSource | null,
): Promise<OffscreenCanvas> => {
  const screenshot = await createImageBitmap(await drawSampleScreen(), 328, 160, 1044, 634);
  const metrics = resolveCaptureFrameMetrics(settings, 1);
  // The padding runs from the canvas edge to the picture and includes the inset. The frame begins
  // at `outer`, without the inset, so it is larger than the picture by the inset on each side: an
  // inset of 20 makes it 1084 × 674.
  const padding = resolveAutoCaptureFramePadding(screenshot) + metrics.inset;
  const canvas = { width: screenshot.width + 2 * padding, height: screenshot.height + 2 * padding };
  const context = new OffscreenCanvas(canvas.width, canvas.height).getContext('2d', { alpha: false })!;
  const outer = padding - metrics.inset;
  const frame = { x: outer, y: outer, width: canvas.width - 2 * outer, height: canvas.height - 2 * outer };
  new FrameBackdrop().draw(context, {
    canvas,
    camera: {
      canvasWidth: canvas.width,
      canvasHeight: canvas.height,
      centerX: canvas.width / 2,
      centerY: canvas.height / 2,
      zoom: 1,
    },
    frame,
    borderRadius: metrics.borderRadius,
    padding,
    settings,
    layoutScale: 1,
    wallpaper,
  });
  drawStrokedFrame(context, frame, metrics.borderRadius, settings.video.stroke, 1, () =>
    drawInRoundedRectangle(context, frame, metrics.borderRadius, () => {
      // Fills the whole frame first; the picture then covers all but the inset band, which keeps
      // the colour of the picture's edges.
      context.fillStyle = getDominantEdgeColorFromBitmap(screenshot);
      context.fillRect(frame.x, frame.y, frame.width, frame.height);
      context.drawImage(screenshot, padding, padding);
    }),
  );
  return context.canvas;
};
