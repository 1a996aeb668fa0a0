import { useLayoutEffect, useRef } from 'react';
import type { BlurOverlay } from '#contracts/project/overlays';
import { useStore } from '#page-services/store';
import { layoutMosaic } from '#render-model/overlays/blur-overlay-render';
import { placeStyle } from '#shared/boxes/place-style.ts';
import { rectToPixels } from '#shared/boxes/unit-geometry.ts';
import { averageIntoCells, type Pixels } from '../drawing/mosaic-cells';
import { type CaptureCanvasMetrics, displayScaleOf, naturalSizeOf } from '../geometry/canvas-metrics';
import type { LayerScope } from './layer-scope';
import styles from './layers.module.css';

/** Draws one pixel for each cell, and the browser enlarges them. Dragging a blur or its slider redraws very little. */
function Mosaic({ blur, copy, metrics }: { blur: BlurOverlay; copy: Pixels; metrics: CaptureCanvasMetrics }) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const { columns, rows, radius } = layoutMosaic(blur, rectToPixels(blur, naturalSizeOf(metrics)), true);
  const { x, y, width, height } = rectToPixels(blur, copy);
  useLayoutEffect(() => {
    const context = canvas.current?.getContext('2d');
    if (!context) return;
    const cells = context.createImageData(columns, rows);
    averageIntoCells(copy, { x, y, width, height }, cells);
    context.putImageData(cells, 0, 0);
  }, [copy, x, y, width, height, columns, rows]);
  const style = { ...placeStyle(blur), borderRadius: radius * displayScaleOf(metrics) };
  return <canvas ref={canvas} className={styles.mosaic} width={columns} height={rows} style={style} />;
}

interface BlurMosaicProps {
  scope: LayerScope;
  layer: BlurOverlay;
  /** Pixels that the blur hides: the framed screenshot and the images on it. Null until they are drawn. */
  copy: Pixels | null;
}

/** Mosaic of a blur layer, with the same cells and corners as in an export at scale 1. */
export function BlurMosaic({ scope: { metrics, preview }, layer, copy }: BlurMosaicProps) {
  const draft = useStore(preview, ({ blurDrafts }) => blurDrafts.get(layer.id));
  const blur = { ...layer, ...draft };
  return (
    <div className={styles.canvasClip}>
      {copy ? (
        <Mosaic blur={blur} copy={copy} metrics={metrics} />
      ) : (
        // Hides the text under the blur until its mosaic can be drawn. On a busy machine this takes seconds.
        <div className={styles.cover} style={placeStyle(blur)} aria-busy />
      )}
    </div>
  );
}
