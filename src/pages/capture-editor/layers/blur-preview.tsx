import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import type { BlurOverlay } from '#contracts/project/overlays';
import { measureEditorPerformanceAsync } from '#page-services/diagnostics/editor-performance';
import { useStore } from '#page-services/store';
import { layoutMosaic } from '#render-model/overlays/blur-overlay-render';
import { placeStyle } from '#shared/boxes/place-style.ts';
import { rectToPixels } from '#shared/boxes/unit-geometry.ts';
import { averageIntoCells, type Pixels } from '../drawing/mosaic-cells';
import { type CaptureCanvasMetrics, displayScaleOf, naturalSizeOf } from '../geometry/canvas-metrics';
import { createFramedCopyRenderer, type FramedCopyInputs } from './framed-copy';
import type { LayerScope } from './layer-scope';
import styles from './layers.module.css';

const WARM_UP_DELAY_MS = 300;

/**
 * The newest finished copy of the framed screenshot. Copies are made one at a time, and inputs that were replaced
 * while they waited are skipped. While nothing needs one, it is prepared once the inputs have come to rest.
 */
function useFramedCopy({ url, settings, metrics }: FramedCopyInputs, isNeeded: boolean): Pixels | null {
  const [{ render, stop }] = useState(createFramedCopyRenderer);
  const [copy, setCopy] = useState<Pixels | null>(null);
  useEffect(() => stop, [stop]);
  const queue = useRef<Promise<unknown>>(Promise.resolve());

  useEffect(() => {
    let isCurrent = true;
    const renderIfCurrent = async () => {
      if (isCurrent)
        setCopy(await measureEditorPerformanceAsync('capture-blur-redraw', () => render({ url, settings, metrics })));
    };
    const enqueue = () => {
      // A background that can't be rendered leaves the last picture in place.
      queue.current = queue.current.then(renderIfCurrent).catch(() => {});
    };
    const timer = setTimeout(enqueue, isNeeded ? 0 : WARM_UP_DELAY_MS);
    return () => {
      isCurrent = false;
      clearTimeout(timer);
    };
  }, [render, url, settings, metrics, isNeeded]);

  return copy;
}

interface CaptureBlurPreviewProps {
  scope: LayerScope;
  url: string;
  overlays: readonly BlurOverlay[];
}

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

/** The mosaics of all blur layers, with the cells and corners that an export at scale 1 has. */
export function CaptureBlurPreview({ scope: { editor, metrics, preview }, url, overlays }: CaptureBlurPreviewProps) {
  const settings = useStore(editor.store, ({ data }) => data.settings);
  const drafts = useStore(preview, ({ blurDrafts }) => blurDrafts);
  const copy = useFramedCopy({ url, settings, metrics }, overlays.length > 0);
  return (
    <div className={styles.canvasClip}>
      {overlays.map((overlay) => {
        const blur = { ...overlay, ...drafts.get(overlay.id) };
        // On a busy machine the first copy takes seconds, and the words under the mosaics could be read until then.
        if (!copy) return <div key={blur.id} className={styles.cover} style={placeStyle(blur)} aria-busy />;
        return <Mosaic key={blur.id} blur={blur} copy={copy} metrics={metrics} />;
      })}
    </div>
  );
}
