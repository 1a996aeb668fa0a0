import type { ClientRequest, ClientRequestConstructorOptions, IncomingMessage } from 'electron';
import { UnreachableError } from '../../unreachable-error';

/** Opens a request on the network of the main process. */
export type OpenRequest = (
  options: ClientRequestConstructorOptions,
) => Pick<ClientRequest, 'on' | 'end' | 'abort' | 'getUploadProgress'>;

export interface StorageUpload {
  openRequest: OpenRequest;
  signal: AbortSignal;
}

/** An upload that has sent nothing between two looks has stalled. A slow one may take as long as it needs. */
const STALL_CHECK_MS = 120_000;

export const isSuccess = (status: number): boolean => status >= 200 && status <= 299;

/**
 * Sends bytes to a signed address of the object storage. Not by `fetch`, which tells nothing of its progress, copies the
 * bytes more often and takes more than twice as long.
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
