import type { KeyboardEvent, PointerEvent } from 'react';
import type { Point } from '#contracts/base/geometry';
import { clamp } from '#render-model/base/numbers';
import { readArrowStep } from '#ui-kit/arrow-keys.ts';
import { useControlDrag } from '#ui-kit/pointer/use-control-drag.ts';
import { useLatest } from '#ui-kit/use-latest.ts';

/**
 * Reports where the pointer is over an area, in fractions of it, from a press until its release. The area is the pressed
 * element unless another is given. Escape goes back to `current`, the point at the press.
 */
export function useAreaDrag(
  current: Point,
  onPoint: (point: Point) => void,
): (press: PointerEvent, area?: Element | null) => void {
  const startDrag = useControlDrag();
  const latestOnPoint = useLatest(onPoint);
  return (press, area) => {
    if (press.button !== 0) return;
    const { left, top, width, height } = (area ?? press.currentTarget).getBoundingClientRect();
    const report = ({ clientX, clientY }: { clientX: number; clientY: number }) =>
      latestOnPoint.current({ x: clamp((clientX - left) / width, 0, 1), y: clamp((clientY - top) / height, 0, 1) });
    startDrag(press, {
      onMove: (_travel, move) => report(move),
      onEscape: () => latestOnPoint.current(current),
    });
    report(press);
  };
}

/** A key handler for arrow keys: one step, or ten with Shift. The editor's own arrow keys never hear of them. */
export const onArrowKeys = (onStep: (steps: Point) => void) => (event: KeyboardEvent) => {
  const steps = readArrowStep(event);
  if (!steps) return;
  event.preventDefault();
  event.stopPropagation();
  onStep(steps);
};

/** The left of a knob at a fraction of its strip, kept inside both ends. */
export const knobLeft = (fraction: number, radiusPx: number): string =>
  `clamp(${radiusPx}px, ${fraction * 100}%, calc(100% - ${radiusPx}px))`;
