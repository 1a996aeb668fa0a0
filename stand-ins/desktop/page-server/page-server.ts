import { randomUUID } from 'node:crypto';
import http, { type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Duplex } from 'node:stream';
import { WebSocketServer } from 'ws';
import type { PageConnection } from '../bridge/page-connection';
import { answerRequest, type RequestHandler } from './answer-request';

const MAX_MESSAGE_BYTES = 1024 ** 3;
const POLICY_TAG = /<meta http-equiv="Content-Security-Policy"[^>]*>/i;
const SCHEME_SOURCE = / ([a-z-]+):(?=[ ;"])/g;

/**
 * Serves the application's pages over HTTP, because a browser doesn't give separate origins to other URL schemes, and
 * connects them to the main process. Requests are answered by the handlers that the application registered for its URL
 * schemes.
 */
export class PageServer {
  readonly handlers = new Map<string, RequestHandler>();
  /** The URL scheme of the application's pages. */
  pageScheme: string | null = null;
  pageHost = 'localhost';
  /** Schemes whose responses other origins may read. */
  corsSchemes: string[] = [];

  /** Secret part of the pages' addresses, because other programs on this machine can reach the port. */
  private readonly secret = randomUUID();
  private readonly connections = new Map<string, PageConnection>();
  private readonly sockets = new WebSocketServer({ noServer: true, maxPayload: MAX_MESSAGE_BYTES });
  private readonly server = http.createServer((message, answer) => void this.answer(message, answer));

  /** Sends one request to itself: the first one is slow, because Node.js loads and compiles much code for it. */
  warm(): void {
    const headers = { host: `localhost:${this.port}` };
    http.get({ host: '127.0.0.1', port: this.port, headers }, (answer) => answer.resume()).on('error', () => {});
  }

  /** Listens on a free port and returns its number. */
  async listen(): Promise<number> {
    this.server.on('upgrade', (message, socket, head) => this.upgrade(message, socket, head));
    await new Promise<void>((resolve, reject) => {
      this.server.once('error', reject);
      this.server.listen(0, '127.0.0.1', resolve);
    });
    return this.port;
  }

  get port(): number {
    return (this.server.address() as AddressInfo).port;
  }
  get origin(): string {
    return `http://localhost:${this.port}`;
  }
  /** Gives each other scheme an origin of its own, so that the browser's cross-origin rules apply. */
  private originOf(scheme: string): string {
    return `http://${scheme}.localhost:${this.port}`;
  }
  /** Address prefix for URLs of this scheme; the encoded URL follows. */
  resourceBaseOf(scheme: string): string {
    return `${this.originOf(scheme)}/@${this.secret}?`;
  }

  /** Returns the address at which the page's documents open their WebSocket. */
  connect(connection: PageConnection): string {
    const token = randomUUID();
    this.connections.set(token, connection);
    return `ws://localhost:${this.port}/@${token}`;
  }

  disconnect(connection: PageConnection): void {
    for (const [token, each] of this.connections) if (each === connection) this.connections.delete(token);
    connection.close();
  }

  /** Translates one of the application's URLs into an address that the browser can load. */
  toBrowser(address: string): string {
    if (this.pageScheme && address.startsWith(`${this.pageScheme}:`)) {
      const url = new URL(address);
      this.pageHost = url.host;
      return this.origin + url.pathname + url.search + url.hash;
    }
    const scheme = address.slice(0, address.indexOf(':'));
    return this.handlers.has(scheme) ? this.resourceBaseOf(scheme) + encodeURIComponent(address) : address;
  }

  private async answer(message: IncomingMessage, answer: ServerResponse): Promise<void> {
    const { url = '/', headers } = message;
    const refuse = (status: number, text: string) =>
      answer.writeHead(status, { 'content-type': 'text/plain' }).end(text);
    const origin = `http://${headers.host}`;
    const scheme =
      origin === this.origin ? this.pageScheme : [...this.handlers.keys()].find((it) => this.originOf(it) === origin);
    // Refuses unknown host names: a web site in the person's browser could point its own name at this address.
    if (scheme === undefined) return void refuse(403, 'Forbidden host');
    // Refuses the icon that the browser requests by itself.
    if (url === '/favicon.ico') return void refuse(404, 'Not found');
    const address = origin === this.origin ? `${scheme}://${this.pageHost}${url}` : this.resourceAddress(url);
    const handler = this.handlers.get(scheme ?? '');
    if (!handler || !address?.startsWith(`${scheme}:`)) return void refuse(404, `Nothing answers "${url}".`);
    await answerRequest(message, answer, address, async (request) => {
      const response = await handler(request);
      if (!this.corsSchemes.includes(scheme!)) response.headers.delete('Access-Control-Allow-Origin');
      return this.translatePolicy(response);
    });
  }

  private resourceAddress(url: string): string | null {
    const prefix = `/@${this.secret}?`;
    try {
      return url.startsWith(prefix) ? decodeURIComponent(url.slice(prefix.length)) : null;
    } catch {
      return null;
    }
  }

  /** Replaces URL schemes in a document's Content-Security-Policy by the origins that stand for them. */
  private async translatePolicy(response: Response): Promise<Response> {
    if (!response.body || !response.headers.get('Content-Type')?.startsWith('text/html')) return response;
    const translateSource = (source: string, scheme: string) =>
      this.handlers.has(scheme) ? ` ${this.originOf(scheme)}` : source;
    const html = (await response.text()).replace(POLICY_TAG, (tag) => tag.replace(SCHEME_SOURCE, translateSource));
    const translated = new Response(html, response);
    translated.headers.set('Content-Length', String(Buffer.byteLength(html)));
    return translated;
  }

  private upgrade(message: IncomingMessage, socket: Duplex, head: Buffer): void {
    const connection = this.connections.get(message.url?.slice('/@'.length) ?? '');
    if (!connection) return void socket.destroy();
    this.sockets.handleUpgrade(message, socket, head, (webSocket) => connection.accept(webSocket));
  }
}
