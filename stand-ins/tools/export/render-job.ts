/** Data of an export that the native helper's replacement shares with the workers in its browser. */
import type { Size } from '#contracts/base/geometry';
import type { ExportScene } from '#contracts/export/export-scene';
import { createRenderPlan, type RenderPlan } from '#export-engine/plan/render-plan';

export interface RenderJob {
  scene: ExportScene;
  /** Size of the cropped video, from which the size of a canvas that fits the video is calculated. */
  referenceSize: Size;
  wallpaperPath: string | null;
  /** Pixel format of the pictures that workers pass to the export helper. */
  pixelFormat: PixelFormat;
}

export type PixelFormat = 'I420' | 'RGBX';

/** Frames of the output that one worker renders without interruption, title cards included. */
export interface FrameRange {
  index: number;
  start: number;
  /** The first frame after the range. */
  end: number;
}

/** Plans which frames an export has and what each of them shows. */
export const planJob = ({ scene, referenceSize }: Pick<RenderJob, 'scene' | 'referenceSize'>): RenderPlan => ({
  ...createRenderPlan({ ...scene, canvasReferenceDimensions: referenceSize, cropRegion: null }, referenceSize),
  scene,
});
