import type { OutputTime, VideoTime } from '#contracts/base/time-axes';
import { clamp } from '#render-model/base/numbers';
import { getActions } from '../../actions/editor-actions';
import { percentToPixels, widenShortBox } from '../geometry/block-metrics';
import { type Box, buildSeekOptions, fractionToSeekTime, fractionToTimelineTime } from '../geometry/timeline-scale';
import type { TimelineScene } from './gesture';

/** Returns the distance of a window position from the start of the timeline. */
export const clientXToOffset = ({ content }: TimelineScene, clientX: number): number =>
  clientX - (content?.getBoundingClientRect().left ?? 0);

/**
 * Returns the window position to seek to after a press on a block. `box` is the block's true length, and a short block is
 * drawn wider. Beside the true length, its middle counts, so that the preview shows what was pressed.
 */
export function aimAtBlock(scene: TimelineScene, clientX: number, box: Box | null | undefined): number {
  if (!box) return clientX;
  const { contentWidth } = scene.scale;
  const offsetPx = clientXToOffset(scene, clientX);
  const [startPx, lengthPx] = [percentToPixels(box.left, contentWidth), percentToPixels(box.width, contentWidth)];
  const isInside = offsetPx >= startPx && offsetPx < startPx + lengthPx;
  const isWidened = widenShortBox(box, contentWidth) !== box;
  return isInside || !isWidened ? clientX : clientX - offsetPx + startPx + lengthPx / 2;
}

export function clientXToFraction(scene: TimelineScene, clientX: number): number | null {
  const { contentWidth } = scene.scale;
  return contentWidth > 0 ? clamp(clientXToOffset(scene, clientX) / contentWidth, 0, 1) : null;
}

export function clientXToTimelineTime(scene: TimelineScene, clientX: number): OutputTime | null {
  const fraction = clientXToFraction(scene, clientX);
  return fraction === null ? null : fractionToTimelineTime(scene.scale, fraction);
}

export function clientXToSeekTime(scene: TimelineScene, clientX: number): VideoTime | null {
  const fraction = clientXToFraction(scene, clientX);
  const { duration } = scene.editor.getDocument();
  const { timelineToSourceTime } = scene.editor.getTimeMaps();
  if (fraction === null || duration <= 0) return null;
  return fractionToSeekTime(scene.scale, { duration, timelineToSourceTime }, fraction);
}

/** Seeks to the time under the pointer and returns the video time. */
export function seekToPointer(
  scene: TimelineScene,
  clientX: number,
  options?: { autoplay: boolean },
): VideoTime | null {
  const time = clientXToSeekTime(scene, clientX);
  const timelineTime = clientXToTimelineTime(scene, clientX);
  if (time === null || timelineTime === null) return null;
  const { transport } = getActions(scene.editor);
  transport.seekFromTimeline(time, { ...buildSeekOptions(scene.scale, time, timelineTime), ...options });
  return time;
}
