import http from 'node:http';
import https from 'node:https';
import type { ClientRequest, ClientRequestConstructorOptions } from 'electron';
import { mapHost } from '../mapped-hosts';

/** What a socket still has to send, which only its handle knows. */
const queuedBytesOf = (socket: object) =>
  (socket as { _handle?: { writeQueueSize?: number } })._handle?.writeQueueSize ?? 0;

const addressOf = ({ url, protocol, hostname, port, path = '/' }: ClientRequestConstructorOptions) =>
  url ?? `${protocol}//${hostname}${port ? `:${port}` : ''}${path}`;

/** Redirects are never followed. */
export function openRequest(options: ClientRequestConstructorOptions): ClientRequest {
  const { method, headers } = options;
  const address = new URL(mapHost(addressOf(options)));
  const client = address.protocol === 'https:' ? https : http;
  const request = client.request(address, { ...(method && { method }), ...(headers && { headers }) });
  const getUploadProgress = () => {
    const { socket } = request;
    return {
      active: true,
      started: socket !== null,
      current: (socket?.bytesWritten ?? 0) - queuedBytesOf(Object(socket)),
    };
  };
  return Object.assign(request, { getUploadProgress }) as unknown as ClientRequest;
}
