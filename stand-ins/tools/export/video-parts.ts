import { type FileHandle, open, unlink } from 'node:fs/promises';
import type { Size } from '#contracts/base/geometry';
import { feed, finish, type MediaProgram, startFfmpeg } from './ffmpeg';
import type { PixelFormat } from './render-job';

const FFMPEG_FORMATS: Record<PixelFormat, string> = { I420: 'yuv420p', RGBX: 'rgb0' };

/** Options with which ffmpeg encodes a range's pixels as H.264. */
export interface PixelEncoding {
  pixelFormat: PixelFormat;
  size: Size;
  fps: number;
  encoderArguments: string[];
}

/**
 * The H.264 stream of one range of frames. The file is unlinked while it is open, so that nothing is left on the disk
 * however the helper ends.
 */
export class VideoPart {
  private encoder: { program: MediaProgram; stored: Promise<void> } | null = null;

  private constructor(
    private readonly file: FileHandle,
    private readonly encoding: PixelEncoding,
  ) {}

  static async create(scratchPath: string, encoding: PixelEncoding): Promise<VideoPart> {
    const file = await open(scratchPath, 'w+');
    await unlink(scratchPath);
    return new VideoPart(file, encoding);
  }

  async add(pixels: Uint8Array): Promise<void> {
    this.encoder ??= this.startEncoder(this.encoding);
    try {
      await feed(this.encoder.program, pixels);
    } catch (error) {
      // Ends the encoder, whose error message then names the cause, such as a full disk.
      this.encoder.program.input.destroy();
      await this.encoder.stored;
      throw error;
    }
  }

  async finish(): Promise<void> {
    if (this.encoder) await Promise.all([this.encoder.stored, finish(this.encoder.program)]);
  }

  read(): AsyncIterable<Buffer> {
    return this.file.createReadStream({ start: 0, autoClose: false, highWaterMark: 1024 * 1024 });
  }

  async byteLength(): Promise<number> {
    return (await this.file.stat()).size;
  }

  private async store(chunks: AsyncIterable<Uint8Array>): Promise<void> {
    for await (const chunk of chunks) await this.file.appendFile(chunk);
  }

  private startEncoder({ pixelFormat, size, fps, encoderArguments }: PixelEncoding) {
    const program = startFfmpeg(
      ...[
        '-f',
        'rawvideo',
        '-pix_fmt',
        FFMPEG_FORMATS[pixelFormat],
        '-s',
        `${size.width}x${size.height}`,
        '-r',
        String(fps),
        '-i',
        'pipe:0',
      ],
      ...[...encoderArguments, '-bf', '0', '-threads', '2', '-f', 'h264', 'pipe:1'],
    );
    const stored = this.store(program.output);
    stored.catch(() => {});
    return { program, stored };
  }
}

/** Writes the encoded parts of a video to a program in order, and reports the progress. */
export async function feedParts(
  program: MediaProgram,
  parts: readonly VideoPart[],
  onProgress: (share: number) => void,
): Promise<void> {
  const total = (await Promise.all(parts.map((part) => part.byteLength()))).reduce((sum, bytes) => sum + bytes, 0);
  let fed = 0;
  for (const part of parts) {
    for await (const chunk of part.read()) {
      await feed(program, chunk);
      fed += chunk.length;
      onProgress(fed / total);
    }
  }
  await finish(program);
}
