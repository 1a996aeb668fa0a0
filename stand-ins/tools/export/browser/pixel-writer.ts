import type { Size } from '#contracts/base/geometry';
import { CanvasFrames } from '#export-engine/encode/canvas-frames';
import type { FrameRange, PixelFormat } from '../render-job';
import { askHelper } from './helper-link';

/** Type of a file handle that exists only in workers. */
interface SyncAccessHandle {
  write(bytes: Uint8Array, options: { at: number }): number;
}

async function createFile(name: string): Promise<SyncAccessHandle> {
  const folder = await navigator.storage.getDirectory();
  const file = await folder.getFileHandle(name, { create: true });
  return (file as unknown as { createSyncAccessHandle(): Promise<SyncAccessHandle> }).createSyncAccessHandle();
}

/**
 * Passes pictures to the export helper in files of the browser's private file system. Uploads would take longer than
 * drawing, since they all pass through one thread of the browser.
 */
export class PixelWriter {
  private pixels: Uint8Array;
  private readonly frames: CanvasFrames;
  private isStored = false;
  /** Settles when the export helper has read the file. The next picture is drawn in the meantime. */
  private handingOver: Promise<unknown> = Promise.resolve();

  private constructor(
    { width, height }: Size,
    fps: number,
    private readonly format: PixelFormat,
    private readonly file: { id: string; handle: SyncAccessHandle },
  ) {
    this.frames = new CanvasFrames(width, height, fps);
    this.pixels = new Uint8Array(width * height * (format === 'I420' ? 1.5 : 4));
  }

  static async create(size: Size, fps: number, format: PixelFormat): Promise<PixelWriter> {
    const id = crypto.randomUUID();
    const writer = new PixelWriter(size, fps, format, { id, handle: await createFile(id) });
    writer.write(new TextEncoder().encode(id), writer.pixels.length);
    return writer;
  }

  /** Reads the picture on the canvas, which the next frames will show. */
  async read(canvas: OffscreenCanvas): Promise<void> {
    this.isStored = false;
    if (this.format === 'RGBX') return this.copy(new VideoFrame(canvas, { timestamp: 0 }), { format: 'RGBX' });
    await this.frames.read(canvas);
    const planes = this.frames.getPackedPlanes();
    if (planes) this.pixels = planes;
    else await this.copy(this.frames.toVideoFrame(0));
  }

  async addFrame({ index }: FrameRange): Promise<void> {
    await this.handingOver;
    if (!this.isStored) this.write(this.pixels, 0);
    this.isStored = true;
    this.handingOver = askHelper(`frame?range=${index}&pixels=${this.file.id}`);
    this.handingOver.catch(() => {});
  }

  /** Waits until the export helper has received every frame. */
  async finish(): Promise<void> {
    await this.handingOver;
  }

  private async copy(frame: VideoFrame, options?: VideoFrameCopyToOptions): Promise<void> {
    await frame.copyTo(this.pixels, options);
    frame.close();
  }

  private write(bytes: Uint8Array, at: number): void {
    if (this.file.handle.write(bytes, { at }) < bytes.length) throw new Error('The disk has no room for a picture.');
  }
}
