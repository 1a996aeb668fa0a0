import type { KeyboardEvent, PointerEvent } from 'react';
import type { Point } from '#contracts/base/geometry';
import { clamp } from '#render-model/base/numbers';
import { readArrowStep } from '#ui-kit/arrow-keys.ts';
import { useControlDrag } from '#ui-kit/pointer/use-control-drag.ts';
import { useLatest } from '#ui-kit/use-latest.ts';

/**
 * Reports the pointer position during a drag, as fractions of an area, by default the pressed element. Escape restores
 * `current`, the point before the press.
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

/** Creates a handler for arrow keys, which move by one step, or by ten with Shift. Hides the event from the editor. */
export const onArrowKeys = (onStep: (steps: Point) => void) => (event: KeyboardEvent) => {
  const steps = readArrowStep(event);
  if (!steps) return;
  event.preventDefault();
  event.stopPropagation();
  onStep(steps);
};

/** Returns the CSS `left` of a slider's knob, which stays within both ends of the track. */
export const knobLeft = (fraction: number, radiusPx: number): string =>
  `clamp(${radiusPx}px, ${fraction * 100}%, calc(100% - ${radiusPx}px))`;
