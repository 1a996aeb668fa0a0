import { net } from 'electron';
import { UnreachableError } from './unreachable-error';

/** How long a service may take for an answer, and what it may weigh. A long list of shares has some hundred kilobytes. */
const ANSWER_LIMIT_MS = 30_000;
const MAX_ANSWER_BYTES = 8 * 1024 * 1024;

/** The runtime would otherwise send the pages' cookies, and keep private answers in the pages' cache. */
export const APART_FROM_PAGES = { credentials: 'omit', cache: 'no-store' } as const;

/**
 * The network of the main process: the runtime's own, which goes through the system's proxy and trusts the certificates
 * in the keychain, as the pages do. The runtime must be ready.
 */
export const fetchByRuntime = (url: string, init?: RequestInit): Promise<Response> =>
  net.fetch(url, { ...init, ...APART_FROM_PAGES });

export interface ServiceAnswer extends Pick<Response, 'ok' | 'status' | 'headers'> {
  /** Null when the answer was too large to be one. */
  body: Buffer | null;
}

async function readBody({ body }: Response): Promise<Buffer | null> {
  const chunks: Uint8Array[] = [];
  let byteCount = 0;
  // Leaving the loop ends the connection.
  for await (const chunk of body ?? []) {
    byteCount += chunk.length;
    if (byteCount > MAX_ANSWER_BYTES) return null;
    chunks.push(chunk);
  }
  return Buffer.concat(chunks);
}

/**
 * Sends one call and reads its whole answer. A redirect fails the call unless `init` says otherwise: it would hand the
 * tokens in the headers and the body to whoever is named there.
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

/** Undefined for an answer that is no JSON. */
export function jsonOf({ body }: ServiceAnswer): unknown {
  try {
    return JSON.parse(String(body));
  } catch {
    return undefined;
  }
}
