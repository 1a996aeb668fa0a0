import { createAbortError } from '../abort';
import { closeBitmaps, type FinishedVideo, type StreamedFrame, type WorkerInMessage } from '../worker/worker-protocol';
import { listenToWorker, postToWorker, toWorkerFailure } from './worker-link';

/** What the page waits for: the acknowledgement of the frame with this index, or a message of this type. */
type Awaited = number | 'init_ack' | 'done';

export type StreamingWorkerSession = ReturnType<typeof createStreamingWorkerSession>;

/** Sends frames to an initialised worker. Doesn't end the worker. */
export function createStreamingWorkerSession(worker: Worker, abortSignal?: AbortSignal) {
  const waiters = new Map<Awaited, { resolve(value: unknown): void; reject(error: Error): void }>();
  let isDisposed = false;

  function complete(awaited: Awaited, value?: FinishedVideo): void {
    waiters.get(awaited)?.resolve(value);
    waiters.delete(awaited);
  }

  function failEverything(error: Error): void {
    for (const { reject } of waiters.values()) reject(error);
    waiters.clear();
  }

  const stopListening = listenToWorker(worker, abortSignal, {
    onFailure: failEverything,
    onMessage(message) {
      if (message.type === 'frame_ack_batch') for (const index of message.frameIndices) complete(index);
      if (message.type === 'init_ack') complete('init_ack');
      if (message.type === 'done') complete('done', message);
    },
  });

  /**
   * Sends a message to the export worker and waits for its answer. Sends nothing and rejects if a condition in
   * `refusals` is true.
   */
  function request<Result>(
    message: WorkerInMessage,
    awaited: Awaited,
    refusals: [isRefused: boolean, reason: string][],
    bitmaps: ImageBitmap[] = [],
  ): Promise<Result> {
    try {
      if (isDisposed || abortSignal?.aborted) throw createAbortError();
      const refusal = refusals.find(([isRefused]) => isRefused);
      if (refusal) throw new Error(refusal[1]);
      postToWorker(worker, message, bitmaps);
    } catch (error) {
      closeBitmaps(bitmaps);
      return Promise.reject(toWorkerFailure(error));
    }
    return new Promise((resolve, reject) => waiters.set(awaited, { resolve, reject }));
  }

  return {
    /** Starts the next video file after the previous one was finished. */
    beginSegment: () =>
      request<void>({ type: 'begin_segment' }, 'init_ack', [
        [waiters.has('init_ack'), 'Worker begin-segment already in progress.'],
        [waiters.has('done'), 'Cannot begin worker segment while finalize is in progress.'],
        [waiters.size > 0, 'Cannot begin worker segment while frame acknowledgements are still pending.'],
      ]),

    /** Sends a frame and resolves once it is encoded. Its bitmaps are transferred in any case. */
    postFrame: (frame: StreamedFrame) =>
      request<void>(
        { ...frame, type: 'frame' },
        frame.frameIndex,
        [
          [waiters.has(frame.frameIndex), `Duplicate worker frame index ack request: ${frame.frameIndex}`],
          [waiters.has('init_ack'), 'Worker segment initialization is still in progress.'],
          [!frame.bitmap && !frame.reusePreviousBitmap, 'Worker frame post requires a bitmap or reusePreviousBitmap.'],
        ],
        frame.bitmap ? [frame.bitmap] : [],
      ),

    finalize: () =>
      request<FinishedVideo>({ type: 'finalize' }, 'done', [
        [waiters.has('done'), 'Worker finalize already in progress.'],
        [waiters.has('init_ack'), 'Cannot finalize while worker segment initialization is in progress.'],
      ]),

    dispose(): void {
      isDisposed = true;
      stopListening();
      failEverything(new Error('Streaming export worker session disposed.'));
    },
  };
}
