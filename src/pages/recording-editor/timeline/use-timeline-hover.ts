import { type MouseEvent, useEffect, useMemo, useRef } from 'react';
import { getActions } from '../actions/editor-actions';
import type { Editor } from '../editor/editor';
import { fractionToTimelineTime } from './geometry/timeline-scale';
import type { TimelineScene } from './gestures/gesture';
import { clientXToFraction } from './gestures/pointer-times';

const TIMELINE_FRAME_MS = 1000 / 30;

/** Moves the hover line with the pointer, without a render, and reports the hovered time to the editor. */
export function useTimelineHover(editor: Editor, getScene: () => TimelineScene) {
  const line = useRef<HTMLDivElement>(null);

  const handlers = useMemo(() => {
    const { transport } = getActions(editor);
    let reportedAtMs = Number.NEGATIVE_INFINITY;
    let timer: number | undefined;
    const report = (fraction: number) => {
      reportedAtMs = performance.now();
      transport.hover(fractionToTimelineTime(getScene().scale, fraction));
    };
    const cancel = () => {
      clearTimeout(timer);
      line.current?.removeAttribute('data-shown');
    };
    return {
      cancel,
      /** Switches hovering on again if a drag of the playhead has ended outside the timeline. */
      enter: transport.endHover,
      move(event: MouseEvent) {
        const scene = getScene();
        const fraction = clientXToFraction(scene, event.clientX);
        if (fraction === null || !line.current) return;
        line.current.style.transform = `translateX(${fraction * scene.scale.contentWidth}px)`;
        line.current.setAttribute('data-shown', '');
        // Delays reports of the hovered time that come too soon after the last one. The last position therefore always
        // arrives.
        clearTimeout(timer);
        const waitMs = reportedAtMs + TIMELINE_FRAME_MS - performance.now();
        if (waitMs > 0) timer = window.setTimeout(() => report(fraction), waitMs);
        else report(fraction);
      },
      leave() {
        cancel();
        transport.endHover();
      },
    };
  }, [editor, getScene]);

  useEffect(() => handlers.cancel, [handlers]);
  return { line, ...handlers };
}
