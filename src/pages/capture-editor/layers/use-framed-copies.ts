import { useEffect, useRef, useState } from 'react';
import { measureEditorPerformanceAsync } from '#page-services/diagnostics/editor-performance';
import type { Pixels } from '../drawing/mosaic-cells';
import { createFramedCopyRenderer, type FramedCopyInputs } from './framed-copy';

const WARM_UP_DELAY_MS = 300;

/**
 * Returns the pictures from which the mosaics of blurs are made, one for each level of images and blurs. They are
 * rendered one after the other, and outdated requests are skipped.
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
      // If rendering fails, the last pictures stay in place.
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
