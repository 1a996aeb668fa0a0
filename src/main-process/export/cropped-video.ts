/** Checks videos whose canvas is cropped, before they are published or replace another file. */
import type { Size } from '#contracts/base/geometry';
import { readVideoTrack } from '../read-video';

/** Number of pixels by which a video may exceed its crop, because the native export helper may round differently. */
const TOLERANCE_PX = 2;

/** Returns the hidden path where the native export helper leaves a finished video for the check. */
export const getUncheckedVideoPath = (tempPath: string): string => `${tempPath}.unchecked.mp4`;

/**
 * Rejects if a video is larger than its crop. It then shows what the user has cut off, because the helper ignores the
 * crop.
 */
export async function assertCropped(filePath: string, crop: Size): Promise<void> {
  // Reads the size of the stored pictures, because a player may hide a part of them that others could still extract.
  const [width, height] = await readVideoTrack(filePath, (track) =>
    Promise.all([track.getCodedWidth(), track.getCodedHeight()]),
  );
  if (width <= crop.width + TOLERANCE_PX && height <= crop.height + TOLERANCE_PX) return;
  throw new Error(
    `The finished video shows more than the cropped canvas: ${width} × ${height} instead of ${crop.width} × ${crop.height} pixels. It was deleted. Crop the video instead of the canvas, and try again.`,
  );
}
