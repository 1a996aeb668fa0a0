/*
 * Draws the caption that is due at a time onto a canvas that already holds the frame. The style is
 * converted to pixels, the words are arranged by the cached layout, and then the box, outlines and
 * letters are painted in that order. The time affects only opacity, scale and highlighting, so one
 * layout serves many frames. The frosted box reads back what is on the canvas, so anything meant
 * to shine through must be drawn earlier. The scratch surface for it is shared by all calls.
 */
import type { Point, Rectangle, Size } from '#contracts/base/geometry';
import type { VideoTime } from '#contracts/base/time-axes';
import type { SubtitleCaption, SubtitlePreset, SubtitleWord } from '#contracts/project/subtitles';
import { type DrawingContext, getTransformScale } from '../base/canvas';
import { hexToRgba } from '../base/colors';
import { clamp, isFiniteNumber } from '../base/numbers';
import { fillRoundedRectangle, growRectangle, hasArea } from '../base/rounded-rectangle';
import { createReusableSurface } from '../base/scratch-canvas';
import { drawInRoundedRectangle } from '../base/smooth-clip';
import { getSubtitleLayout, getSubtitleMetrics, type SubtitleLayout, type SubtitleMetrics } from './subtitle-layout';
import { getDefaultPreset } from './subtitle-presets';

const POP_IN_SECONDS = 0.12;
const FADE_OUT_SECONDS = 0.08;
const POP_IN_SCALE = 0.96;

const BOX_PADDING_X = 20;
const BOX_PADDING_Y = 10;
const BOX_RADIUS = 16;
const FROST_BLUR = 20;
/** Additional area around a caption's box that is included in the box's blurred background. */
const FROST_MARGIN = 40;

const frostSurface = createReusableSurface({ keepsLargest: true });

/**
 * Starts fast and slows down: a progress of 0.5 already gives 1 - 0.25 = 0.75.
 */
const easeOutQuad = (progress: number): number => 1 - (1 - progress) ** 2;

/** Returns a caption's animation state: it appears with a small bounce and fades out. */
const getEnvelope = ({ startTime, endTime }: SubtitleCaption, time: VideoTime) => {
  // After 0.06 seconds the progress is 0.5, so the arrival is 0.75 and the scale 0.96 + 0.04 *
  // 0.75 = 0.99.
  const arrival = easeOutQuad(clamp((time - startTime) / POP_IN_SECONDS, 0, 1));
  return {
    opacity: Math.min(arrival, clamp((endTime - time) / FADE_OUT_SECONDS, 0, 1)),
    popScale: POP_IN_SCALE + (1 - POP_IN_SCALE) * arrival,
  };
};

/**
 * A missing `highlightEnabled` counts as on. In progressive mode, words stay highlighted after
 * their end; otherwise only the word being spoken is.
 */
const isHighlighted = (preset: SubtitlePreset, { timelineStart, timelineEnd }: SubtitleWord, time: VideoTime) =>
  preset.highlightEnabled !== false &&
  timelineStart <= time &&
  (preset.highlightMode === 'progressive' || time <= timelineEnd);

/** Returns the canvas pixels that an area touches. */
const findCanvasPixels = (context: DrawingContext, { x, y, width, height }: Rectangle): Rectangle => {
  // Reads only scale and offset, so the result fits transforms without rotation, skew or
  // mirroring. An area outside the canvas gets a width or height of zero or less, which the caller
  // must check.
  const { a, d, e, f } = context.getTransform();
  const left = Math.max(0, Math.floor(x * a + e));
  const top = Math.max(0, Math.floor(y * d + f));
  const right = Math.min(context.canvas.width, Math.ceil((x + width) * a + e));
  const bottom = Math.min(context.canvas.height, Math.ceil((y + height) * d + f));
  return { x: left, y: top, width: right - left, height: bottom - top };
};

/** Blurs the canvas under the caption's box. */
const frost = (context: DrawingContext, box: Rectangle, radius: number, scale: number): void => {
  // Blurring mixes in neighbouring pixels, so without the margin the box's edges would blend with
  // the transparency around the copy.
  const { x, y, width, height } = findCanvasPixels(context, growRectangle(box, FROST_MARGIN * scale));
  if (!hasArea({ width, height })) return;
  const surface = frostSurface.take(width, height);
  if (!surface) return;
  surface.context.drawImage(context.canvas, x, y, width, height, 0, 0, width, height);
  drawInRoundedRectangle(context, box, radius, () => {
    // Scales the blur with the transform, because canvases measure filters in their own pixels.
    context.filter = `blur(${FROST_BLUR * scale * getTransformScale(context)}px)`;
    // The copy is measured in canvas pixels, so the current transform would move and scale it a
    // second time.
    context.setTransform(1, 0, 0, 1, 0, 0);
    context.drawImage(surface.canvas, 0, 0, width, height, x, y, width, height);
  });
};

const drawBox = (
  context: DrawingContext,
  { lines, ascent, descent }: SubtitleLayout,
  { scale, lineDistance }: SubtitleMetrics,
  preset: SubtitlePreset,
  { x: centerX, y: top }: Point,
): void => {
  const width = Math.max(...lines.map((line) => line.width)) + 2 * BOX_PADDING_X * scale;
  // The first baseline lies one line distance below `top`, and the box begins an ascent and the
  // padding above it.
  const y = top + lineDistance - ascent - BOX_PADDING_Y * scale;
  const bottom = top + lines.length * lineDistance + descent + BOX_PADDING_Y * scale;
  const box = { x: centerX - width / 2, y, width, height: bottom - y };
  const radius = Math.max(2, BOX_RADIUS * scale);
  // Must come before the fill, because it copies the canvas and would otherwise blur the box's own
  // colour.
  frost(context, box, radius, scale);
  context.fillStyle = hexToRgba(preset.backgroundColor, preset.backgroundOpacity ?? 50, '#000000');
  fillRoundedRectangle(context, box, radius);
};

/** Draws the caption of a time over the finished frame. If two captions overlap, only the first is shown. */
export const drawSubtitlesAtTime = (
  context: DrawingContext,
  captions: readonly SubtitleCaption[],
  time: VideoTime,
  { canvas, preset = getDefaultPreset() }: { canvas: Size; preset?: SubtitlePreset | undefined },
): void => {
  if (!hasArea(canvas)) return;
  const caption = captions.find(({ startTime, endTime }) => startTime <= time && time <= endTime);
  // The stored line breaks are dropped, because the layout breaks lines anew. Its word indices
  // refer to this filtered array.
  const words = caption?.lines.flat().filter(({ text }) => text) ?? [];
  if (!caption || words.length === 0) return;
  const { opacity, popScale } = getEnvelope(caption, time);
  // At exactly the start or end of a caption the opacity is 0, so it returns before touching the
  // context.
  if (opacity === 0) return;

  context.save();
  const metrics = getSubtitleMetrics(preset, canvas.height);
  const { lineDistance, outlineWidth } = metrics;
  // Must precede the layout, which measures with the context's current font.
  context.font = metrics.font;
  context.textAlign = 'left';
  context.textBaseline = 'alphabetic';
  const layout = getSubtitleLayout(context, words, metrics, preset.uppercase);
  const blockHeight = layout.lines.length * lineDistance;
  const centerX = (preset.positionX ?? 0.5) * canvas.width;
  // `positionY` is the block's centre, while the margin is measured from its bottom. One default
  // line at a height of 1080 starts at 1080 * 0.95 - 52.8 = 973.2.
  const top = isFiniteNumber(preset.positionY)
    ? preset.positionY * canvas.height - blockHeight / 2
    : canvas.height * (1 - preset.bottomMargin) - blockHeight;

  // Multiplies, so that an opacity set by the caller still counts.
  context.globalAlpha *= opacity;
  // Moves the origin to the block's centre and back, so that the caption grows from its middle
  // instead of from the canvas corner.
  context.translate(centerX, top + blockHeight / 2);
  context.scale(popScale, popScale);
  context.translate(-centerX, -(top + blockHeight / 2));
  if (preset.backgroundEnabled) drawBox(context, layout, metrics, preset, { x: centerX, y: top });

  context.lineJoin = 'round';
  // A stroke is centred on the letter's edge and the fill covers its inner half, so twice the
  // width leaves `outlineWidth` visible.
  context.lineWidth = 2 * outlineWidth;
  context.strokeStyle = preset.strokeColor;
  // Checks the preset, because `outlineWidth` is at least 1 even for a stroke width of 0.
  const hasOutline = preset.strokeEnabled !== false && preset.strokeWidth > 0;
  for (const [index, line] of layout.lines.entries()) {
    const baseline = top + (index + 1) * lineDistance;
    let x = centerX - line.width / 2;
    for (const { index: wordIndex, pieces, width } of line.words) {
      // Outlines a whole word before filling it, so that no letter's outline covers the letter
      // before it.
      if (hasOutline) for (const piece of pieces) context.strokeText(piece.text, x + piece.x, baseline);
      context.fillStyle = isHighlighted(preset, words[wordIndex]!, time) ? preset.highlightColor : preset.color;
      for (const piece of pieces) context.fillText(piece.text, x + piece.x, baseline);
      x += width + layout.spaceWidth;
    }
  }
  context.restore();
};
