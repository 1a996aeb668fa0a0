import type { CaptureManifest } from '#contracts/project/capture-manifest';
import type { BlurOverlay, ImageOverlay } from '#contracts/project/overlays';
import { readCreationTime } from './layers';

/** Image layers, and the blurs that hide them and everything below. */
export interface PictureLevel {
  images: readonly ImageOverlay[];
  blurs: readonly BlurOverlay[];
}

/**
 * From the bottom to the top, at least one. A blur lies over the pictures that were there when it was drawn, and under
 * the later ones.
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
