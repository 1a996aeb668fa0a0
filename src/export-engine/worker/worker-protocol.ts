/** The messages between a page and its export worker. A bitmap that is sent belongs to the receiver, who closes it. */
import type { ExportCompression, ExportScene } from '#contracts/export/export-scene';
import type { FrameMoment, FrameScene } from '#render-model/compose/frame-scene';
import type { DecoderSnapshot } from '../decode/video-decoder-source';
import type { Mp4VideoEncoder } from '../encode/mp4-video-encoder';
import type { RenderPlan } from '../plan/render-plan';

export interface WorkerPerformanceTuning {
  /** A frame waits while more than this many are queued at the encoder or the muxer. */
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
  /** The worker loads it by itself when there is no `data`. */
  url: string;
  data?: ArrayBuffer | undefined;
  weight?: string;
  style?: string;
}

/** What both modes need before their first frame. */
export interface WorkerSetup extends Omit<FrameScene, 'images' | 'wallpaper'> {
  fps: number;
  compression: ExportCompression;
  imageOverlayBitmaps: WorkerImageOverlayBitmapPayload[];
  wallpaperBitmap: ImageBitmap | null;
  performanceTuning?: WorkerPerformanceTuning;
  fontAssets?: WorkerFontAsset[];
}

/** Only scenes without a camera are streamed. */
export interface StreamedFrame extends FrameMoment {
  frameIndex: number;
  bitmap?: ImageBitmap | null;
  /** Draw the picture that an earlier frame has brought. */
  reusePreviousBitmap?: boolean;
  videoWidth: number;
  videoHeight: number;
  /** The bitmap is a finished frame, such as one of a title card. */
  precomposited?: boolean;
}

export type InitMessage = WorkerSetup & { type: 'init'; canvas: OffscreenCanvas };

/** Its overlay bitmaps include the pictures of title cards. */
export interface RunJobMessage extends WorkerSetup, Pick<ExportScene, 'cameraSegments' | 'cameraSettingsById'> {
  type: 'run_job';
  plan: RenderPlan;
  /** Addresses that the worker can fetch: it has no way to turn a path into one. */
  sourceUrls: string[];
  /** Such addresses by the `videoUrl` of the camera clips that show. */
  cameraUrls: ReadonlyMap<string, string>;
}

export type WorkerInMessage =
  | InitMessage
  | (StreamedFrame & { type: 'frame' })
  | { type: 'begin_segment' }
  | { type: 'finalize' }
  | RunJobMessage
  | { type: 'cancel_job' };

/** What one file has cost, in milliseconds of wall time. */
type WorkerRuntimeStats = Mp4VideoEncoder['statistics'] &
  Record<'workerUptimeMs' | 'framesProcessed' | 'frameTotalMs' | 'drawMs' | 'motionBlurMs', number>;

export interface FinishedVideo {
  bytes: ArrayBuffer;
  stats: WorkerRuntimeStats;
  /** Of a whole job's first source. */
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
