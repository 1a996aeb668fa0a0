import { useEffect, useState } from 'react';
import { toLocalFileUrl } from '#page-services/media/local-asset-url';

export const FALLBACK_EDGE_COLOR = '#000000';

/** Returns the main colour of a screenshot's border. A worker decodes the screenshot, which would block the page. */
function readEdgeColor(pathOrUrl: string): Promise<string> {
  const worker = new Worker(new URL('./edge-color.worker.ts', import.meta.url), { type: 'module' });
  return new Promise<string>((resolve) => {
    worker.onmessage = ({ data }: MessageEvent<string | null>) => resolve(data ?? FALLBACK_EDGE_COLOR);
    worker.onerror = () => resolve(FALLBACK_EDGE_COLOR);
    worker.postMessage(pathOrUrl.startsWith('/') ? toLocalFileUrl(pathOrUrl) : pathOrUrl);
  }).finally(() => worker.terminate());
}

/** Delay before the screenshot is decoded for its border colour, so that the editor can open first. */
const WARM_UP_DELAY_MS = 1000;

/** Border colour of the last screenshot. Cached, since the panel is mounted again with each change of tab. */
let lastRead: { pathOrUrl: string; color: Promise<string> } | null = null;

/** Returns the most frequent colour of a screenshot's border, or undefined while it is unknown. */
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
