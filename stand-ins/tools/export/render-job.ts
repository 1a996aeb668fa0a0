/** Data of an export that the native helper's replacement shares with the workers in its browser. */
import type { Size } from '#contracts/base/geometry';
import type { OutputTime } from '#contracts/base/time-axes';
import type { ExportScene } from '#contracts/export/export-scene';
import type { ExportSegmentPlan } from '#contracts/export/native-export-manifest';
import { createRenderPlan, type RenderPlan } from '#export-engine/plan/render-plan';

export interface RenderJob {
  /** The scene with the times of title cards, captions and overlays in the finished video. */
  scene: ExportScene;
  clips: ExportSegmentPlan[];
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

/** Returns the index of the first frame that isn't before a time. */
export function findFrameFrom(time: OutputTime, fps: number): number {
  const nearest = Math.round(time * fps);
  return nearest / fps < time ? nearest + 1 : nearest;
}

/** Plans which frames an export has and what each of them shows. A clip has the frames whose times lie within it. */
export function planJob({ scene, clips, referenceSize }: Pick<RenderJob, 'scene' | 'clips' | 'referenceSize'>) {
  const plan = createRenderPlan(
    { ...scene, canvasReferenceDimensions: referenceSize, cropRegion: null },
    referenceSize,
  );
  const { fps } = plan;
  const clipsById = new Map(clips.map((clip) => [clip.segmentId, clip]));
  const projection = plan.projection.map((entry) => {
    const { sourceIndex, speed = 1, ...clip } = clipsById.get(entry.segment.id)!;
    const firstFrameTime = findFrameFrom(clip.outputStartTime, fps) / fps;
    const sourceStartTime = clip.sourceStartTime + (firstFrameTime - clip.outputStartTime) * speed;
    // Camera, cursor and zooms must start with the first frame, too. Otherwise, they would lag behind the video.
    const skippedSeconds = sourceStartTime - entry.sourceStartTime;
    return {
      ...entry,
      ...clip,
      speed,
      segment: { ...entry.segment, sourceIndex, startTime: entry.segment.startTime + skippedSeconds },
      outputStartTime: firstFrameTime,
      sourceStartTime,
      effectSourceStartTime: entry.effectSourceStartTime + skippedSeconds,
    };
  });
  const frameAlignedSegments = plan.frameAlignedSegments.map((aligned, index) => {
    const { outputStartTime, outputEndTime } = projection[index]!;
    return { ...aligned, frameCount: findFrameFrom(outputEndTime, fps) - findFrameFrom(outputStartTime, fps) };
  });
  const totalFrames = frameAlignedSegments.reduce((sum, { frameCount }) => sum + frameCount, 0);
  return { ...plan, scene, projection, frameAlignedSegments, totalFrames } satisfies RenderPlan;
}
