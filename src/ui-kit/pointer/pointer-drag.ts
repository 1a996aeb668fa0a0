import { useCallback, useEffect, useRef } from 'react';
import type { Point } from '#contracts/base/geometry';

/** The pointer event that starts a drag, from React or the DOM. */
export type DragPress = Pick<PointerEvent, 'clientX' | 'clientY' | 'pointerId'>;

export interface DragHandlers {
  /** Called at each movement. `travel` is the distance from the press in page pixels. */
  onMove(travel: Point, event: PointerEvent): void;
  /** Called when the button is released, but not if the drag is cancelled. Commit the change here. */
  onRelease?(travel: Point, event: PointerEvent): void;
  /** Always called at the end of the drag, whether released or cancelled. */
  onEnd?(): void;
  /** Called when Escape cancels the drag, before `onEnd`. Restore the original state here. */
  onEscape?: (() => void) | undefined;
}

/** Calls back when Escape is pressed, and keeps the key from everything else, such as an open panel. */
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
 * Follows a pointer across the whole window until the button is released. The drag is cancelled if the system cancels
 * the pointer, if the window loses the focus, or by calling the returned function.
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
      // Listens in the capture phase, so that elements under the pointer can't stop the event.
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

/** Returns a function that starts a drag. Only one drag runs at a time, and unmounting the component cancels it. */
export function usePointerDrag(): (press: DragPress, handlers: DragHandlers) => void {
  const endDrag = useRef<(() => void) | null>(null);
  useEffect(() => () => endDrag.current?.(), []);
  return useCallback((press, handlers) => {
    endDrag.current?.();
    endDrag.current = startPointerDrag(press, handlers);
  }, []);
}

/** Limits a movement to its longer axis, as when dragging with Shift. */
export const lockToAxis = ({ x, y }: Point): Point => (Math.abs(x) >= Math.abs(y) ? { x, y: 0 } : { x: 0, y });
