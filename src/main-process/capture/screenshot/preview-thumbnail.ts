import type { Rectangle, Size } from '#contracts/base/geometry';
import { assertPngDecodes, readPngDimensions } from '../../png-file';
import { cropPng } from './crop-png';

/** Size in points of the window that previews a new screenshot. */
export const CAPTURE_PREVIEW_SIZE: Size = { width: 222, height: 152 };
/** Size of the screenshot's preview in pixels, for displays with two pixels per point. */
const THUMBNAIL_SIZE: Size = { width: CAPTURE_PREVIEW_SIZE.width * 2, height: CAPTURE_PREVIEW_SIZE.height * 2 };

/** Returns the largest centred part of a picture that has the aspect ratio of the screenshot's preview card. */
export function findCoverPart({ width, height }: Size): Rectangle {
  const aspect = CAPTURE_PREVIEW_SIZE.width / CAPTURE_PREVIEW_SIZE.height;
  const isWide = Math.round(width / aspect) > height;
  const part = isWide ? { width: Math.round(height * aspect), height } : { width, height: Math.round(width / aspect) };
  const startOf = (length: number, partLength: number) => Math.max(0, Math.round((length - partLength) / 2));
  return { x: startOf(width, part.width), y: startOf(height, part.height), ...part };
}

/** Creates the picture for the screenshot's preview card, or returns null if the screenshot is empty or damaged. */
export async function buildCapturePreviewThumbnail(png: Buffer): Promise<Buffer | null> {
  const size = readPngDimensions(png);
  const part = size && findCoverPart(size);
  if (!part || part.width === 0 || part.height === 0) return null;
  try {
    // Checks the whole PNG for damage only if there are rows below the visible part, because that is slow. Cropping
    // finds damage in all rows above.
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
