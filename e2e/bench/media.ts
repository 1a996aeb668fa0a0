/*
 * Compares reading ranges of a 1 GiB file through the media server with reading them directly, and
 * watches the memory of the application's process meanwhile. Each run reads the same 256 MiB both
 * ways, and `readAll` counts the bytes without keeping them.
 */
import { createReadStream, mkdirSync, readFileSync } from 'node:fs';
import { open } from 'node:fs/promises';
import path from 'node:path';
import { mediaUrlOf } from '../../src/contracts/application/media-server';
import { median, report, timeMs } from '../support/bench';
import { Machine } from '../support/machine';

const FILE_BYTES = 1024 * 1024 * 1024;
const RANGE_BYTES = 256 * 1024 * 1024;
const RUNS = 5;
/**
 * A quarter of a range, so a server that held a whole range in memory would exceed it.
 */
const MAX_GROWTH_BYTES = 64 * 1024 * 1024;

const machine = await Machine.open('bench-media');
const lumarek = await machine.start();
const dock = await lumarek.window('/dock');
const server = await dock.request('getMediaServerOrigin');

const file = path.join(machine.unsavedWork, 'lumarek-recordings', 'long.mov');
mkdirSync(path.dirname(file), { recursive: true });
const handle = await open(file, 'w');
for (let at = 0; at < FILE_BYTES; at += RANGE_BYTES)
  await handle.write(Buffer.alloc(RANGE_BYTES, at), 0, RANGE_BYTES, at);
await handle.close();

const memoryBytes = () =>
  Number(/VmRSS:\s+(\d+)/.exec(readFileSync(`/proc/${lumarek.processId}/status`, 'utf8'))?.[1]) * 1024;

async function readAll(stream: AsyncIterable<Uint8Array>): Promise<void> {
  let bytes = 0;
  for await (const chunk of stream) bytes += chunk.length;
  if (bytes !== RANGE_BYTES) throw new Error(`${bytes} bytes arrived instead of ${RANGE_BYTES}.`);
}

const served: number[] = [];
const read: number[] = [];
let before = 0;
let growth = 0;
for (let run = 0; run < RUNS; run++) {
  const start = (run % 4) * RANGE_BYTES;
  // Both ends are inclusive, in `createReadStream` and in the `Range` header. Run 1 reads bytes
  // 268435456 to 536870911, and run 4 starts at 0 again.
  const end = start + RANGE_BYTES - 1;
  read.push(await timeMs(() => readAll(createReadStream(file, { start, end }))));
  served.push(
    await timeMs(async () => {
      const response = await fetch(mediaUrlOf(server, file), { headers: { Range: `bytes=${start}-${end}` } });
      // A server that ignored the header would answer 200 with the whole file.
      if (response.status !== 206) throw new Error(`The media server answered ${response.status}.`);
      await readAll(response.body as unknown as AsyncIterable<Uint8Array>);
    }),
  );
  // The baseline is taken after the first run, so that memory for code and buffers of the first
  // use doesn't count as growth.
  if (run === 0) before = memoryBytes();
  growth = Math.max(growth, memoryBytes() - before);
}
await machine.close();
report([
  {
    name: 'a range of 1 GB through the media server, in reads of the file',
    ratio: median(served) / median(read),
    limit: 3,
  },
  { name: 'memory that it takes, in 64 MiB', ratio: growth / MAX_GROWTH_BYTES, limit: 1 },
]);
