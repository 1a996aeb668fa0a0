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

/** Where the pointer of a gesture is. Points are fractions of the frame and may lie outside it. */
export interface GestureStep {
  point: Point;
  /** How far the pointer has moved since the press. */
  by: Point;
  travelPx: number;
  /** In pixels of the window. */
  client: Point;
  shiftKey: boolean;
  altKey: boolean;
  /** Cmd or Ctrl. */
  commandKey: boolean;
}

export interface CanvasGesture {
  /** The name under which a performance capture times it. */
  operation?: { kind: string; details?: Record<string, unknown> };
  /** Escape leaves the tool, which drops what is being drawn with it. It takes back every other gesture by itself. */
  isDrawing?: boolean;
  /** At most once for each displayed frame, with the newest position. */
  onStep(step: GestureStep): void;
  /** Once, last of all. `last` is null when the pointer never moved, and when Escape has taken the gesture back. */
  onEnd(last: GestureStep | null, isCancelled: boolean): void;
}

/** The framed canvas of the stage on which a press landed. */
export const findFrame = ({ currentTarget }: ReactPointerEvent): HTMLElement =>
  currentTarget.closest('[data-capture-stage]')!.querySelector('[data-capture-frame]')!;

/** In fractions of the frame. */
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
 * Consumes a press and follows its pointer over the whole window. A gesture is cancelled when its component goes away,
 * and by the function that starting it gives.
 */
export function useCanvasGesture() {
  const cancel = useRef<(() => void) | null>(null);
  useEffect(() => () => cancel.current?.(), []);
  return useCallback((press: ReactPointerEvent, gesture: CanvasGesture): (() => void) => {
    press.preventDefault();
    press.stopPropagation();
    // The cursor stays that of the press, and the browser needn't search all layers for the one under each move.
    (press.target as Element).setPointerCapture(press.pointerId);
    cancel.current?.();
    cancel.current = followGesture(press, gesture);
    return cancel.current;
  }, []);
}
