import { useEffect, useState } from 'react';
import { toLocalFileUrl } from '#page-services/media/local-asset-url';
import { getDominantEdgeColorFromBitmap } from '#render-model/screenshot/screenshot-pixels';

export const FALLBACK_EDGE_COLOR = '#000000';

async function readEdgeColor(pathOrUrl: string): Promise<string> {
  let bitmap: ImageBitmap | undefined;
  try {
    bitmap = await createImageBitmap(
      await (await fetch(pathOrUrl.startsWith('/') ? toLocalFileUrl(pathOrUrl) : pathOrUrl)).blob(),
    );
    return getDominantEdgeColorFromBitmap(bitmap);
  } catch {
    return FALLBACK_EDGE_COLOR;
  } finally {
    bitmap?.close();
  }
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
