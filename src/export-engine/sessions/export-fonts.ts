import { readBoundedResponseArrayBuffer } from '../sources/read-bounded-response';
import type { WorkerFontAsset } from '../worker/worker-protocol';

const FONT_PATH = '/fonts/InterVariable.woff2';
const MAX_FONT_BYTES = 4 * 1024 * 1024;
/** Captions ask for the font under one name, texts under another. */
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

/** For workers. Fetched once in the life of a page. */
export function getExportFontAssets(): Promise<WorkerFontAsset[]> {
  assets ??= fetchFontAssets();
  return assets;
}

/** A canvas doesn't wait for a font: it would draw the first frames in another. */
export async function loadPageFonts(): Promise<void> {
  await Promise.allSettled(FAMILIES.map((family) => document.fonts.load(`bold 48px "${family}"`)));
}
