/*
 * Turns a planned frame into a picture on `context` by seeking the source video, and the camera
 * video if one is active, then copying both to canvases for the compositor. `compose` waits for
 * these copies before it draws. The copies are kept per video element and overwritten by later
 * seeks, so calls to `compose` must not overlap.
 */
import type { SourceTime } from '#contracts/base/time-axes';
import { type ComposeOptions, composeFrame } from '#render-model/compose/compose-frame';
import { createFrameBubble } from '#render-model/compose/frame-bubble';
import type { FramePictures } from '#render-model/compose/frame-scene';
import { type Composition, createComposition } from '#render-model/compose/stage-frame';
import { getSourceRect } from '#render-model/compose/video-layout';
import { findActiveCameraSegment } from '#render-model/frame/camera-bubble-track';
import type { PlannedFrame } from '../plan/frame-at';
import type { ExportContext } from '../run/export-context';
import { showVideoFrame } from '../sources/seek-video';
import { createOpaqueContext } from './encoded-canvas';

/** Composes frames on the page's own thread, from video elements that it seeks. */
export class PageComposer {
  readonly context: OffscreenCanvasRenderingContext2D;
  readonly composition: Composition;
  /**
   * One full-size canvas per video element, created on first use and then reused for later frames.
   */
  private readonly copies = new Map<HTMLVideoElement, OffscreenCanvasRenderingContext2D>();

  constructor(private readonly exportContext: ExportContext) {
    const { scene, plan, media } = exportContext;
    this.context = createOpaqueContext(plan.outputSize);
    this.composition = createComposition(this.context, {
      ...scene,
      layoutScale: plan.layoutScale,
      images: media.overlayImages,
      wallpaper: media.wallpaper,
    });
  }

  async compose(frame: PlannedFrame, options: ComposeOptions): Promise<void> {
    composeFrame(this.composition, frame, await this.seekPictures(frame), options);
  }

  private async seekPictures(frame: PlannedFrame): Promise<FramePictures> {
    const { scene, media } = this.exportContext;
    const { cameraSettingsById } = scene;
    const { cameraSegments, cameraVideos } = media;
    const camera = findActiveCameraSegment(frame.sequenceTime, cameraSegments, cameraSettingsById, cameraVideos);
    // Both videos seek at the same time, so the wait is that of the slower one. Without an active
    // camera, the second entry is just the empty search result and nothing is sought.
    const [source, cameraPicture] = await Promise.all([
      this.copyFrame(media.videoOf(frame.sourceIndex), frame.mediaSourceTime),
      camera && this.copyFrame(camera.video, camera.cameraTime),
    ]);
    // The crop is computed from the copy's size, which equals the video's full size.
    // `cameraPicture` is asserted because it exists whenever `camera` does.
    return {
      source,
      sourceRect: getSourceRect(source, scene.cropRegion),
      bubble: camera && createFrameBubble({ cameraSegments, cameraSettingsById }, frame, camera, cameraPicture!),
    };
  }

  /** Drawn smaller, an element leaves pixels out whatever the smoothing quality, which breaks up text and mosaics. */
  private async copyFrame(video: HTMLVideoElement, time: SourceTime): Promise<OffscreenCanvas> {
    await showVideoFrame(video, time, this.exportContext.signal);
    // The size is read after the seek and only for the first copy. A later change of the video's
    // dimensions would be scaled to that first size.
    const copy = this.copies.get(video) ?? createOpaqueContext({ width: video.videoWidth, height: video.videoHeight });
    this.copies.set(video, copy);
    copy.drawImage(video, 0, 0, copy.canvas.width, copy.canvas.height);
    // This is the reused canvas itself, not a snapshot, so its content lasts until the same video
    // is copied again.
    return copy.canvas;
  }
}
