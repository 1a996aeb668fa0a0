import type { Rectangle, Size } from '#contracts/base/geometry';
import { loadSharp } from '../../load-sharp';

/** Half the time of the usual level, for a file that is a tenth larger. */
const COMPRESSION_LEVEL = 4;

/**
 * Cuts a part out of a PNG, scaled to a size if one is given. The colour profile of the display stays with it. All the
 * work is done beside the event loop.
 */
export async function cropPng(png: Buffer, { x, y, width, height }: Rectangle, size?: Size): Promise<Buffer> {
  const sharp = await loadSharp();
  const part = sharp(png).extract({ left: x, top: y, width, height });
  if (size) part.resize({ ...size, fit: 'fill' });
  return part.keepIccProfile().png({ compressionLevel: COMPRESSION_LEVEL }).toBuffer();
}
