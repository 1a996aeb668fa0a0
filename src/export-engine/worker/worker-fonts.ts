import type { WorkerFontAsset } from './worker-protocol';

const loadedFamilies = new Set<string>();

/** A worker has none of its page's fonts. Text whose font fails to load is drawn in one of the system's. */
export async function loadWorkerFontAssets(assets: readonly WorkerFontAsset[] = []): Promise<void> {
  const { fonts } = self as unknown as { fonts: FontFaceSet };
  for (const { family, url, data, weight = '100 900', style = 'normal' } of assets) {
    if (loadedFamilies.has(family)) continue;
    try {
      const source = data ?? `url(${JSON.stringify(url)}) format("woff2")`;
      fonts.add(await new FontFace(family, source, { weight, style }).load());
      loadedFamilies.add(family);
    } catch (error) {
      console.warn(`[export-worker] Failed to load the font "${family}".`, error);
    }
  }
}
