import type { Point, Rectangle } from '#contracts/base/geometry';
import type { VideoTime } from '#contracts/base/time-axes';
import type { BlurOverlay, ImageOverlay, TextOverlay } from '#contracts/project/overlays';
import type { FrameStroke } from '#contracts/project/project-settings';
import { type DrawingContext, getTransformScale } from '../base/canvas';
import { hexToRgba } from '../base/colors';
import { addRoundedRectangle, growRectangle, hasArea } from '../base/rounded-rectangle';
import { drawInRoundedRectangle } from '../base/smooth-clip';
import { applyBlurOverlaysToCanvas } from '../overlays/blur-overlay-render';
import { applyImageOverlaysToCanvasWithSources } from '../overlays/image-overlay-render';
import { applyTextOverlaysToCanvas } from '../text/text-overlay-render';
import { applyCamera, type FrameBackdrop, type FrameView } from './frame-backdrop';

export interface FramedVideo extends FrameView {
  source: CanvasImageSource;
  /** Part of the source that fills the frame, in its pixels. */
  sourceRect: Rectangle;
  /** The part `sourceRect`, already scaled for this canvas, and the canvas pixel to copy it to. */
  scaled?: (Point & { picture: CanvasImageSource }) | null;
  time: VideoTime;
  blurOverlays?: readonly BlurOverlay[];
  imageOverlays?: readonly ImageOverlay[];
  images?: ReadonlyMap<string, CanvasImageSource>;
  textOverlays?: readonly TextOverlay[];
  /** Draws on the video, above blurred areas and below pictures. Used for a recording's pen strokes. */
  drawOnVideo?: (context: DrawingContext) => void;
}

/**
 * Draws a frame with its border. Two antialiased edges that only touch would let the background through, so an outer
 * border starts below the frame, and the frame ends below an inner border.
 */
export const drawStrokedFrame = (
  context: DrawingContext,
  frame: Rectangle,
  borderRadius: number,
  { enabled, width, color, opacity = 100, position = 'outside' }: FrameStroke,
  layoutScale: number,
  drawFrame: () => void,
): void => {
  const lineWidth = width * layoutScale;
  if (!enabled || !(lineWidth > 0) || !hasArea(frame)) {
    drawFrame();
    return;
  }
  const overlap = Math.min(lineWidth / 2, 1 / Math.max(0.01, getTransformScale(context)));
  const addOutline = (reach: number) => {
    context.beginPath();
    addRoundedRectangle(context, growRectangle(frame, reach), borderRadius > 0 ? borderRadius + reach : 0);
  };
  const strokeBetween = (from: number, to: number) => {
    context.save();
    context.strokeStyle = hexToRgba(color, opacity, '#000000');
    context.lineWidth = to - from;
    addOutline((from + to) / 2);
    context.stroke();
    context.restore();
  };
  if (position !== 'inside') {
    strokeBetween(-overlap, lineWidth);
    drawFrame();
    return;
  }
  context.save();
  if (opacity >= 100) {
    addOutline(-overlap);
    context.clip();
  }
  drawFrame();
  context.restore();
  strokeBetween(-lineWidth, 0);
};

/** Draws the video and its overlays inside the rounded corners. */
export const drawVideoContent = (context: DrawingContext, video: FramedVideo): void => {
  const { frame, source, sourceRect, time, blurOverlays = [], imageOverlays = [], images, drawOnVideo } = video;
  if (video.scaled) {
    const transform = context.getTransform();
    context.resetTransform();
    context.drawImage(video.scaled.picture, video.scaled.x, video.scaled.y);
    context.setTransform(transform);
  } else {
    const area = [sourceRect.x, sourceRect.y, sourceRect.width, sourceRect.height] as const;
    context.drawImage(source, ...area, frame.x, frame.y, frame.width, frame.height);
  }
  const destination = { destX: frame.x, destY: frame.y, destWidth: frame.width, destHeight: frame.height };
  applyBlurOverlaysToCanvas({
    ctx: context,
    source,
    overlays: blurOverlays,
    time,
    sourceX: sourceRect.x,
    sourceY: sourceRect.y,
    sourceWidth: sourceRect.width,
    sourceHeight: sourceRect.height,
    ...destination,
  });
  drawOnVideo?.(context);
  if (!images) return;
  applyImageOverlaysToCanvasWithSources({
    ctx: context,
    overlays: imageOverlays,
    sources: images,
    time,
    ...destination,
  });
};

/**
 * Draws a zoomed frame of a recording: the background, the video and its overlays. The caller then draws the cursor,
 * motion blur, camera bubble and captions, in this order.
 */
export const drawFramedVideo = (context: DrawingContext, backdrop: FrameBackdrop, video: FramedVideo): void => {
  const { frame, borderRadius, sourceRect, time, settings, layoutScale, textOverlays = [] } = video;
  backdrop.draw(context, video);
  if (!hasArea(frame) || !hasArea(sourceRect)) return;
  context.save();
  applyCamera(context, video.camera, video.canvas);
  drawStrokedFrame(context, frame, borderRadius, settings.video.stroke, layoutScale, () =>
    drawInRoundedRectangle(context, frame, borderRadius, () => drawVideoContent(context, video)),
  );
  applyTextOverlaysToCanvas({
    ctx: context,
    overlays: textOverlays,
    time,
    destX: frame.x,
    destY: frame.y,
    destWidth: frame.width,
    destHeight: frame.height,
  });
  context.restore();
};
