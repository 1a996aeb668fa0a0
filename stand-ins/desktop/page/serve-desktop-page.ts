/*
 * Runs an HTTP server on the loopback address that gives a browser the desktop's page and, over a
 * WebSocket, its live state, pictures and sound. Requests and upgrades first pass through
 * `pathBehindToken`, and null from it ends in a 403. The rest of the path then selects the local
 * proxy, the mailbox, a file transfer, a static file or, for an upgrade, the socket. On a socket,
 * state goes out in messages, while incoming text either confirms a picture or calls an action.
 * The sockets share one `Desktop`, one action table and one `PictureFeed`, so a closing socket
 * must remove what it registered.
 */
import { readFile } from 'node:fs/promises';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import path from 'node:path';
import { type WebSocket, WebSocketServer } from 'ws';
import { projectFolder } from '../../project-folder';
import type { CapturedScreen } from '../captured-screen/captured-screen';
import { screenInput } from '../captured-screen/screen-input';
import type { Desktop } from '../desktop-state';
import { listenTo } from '../loudspeaker';
import { binaryMessage } from './binary-message';
import { desktopActions } from './desktop-actions';
import { type ActionCall, PICTURE_SHOWN, type ServerMessage, SOUND } from './desktop-connection';
import { receiveUpload, sendDownload } from './file-transfer';
import { routeInput } from './input-router';
import { throughDesktopPage } from './local-address';
import { proxyLocalRequest } from './local-proxy';
import { pathBehindToken } from './page-guard';
import { PictureFeed } from './picture-feed';

interface DesktopPageOptions {
  /** The port to listen on; with 0, the system chooses one. */
  port: number;
  /**
   * Becomes the first segment of the page's path as it stands, so it must be usable in a URL
   * without escaping.
   */
  token: string;
  /** The X screen, shown behind the windows. With null, there is a wallpaper instead. */
  screen: Pick<CapturedScreen, 'display' | 'width' | 'height' | 'pixelsPerPoint'> | null;
  /** Address of the sound server that the application uses. */
  soundServer?: string | undefined;
  /** Address of the page that shows the local mailbox. */
  mailbox?: string | undefined;
}

export interface DesktopPage {
  /** Address of the desktop page, for a browser. */
  readonly address: string;
  close(): Promise<void>;
}

/**
 * Also limits what is served: a name with another extension gets a 404 before the disk is read.
 */
const CONTENT_TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript',
  '.css': 'text/css',
  '.jpg': 'image/jpeg',
  '.woff2': 'font/woff2',
};

/**
 * Set before the path is looked at, so refusals carry them too. A later `writeHead` adds its own
 * headers to these.
 */
const HEADERS = {
  'Cache-Control': 'no-store',
  'Content-Security-Policy':
    "default-src 'self'; img-src 'self' data: blob:; style-src 'self' 'unsafe-inline'; frame-ancestors 'none'",
  'Cross-Origin-Resource-Policy': 'same-origin',
  'Referrer-Policy': 'no-referrer',
  'X-Content-Type-Options': 'nosniff',
};

const REFUSAL = 'This address shows a desktop only with the token that "npm start" prints.\n';

async function sendFile(name: string, response: ServerResponse): Promise<void> {
  const type = CONTENT_TYPES[path.extname(name)];
  // A failed read counts as a missing file. An empty file still gets a 200, because an empty
  // Buffer is truthy.
  const content = type && (await readFile(path.join(projectFolder(), 'dist/desktop-page', name)).catch(() => null));
  if (!type || !content) return void response.writeHead(404).end();
  response.writeHead(200, { 'Content-Type': type }).end(content);
}

const UNSUPPORTED_DATA = 1003;
/** Limit for unsent data. Sound behind more than this would arrive too late. */
const MOST_WAITING_BYTES = 1024 ** 2;

function parseCall(text: string): ActionCall | null {
  try {
    const call = JSON.parse(text);
    // For the JSON text `null`, reading `action` throws, so that also ends in the catch and
    // returns null.
    return typeof call.action === 'string' && Array.isArray(call.args) ? call : null;
  } catch {
    return null;
  }
}

const sendSound = (soundServer: string, socket: WebSocket) =>
  listenTo(soundServer, (samples) => {
    const isSilent = samples.every((byte) => byte === 0);
    // Drops the samples instead of queuing them, so a slow viewer gets gaps rather than a growing
    // delay. At 1,048,576 waiting bytes nothing more is added.
    if (!isSilent && socket.bufferedAmount < MOST_WAITING_BYTES) socket.send(binaryMessage(SOUND, samples));
  });

/** Serves the page that shows the desktop, and the socket for the page and the tests. */
export async function serveDesktopPage(desktop: Desktop, options: DesktopPageOptions): Promise<DesktopPage> {
  const input = options.screen && screenInput(options.screen);
  const pictures = new PictureFeed(desktop, options.screen);
  const actions: Record<string, (...args: never[]) => unknown> = desktopActions(desktop, routeInput(desktop, input));

  // Calls aren't queued, so a slow action doesn't hold up later ones and answers can overtake each
  // other. The repeated `id` lets the caller match them.
  const answer = async (socket: WebSocket, { id, action, args }: ActionCall) => {
    const send = (outcome: object) => socket.send(JSON.stringify({ kind: 'answer', id, ...outcome }));
    try {
      // Accepts own properties only, so an inherited name such as `toString` isn't run as an
      // action.
      if (!Object.hasOwn(actions, action)) throw new Error(`The desktop has no action "${action}".`);
      send({ value: await actions[action]!(...(args as never[])) });
    } catch (error) {
      send({ error: (error as Error).message });
    }
  };

  const connect = (socket: WebSocket, request: IncomingMessage) => {
    const send = (message: ServerMessage) => socket.send(JSON.stringify(message));
    // Created for each socket, so that `off` removes this socket's listener and no other.
    const sendSection = (section: keyof Desktop['state']) =>
      send({ kind: 'changed', section, value: desktop.state[section] as never });
    desktop.on('changed', sendSection);
    // Sends the state first, because a viewer can't show pictures without it.
    send({ kind: 'state', state: desktop.state });
    // A URL ending in `socket?pictures` also gets pictures and sound. A plain `socket`, as
    // `RemoteDesktop` uses, gets only state and answers.
    const isViewer = request.url?.endsWith('?pictures');
    const stopPictures = isViewer ? pictures.sendTo(socket) : null;
    const stopSound = isViewer && options.soundServer ? sendSound(options.soundServer, socket) : null;
    socket.on('message', (data) => {
      const text = String(data);
      // Has to come before parsing, because text that is no call closes the socket.
      if (text === PICTURE_SHOWN) return pictures.confirm(socket);
      const call = parseCall(text);
      if (call) void answer(socket, call);
      else socket.close(UNSUPPORTED_DATA, 'That is no call of an action.');
    });
    // Without a listener, an `error` event would be thrown and could end the process. The cleanup
    // is left to `close`, which follows.
    socket.on('error', () => socket.terminate());
    socket.on('close', () => {
      desktop.off('changed', sendSection);
      stopPictures?.();
      stopSound?.();
    });
  };

  const serve = async (name: string, request: IncomingMessage, response: ServerResponse) => {
    const pagePath = `/${options.token}/`;
    if (name.startsWith('local/')) return proxyLocalRequest(pagePath, request, response);
    // Without a mailbox address, this name falls through to `sendFile`, which answers 404 because
    // it has no extension.
    if (name === 'mailbox' && options.mailbox) {
      return void response.writeHead(302, { Location: throughDesktopPage(options.mailbox, pagePath) }).end();
    }
    // `download/2` gives `download` and `2`, the index in `revealedFiles`. For other names the
    // match is null, and `transfer` stays undefined.
    const [, transfer, argument = ''] = /^(upload|download)\/(.*)/.exec(name) ?? [];
    if (transfer === 'upload' && request.method === 'PUT') return receiveUpload(argument, request, response);
    if (transfer === 'download') return sendDownload(desktop.state.revealedFiles[Number(argument)], response);
    // Keeps only the last segment, so `a/b.js` is read as `b.js`. The empty name, which is the
    // page's own address, gives `index.html`.
    return sendFile(path.basename(name) || 'index.html', response);
  };

  const server = createServer((request, response) => {
    for (const [header, value] of Object.entries(HEADERS)) response.setHeader(header, value);
    const refuse = (status: number, text: string) => {
      // Once headers are sent, the status can't change, so cutting the connection is what tells
      // the client of the failure.
      if (response.headersSent) response.destroy();
      else response.writeHead(status, { 'Content-Type': 'text/plain' }).end(text);
    };
    const name = pathBehindToken(request, options.token);
    // Compares with null, because an empty name is valid and means the page itself.
    if (name === null) refuse(403, REFUSAL);
    else serve(name, request, response).catch((error: Error) => refuse(400, error.message));
  });
  const sockets = new WebSocketServer({ noServer: true });
  server.on('upgrade', (request, socket, head) => {
    // Closes a socket that fails, because the HTTP server doesn't handle its errors after the upgrade.
    socket.on('error', () => socket.destroy());
    // Writes the reply by hand, because an upgrade comes with a raw socket and no
    // `ServerResponse`.
    if (pathBehindToken(request, options.token) !== 'socket') return void socket.end('HTTP/1.1 403 Forbidden\r\n\r\n');
    sockets.handleUpgrade(request, socket, head, (webSocket) => connect(webSocket, request));
  });

  await new Promise<void>((resolve, reject) => {
    // Makes a failure to listen, such as a port in use, reject the start.
    server.once('error', reject);
    server.listen(options.port, '127.0.0.1', resolve);
  });
  return {
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}/${options.token}/`,
    close: () =>
      new Promise((resolve) => {
        input?.close();
        // Upgraded sockets aren't covered by `closeAllConnections`, and `server.close` would wait
        // for them.
        for (const socket of sockets.clients) socket.terminate();
        server.close(() => resolve());
        server.closeAllConnections();
      }),
  };
}
