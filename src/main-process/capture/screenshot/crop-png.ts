import type { Rectangle, Size } from '#contracts/base/geometry';
import { loadSharp } from '../../load-sharp';

/** Compression level for PNG files. Takes half the time of the default level and makes files a tenth larger. */
const COMPRESSION_LEVEL = 4;

/** Cuts a part out of a PNG and optionally scales it, outside the event loop. Keeps the colour profile. */
export async function cropPng(png: Buffer, { x, y, width, height }: Rectangle, size?: Size): Promise<Buffer> {
  const sharp = await loadSharp();
  const part = sharp(png).extract({ left: x, top: y, width, height });
  if (size) part.resize({ ...size, fit: 'fill' });
  return part.keepIccProfile().png({ compressionLevel: COMPRESSION_LEVEL }).toBuffer();
}
