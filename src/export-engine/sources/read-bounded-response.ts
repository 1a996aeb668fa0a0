const BYTES_PER_MIB = 1024 * 1024;

interface BoundedReadOptions {
  maxBytes: number;
  /** Name of the media in error messages, such as "Export font". */
  label: string;
  signal?: AbortSignal | undefined;
}

export class ResponseTooLargeError extends Error {
  override readonly name = 'ResponseTooLargeError';

  constructor(
    readonly limitBytes: number,
    /** Declared size of the response, or the received size when the limit was exceeded. */
    readonly observedBytes: number,
    label: string,
  ) {
    super(`${label} exceeds the ${Math.round(limitBytes / BYTES_PER_MIB)} MiB in-memory limit.`);
  }
}

function throwIfAborted(signal: AbortSignal | undefined): void {
  if (signal?.aborted) throw new DOMException('Aborted', 'AbortError');
}

function join(pieces: Uint8Array[], size: number): ArrayBuffer {
  const joined = new Uint8Array(size);
  let offset = 0;
  for (const piece of pieces) {
    joined.set(piece, offset);
    offset += piece.byteLength;
  }
  return joined.buffer;
}

async function readPieces(
  reader: ReadableStreamDefaultReader<Uint8Array>,
  { maxBytes, label, signal }: BoundedReadOptions,
): Promise<ArrayBuffer> {
  const pieces: Uint8Array[] = [];
  let size = 0;
  while (true) {
    const { done, value } = await reader.read();
    // Checks for an abort first, because an aborted stream looks like a complete one.
    throwIfAborted(signal);
    if (done) return join(pieces, size);
    size += value.byteLength;
    if (size > maxBytes) throw new ResponseTooLargeError(maxBytes, size, label);
    pieces.push(value);
  }
}

/** Reads a response into memory, up to a limit that also applies if the declared size is wrong. */
export async function readBoundedResponseArrayBuffer(
  response: Response,
  options: BoundedReadOptions,
): Promise<ArrayBuffer> {
  const { maxBytes, label, signal } = options;
  if (!Number.isSafeInteger(maxBytes) || maxBytes <= 0) throw new Error('maxBytes must be a positive safe integer.');

  const declaredBytes = Number(response.headers.get('content-length'));
  if (Number.isFinite(declaredBytes) && declaredBytes > maxBytes) {
    response.body?.cancel().catch(() => {});
    throw new ResponseTooLargeError(maxBytes, declaredBytes, label);
  }
  throwIfAborted(signal);
  if (!response.body) return response.arrayBuffer();

  const reader = response.body.getReader();
  const cancel = () => void reader.cancel().catch(() => {});
  signal?.addEventListener('abort', cancel);
  try {
    return await readPieces(reader, options);
  } catch (error) {
    cancel();
    throw error;
  } finally {
    signal?.removeEventListener('abort', cancel);
    reader.releaseLock();
  }
}
