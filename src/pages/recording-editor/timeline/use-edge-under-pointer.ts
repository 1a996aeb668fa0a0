import { type RefObject, useLayoutEffect, useRef } from 'react';
import { getSegmentBox, type TimelineScale, toPercent } from './geometry/timeline-scale';
import type { SegmentTrimGesture } from './gestures/gesture';
import type { GestureState } from './gestures/gesture-controller';

/** Returns the distance of the dragged edge from the start of the timeline. */
function getEdgePx(scale: TimelineScale, { id, part }: SegmentTrimGesture): number {
  const placed = scale.layout.segmentsById.get(id);
  if (!placed) return 0;
  const { left, width } = getSegmentBox(scale, placed);
  return ((part === 'start' ? left : left + width) / 100) * scale.contentWidth;
}

/** Returns how far the edge was dragged, in pixels. */
function getTravelPx(scale: TimelineScale, { id, part, original, live }: SegmentTrimGesture): number {
  const edge = part === 'start' ? 'startTime' : 'endTime';
  const seconds = (live[edge] - original[edge]) / (scale.layout.segmentsById.get(id)?.speed ?? 1);
  return (toPercent(scale, seconds) / 100) * scale.contentWidth;
}

/** Moves the blocks to their new places without an animation. */
function skipSlideAnimations(content: HTMLElement): void {
  content.setAttribute('data-still', '');
  content.getBoundingClientRect();
  content.removeAttribute('data-still');
}

interface SteadyView {
  content: RefObject<HTMLElement | null>;
  offsetPx: number;
  isEnlarged: boolean;
  scrollBy(px: number): void;
}

/**
 * Keeps a trimmed edge under the pointer. The scale changes when a trim begins and ends, because hidden footage is
 * revealed, so an enlarged timeline has to scroll.
 */
export function useEdgeUnderPointer(scale: TimelineScale, { gesture, heldTrim }: GestureState, view: SteadyView): void {
  const trim = gesture?.kind === 'segment-trim' ? gesture : null;
  const last = useRef({ scale, trim });
  const pressedAtPx = useRef(0);

  useLayoutEffect(() => {
    const { scale: lastScale, trim: lastTrim } = last.current;
    last.current = { scale, trim };
    const edge = trim ?? lastTrim;
    if (!edge || (trim && lastTrim)) return;
    if (trim) pressedAtPx.current = view.offsetPx + getEdgePx(lastScale, edge);
    if (!view.isEnlarged) return;
    if (!trim) skipSlideAnimations(view.content.current!);
    // Zero after a cancelled trim, because the edge is back in its old place.
    const travelPx = !trim && heldTrim ? getTravelPx(lastScale, edge) : 0;
    view.scrollBy(view.offsetPx + getEdgePx(scale, edge) - pressedAtPx.current - travelPx);
  });
}
