import { readBoundedResponseArrayBuffer } from '../sources/read-bounded-response';
import type { WorkerFontAsset } from '../worker/worker-protocol';

const FONT_PATH = '/fonts/InterVariable.woff2';
const MAX_FONT_BYTES = 4 * 1024 * 1024;
/** Names of the font: captions use the first, texts the second. */
const FAMILIES = ['Inter Variable', 'Inter'];

let assets: Promise<WorkerFontAsset[]> | undefined;

async function readFont(url: string): Promise<ArrayBuffer | undefined> {
  const response = await fetch(url);
  if (!response.ok) return undefined;
  return readBoundedResponseArrayBuffer(response, { maxBytes: MAX_FONT_BYTES, label: 'Export font' });
}

async function fetchFontAssets(): Promise<WorkerFontAsset[]> {
  const url = new URL(FONT_PATH, location.href).href;
  const data = await readFont(url).catch(() => undefined);
  return FAMILIES.map((family) => ({ family, url, data }));
}

/** Returns the fonts for workers. They are fetched once in a page's lifetime. */
export function getExportFontAssets(): Promise<WorkerFontAsset[]> {
  assets ??= fetchFontAssets();
  return assets;
}

/** Loads the fonts before drawing, because a canvas doesn't wait for them and would use another font. */
export async function loadPageFonts(): Promise<void> {
  await Promise.allSettled(FAMILIES.map((family) => document.fonts.load(`bold 48px "${family}"`)));
}
