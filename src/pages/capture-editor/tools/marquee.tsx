import { type PointerEvent, useState } from 'react';
import type { Rectangle } from '#contracts/base/geometry';
import { placeStyle } from '#shared/boxes/place-style.ts';
import { clampPoint, rectBetween } from '#shared/boxes/unit-geometry.ts';
import { findFrame, type GestureStep, locatePress, useCanvasGesture } from '../canvas/use-canvas-gesture';
import type { CaptureEditorHandle } from '../controller/capture-editor-handle';
import styles from './drawing-input.module.css';

/** A fraction of the canvas. Anything smaller was a click. */
const SMALLEST_MARQUEE = 0.005;

/** Selects the layers that a drag with the pointer tool touches. It may begin beside the frame. */
export function useMarquee(editor: CaptureEditorHandle) {
  const [box, setBox] = useState<Rectangle | null>(null);
  const startGesture = useCanvasGesture();

  function start(press: PointerEvent): void {
    if (press.button !== 0) return;
    const isAdditive = press.shiftKey;
    if (!isAdditive && findFrame(press).contains(press.target as Node)) editor.clearSelection();
    const corner = clampPoint(locatePress(press));
    const boxAt = ({ point }: GestureStep) => rectBetween(corner, clampPoint(point));
    startGesture(press, {
      onStep: (step) => setBox(boxAt(step)),
      onEnd(last, isCancelled) {
        setBox(null);
        if (!last || isCancelled) return;
        const marquee = boxAt(last);
        if (Math.max(marquee.width, marquee.height) > SMALLEST_MARQUEE) editor.selectInMarquee(marquee, isAdditive);
      },
    });
  }

  return { box, start };
}

export const MarqueeBox = ({ box }: { box: Rectangle }) => <div className={styles.marquee} style={placeStyle(box)} />;
