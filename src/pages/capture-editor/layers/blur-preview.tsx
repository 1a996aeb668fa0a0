import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import type { BlurOverlay } from '#contracts/project/overlays';
import { measureEditorPerformanceAsync } from '#page-services/diagnostics/editor-performance';
import { useStore } from '#page-services/store';
import { applyBlurOverlaysToCanvas } from '#render-model/overlays/blur-overlay-render';
import { createFramedCopyRenderer, type FramedCopyInputs } from './framed-copy';
import { getPixelRatio } from './layer-raster';
import type { LayerScope } from './layer-scope';
import styles from './layers.module.css';

const WARM_UP_DELAY_MS = 300;

/**
 * The newest finished copy of the framed screenshot. Copies are made one at a time, and inputs that were replaced
 * while they waited are skipped. While nothing needs one, it is prepared once the inputs have come to rest.
 */
function useFramedCopy({ url, settings, metrics }: FramedCopyInputs, isNeeded: boolean): ImageBitmap | null {
  const [{ render, stop }] = useState(createFramedCopyRenderer);
  const [copy, setCopy] = useState<ImageBitmap | null>(null);
  useEffect(() => stop, [stop]);
  useEffect(() => () => copy?.close(), [copy]);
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

/** The mosaics of all blur layers. They are drawn in the export's pixels, so cells and corners come out as there. */
export function CaptureBlurPreview({ scope: { editor, metrics, preview }, url, overlays }: CaptureBlurPreviewProps) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const settings = useStore(editor.store, ({ data }) => data.settings);
  const drafts = useStore(preview, ({ blurDrafts }) => blurDrafts);
  const copy = useFramedCopy({ url, settings, metrics }, overlays.length > 0);
  const [width, height] = [Math.round(metrics.width * getPixelRatio()), Math.round(metrics.height * getPixelRatio())];

  useLayoutEffect(() => {
    const context = canvas.current?.getContext('2d');
    if (!context || !copy) return;
    const { naturalWidth, naturalHeight } = metrics;
    context.setTransform(width / naturalWidth, 0, 0, height / naturalHeight, 0, 0);
    context.clearRect(0, 0, naturalWidth, naturalHeight);
    applyBlurOverlaysToCanvas({
      ctx: context,
      source: copy,
      overlays: overlays.map((blur) => ({ ...blur, ...drafts.get(blur.id) })),
      time: 0,
      sourceX: 0,
      sourceY: 0,
      sourceWidth: copy.width,
      sourceHeight: copy.height,
      destX: 0,
      destY: 0,
      destWidth: naturalWidth,
      destHeight: naturalHeight,
      useOverlayRenderScale: true,
    });
  }, [copy, overlays, drafts, metrics, width, height]);

  if (overlays.length === 0) return null;
  return <canvas ref={canvas} className={styles.mosaics} width={width} height={height} />;
}
