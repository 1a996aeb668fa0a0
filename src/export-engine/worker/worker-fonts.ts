import type { WorkerFontAsset } from './worker-protocol';

const loadedFamilies = new Set<string>();

/** Loads the page's fonts, which a worker doesn't share. Texts whose font fails to load use a system font. */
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
