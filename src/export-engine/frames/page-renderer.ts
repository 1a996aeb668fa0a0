import type { SourceTime } from '#contracts/base/time-axes';
import type { ComposeOptions } from '#render-model/compose/compose-frame';
import type { ExportContext } from '../run/export-context';
import { showVideoFrame } from '../sources/seek-video';
import { createOpaqueContext } from './encoded-canvas';
import { SceneRenderer, type VideoPictures } from './scene-renderer';

/** Reads pictures from a video element by seeking. */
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

  /** Duration of the video element, which has no pictures after its end. */
  get duration(): number {
    return this.video.duration;
  }

  async getFrameAtTime(time: SourceTime, clipEndTime: SourceTime) {
    await showVideoFrame(this.video, time, clipEndTime, this.signal);
    // Draws the video at its full size first. If a video element is scaled down directly, pixels are skipped whatever
    // the smoothing quality, which damages text and mosaics.
    this.copy ??= createOpaqueContext({ width: this.videoWidth, height: this.videoHeight });
    const { canvas } = this.copy;
    // Clears the previous picture, which would show through transparent parts.
    this.copy.fillRect(0, 0, canvas.width, canvas.height);
    this.copy.drawImage(this.video, 0, 0, canvas.width, canvas.height);
    return { picture: canvas, pictureId: ++this.pictureId };
  }
}

/** Renders an export in the page, with pictures from video elements. */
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
