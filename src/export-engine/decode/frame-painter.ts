import type { CropRegion, Size } from '#contracts/base/geometry';

/** Converts a crop to whole pixels of a picture. Without a region, it is the whole picture. */
export function toPixelCrop({ width, height }: Size, region: CropRegion | null) {
  if (!region) return { x: 0, y: 0, width, height };
  return {
    x: Math.round(region.x * width),
    y: Math.round(region.y * height),
    width: Math.max(1, Math.round(region.width * width)),
    height: Math.max(1, Math.round(region.height * height)),
  };
}

function isSame(one: Int32Array, other: Int32Array): boolean {
  if (one.length !== other.length) return false;
  for (let index = 0; index < one.length; index++) if (one[index] !== other[index]) return false;
  return true;
}

/** Draws decoded frames on a canvas, rotated and cropped. */
export class FramePainter {
  readonly canvas: OffscreenCanvas;
  private readonly context: OffscreenCanvasRenderingContext2D;
  private readonly crop: ReturnType<typeof toPixelCrop>;
  private pixels: ImageData | undefined;
  /** Memory for the decoded pixels of the drawn frame and of the next one. */
  private planes = new Int32Array();
  private sparePlanes = new Int32Array();
  /** Changes whenever the canvas shows another picture. */
  pictureId = 0;

  constructor(
    /** Size of the video's picture after the rotation. */
    private readonly size: Size,
    private readonly rotationDegrees: number,
    /** True if the picture is mirrored after the rotation, like recordings of phones' front cameras. */
    private readonly isFlipped: boolean,
    cropRegion: CropRegion | null,
  ) {
    this.crop = toPixelCrop(size, cropRegion);
    this.canvas = new OffscreenCanvas(this.crop.width, this.crop.height);
    this.context = this.canvas.getContext('2d', { alpha: false })!;
  }

  async paint(frame: VideoFrame): Promise<void> {
    if (await this.hasSamePixels(frame)) return;
    this.pictureId++;
    const { width, height } = this.size;
    const isUpright = this.rotationDegrees === 0 && !this.isFlipped;
    const isPlain = isUpright && frame.visibleRect?.width === width && frame.visibleRect.height === height;
    // Copies the frames of a software decoder, which runs on several threads and is four times faster than drawing
    // them.
    if (isPlain && frame.format === 'I420') await this.copy(frame);
    else this.draw(frame);
  }

  /**
   * Whether a frame has exactly the same pixels as the one that was drawn last, which is common in screen recordings.
   */
  private async hasSamePixels(frame: VideoFrame): Promise<boolean> {
    const length = frame.format === 'I420' ? Math.ceil(frame.allocationSize() / Int32Array.BYTES_PER_ELEMENT) : 0;
    const planes = this.sparePlanes.length === length ? this.sparePlanes : new Int32Array(length);
    if (length > 0) await frame.copyTo(planes);
    [this.sparePlanes, this.planes] = [this.planes, planes];
    return length > 0 && isSame(this.sparePlanes, planes);
  }

  private async copy(frame: VideoFrame): Promise<void> {
    this.pixels ??= new ImageData(this.size.width, this.size.height);
    await frame.copyTo(this.pixels.data, { format: 'RGBX' });
    this.context.putImageData(this.pixels, -this.crop.x, -this.crop.y);
  }

  private draw(frame: VideoFrame): void {
    const { context, size, crop } = this;
    const [width, height] = this.rotationDegrees % 180 === 0 ? [size.width, size.height] : [size.height, size.width];
    context.resetTransform();
    context.translate(size.width / 2 - crop.x, size.height / 2 - crop.y);
    if (this.isFlipped) context.scale(-1, 1);
    context.rotate((this.rotationDegrees * Math.PI) / 180);
    context.drawImage(frame, -width / 2, -height / 2, width, height);
  }
}
