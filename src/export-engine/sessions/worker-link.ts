/** Functions that all communication with export workers needs. */
import { createAbortError, isExportAbortError } from '../abort';
import type { WorkerInMessage, WorkerOutMessage } from '../worker/worker-protocol';

export const createExportWorker = (): Worker =>
  new Worker(new URL('../worker/export-worker.ts', import.meta.url), { type: 'module' });

export const postToWorker = (worker: Worker, message: WorkerInMessage, transfer: Transferable[] = []): void =>
  worker.postMessage(message, transfer);

/** Converts an error of the worker. A cancellation becomes an abort error, whatever its original form. */
export function toWorkerFailure(failure: unknown): Error {
  if (isExportAbortError(failure)) return createAbortError();
  return failure instanceof Error ? failure : new Error(String(failure));
}

interface WorkerListener {
  onMessage(message: Exclude<WorkerOutMessage, { type: 'error' }>): void;
  /** Called with the export worker's error, or with the abort error. */
  onFailure(error: Error): void;
}

/** Listens to a worker. Returns a function that stops this. */
export function listenToWorker(
  worker: Worker,
  abortSignal: AbortSignal | undefined,
  { onMessage, onFailure }: WorkerListener,
): () => void {
  const listening = new AbortController();
  const options = { signal: listening.signal };
  const fail = (failure: unknown) => onFailure(toWorkerFailure(failure));
  const receive = ({ data }: MessageEvent<WorkerOutMessage>) =>
    data.type === 'error' ? fail(new Error(data.message)) : onMessage(data);
  worker.addEventListener('message', receive, options);
  worker.addEventListener(
    'error',
    ({ error, message }) => fail(error ?? (message || 'Export worker failed.')),
    options,
  );
  worker.addEventListener('messageerror', () => fail('Export worker message deserialization failed.'), options);
  abortSignal?.addEventListener('abort', () => onFailure(createAbortError()), options);
  return () => listening.abort();
}

interface WorkerRequest<Type> {
  message: WorkerInMessage;
  transfer: Transferable[];
  answerType: Type;
  /** Longest time without a progress report or the answer. */
  timeout: { ms: number; message: string };
  abortSignal: AbortSignal | undefined;
  onProgress?: (framesProcessed: number) => void;
}

/**
 * Sends a message to an export worker and waits for its answer. Rejects if the worker fails, at an abort, or if it
 * reports nothing within the time limit.
 */
export function askWorker<Type extends 'init_ack' | 'done'>(worker: Worker, request: WorkerRequest<Type>) {
  const { timeout, abortSignal } = request;
  let release = () => {};
  return new Promise<Extract<WorkerOutMessage, { type: Type }>>((resolve, reject) => {
    if (abortSignal?.aborted) throw createAbortError();
    let timer: ReturnType<typeof setTimeout>;
    const restartTimer = () => {
      clearTimeout(timer);
      timer = setTimeout(() => reject(new Error(timeout.message)), timeout.ms);
    };
    restartTimer();
    const stopListening = listenToWorker(worker, abortSignal, {
      onFailure: reject,
      onMessage(message) {
        if (message.type === 'progress') {
          restartTimer();
          request.onProgress?.(message.framesProcessed);
        }
        if (message.type === request.answerType) resolve(message as Extract<WorkerOutMessage, { type: Type }>);
      },
    });
    release = () => {
      clearTimeout(timer);
      stopListening();
    };
    postToWorker(worker, request.message, request.transfer);
  }).finally(() => release());
}
