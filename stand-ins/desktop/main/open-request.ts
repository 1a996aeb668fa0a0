/*
 * Opens HTTP and HTTPS requests with Node's clients in the shape of Electron's ClientRequest. With
 * `redirect: 'manual'` the caller gets a ManualRequest, which starts a new Node request for each
 * redirect that is followed; otherwise it gets Node's own request with an added getUploadProgress.
 * Both go through openOnce, which maps the host just before connecting, so the URL in a 'redirect'
 * event is the unmapped one.
 */
import { EventEmitter } from 'node:events';
import http from 'node:http';
import https from 'node:https';
import type { ClientRequest, ClientRequestConstructorOptions } from 'electron';
import { mapHost } from '../mapped-hosts';

/** Bytes that the socket hasn't sent yet. Only its internal handle knows them. */
const queuedBytesOf = (socket: object) =>
  (socket as { _handle?: { writeQueueSize?: number } })._handle?.writeQueueSize ?? 0;

/**
 * A complete `url` wins over the separate parts. The protocol must bring its own colon, because
 * only the slashes are added.
 */
const addressOf = ({ url, protocol, hostname, port, path = '/' }: ClientRequestConstructorOptions) =>
  url ?? `${protocol}//${hostname}${port ? `:${port}` : ''}${path}`;

function openOnce(url: string, { method, headers }: ClientRequestConstructorOptions): http.ClientRequest {
  const address = new URL(mapHost(url));
  const client = address.protocol === 'https:' ? https : http;
  return client.request(address, { ...(method && { method }), ...(headers && { headers }) });
}

/** A network request that stops at each redirect until the caller follows it. */
class ManualRequest extends EventEmitter {
  private current: http.ClientRequest | null = null;
  private isFollowing = false;

  constructor(
    private url: string,
    private readonly options: ClientRequestConstructorOptions,
  ) {
    super();
  }

  end(): void {
    this.current = openOnce(this.url, this.options)
      .on('error', (error) => this.emit('error', error))
      .on('response', (response) => this.receive(response))
      .end();
  }

  abort(): void {
    this.current?.destroy();
  }

  /**
   * Only sets a flag that receive() reads right after emitting 'redirect', so it must be called
   * synchronously in that event's listener.
   */
  followRedirect(): void {
    this.isFollowing = true;
  }

  private receive(response: http.IncomingMessage): void {
    const { statusCode = 0, headers } = response;
    // A status from 300 to 399 without a location, such as 304, is delivered as a normal response.
    if (statusCode < 300 || statusCode > 399 || !headers.location) return void this.emit('response', response);
    // Discards the body, since an unread response would keep its connection busy.
    response.resume();
    // The location may be relative, so it is resolved against the URL that sent it.
    this.url = new URL(headers.location, this.url).href;
    this.isFollowing = false;
    this.emit('redirect', statusCode, this.options.method ?? 'GET', this.url, headers);
    if (this.isFollowing) this.end();
    else this.emit('error', new Error('Redirect was cancelled'));
  }
}

/** Sends a network request. Redirects are followed only if the caller does so at each of them. */
export function openRequest(options: ClientRequestConstructorOptions): ClientRequest {
  const url = addressOf(options);
  if (options.redirect === 'manual') return new ManualRequest(url, options) as unknown as ClientRequest;
  const request = openOnce(url, options);
  // bytesWritten includes bytes still in the queue: 1000 written with 300 queued count as 700
  // sent. Before there is a socket, the result is 0.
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
