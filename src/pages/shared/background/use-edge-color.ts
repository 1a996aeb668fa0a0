import { useEffect, useState } from 'react';
import { toLocalFileUrl } from '#page-services/media/local-asset-url';

export const FALLBACK_EDGE_COLOR = '#000000';

/** In a worker: a large screenshot would hold up the page for many frames, just when the user begins to edit. */
function readEdgeColor(pathOrUrl: string): Promise<string> {
  const worker = new Worker(new URL('./edge-color.worker.ts', import.meta.url), { type: 'module' });
  return new Promise<string>((resolve) => {
    worker.onmessage = ({ data }: MessageEvent<string | null>) => resolve(data ?? FALLBACK_EDGE_COLOR);
    worker.onerror = () => resolve(FALLBACK_EDGE_COLOR);
    worker.postMessage(pathOrUrl.startsWith('/') ? toLocalFileUrl(pathOrUrl) : pathOrUrl);
  }).finally(() => worker.terminate());
}

/** Unless the colour is needed at once, decoding the screenshot once more waits until the editor has opened. */
const WARM_UP_DELAY_MS = 1000;

/** The panel comes and goes with its tab, while the screenshot stays. */
let lastRead: { pathOrUrl: string; color: Promise<string> } | null = null;

/** The colour that most of a screenshot's border has; undefined until it is known. */
export function useEdgeColor(pathOrUrl: string | undefined, isNeeded: boolean): string | undefined {
  const [found, setFound] = useState<{ pathOrUrl: string; color: string } | null>(null);
  useEffect(() => {
    if (!pathOrUrl) return;
    let isWanted = true;
    const read = () => {
      if (lastRead?.pathOrUrl !== pathOrUrl) lastRead = { pathOrUrl, color: readEdgeColor(pathOrUrl) };
      lastRead.color.then((color) => isWanted && setFound({ pathOrUrl, color }));
    };
    const timer = setTimeout(read, isNeeded || lastRead?.pathOrUrl === pathOrUrl ? 0 : WARM_UP_DELAY_MS);
    return () => {
      isWanted = false;
      clearTimeout(timer);
    };
  }, [pathOrUrl, isNeeded]);
  return found?.pathOrUrl === pathOrUrl ? found?.color : undefined;
}
