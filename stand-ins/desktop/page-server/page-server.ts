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
 * Every page of the application comes from this server, and talks to the main process through it: a browser gives
 * an origin of its own to HTTP addresses only. It asks the handlers that the application installed for its schemes.
 */
export class PageServer {
  readonly handlers = new Map<string, RequestHandler>();
  /** The scheme whose addresses the pages themselves have. */
  pageScheme: string | null = null;
  pageHost = 'localhost';
  /** The schemes that may let other origins read their answers. */
  corsSchemes: string[] = [];

  /** Known to our own pages alone: other programs on this machine can reach the port too. */
  private readonly secret = randomUUID();
  private readonly connections = new Map<string, PageConnection>();
  private readonly sockets = new WebSocketServer({ noServer: true, maxPayload: MAX_MESSAGE_BYTES });
  private readonly server = http.createServer((message, answer) => void this.answer(message, answer));

  /** Answers a request of its own: the first one takes a while, because Node.js loads and compiles much for it. */
  warm(): void {
    const headers = { host: `localhost:${this.port}` };
    http.get({ host: '127.0.0.1', port: this.port, headers }, (answer) => answer.resume()).on('error', () => {});
  }

  /** Listens on a free port and gives its number. */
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
  /** Each other scheme has an origin of its own, so that the browser applies its rules between origins. */
  private originOf(scheme: string): string {
    return `http://${scheme}.localhost:${this.port}`;
  }
  /** Followed by an encoded address of this scheme. */
  resourceBaseOf(scheme: string): string {
    return `${this.originOf(scheme)}/@${this.secret}?`;
  }

  /** Gives the address under which the page's documents open their line. */
  connect(connection: PageConnection): string {
    const token = randomUUID();
    this.connections.set(token, connection);
    return `ws://localhost:${this.port}/@${token}`;
  }

  disconnect(connection: PageConnection): void {
    for (const [token, each] of this.connections) if (each === connection) this.connections.delete(token);
    connection.close();
  }

  /** The address that the browser can load for one of the application. */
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
    // Another name for this address is a web site that tries to reach the application through the person's browser.
    if (scheme === undefined) return void refuse(403, 'Forbidden host');
    // The browser asks for it by itself; the application knows nothing of it.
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

  /** Where a document's policy names one of the application's schemes, the browser needs that scheme's origin. */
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
