import type { ClientRequest, ClientRequestConstructorOptions, IncomingMessage } from 'electron';
import { UnreachableError } from '../../unreachable-error';

/** Opens a request to the object storage through the main process's network. */
export type OpenRequest = (
  options: ClientRequestConstructorOptions,
) => Pick<ClientRequest, 'on' | 'end' | 'abort' | 'getUploadProgress'>;

export interface StorageUpload {
  openRequest: OpenRequest;
  signal: AbortSignal;
}

/**
 * Interval for checking an upload. If nothing was sent since the last check, the upload has stalled; a slow one may
 * continue.
 */
const STALL_CHECK_MS = 120_000;

export const isSuccess = (status: number): boolean => status >= 200 && status <= 299;

/**
 * Uploads data to a signed address of the object storage. `fetch` isn't used, because it doesn't report progress and
 * takes more than twice as long.
 */
export function putToStorage(
  url: string,
  bytes: Buffer,
  { openRequest, signal }: StorageUpload,
  headers: Record<string, string> = {},
): Promise<IncomingMessage> {
  return new Promise((resolve, reject) => {
    signal.throwIfAborted();
    const request = openRequest({ url, headers, method: 'PUT', redirect: 'error' });
    const end = () => {
      clearInterval(stallCheck);
      signal.removeEventListener('abort', cancel);
    };
    const fail = (error: unknown) => {
      end();
      reject(error);
      request.abort();
    };
    const cancel = () => fail(signal.reason);
    let sentBytes = -1;
    const stallCheck = setInterval(() => {
      const { current } = request.getUploadProgress();
      if (current === sentBytes) fail(new Error('The upload has stalled. Check your connection.'));
      sentBytes = current;
    }, STALL_CHECK_MS);
    signal.addEventListener('abort', cancel);
    const failToConnect = (error: Error) => fail(new UnreachableError(error));
    request.on('error', failToConnect);
    request.on('response', (response) => {
      response.on('error', failToConnect);
      response.on('data', () => {});
      response.on('end', () => {
        end();
        resolve(response);
      });
    });
    request.end(bytes);
  });
}
