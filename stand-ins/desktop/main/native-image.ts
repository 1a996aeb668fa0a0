/*
 * Holds an encoded image with its pixel size and scale factor, and offers Electron's NativeImage
 * methods on top of it. Images enter through a file, an encoded buffer or a bitmap and are
 * measured once on the way in. Crop and resize encode a new image and leave the old one unchanged.
 * A pixel width of zero marks an empty image, which is also the result for a missing file or data
 * that can't be measured.
 */
import { existsSync, readFileSync } from 'node:fs';
import { ResizeFit, Transformer } from '@napi-rs/image';
import type { NativeImage as ElectronNativeImage, ResizeOptions, Size, ToPNGOptions } from 'electron';
import type { Rectangle } from '../desktop-records';

const PNG_SIGNATURE = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]);
const PNG_END = Buffer.from('IEND');
/** Length of the type and the checksum of a PNG's last chunk. */
const PNG_END_LENGTH = 8;
/**
 * Signature (8 bytes), chunk length (4), chunk type (4), width (4) and height (4) add up to 24.
 */
const PNG_HEADER_LENGTH = 24;

const NO_SIZE: Size = { width: 0, height: 0 };

/** Pixel size of an encoded image, or zero if it can't be decoded. A complete PNG is measured without decoding. */
function measure(encoded: Buffer): Size {
  if (encoded.subarray(0, PNG_SIGNATURE.length).equals(PNG_SIGNATURE)) {
    const end = encoded.length - PNG_END_LENGTH;
    // A PNG that was cut off lacks the closing chunk and counts as empty, even if its header is
    // intact.
    if (end < PNG_HEADER_LENGTH || !encoded.subarray(end, end + PNG_END.length).equals(PNG_END)) return NO_SIZE;
    // The header chunk comes first in a PNG, so the width is at 8 + 4 + 4 = 16 and the height
    // follows at 20.
    return { width: encoded.readUInt32BE(16), height: encoded.readUInt32BE(20) };
  }
  try {
    const { width, height } = new Transformer(encoded).metadataSync();
    return { width, height };
  } catch {
    return NO_SIZE;
  }
}

type NativeImagePart = Pick<
  ElectronNativeImage,
  | 'isEmpty'
  | 'getSize'
  | 'getAspectRatio'
  | 'toPNG'
  | 'toDataURL'
  | 'toBitmap'
  | 'crop'
  | 'resize'
  | 'setTemplateImage'
  | 'isTemplateImage'
>;

/** An image whose sizes are in points: pixels divided by the scale factor. */
export class NativeImage implements NativeImagePart {
  private isTemplate = false;

  private constructor(
    private readonly encoded: Buffer,
    private readonly pixels: Size,
    private readonly scaleFactor = 1,
  ) {}

  static empty = () => new NativeImage(Buffer.alloc(0), NO_SIZE);

  static fromBuffer(encoded: Buffer, { scaleFactor = 1 } = {}): NativeImage {
    return new NativeImage(encoded, measure(encoded), scaleFactor);
  }

  static fromPath(file: string): NativeImage {
    if (!existsSync(file)) return NativeImage.empty();
    const image = NativeImage.fromBuffer(readFileSync(file), {
      scaleFactor: Number(file.match(/@(\d)x\.\w+$/)?.[1] ?? 1),
    });
    image.setTemplateImage(/Template(@\dx)?\.\w+$/.test(file));
    return image;
  }

  isEmpty = () => this.pixels.width === 0;
  getSize = () => ({
    width: Math.round(this.pixels.width / this.scaleFactor),
    height: Math.round(this.pixels.height / this.scaleFactor),
  });
  /**
   * The fixed ratio for an empty image avoids 0 / 0, which would turn the sizes in resize into
   * NaN.
   */
  getAspectRatio = () => (this.isEmpty() ? 1 : this.pixels.width / this.pixels.height);

  toPNG(_options?: ToPNGOptions): Buffer {
    const isPng = this.encoded.subarray(0, PNG_SIGNATURE.length).equals(PNG_SIGNATURE);
    return isPng || this.isEmpty() ? this.encoded : new Transformer(this.encoded).pngSync();
  }
  toDataURL = () => `data:image/png;base64,${this.toPNG().toString('base64')}`;

  /** Returns the pixels, with four bytes each: blue, green, red, alpha. */
  toBitmap(): Buffer {
    const raw = new Transformer(this.encoded).rawPixelsSync();
    // The number of channels follows from the data: 12 raw bytes for 2 × 2 pixels mean 3 channels.
    const channels = raw.length / (this.pixels.width * this.pixels.height);
    const bitmap = Buffer.alloc(this.pixels.width * this.pixels.height * 4, 0xff);
    // One or two channels are grey, so all three colours come from the first byte. With two or
    // four channels the last one is alpha; otherwise alpha keeps the 0xff that the buffer was
    // filled with.
    for (let from = 0, to = 0; from < raw.length; from += channels, to += 4) {
      bitmap[to] = raw[from + (channels > 2 ? 2 : 0)]!;
      bitmap[to + 1] = raw[from + (channels > 2 ? 1 : 0)]!;
      bitmap[to + 2] = raw[from]!;
      if (channels % 2 === 0) bitmap[to + 3] = raw[from + channels - 1]!;
    }
    return bitmap;
  }

  crop({ x, y, width, height }: Rectangle): never {
    const part = [x, y, width, height].map((points) => Math.round(points * this.scaleFactor));
    const [left, top, wide, high] = part as [number, number, number, number];
    // The part is cut at the right and bottom edges. At scale 2, x = 10 and width = 20 become 20
    // and 40 pixels; in an image 50 pixels wide, 30 remain.
    const size = { width: Math.min(wide, this.pixels.width - left), height: Math.min(high, this.pixels.height - top) };
    if (size.width <= 0 || size.height <= 0) return NativeImage.empty() as never;
    const png = new Transformer(this.encoded).crop(left, top, size.width, size.height).pngSync();
    return new NativeImage(png, size, this.scaleFactor) as never;
  }

  resize({ width, height }: ResizeOptions): never {
    const ratio = this.getAspectRatio();
    // A missing side follows from the aspect ratio: a 200 × 100 image resized to width 50 gets
    // height 25. If both are missing, the size is zero and the result is empty. If both are given,
    // the image is stretched to fit them.
    const size = {
      width: Math.round((width ?? (height ?? 0) * ratio) * this.scaleFactor),
      height: Math.round((height ?? (width ?? 0) / ratio) * this.scaleFactor),
    };
    if (this.isEmpty() || size.width <= 0 || size.height <= 0) return NativeImage.empty() as never;
    const png = new Transformer(this.encoded).fastResize({ ...size, fit: ResizeFit.Fill }).pngSync();
    return new NativeImage(png, size, this.scaleFactor) as never;
  }

  setTemplateImage(isTemplate: boolean): void {
    this.isTemplate = isTemplate;
  }
  isTemplateImage = () => this.isTemplate;
}

export const nativeImage = {
  createEmpty: NativeImage.empty,
  createFromPath: NativeImage.fromPath,
  createFromBuffer: (buffer: Buffer, options?: { scaleFactor?: number }) => NativeImage.fromBuffer(buffer, options),
  createFromBitmap(bitmap: Buffer, { width, height, scaleFactor }: Size & { scaleFactor?: number }): NativeImage {
    const pixels = Buffer.alloc(bitmap.length);
    for (let at = 0; at < bitmap.length; at += 4) pixels.writeUInt32LE(swapRedAndBlue(bitmap.readUInt32LE(at)), at);
    const png = Transformer.fromRgbaPixels(pixels, width, height).pngSync();
    return NativeImage.fromBuffer(png, scaleFactor === undefined ? {} : { scaleFactor });
  },
};

/**
 * Green and alpha stay in place while the outer colours trade places: 0x80112233 becomes
 * 0x80332211. The final shift makes the number unsigned again, since writeUInt32LE rejects the
 * negative numbers that bit operators can return.
 */
const swapRedAndBlue = (pixel: number) =>
  ((pixel & 0xff00ff00) | ((pixel & 0xff) << 16) | ((pixel >>> 16) & 0xff)) >>> 0;
