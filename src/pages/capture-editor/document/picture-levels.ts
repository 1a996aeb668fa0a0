import type { CaptureManifest } from '#contracts/project/capture-manifest';
import type { BlurOverlay, ImageOverlay } from '#contracts/project/overlays';
import { readCreationTime } from './layers';

/** Image layers with the blurs that lie above them. The blurs also hide all levels below. */
export interface PictureLevel {
  images: readonly ImageOverlay[];
  blurs: readonly BlurOverlay[];
}

/**
 * Sorts images and blurs into levels, from bottom to top. A blur lies above the images that existed when it was drawn,
 * and below later ones. Returns at least one level.
 */
export function stackPictures({
  imageOverlays,
  blurOverlays,
}: Pick<CaptureManifest, 'imageOverlays' | 'blurOverlays'>): PictureLevel[] {
  const levels: { images: ImageOverlay[]; blurs: BlurOverlay[] }[] = [{ images: [], blurs: [] }];
  const blurs = [...blurOverlays];
  for (const image of imageOverlays) {
    while (blurs[0] && readCreationTime(blurs[0]) < readCreationTime(image)) levels.at(-1)!.blurs.push(blurs.shift()!);
    if (levels.at(-1)!.blurs.length > 0) levels.push({ images: [], blurs: [] });
    levels.at(-1)!.images.push(image);
  }
  levels.at(-1)!.blurs.push(...blurs);
  return levels;
}
