/*
 * Fills in missing tuning values and limits each one to a fixed range, so that a message from the
 * page can't set an extreme queue length, wait or batch size.
 */
import { clamp } from '#render-model/base/numbers';
import type { WorkerPerformanceTuning } from './worker-protocol';

const WEBCODECS_QUEUE_HIGH_WATERMARK = 12;
const WEBCODECS_BACKPRESSURE_MAX_WAIT_MS = 15_000;
const WORKER_FRAME_ACK_BATCH_SIZE = 12;

/**
 * `NaN` and both infinities become the least value: a queue limit of 100 gives 48, but `Infinity`
 * gives 4.
 */
const clampNumber = (value: number, least: number, most: number) =>
  Number.isFinite(value) ? clamp(value, least, most) : least;

export const resolveWorkerTuning = ({
  encodeQueueHighWatermark = WEBCODECS_QUEUE_HIGH_WATERMARK,
  backpressureMaxWaitMs = WEBCODECS_BACKPRESSURE_MAX_WAIT_MS,
  frameAckBatchSize = WORKER_FRAME_ACK_BATCH_SIZE,
}: WorkerPerformanceTuning = {}): Required<WorkerPerformanceTuning> => ({
  encodeQueueHighWatermark: clampNumber(encodeQueueHighWatermark, 4, 48),
  backpressureMaxWaitMs: clampNumber(backpressureMaxWaitMs, 5000, 60_000),
  frameAckBatchSize: clampNumber(frameAckBatchSize, 1, 24),
});
