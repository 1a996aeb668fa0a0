import { type PointerEvent as ReactPointerEvent, useCallback, useEffect, useRef } from 'react';
import type { Point } from '#contracts/base/geometry';
import {
  finishEditorPerformanceOperation,
  markEditorPerformanceOperation,
  startEditorPerformanceOperation,
} from '#page-services/diagnostics/editor-performance';
import { hasArea } from '#render-model/base/rounded-rectangle';
import { lengthOf } from '#render-model/base/vectors';
import { addPoints, toFractions } from '#shared/boxes/unit-geometry.ts';
import { startPointerDrag } from '#ui-kit/pointer/pointer-drag.ts';

/** Position of the pointer during a gesture. Points are fractions of the frame and may lie outside it. */
export interface GestureStep {
  point: Point;
  /** Movement since the press. */
  by: Point;
  travelPx: number;
  /** Pointer position in the window, in pixels. */
  client: Point;
  shiftKey: boolean;
  altKey: boolean;
  /** Whether Cmd or Ctrl is pressed. */
  commandKey: boolean;
}

export interface CanvasGesture {
  /** Name and details of the gesture in performance measurements. */
  operation?: { kind: string; details?: Record<string, unknown> };
  /** True for drawing tools: Escape then leaves the tool. Otherwise Escape cancels only the gesture. */
  isDrawing?: boolean;
  /** Called with the latest position, at most once for each displayed frame. */
  onStep(step: GestureStep): void;
  /** Called once at the end. `last` is null if the pointer never moved, or if Escape cancelled the gesture. */
  onEnd(last: GestureStep | null, isCancelled: boolean): void;
}

/** Returns the element of the framed canvas, for an event anywhere in the area around it. */
export const findFrame = ({ currentTarget }: ReactPointerEvent): HTMLElement =>
  currentTarget.closest('[data-capture-stage]')!.querySelector('[data-capture-frame]')!;

/** Returns the position of a press, in fractions of the frame. */
export function locatePress(press: ReactPointerEvent): Point {
  const frame = findFrame(press).getBoundingClientRect();
  return toFractions({ x: press.clientX - frame.x, y: press.clientY - frame.y }, frame);
}

function followGesture(press: ReactPointerEvent, { operation, isDrawing, onStep, onEnd }: CanvasGesture): () => void {
  const frame = findFrame(press).getBoundingClientRect();
  if (!hasArea(frame)) return () => {};
  const start = locatePress(press);
  const operationId = operation ? startEditorPerformanceOperation(operation.kind, operation.details) : null;
  let last: GestureStep | null = null;
  let pendingFrame: number | null = null;
  let isReleased = false;

  function track(travel: Point, { clientX, clientY, shiftKey, altKey, metaKey, ctrlKey }: PointerEvent): void {
    const travelPx = lengthOf(travel);
    if (!last && travelPx === 0) return;
    const by = toFractions(travel, frame);
    const client = { x: clientX, y: clientY };
    last = { point: addPoints(start, by), by, travelPx, client, shiftKey, altKey, commandKey: metaKey || ctrlKey };
  }

  function showStep(): void {
    pendingFrame = null;
    onStep(last!);
    if (operation) markEditorPerformanceOperation(operationId, operation.kind, 'visual-update');
  }

  return startPointerDrag(press, {
    onMove(travel, event) {
      track(travel, event);
      if (last) pendingFrame ??= requestAnimationFrame(showStep);
    },
    onRelease(travel, event) {
      track(travel, event);
      isReleased = true;
    },
    onEscape: isDrawing
      ? undefined
      : () => {
          last = null;
        },
    onEnd() {
      if (pendingFrame !== null) cancelAnimationFrame(pendingFrame);
      onEnd(last, !isReleased);
      if (operation) finishEditorPerformanceOperation(operationId, operation.kind, operation.details);
    },
  });
}

/**
 * Returns a function that starts a gesture: it consumes the press, follows the pointer across the window and returns a
 * function to cancel. Unmounting the component cancels the gesture, too.
 */
export function useCanvasGesture() {
  const cancel = useRef<(() => void) | null>(null);
  useEffect(() => () => cancel.current?.(), []);
  return useCallback((press: ReactPointerEvent, gesture: CanvasGesture): (() => void) => {
    press.preventDefault();
    press.stopPropagation();
    // Captures the pointer. This keeps the mouse cursor of the press, and spares the browser a search through all
    // layers at each move.
    (press.target as Element).setPointerCapture(press.pointerId);
    cancel.current?.();
    cancel.current = followGesture(press, gesture);
    return cancel.current;
  }, []);
}
