import { type PointerEvent, useState } from 'react';
import type { Point, Rectangle } from '#contracts/base/geometry';
import { clamp } from '#render-model/base/numbers';
import { FULL_CROP_REGION } from '#render-model/frame/canvas-crop';
import { placeStyle } from '#shared/boxes/place-style.ts';
import { rectBetween } from '#shared/boxes/unit-geometry.ts';
import { findFrame, type GestureStep, locatePress, useCanvasGesture } from '../canvas/use-canvas-gesture';
import type { CaptureEditorHandle } from '../controller/capture-editor-handle';
import styles from './drawing-input.module.css';

/** Smallest selection rectangle, as a fraction of the canvas. Anything smaller counts as a click. */
const SMALLEST_MARQUEE = 0.005;

/** Selects the layers that a rectangle touches. The drag that draws it may start beside the frame. */
export function useMarquee(editor: CaptureEditorHandle) {
  const [box, setBox] = useState<Rectangle | null>(null);
  const startGesture = useCanvasGesture();

  function start(press: PointerEvent): void {
    if (press.button !== 0) return;
    const isAdditive = press.shiftKey;
    if (!isAdditive && findFrame(press).contains(press.target as Node)) editor.clearSelection();
    // Limits the rectangle to the visible canvas. Beside it lie layers that are cropped away and must not be selected.
    const shown = editor.store.getDocument().canvasCropRegion ?? FULL_CROP_REGION;
    const toShown = ({ x, y }: Point): Point => ({
      x: clamp(x, shown.x, shown.x + shown.width),
      y: clamp(y, shown.y, shown.y + shown.height),
    });
    const corner = toShown(locatePress(press));
    const boxAt = ({ point }: GestureStep) => rectBetween(corner, toShown(point));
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
