/** What the helper and the workers in its browser both know of an export. */
import type { Size } from '#contracts/base/geometry';
import type { ExportScene } from '#contracts/export/export-scene';
import { createRenderPlan, type RenderPlan } from '#export-engine/plan/render-plan';

export interface RenderJob {
  scene: ExportScene;
  /** The size that a canvas which fits its video is measured against, with the crop applied. */
  referenceSize: Size;
  wallpaperPath: string | null;
  /** In which the workers hand their pictures over. */
  pixelFormat: PixelFormat;
}

export type PixelFormat = 'I420' | 'RGBX';

/** Frames of the output that one worker renders in one go, title cards included. */
export interface FrameRange {
  index: number;
  start: number;
  /** The first frame after it. */
  end: number;
}

/** The reference size is cropped already. Zooms still need the crop: they follow the cursor through what it leaves. */
export const planJob = ({ scene, referenceSize }: Pick<RenderJob, 'scene' | 'referenceSize'>): RenderPlan => ({
  ...createRenderPlan({ ...scene, canvasReferenceDimensions: referenceSize, cropRegion: null }, referenceSize),
  scene,
});
