// How the desktop runtime compares with the browser and the sockets that it is made of.
import { Browser } from '../../stand-ins/desktop/chromium/browser';
import { parseRunOptions } from '../../stand-ins/desktop/run-options';
import {
  endSamples,
  launchSample,
  type SampleApplication,
  startSample,
} from '../../stand-ins/desktop/testing/sample-application';

const ROUNDS = 15;
const STARTS = 5;
const BYTES = 8 * 1024 * 1024;

/**
 * Takes the middle after sorting a copy, index 7 of 15 and 2 of 5. An even count would give the
 * upper of the two middle values, and an empty list undefined.
 */
const median = (values: number[]) => values.toSorted((one, other) => one - other)[Math.floor(values.length / 2)]!;

/** Milliseconds for the bytes to the main process and back: through the bridge, and through a bare WebSocket. */
function measureBytes(sample: SampleApplication) {
  return sample.run(
    async ({ electron: { ipcMain }, openWindow, inPage }, socketModule, length, rounds) => {
      const { WebSocketServer } = (await import(socketModule)) as typeof import('ws');
      // Port 0 lets the system choose a free port, which can be read once the server listens.
      // Compression is off so that the bare socket measures the transfer of the bytes alone.
      const server = new WebSocketServer({ port: 0, host: '127.0.0.1', perMessageDeflate: false });
      await new Promise<void>((resolve) => server.once('listening', resolve));
      server.on('connection', (socket) => socket.on('message', (data) => socket.send(data as Buffer)));
      ipcMain.handle('echo', (_event, data) => data);
      const window = await openWindow();
      // This page has no policy, so it may open any socket.
      await window.loadURL('data:text/html,<title>Bytes</title>');
      const { port } = server.address() as { port: number };
      // The function runs in the page, so the port, the length and the rounds reach it as
      // arguments.
      const times = await inPage(
        window,
        async (socketPort, byteCount, count) => {
          const socket = new WebSocket(`ws://localhost:${socketPort}`);
          socket.binaryType = 'arraybuffer';
          await new Promise((resolve) => {
            socket.onopen = resolve;
          });
          // Values wrap at 256, so index 9 holds 279 - 256 = 23 and the bytes vary.
          const payload = new Uint8Array(byteCount).map((_value, index) => index * 31);
          const send = {
            bare: () =>
              new Promise((resolve) => {
                // Set before sending, so the reply cannot come too early. Since each round waits
                // for its echo, replacing the handler loses nothing.
                socket.onmessage = resolve;
                socket.send(payload);
              }),
            bridge: () => pageBridge.request('echo', payload),
          };
          const result = { bare: [] as number[], bridge: [] as number[] };
          for (let round = 0; round < count; round += 1) {
            // Taking turns within a round lets a slow spell of the machine fall on both ways
            // alike.
            for (const name of ['bare', 'bridge'] as const) {
              const start = performance.now();
              await send[name]();
              result[name].push(performance.now() - start);
            }
          }
          return result;
        },
        port,
        length,
        rounds,
      );
      window.destroy();
      server.close();
      return times;
    },
    import.meta.resolve('ws'),
    BYTES,
    ROUNDS,
  );
}

/** From the start of the process to a loaded page. */
async function measureStart(): Promise<number> {
  const start = performance.now();
  const sample = launchSample();
  await sample.started();
  await sample.run(async ({ openWindow }) => void (await openWindow()));
  // Read before `endSamples`, so shutting down is not part of the time.
  const ms = performance.now() - start;
  await endSamples();
  return ms;
}

/** The same browser with a page of its own, and nothing else. */
async function measureBarePage(): Promise<number> {
  const start = performance.now();
  const { displays } = parseRunOptions(['.']);
  const browser = new Browser(displays);
  const { session } = await browser.createWindow({ x: 0, y: 0, width: 800, height: 600 });
  await session.send('Page.enable');
  // Listens before navigating, because the page could otherwise load before the listener is there;
  // the event depends on the `Page.enable` sent above.
  const loaded = new Promise<void>((resolve) => session.on('Page.loadEventFired', () => resolve()));
  await session.send('Page.navigate', { url: 'data:text/html,<title>Bare</title>' });
  await loaded;
  const ms = performance.now() - start;
  browser.end();
  return ms;
}

const sample = await startSample();
const bytes = await measureBytes(sample);
// Ends the sample of the byte test so that it does not run beside the starts measured next.
await endSamples();
const starts: { application: number[]; bare: number[] } = { application: [], bare: [] };
for (let round = 0; round < STARTS; round += 1) {
  starts.bare.push(await measureBarePage());
  starts.application.push(await measureStart());
}

/**
 * Ratios are measured over bare, so 45 ms against 30 ms gives 1.5, rounded to two decimals.
 */
const compare = (what: string, limit: number, measured: number[], bare: number[]) => ({
  what,
  ratio: Number((median(measured) / median(bare)).toFixed(2)),
  limit,
  detail: `${Math.round(median(measured))} ms against ${Math.round(median(bare))} ms`,
});
const measurements = [
  compare('8 MiB through the bridge and back, against a bare WebSocket', 1.5, bytes.bridge, bytes.bare),
  compare(
    'a small application’s start to its first page, against the browser alone',
    2,
    starts.application,
    starts.bare,
  ),
];
console.log(JSON.stringify({ measurements }));
// Ends the process even if something still keeps the event loop alive.
process.exit();
