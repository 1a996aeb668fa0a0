const BT_709: VideoColorSpaceInit = { primaries: 'bt709', transfer: 'bt709', matrix: 'bt709', fullRange: false };

/** Weights of red, green and blue for limited-range BT.709, times 65536. */
const LUMA = [11966, 40254, 4064];
const BLUE_DIFFERENCE = [-6596, -22188, 28784];
const RED_DIFFERENCE = [28784, -26145, -2639];

/** Converts opaque pixels of four bytes into the three planes of I420. Both sides must be even. */
function convertToI420(pixels: Uint32Array, width: number, isBlueFirst: boolean, planes: Uint8Array): void {
  const inByteOrder = (weights: number[]) => (isBlueFirst ? weights.toReversed() : weights) as [number, number, number];
  const [y0, y1, y2] = inByteOrder(LUMA);
  const [u0, u1, u2] = inByteOrder(BLUE_DIFFERENCE);
  const [v0, v1, v2] = inByteOrder(RED_DIFFERENCE);
  const luma = (pixel: number) =>
    (y0 * (pixel & 0xff) + y1 * ((pixel >> 8) & 0xff) + y2 * ((pixel >> 16) & 0xff) + 0x108000) >> 16;

  let u = pixels.length;
  let v = u + pixels.length / 4;
  for (let row = 0; row < pixels.length; row += 2 * width) {
    for (let top = row, end = row + width; top < end; top += 2) {
      const bottom = top + width;
      const a = pixels[top]! | 0;
      const b = pixels[top + 1]! | 0;
      const c = pixels[bottom]! | 0;
      const d = pixels[bottom + 1]! | 0;
      planes[top] = luma(a);
      planes[top + 1] = luma(b);
      planes[bottom] = luma(c);
      planes[bottom + 1] = luma(d);
      // The first and the third channel of the block are summed in one number.
      const outer = (a & 0xff00ff) + (b & 0xff00ff) + (c & 0xff00ff) + (d & 0xff00ff);
      const first = outer & 0xffff;
      const second = ((a & 0xff00) + (b & 0xff00) + (c & 0xff00) + (d & 0xff00)) >> 8;
      const third = outer >> 16;
      planes[u++] = (u0 * first + u1 * second + u2 * third + 0x2020000) >> 18;
      planes[v++] = (v0 * first + v1 * second + v2 * third + 0x2020000) >> 18;
    }
  }
}

/**
 * Makes frames for the encoder from a canvas. Given the canvas itself, a software encoder writes full-range colours,
 * which many players show too harsh or too pale.
 */
export class CanvasFrames {
  private readonly pixels: Uint32Array;
  private readonly planes: Uint8Array;

  constructor(
    private readonly width: number,
    private readonly height: number,
    private readonly fps: number,
  ) {
    this.pixels = new Uint32Array(width * height);
    this.planes = new Uint8Array(width * height * 1.5);
  }

  /** Takes what the canvas shows now. */
  async read(canvas: OffscreenCanvas | HTMLCanvasElement): Promise<void> {
    const frame = new VideoFrame(canvas, { timestamp: 0, alpha: 'discard' });
    try {
      const isBlueFirst = frame.format === 'BGRX';
      await frame.copyTo(this.pixels, isBlueFirst || frame.format === 'RGBX' ? {} : { format: 'RGBX' });
      convertToI420(this.pixels, this.width, isBlueFirst, this.planes);
    } finally {
      frame.close();
    }
  }

  /** The picture that was read last, as this frame of the video. The caller closes it. */
  toVideoFrame(frameIndex: number): VideoFrame {
    return new VideoFrame(this.planes, {
      format: 'I420',
      codedWidth: this.width,
      codedHeight: this.height,
      colorSpace: BT_709,
      timestamp: Math.round((frameIndex * 1_000_000) / this.fps),
      duration: Math.round(1_000_000 / this.fps),
    });
  }
}
