/** Messages between a page and its export worker. The receiver of a bitmap must close it. */
import type { ExportCompression, ExportScene } from '#contracts/export/export-scene';
import type { FrameMoment, FrameScene } from '#render-model/compose/frame-scene';
import type { DecoderSnapshot } from '../decode/video-decoder-source';
import type { Mp4VideoEncoder } from '../encode/mp4-video-encoder';
import type { RenderPlan } from '../plan/render-plan';

export interface WorkerPerformanceTuning {
  /** Maximum number of frames queued at the encoder or the muxer. Above it, the next frame waits. */
  encodeQueueHighWatermark?: number;
  backpressureMaxWaitMs?: number;
  frameAckBatchSize?: number;
}

export interface WorkerImageOverlayBitmapPayload {
  src: string;
  bitmap: ImageBitmap;
}

export interface WorkerFontAsset {
  family: string;
  /** URL from which the worker loads the font if it gets no data. */
  url: string;
  data?: ArrayBuffer | undefined;
  weight?: string;
  style?: string;
}

/**
 * Data that the worker needs before its first frame, whether it makes the whole video or gets the frames from the page.
 */
export interface WorkerSetup extends Omit<FrameScene, 'images' | 'wallpaper'> {
  fps: number;
  compression: ExportCompression;
  imageOverlayBitmaps: WorkerImageOverlayBitmapPayload[];
  wallpaperBitmap: ImageBitmap | null;
  performanceTuning?: WorkerPerformanceTuning;
  fontAssets?: WorkerFontAsset[];
}

/** A frame that the page sends. Scenes with a camera aren't streamed. */
export interface StreamedFrame extends FrameMoment {
  frameIndex: number;
  bitmap?: ImageBitmap | null;
  /** True to draw the last received picture again. */
  reusePreviousBitmap?: boolean;
  videoWidth: number;
  videoHeight: number;
  /** True if the bitmap is a finished frame, such as one of a title card. */
  precomposited?: boolean;
}

export type InitMessage = WorkerSetup & { type: 'init'; canvas: OffscreenCanvas };

/** Starts a job that makes the whole video. Its overlay pictures include those of title cards. */
export interface RunJobMessage extends WorkerSetup, Pick<ExportScene, 'cameraSegments' | 'cameraSettingsById'> {
  type: 'run_job';
  plan: RenderPlan;
  /** URLs of the videos for the worker, which can't convert paths. */
  sourceUrls: string[];
  /** URLs of the visible camera clips that the worker can fetch, by the clips' `videoUrl`. */
  cameraUrls: ReadonlyMap<string, string>;
}

export type WorkerInMessage =
  | InitMessage
  | (StreamedFrame & { type: 'frame' })
  | { type: 'begin_segment' }
  | { type: 'finalize' }
  | RunJobMessage
  | { type: 'cancel_job' };

/** Time in milliseconds that the worker has spent on each step of making one video file. */
type WorkerRuntimeStats = Mp4VideoEncoder['statistics'] &
  Record<'workerUptimeMs' | 'framesProcessed' | 'frameTotalMs' | 'drawMs' | 'motionBlurMs', number>;

export interface FinishedVideo {
  bytes: ArrayBuffer;
  stats: WorkerRuntimeStats;
  /** Decoder statistics of the first source, if the worker made the whole video. */
  decoderSnapshot?: DecoderSnapshot;
}

export type WorkerOutMessage =
  | { type: 'init_ack' }
  | { type: 'frame_ack_batch'; frameIndices: number[] }
  | { type: 'progress'; framesProcessed: number }
  | (FinishedVideo & { type: 'done' })
  | { type: 'error'; message: string };

export type PostToPage = (message: WorkerOutMessage, transfer?: Transferable[]) => void;

export const listSetupBitmaps = ({ wallpaperBitmap, imageOverlayBitmaps }: WorkerSetup): ImageBitmap[] => [
  ...(wallpaperBitmap ? [wallpaperBitmap] : []),
  ...imageOverlayBitmaps.map(({ bitmap }) => bitmap),
];

export function closeBitmaps(bitmaps: readonly ImageBitmap[]): void {
  for (const bitmap of bitmaps) bitmap.close();
}
