import { I420Converter } from './i420-converter';

const BT_709: VideoColorSpaceInit = { primaries: 'bt709', transfer: 'bt709', matrix: 'bt709', fullRange: false };

/**
 * Creates video frames from a canvas in limited-range colours. If it gets the canvas itself, a software encoder writes
 * full-range colours, which many players show wrongly.
 */
export class CanvasFrames {
  private picture: { converter: I420Converter; isBlueFirst: boolean } | undefined;

  constructor(
    private readonly width: number,
    private readonly height: number,
    private readonly fps: number,
  ) {}

  /** Reads the present picture of the canvas. */
  async read(canvas: OffscreenCanvas | HTMLCanvasElement): Promise<void> {
    const { width, height } = this;
    const frame = new VideoFrame(canvas, { timestamp: 0, alpha: 'discard' });
    try {
      // Checks the byte order of every frame, because it changes when a canvas moves between graphics and main memory.
      const isBlueFirst = frame.format === 'BGRX';
      if (this.picture?.isBlueFirst !== isBlueFirst) {
        this.picture = { converter: new I420Converter({ width, height }, isBlueFirst), isBlueFirst };
      }
      const { converter } = this.picture;
      const needsConversion = !isBlueFirst && frame.format !== 'RGBX';
      await frame.copyTo(converter.bytes, {
        layout: converter.pixelLayout,
        ...(needsConversion && { format: 'RGBX' }),
      });
      converter.convert();
    } finally {
      frame.close();
    }
  }

  /** Returns the planes of the last picture, valid until the next one. Null if their rows have padding. */
  getPackedPlanes(): Uint8Array | null {
    const { bytes, planeLayout } = this.picture!.converter;
    const { offset, stride } = planeLayout[0]!;
    return stride === this.width ? bytes.subarray(offset, offset + 1.5 * stride * this.height) : null;
  }

  /** Returns the last picture that was read, as the video frame with this index. The caller must close the frame. */
  toVideoFrame(frameIndex: number): VideoFrame {
    if (!this.picture) throw new Error('No canvas has been read yet.');
    const { bytes, planeLayout } = this.picture.converter;
    return new VideoFrame(bytes, {
      format: 'I420',
      layout: planeLayout,
      codedWidth: this.width,
      codedHeight: this.height,
      colorSpace: BT_709,
      timestamp: Math.round((frameIndex * 1_000_000) / this.fps),
      duration: Math.round(1_000_000 / this.fps),
    });
  }
}
