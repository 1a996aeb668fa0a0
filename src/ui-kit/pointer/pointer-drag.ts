import { useCallback, useEffect, useRef } from 'react';
import type { Point } from '#contracts/base/geometry';

/** The press that begins a drag: a pointer event of React's or of the page's. */
export type DragPress = Pick<PointerEvent, 'clientX' | 'clientY' | 'pointerId'>;

export interface DragHandlers {
  /** `travel` is the way from the press, in pixels of the page. */
  onMove(travel: Point, event: PointerEvent): void;
  /** The button was released. A drag that is broken off never gets here, so this is the place to commit. */
  onRelease?(travel: Point, event: PointerEvent): void;
  /** The last call of every drag, released or broken off. */
  onEnd?(): void;
  /** Escape has been pressed, and the end follows: the place to put back what the drag has changed. */
  onEscape?: (() => void) | undefined;
}

/** Calls back at Escape. Whatever else the key does, such as closing a panel, waits until the next time. */
export const listenForCancel = (cancel: () => void, signal: AbortSignal): void =>
  window.addEventListener(
    'keydown',
    (event) => {
      if (event.key !== 'Escape') return;
      event.preventDefault();
      event.stopImmediatePropagation();
      cancel();
    },
    { capture: true, signal },
  );

/**
 * Follows a pointer over the whole window from a press to its release. The drag is broken off when the system cancels
 * the pointer, when the window loses the focus, and by the function that is returned.
 */
export function startPointerDrag(press: DragPress, { onMove, onRelease, onEnd, onEscape }: DragHandlers): () => void {
  const { clientX, clientY, pointerId } = press;
  const listening = new AbortController();
  const end = () => {
    if (listening.signal.aborted) return;
    listening.abort();
    onEnd?.();
  };
  const listen = (
    type: 'pointermove' | 'pointerup' | 'pointercancel',
    handle: (travel: Point, event: PointerEvent) => void,
  ) =>
    window.addEventListener(
      type,
      (event) => {
        if (event.pointerId === pointerId) handle({ x: event.clientX - clientX, y: event.clientY - clientY }, event);
      },
      // Captured, so that an element under the pointer can't keep the release to itself.
      { capture: true, signal: listening.signal },
    );
  listen('pointermove', onMove);
  listen('pointerup', (travel, event) => {
    try {
      onRelease?.(travel, event);
    } finally {
      end();
    }
  });
  listen('pointercancel', end);
  window.addEventListener('blur', end, { signal: listening.signal });
  const cancel = () => {
    onEscape?.();
    end();
  };
  if (onEscape) listenForCancel(cancel, listening.signal);
  return end;
}

/** `startPointerDrag` for a component: one drag at a time, broken off when the component goes away. */
export function usePointerDrag(): (press: DragPress, handlers: DragHandlers) => void {
  const endDrag = useRef<(() => void) | null>(null);
  useEffect(() => () => endDrag.current?.(), []);
  return useCallback((press, handlers) => {
    endDrag.current?.();
    endDrag.current = startPointerDrag(press, handlers);
  }, []);
}

/** The travel along its longer axis alone, as a drag with Shift moves. */
export const lockToAxis = ({ x, y }: Point): Point => (Math.abs(x) >= Math.abs(y) ? { x, y: 0 } : { x: 0, y });
