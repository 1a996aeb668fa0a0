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

/** The colour that most of a screenshot's border has; undefined until it is known. */
export function useEdgeColor(pathOrUrl: string | undefined): string | undefined {
  const [found, setFound] = useState<{ pathOrUrl: string; color: string } | null>(null);
  const isKnown = found?.pathOrUrl === pathOrUrl;
  useEffect(() => {
    if (!pathOrUrl || isKnown) return;
    let isWanted = true;
    readEdgeColor(pathOrUrl).then((color) => isWanted && setFound({ pathOrUrl, color }));
    return () => {
      isWanted = false;
    };
  }, [pathOrUrl, isKnown]);
  return isKnown ? found?.color : undefined;
}
