import { net } from 'electron';
import { UnreachableError } from './unreachable-error';

/** Time limit for a web service's response. */
const ANSWER_LIMIT_MS = 30_000;
const MAX_ANSWER_BYTES = 8 * 1024 * 1024;

/**
 * Keeps requests separate from those of the pages: without the pages' cookies, and without storing private responses in
 * their cache.
 */
export const APART_FROM_PAGES = { credentials: 'omit', cache: 'no-store' } as const;

/**
 * Sends a request through Electron's network stack, which uses the system's proxy and certificates like the pages do.
 * Call this only once Electron is ready.
 */
export const fetchByRuntime = (url: string, init?: RequestInit): Promise<Response> =>
  net.fetch(url, { ...init, ...APART_FROM_PAGES });

export interface ServiceAnswer extends Pick<Response, 'ok' | 'status' | 'headers'> {
  /** Null if the response was larger than the limit. */
  body: Buffer | null;
}

async function readBody({ body }: Response): Promise<Buffer | null> {
  const chunks: Uint8Array[] = [];
  let byteCount = 0;
  // Stops reading when the response is too large, which closes the connection.
  for await (const chunk of body ?? []) {
    byteCount += chunk.length;
    if (byteCount > MAX_ANSWER_BYTES) return null;
    chunks.push(chunk);
  }
  return Buffer.concat(chunks);
}

/**
 * Sends a request and reads the whole response. Redirects fail unless `init` allows them, because they would pass the
 * tokens in the headers and body to another server.
 */
export async function callService(url: string, init?: RequestInit, limitMs = ANSWER_LIMIT_MS): Promise<ServiceAnswer> {
  try {
    const response = await fetchByRuntime(url, {
      redirect: 'error',
      ...init,
      signal: AbortSignal.timeout(limitMs),
    });
    const { ok, status, headers } = response;
    return { ok, status, headers, body: await readBody(response) };
  } catch (error) {
    throw new UnreachableError(error);
  }
}

/** Parses the response as JSON. Returns undefined if it isn't JSON. */
export function jsonOf({ body }: ServiceAnswer): unknown {
  try {
    return JSON.parse(String(body));
  } catch {
    return undefined;
  }
}
