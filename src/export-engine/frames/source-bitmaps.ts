import { messageOf } from '#contracts/base/message-of';
import { throwIfAborted } from '../abort';
import { isDecoderPoisonError } from '../decode/frame-decoder';
import { toPixelCrop } from '../decode/frame-painter';
import { VideoDecoderSource } from '../decode/video-decoder-source';
import type { PlannedFrame } from '../plan/frame-at';
import type { ExportContext } from '../run/export-context';
import { SCOPE } from '../run/export-telemetry';
import { decoderFailureMarks, exportSourceKey } from '../runtime/decoder-failure-marks';
import { showVideoFrame } from '../sources/seek-video';
import type { StreamedFrame } from '../worker/worker-protocol';
import { createOpaqueContext } from './encoded-canvas';
import type { LoopTiming } from './frame-renderer';

const DETACHED_BUFFER = 'detached or out-of-bounds ArrayBuffer';
const MAX_DECODER_RECREATIONS = 2;
const ELEMENT_FALLBACK = { scope: SCOPE, fallback: 'html-video-seek+bitmap' };

type SourceBitmap = Pick<StreamedFrame, 'bitmap' | 'reusePreviousBitmap' | 'videoWidth' | 'videoHeight'>;

/**
 * Provides cropped source pictures for the worker that composes an export, from a frame decoder, or from media elements
 * if that fails.
 */
export class SourceBitmaps {
  private decoder: VideoDecoderSource | null = null;
  /** Timestamp of the picture that the export worker has, if the picture came from the decoder. */
  private lastTimestampUs: number | null = null;
  private readonly source: string;
  private readonly sourceKey: string;

  constructor(
    private readonly context: ExportContext,
    private readonly timing: LoopTiming,
  ) {
    this.source = context.media.sourceUrls[0]!;
    this.sourceKey = exportSourceKey(this.source, context.scene.cropRegion);
  }

  /** Opens a frame decoder for the video source if possible. Returns true if there is one. */
  async open(): Promise<boolean> {
    const { media, decoderMode, telemetry } = this.context;
    if (media.sourceUrls.length === 1 && decoderMode === 'auto' && !decoderFailureMarks.has(this.sourceKey)) {
      await this.createDecoder();
    }
    if (this.decoder) telemetry.record('decoder_source_initialized', { scope: SCOPE, source: this.source });
    else telemetry.record('decoder_source_unavailable_fallback', ELEMENT_FALLBACK);
    return this.decoder !== null;
  }

  async getBitmap(frame: PlannedFrame): Promise<SourceBitmap> {
    if (!this.decoder) return this.captureVideoFrameBitmap(frame);
    try {
      return await this.decode(this.decoder, frame);
    } catch (error) {
      return (await this.recover(error, frame)) ?? this.captureVideoFrameBitmap(frame);
    }
  }

  /** Forgets which picture the worker has, so that the next one is sent even if it is the same. */
  forgetLastPicture(): void {
    this.lastTimestampUs = null;
  }

  getDecoderSnapshot() {
    return this.decoder?.getDebugSnapshot();
  }

  close(): void {
    this.decoder?.close();
    this.decoder = null;
    this.forgetLastPicture();
  }

  private async createDecoder(): Promise<VideoDecoderSource | null> {
    this.decoder = await VideoDecoderSource.create(this.source, this.context.scene.cropRegion).catch(() => null);
    return this.decoder;
  }

  private async decode(
    decoder: VideoDecoderSource,
    { mediaSourceTime, clipEndTime }: PlannedFrame,
  ): Promise<SourceBitmap> {
    const options = { skipBitmapIfSourceTimestampUs: this.lastTimestampUs };
    const { bitmap, sourceTimestampUs } = await decoder.getFrameAtTimeDetailed(mediaSourceTime, clipEndTime, options);
    this.lastTimestampUs = sourceTimestampUs;
    if (!bitmap) this.timing.videoBitmapReuseCount++;
    return { bitmap, reusePreviousBitmap: !bitmap, videoWidth: decoder.videoWidth, videoHeight: decoder.videoHeight };
  }

  /**
   * Opens a new frame decoder after a failure if that can help. Otherwise, this attempt continues with media elements.
   */
  private async recover(failure: unknown, frame: PlannedFrame): Promise<SourceBitmap | null> {
    const { telemetry, signal } = this.context;
    const { timing, source } = this;
    const errorMessage = messageOf(failure);
    this.close();
    throwIfAborted(signal);
    const canHelp = errorMessage.includes(DETACHED_BUFFER) && timing.decoderSourceReinitCount < MAX_DECODER_RECREATIONS;
    const decoder = canHelp && (await this.createDecoder());
    if (decoder) {
      const attempt = ++timing.decoderSourceReinitCount;
      telemetry.record('decoder_source_reinitialized', {
        scope: SCOPE,
        reason: 'detached_buffer_error',
        attempt,
        source,
      });
      const bitmap = await this.decode(decoder, frame).catch(() => null);
      if (bitmap) return bitmap;
      this.close();
    }
    if (isDecoderPoisonError(failure)) decoderFailureMarks.add(this.sourceKey);
    const loss = { ...ELEMENT_FALLBACK, reason: 'frame_decode_error', errorMessage };
    telemetry.record('decoder_source_unavailable_fallback', loss);
    return null;
  }

  private async captureVideoFrameBitmap({
    sourceIndex,
    mediaSourceTime,
    clipEndTime,
  }: PlannedFrame): Promise<SourceBitmap> {
    const { media, scene, signal } = this.context;
    const video = media.videoOf(sourceIndex);
    await showVideoFrame(video, mediaSourceTime, clipEndTime, signal);
    const { x, y, width, height } = toPixelCrop(
      { width: video.videoWidth, height: video.videoHeight },
      scene.cropRegion,
    );
    // Draws on opaque black, so that transparent videos get a black background.
    const context = createOpaqueContext({ width, height });
    context.drawImage(video, -x, -y);
    return { bitmap: context.canvas.transferToImageBitmap(), videoWidth: width, videoHeight: height };
  }
}
