import type { Rectangle, Size } from '#contracts/base/geometry';
import { assertPngDecodes, readPngDimensions } from '../../png-file';
import { cropPng } from './crop-png';

/** The card's window, in points. */
export const CAPTURE_PREVIEW_SIZE: Size = { width: 222, height: 152 };
/** Sharp on displays with two pixels a point. */
const THUMBNAIL_SIZE: Size = { width: CAPTURE_PREVIEW_SIZE.width * 2, height: CAPTURE_PREVIEW_SIZE.height * 2 };

/** The largest part in the middle of a picture that has the card's shape. */
export function findCoverPart({ width, height }: Size): Rectangle {
  const aspect = CAPTURE_PREVIEW_SIZE.width / CAPTURE_PREVIEW_SIZE.height;
  const isWide = Math.round(width / aspect) > height;
  const part = isWide ? { width: Math.round(height * aspect), height } : { width, height: Math.round(width / aspect) };
  const startOf = (length: number, partLength: number) => Math.max(0, Math.round((length - partLength) / 2));
  return { x: startOf(width, part.width), y: startOf(height, part.height), ...part };
}

/**
 * The picture on the card. It is made here and once: a page that scaled the whole screenshot would show the card
 * late. Null when there is nothing to show of it, or the picture is damaged anywhere.
 */
export async function buildCapturePreviewThumbnail(png: Buffer): Promise<Buffer | null> {
  const size = readPngDimensions(png);
  const part = size && findCoverPart(size);
  if (!part || part.width === 0 || part.height === 0) return null;
  try {
    // Cutting decodes the rows down to the end of the part, and so finds any damage there. Only rows below it need a
    // check of their own, which takes as long as the cut.
    const hasRowsBelow = part.y + part.height < size.height;
    const [thumbnail] = await Promise.all([
      cropPng(png, part, THUMBNAIL_SIZE),
      hasRowsBelow && assertPngDecodes(png, 'The screenshot'),
    ]);
    return thumbnail;
  } catch (error) {
    console.error('[capture-preview] thumbnail generation failed:', error);
    return null;
  }
}
