/*
 * Compares the page bridge with a local WebSocket by sending 8 MiB from a page and back, and
 * checks that a burst of small messages arrives complete and in order. The echo server for the
 * socket runs in this process, while the measured code runs in a sample application and its pages.
 * That is why the functions given to sample.run and inPage get addresses and sizes as arguments
 * instead of using the variables around them.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { WebSocketServer } from 'ws';
import { endSamples, startSample } from '../../stand-ins/desktop/testing/sample-application';
import { median, report } from '../support/bench';

const BYTES = 8 * 1024 * 1024;
const MESSAGES = 10_000;
const RUNS = 15;

/**
 * Serves the page for the WebSocket measurements, because the application's Content-Security-Policy forbids sockets to
 * this server.
 */
const server = createServer((_request, response) => response.setHeader('content-type', 'text/html').end('<p>Echo</p>'));
/**
 * The payload limit leaves room above the 8 MiB messages. Compression is off, because data of one
 * repeated byte would shrink to almost nothing and the trip would no longer carry 8 MiB.
 */
const sockets = new WebSocketServer({ server, maxPayload: 2 * BYTES, perMessageDeflate: false });
sockets.on('connection', (socket) => socket.on('message', (data) => socket.send(data)));
// Port 0 lets the system choose a free port, so the address can be read only once the server
// listens.
await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
const echoAddress = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;

const sample = await startSample();

const overSocket = (bytes: number, runs: number) =>
  sample.run(
    async ({ electron: { BrowserWindow }, inPage }, address, bytes, runs) => {
      const window = new BrowserWindow();
      await window.loadURL(address);
      return inPage(
        window,
        async (address, bytes, runs) => {
          const socket = new WebSocket(address.replace('http', 'ws'));
          socket.binaryType = 'arraybuffer';
          await new Promise((resolve) => socket.addEventListener('open', resolve));
          const data = new Uint8Array(bytes).fill(7);
          const times: number[] = [];
          for (let run = 0; run < runs; run++) {
            const start = performance.now();
            await new Promise((resolve) => {
              // The handler is set before sending and replaced in each run. This works because
              // only one message is under way at a time.
              socket.onmessage = resolve;
              socket.send(data);
            });
            times.push(performance.now() - start);
          }
          return times;
        },
        address,
        bytes,
        runs,
      );
    },
    echoAddress,
    bytes,
    runs,
  );

const overBridge = (bytes: number, runs: number) =>
  sample.run(
    async ({ electron: { ipcMain }, openWindow, inPage }, bytes, runs) => {
      // Each turn registers the handler again in the same application, and ipcMain.handle throws
      // if the channel already has one.
      ipcMain.removeHandler('echo');
      ipcMain.handle('echo', (_event, value) => value);
      return inPage(
        await openWindow(),
        async (bytes, runs) => {
          const data = new Uint8Array(bytes).fill(7);
          const times: number[] = [];
          for (let run = 0; run < runs; run++) {
            const start = performance.now();
            await pageBridge.request('echo', data);
            times.push(performance.now() - start);
          }
          return times;
        },
        bytes,
        runs,
      );
    },
    bytes,
    runs,
  );

/**
 * Returns 0 if all messages arrive in order. If only the last 3 are missing, it returns 3. If
 * message 5 is missing, number 6 arrives while 5 is expected, so the order counts as broken and
 * the result is all 10,000.
 */
const lostMessages = () =>
  sample.run(async ({ electron: { ipcMain }, openWindow, inPage }, messages) => {
    let next = 0;
    let isInOrder = true;
    ipcMain.on('count', (_event, number) => {
      isInOrder &&= number === next;
      next += 1;
    });
    ipcMain.handle('counted', () => next);
    const counted = await inPage(
      await openWindow(),
      (messages) => {
        // The request for the count goes out after all posts, so it relies on the same order: a
        // message that it overtook would count as lost.
        for (let number = 0; number < messages; number++) pageBridge.post('count', number);
        return pageBridge.request('counted');
      },
      messages,
    );
    return isInOrder ? messages - Number(counted) : messages;
  }, MESSAGES);

// The WebSocket and the page bridge are measured alternately, so that other load on the machine affects both.
const socketMs: number[] = [];
const bridgeMs: number[] = [];
for (let turn = 0; turn < 3; turn++) {
  // Drops the first trip of each turn, which includes warming up. Three turns of 14 trips leave 42
  // values for each median.
  socketMs.push(...(await overSocket(BYTES, RUNS)).slice(1));
  bridgeMs.push(...(await overBridge(BYTES, RUNS)).slice(1));
}
const lost = await lostMessages();
await endSamples();
report([
  {
    name: '8 MiB through the bridge and back, in trips of a socket',
    ratio: median(bridgeMs) / median(socketMs),
    limit: 1.5,
  },
  { name: `messages lost or out of order, of ${MESSAGES}`, ratio: lost, limit: 0 },
]);
