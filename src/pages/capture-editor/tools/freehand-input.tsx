/*
 * Records a freehand stroke and paints it on a canvas while it grows. Pointer steps only move the
 * stroke's target; a loop of animation frames moves the pen towards it and repaints. At the
 * release the loop stops, the canvas is cleared and the finished stroke goes to the editor.
 */
import { type PointerEvent, useRef } from 'react';
import { clampPoint } from '#shared/boxes/unit-geometry.ts';
import { locatePress, useCanvasGesture } from '../canvas/use-canvas-gesture';
import type { CaptureEditorHandle } from '../controller/capture-editor-handle';
import { drawAnnotation } from '../drawing/annotation-drawing';
import type { CaptureCanvasMetrics } from '../geometry/canvas-metrics';
import { getPixelRatio } from '../layers/layer-raster';
import styles from './drawing-input.module.css';
import { beginFreehandStroke } from './freehand-stroke';

/** Drawing surface of the pen. Each stroke becomes a separate layer when the pen is lifted. */
export function FreehandInput({ editor, metrics }: { editor: CaptureEditorHandle; metrics: CaptureCanvasMetrics }) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const startGesture = useCanvasGesture();
  // Size of the canvas in device pixels: a frame 800 wide at a pixel ratio of 2 gives 1600.
  const size = {
    width: Math.round(metrics.width * getPixelRatio()),
    height: Math.round(metrics.height * getPixelRatio()),
  };

  function startStroke(press: PointerEvent): void {
    const context = canvas.current?.getContext('2d');
    if (press.button !== 0 || !context) return;
    const startedAt = performance.now();
    // Times count from the press, which matches the timestamp 0 of the stroke's first point.
    const getElapsedMs = () => performance.now() - startedAt;
    const stroke = beginFreehandStroke(clampPoint(locatePress(press)), editor.store.getDocument().globalColor, metrics);
    const clear = () => context.clearRect(0, 0, size.width, size.height);
    const draw = () => {
      clear();
      drawAnnotation(context, stroke.toDocument(null), size);
    };
    // Runs at every frame, because the pen still approaches the pointer while the pointer rests.
    let frame = requestAnimationFrame(function advance() {
      // Repaints only when a point was added; a resting pen costs no drawing.
      if (stroke.advance(getElapsedMs())) draw();
      frame = requestAnimationFrame(advance);
    });
    draw();
    startGesture(press, {
      isDrawing: true,
      onStep: ({ point }) => stroke.setTarget(point),
      onEnd(last, isCancelled) {
        // `frame` is replaced at each run, so this cancels the request that is still pending.
        // Otherwise the loop would go on after the stroke.
        cancelAnimationFrame(frame);
        clear();
        if (isCancelled) return;
        if (last) stroke.setTarget(last.point);
        // Has to follow `setTarget`, because the pen jumps to whatever target is set at that
        // moment.
        stroke.moveToTarget(getElapsedMs());
        editor.addStroke(stroke.toDocument(getElapsedMs()));
      },
    });
  }

  return <canvas ref={canvas} className={styles.surface} {...size} onPointerDown={startStroke} />;
}
