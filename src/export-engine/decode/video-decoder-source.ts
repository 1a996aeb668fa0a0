import { Input, type InputFormat, MATROSKA, MP4, QTFF, type Source, WEBM } from 'mediabunny';
import type { CropRegion } from '#contracts/base/geometry';
import type { SourceTime } from '#contracts/base/time-axes';
import { readPlayedStretches } from '../sources/edit-list';
import { createExportMediaSource } from '../sources/media-source';
import { DecoderStatistics } from './decoder-statistics';
import { FrameDecoder } from './frame-decoder';
import { FramePainter } from './frame-painter';
import { PacketReader } from './packet-reader';
import { SampleTable, toMicroseconds } from './sample-table';

const CONTAINER_NAMES = new Map<InputFormat, string>([
  [MP4, 'mp4'],
  [QTFF, 'mov'],
  [WEBM, 'webm'],
  [MATROSKA, 'matroska'],
]);

const HD_HEIGHT = 720;
const SD_COLORS = { matrix: 'smpte170m', primaries: 'smpte170m', transfer: 'smpte170m', fullRange: false } as const;

/**
 * Adds a colour space if the file has none. Media elements then choose one by the height, but a decoder always assumes
 * HD.
 */
function guessColors({ colorSpace, ...config }: VideoDecoderConfig, height: number): VideoDecoderConfig {
  if (colorSpace?.matrix) return { ...config, colorSpace };
  return height < HD_HEIGHT ? { ...config, colorSpace: SD_COLORS } : config;
}

async function openVideoTrack(input: Input, url: string) {
  const track = await input.getPrimaryVideoTrack();
  const config = await track?.getDecoderConfig();
  if (!track || !config || !(await VideoDecoder.isConfigSupported(config)).supported) return null;
  const table = await SampleTable.collect(track, config.codec);
  const stretches = await readPlayedStretches(url);
  // Rejects videos with transparent parts, whose hidden colours would show, because a decoder ignores transparency. The
  // track's own mark isn't reliable: browsers set it for every video that they record.
  if (!table.hasFrames || !stretches || table.isTransparent) return null;
  return {
    track,
    config: guessColors(config, await track.getSquarePixelHeight()),
    table,
    stretches,
    container: CONTAINER_NAMES.get(await input.getFormat()) ?? 'unknown',
    size: { width: await track.getDisplayWidth(), height: await track.getDisplayHeight() },
    rotationDegrees: await track.getRotation(),
    isFlipped: await track.getFlip(),
  };
}

type OpenVideoTrack = NonNullable<Awaited<ReturnType<typeof openVideoTrack>>>;

export type DecoderSnapshot = ReturnType<VideoDecoderSource['getDebugSnapshot']>;

/**
 * Decodes the frames of a video file at any time, without a media element. Ascending times are fastest. Each request
 * must be awaited before the next.
 */
export class VideoDecoderSource {
  private readonly statistics = new DecoderStatistics();
  private readonly decoder: FrameDecoder;
  private readonly painter: FramePainter;
  private paintedTimestampUs: number | null = null;
  private isClosed = false;

  /**
   * Opens a video file for decoding. Returns null if the file can't be decoded here, or if a media element would show
   * other pictures.
   */
  static async create(
    url: string,
    cropRegion: CropRegion | null,
    openSource: (url: string) => Source | Promise<Source> = createExportMediaSource,
  ): Promise<VideoDecoderSource | null> {
    if (typeof VideoDecoder === 'undefined') return null;
    const source = await openSource(url);
    const input = new Input({ source, formats: [...CONTAINER_NAMES.keys()] });
    try {
      const video = await openVideoTrack(input, url);
      if (video) return new VideoDecoderSource(input, video, cropRegion);
    } catch (error) {
      console.warn('[VideoDecoderSource] the container toolkit failed to initialise:', error);
    }
    input.dispose();
    return null;
  }

  private constructor(
    private readonly input: Input,
    private readonly video: OpenVideoTrack,
    cropRegion: CropRegion | null,
  ) {
    const { track, config, table } = video;
    this.painter = new FramePainter(video.size, video.rotationDegrees, video.isFlipped, cropRegion);
    this.decoder = new FrameDecoder(config, table, new PacketReader(track, table), this.statistics.counters);
  }

  /** Width of the video after the crop. */
  get videoWidth(): number {
    return this.painter.canvas.width;
  }

  get videoHeight(): number {
    return this.painter.canvas.height;
  }

  /** Returns the cropped picture of a time. The picture is only valid until the next request. */
  async getFrameAtTime(
    time: SourceTime,
    clipEndTime: SourceTime,
  ): Promise<{ picture: OffscreenCanvas; pictureId: number; sourceTimestampUs: number }> {
    if (this.isClosed) throw new Error('[VideoDecoderSource] getFrameAtTime called after close()');
    const { table, stretches } = this.video;
    const { end, shiftSeconds } = stretches.findLast(({ start }) => start <= time) ?? stretches[0]!;
    const targetUs = toMicroseconds(time + shiftSeconds);
    const endRequest = this.statistics.beginRequest(targetUs);
    const endUs = toMicroseconds(Math.min(clipEndTime, end) + shiftSeconds);
    const frame = await this.decoder.decode(table.findFrameTimeUs(targetUs, endUs));
    const sourceTimestampUs = frame.timestamp;
    if (sourceTimestampUs !== this.paintedTimestampUs) {
      const startedAtMs = performance.now();
      await this.painter.paint(frame);
      this.paintedTimestampUs = sourceTimestampUs;
      this.statistics.counters.createBitmapMs += performance.now() - startedAtMs;
    }
    endRequest(sourceTimestampUs);
    return { picture: this.painter.canvas, pictureId: this.painter.pictureId, sourceTimestampUs };
  }

  /**
   * Returns the picture as a bitmap, which the caller must close, or no bitmap if the caller already has this frame.
   */
  async getFrameAtTimeDetailed(
    time: SourceTime,
    clipEndTime: SourceTime,
    { skipBitmapIfSourceTimestampUs }: { skipBitmapIfSourceTimestampUs?: number | null } = {},
  ): Promise<{ bitmap: ImageBitmap | null; sourceTimestampUs: number }> {
    const { picture, sourceTimestampUs } = await this.getFrameAtTime(time, clipEndTime);
    const bitmap = sourceTimestampUs === skipBitmapIfSourceTimestampUs ? null : await createImageBitmap(picture);
    return { bitmap, sourceTimestampUs };
  }

  getDebugSnapshot() {
    const { container, config, table, size } = this.video;
    const source = {
      container,
      codec: config.codec,
      ...table.describe(),
      rawWidth: size.width,
      rawHeight: size.height,
      croppedWidth: this.videoWidth,
      croppedHeight: this.videoHeight,
    };
    return { source, runtime: this.statistics.snapshot() };
  }

  close(): void {
    if (this.isClosed) return;
    this.isClosed = true;
    this.decoder.close();
    this.input.dispose();
  }
}
