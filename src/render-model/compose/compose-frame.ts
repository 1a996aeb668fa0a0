import { drawProjectedCursorOverlay } from '../cursor/cursor-drawing';
import { drawCameraBubble } from '../frame/camera-bubble-drawing';
import { drawFramedVideo, type FramedVideo } from '../frame/framed-video';
import { renderAnnotations } from '../overlays/annotation-render';
import { drawSubtitlesAtTime } from '../text/subtitle-render';
import { describeFrame } from './describe-frame';
import { drawMotionGhosts, measureMotion, smearFrame } from './frame-motion-blur';
import type { FrameMoment, FramePictures } from './frame-scene';
import { type Composition, type StagedFrame, stageFrame } from './stage-frame';

/** Scale below which the video needs filtering. Plain interpolation would skip pixels and damage text. */
const FILTERED_BELOW_SCALE = 0.75;

export interface ComposeOptions {
  /**
   * Kind of motion blur: "smear" blurs the drawn frame except in automatic zooms; "ghosts" draws faint copies of the
   * video along the way.
   */
  motionBlur?: 'smear' | 'ghosts';
  /** True for a frame next to a title card: without cursor and captions, and with the zoom at its target. */
  isEdge?: boolean;
}

interface ComposedFrame {
  /** False if the canvas wasn't changed: it already shows this frame, or there is no room for the video. */
  isDrawn: boolean;
  motionBlurMs: number;
}

const frameVideo = (
  { scene }: Composition,
  { timeMs, effectTimeMs }: FrameMoment,
  { canvas, camera, video, padding, borderRadius }: StagedFrame,
  { source, sourceRect }: FramePictures,
): FramedVideo => ({
  ...scene,
  layoutScale: 1,
  canvas,
  camera,
  frame: video,
  padding,
  borderRadius,
  source,
  sourceRect,
  time: timeMs / 1000,
  drawOnVideo: (context) =>
    renderAnnotations(context, scene.annotationData, effectTimeMs, video, { cropRegion: scene.cropRegion }),
});

const drawCursor = ({ context, scene }: Composition, { cursor, camera }: StagedFrame): void => {
  if (!cursor) return;
  drawProjectedCursorOverlay(context, cursor, camera, { ...cursor, cursorSettings: scene.cursorSettings });
};

/**
 * Draws the next frame of an export: background, shadow, the zoomed video with its overlays, cursor and motion blur,
 * then the camera bubble and the captions. All renderers of the web engine use this function.
 */
export const composeFrame = (
  composition: Composition,
  moment: FrameMoment,
  pictures: FramePictures,
  { motionBlur, isEdge = false }: ComposeOptions = {},
): ComposedFrame => {
  const { context, scene, shown } = composition;
  const { sourceRect, sourceKey, bubble } = pictures;
  const staged = stageFrame(composition, isEdge ? { ...moment, snapCamera: true } : moment, sourceRect);
  if (!staged) return { isDrawn: false, motionBlurMs: 0 };
  if (motionBlur === 'smear' && moment.isAutoZoom) composition.lastView = null;
  const motion = motionBlur && composition.lastView ? measureMotion(staged) : null;

  const canRepeat = sourceKey !== undefined && !bubble && !motion && !isEdge;
  const description = canRepeat ? describeFrame(scene, moment, staged, sourceRect) : null;
  if (shown && shown.sourceKey === sourceKey && shown.description === description)
    return { isDrawn: false, motionBlurMs: 0 };
  composition.shown = description === null ? null : { sourceKey, description };

  const { canvas, video, camera } = staged;
  const framed = frameVideo(composition, moment, staged, pictures);
  const sourceScale = (video.width * camera.zoom * scene.layoutScale) / sourceRect.width;
  context.save();
  context.setTransform(scene.layoutScale, 0, 0, scene.layoutScale, 0, 0);
  context.imageSmoothingQuality = sourceScale < FILTERED_BELOW_SCALE ? 'high' : 'low';
  drawFramedVideo(context, composition.backdrop, framed);
  if (!isEdge) drawCursor(composition, staged);

  const blurStartMs = performance.now();
  if (motion && motionBlur === 'smear') smearFrame(context, scene, staged, framed.time, motion);
  if (motion && motionBlur === 'ghosts') drawMotionGhosts(context, scene, staged, framed, motion);
  const motionBlurMs = performance.now() - blurStartMs;

  if (bubble) drawCameraBubble(context, bubble.picture, bubble.place(canvas, video), bubble.mirrored);
  if (!isEdge && scene.subtitleCaptions) {
    drawSubtitlesAtTime(context, scene.subtitleCaptions, framed.time, { canvas, preset: scene.subtitlePreset });
  }
  context.restore();
  return { isDrawn: true, motionBlurMs };
};
