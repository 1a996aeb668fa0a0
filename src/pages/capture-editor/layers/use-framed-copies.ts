import { useEffect, useRef, useState } from 'react';
import { measureEditorPerformanceAsync } from '#page-services/diagnostics/editor-performance';
import type { Pixels } from '../drawing/mosaic-cells';
import { createFramedCopyRenderer, type FramedCopyInputs } from './framed-copy';

const WARM_UP_DELAY_MS = 300;

/**
 * The newest finished copies of the framed screenshot, one for each level. They are made one after the other, and inputs
 * that were replaced while they waited are skipped. While nothing needs them, they are prepared once the inputs have come
 * to rest.
 */
export function useFramedCopies({ url, settings, metrics, levels }: FramedCopyInputs, isNeeded: boolean): Pixels[] {
  const [{ render, stop }] = useState(createFramedCopyRenderer);
  const [copies, setCopies] = useState<Pixels[]>([]);
  useEffect(() => stop, [stop]);
  const queue = useRef<Promise<unknown>>(Promise.resolve());

  useEffect(() => {
    let isCurrent = true;
    const renderIfCurrent = async () => {
      if (!isCurrent) return;
      const inputs = { url, settings, metrics, levels };
      setCopies(await measureEditorPerformanceAsync('capture-blur-redraw', () => render(inputs)));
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
  }, [render, url, settings, metrics, levels, isNeeded]);

  return copies;
}
