import type { SourceTime } from '#contracts/base/time-axes';
import type { ComposeOptions } from '#render-model/compose/compose-frame';
import type { ExportContext } from '../run/export-context';
import { showVideoFrame } from '../sources/seek-video';
import { createOpaqueContext } from './encoded-canvas';
import { SceneRenderer, type VideoPictures } from './scene-renderer';

/** The pictures of a video element, which is sought for each. */
class SoughtVideo implements VideoPictures {
  private copy: OffscreenCanvasRenderingContext2D | undefined;
  private pictureId = 0;

  constructor(
    private readonly video: HTMLVideoElement,
    private readonly signal: AbortSignal | undefined,
  ) {}

  get videoWidth(): number {
    return this.video.videoWidth;
  }

  get videoHeight(): number {
    return this.video.videoHeight;
  }

  /** An element shows nothing beyond its end. */
  get duration(): number {
    return this.video.duration;
  }

  async getFrameAtTime(time: SourceTime, clipEndTime: SourceTime) {
    await showVideoFrame(this.video, time, clipEndTime, this.signal);
    // Drawn smaller, an element leaves pixels out whatever the smoothing quality, which breaks up text and mosaics.
    this.copy ??= createOpaqueContext({ width: this.videoWidth, height: this.videoHeight });
    const { canvas } = this.copy;
    // Else the picture before it would show through a transparent one.
    this.copy.fillRect(0, 0, canvas.width, canvas.height);
    this.copy.drawImage(this.video, 0, 0, canvas.width, canvas.height);
    return { picture: canvas, pictureId: ++this.pictureId };
  }
}

/** Draws an export on the page's own thread, from video elements. */
export function createPageRenderer(
  { scene, plan, media, signal }: ExportContext,
  motionBlur?: ComposeOptions['motionBlur'],
): SceneRenderer {
  const toPictures = (video: HTMLVideoElement) => new SoughtVideo(video, signal);
  const sources = media.sourceUrls.map((_url, index) => toPictures(media.videoOf(index)));
  const cameras = new Map([...media.cameraVideos].map(([source, video]) => [source, toPictures(video)]));
  const pictures = new Map([...media.overlayImages, ...media.titleCardImages]);
  return new SceneRenderer(
    { ...scene, cameraSegments: media.cameraSegments },
    plan,
    { sources, cameras, pictures, wallpaper: media.wallpaper },
    motionBlur,
  );
}
