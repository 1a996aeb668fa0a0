const ABORT_MESSAGE = 'The operation was aborted.';
/** Message that represents an abort error between the worker and its page, where only text can be sent. */
export const WORKER_ABORT_MESSAGE = '__export_aborted__';

export const createAbortError = (message = ABORT_MESSAGE): Error => new DOMException(message, 'AbortError');

export function throwIfAborted(signal: AbortSignal | undefined, message?: string): void {
  if (signal?.aborted) throw createAbortError(message);
}

/**
 * Whether a failure is a cancelled export, in any of the forms that the error has after passing workers and bridges.
 */
export function isExportAbortError(failure: unknown): boolean {
  if (typeof failure !== 'object' || failure === null) return false;
  const { name, message, code } = failure as Partial<DOMException>;
  return (
    name === 'AbortError' ||
    message === WORKER_ABORT_MESSAGE ||
    message === ABORT_MESSAGE ||
    code === DOMException.ABORT_ERR
  );
}

/** Waits for the work, but rejects as soon as the signal fires. The work itself continues. */
export function abortable<Result>(work: Promise<Result>, signal?: AbortSignal, message?: string): Promise<Result> {
  if (!signal) return work;
  return new Promise((resolve, reject) => {
    const abort = () => reject(createAbortError(message));
    if (signal.aborted) abort();
    signal.addEventListener('abort', abort);
    work.then(resolve, reject).finally(() => signal.removeEventListener('abort', abort));
  });
}
