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

/** A canvas of one pixel for each cell, which the browser enlarges: a step of a drag or slider redraws next to nothing. */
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
  /** The framed screenshot with the pictures that the blur hides; null until it is drawn. */
  copy: Pixels | null;
}

/** The mosaic of a blur layer, with the cells and corners that an export at scale 1 has. */
export function BlurMosaic({ scope: { metrics, preview }, layer, copy }: BlurMosaicProps) {
  const draft = useStore(preview, ({ blurDrafts }) => blurDrafts.get(layer.id));
  const blur = { ...layer, ...draft };
  return (
    <div className={styles.canvasClip}>
      {copy ? (
        <Mosaic blur={blur} copy={copy} metrics={metrics} />
      ) : (
        // On a busy machine the first copy takes seconds, and the words under the mosaic could be read until then.
        <div className={styles.cover} style={placeStyle(blur)} aria-busy />
      )}
    </div>
  );
}
