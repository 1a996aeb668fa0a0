/*
 * Streams 2 GiB from a page to the application in chunks of 16 MiB and measures how far the memory
 * of the application's process rises above its level at the start.
 */
import { readFileSync } from 'node:fs';
import { report } from '../support/bench';
import { Machine } from '../support/machine';

const MIB = 1024 * 1024;
const CHUNK_BYTES = 16 * MIB;
const RECORDING_BYTES = 2048 * MIB;
/**
 * Memory is read after each turn of 128 MiB, which makes 16 readings.
 */
const CHUNKS_A_TURN = 8;

const machine = await Machine.open('bench-recording-stream');
const lumarek = await machine.start();
const dock = await lumarek.window('/dock');
await dock.waitUntilShown();

const memoryBytes = () =>
  Number(/VmRSS:\s+(\d+)/.exec(readFileSync(`/proc/${lumarek.processId}/status`, 'utf8'))![1]) * 1024;

// Chunk and token are globals of the page, so later `evaluate` calls can use them. The same chunk
// is sent each time.
await dock.evaluate(`(async () => {
  globalThis.chunk = new ArrayBuffer(${CHUNK_BYTES});
  globalThis.token = await pageBridge.recordingStreamBegin({ kind: 'screen', mimeType: 'video/mp4' });
})()`);
const before = memoryBytes();
let peak = before;
for (let written = 0; written < RECORDING_BYTES; written += CHUNKS_A_TURN * CHUNK_BYTES) {
  await dock.evaluate(`(async () => {
    for (let count = 0; count < ${CHUNKS_A_TURN}; count++) await pageBridge.recordingStreamAppend(token, chunk);
  })()`);
  peak = Math.max(peak, memoryBytes());
}
await dock.evaluate('pageBridge.recordingStreamAbort(token)');
await machine.close();
report([
  {
    name: 'memory that streaming a recording of 2 GiB takes, in parts of the recording',
    ratio: (peak - before) / RECORDING_BYTES,
    limit: 0.1,
  },
]);
