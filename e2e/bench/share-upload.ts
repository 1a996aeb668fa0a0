/*
 * Compares the application's multipart upload with plain PUT requests for the same file of 1 GB,
 * and watches whether memory grows during the upload. A child process receives both on a local
 * port and discards the data. The first upload isn't timed and only provides the memory readings.
 * After it, upload and putPlainly are timed in turn, and each pair gives one ratio.
 */
import { spawn } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { appendFileSync, mkdtempSync, rmSync } from 'node:fs';
import { open } from 'node:fs/promises';
import { request } from 'node:http';
import os from 'node:os';
import path from 'node:path';
import { runMultipartUpload } from '../../src/main-process/sharing/service/share-multipart-uploader';
import { openRequest } from '../../stand-ins/desktop/main/open-request';
import { median, report, timeMs } from '../support/bench';

/**
 * 128 parts of 8 MiB make exactly 1 GiB, so no part is shorter than the others.
 */
const PART_SIZE_BYTES = 8 * 1024 * 1024;
const PART_COUNT = 128;
const RUNS = 3;

/** A storage server that discards all data, in a separate process so that its memory isn't measured. */
const STORAGE = `
  const server = require('node:http').createServer((request, response) =>
    request.resume().on('end', () => response.writeHead(200, { ETag: '"part"' }).end()));
  server.listen(0, '127.0.0.1', () => console.log(server.address().port));
  process.stdin.resume().on('end', () => process.exit());`;
const storage = spawn(process.execPath, ['-e', STORAGE]);
/**
 * The server prints its port once it is listening, so waiting for the first output also waits
 * until it can be reached. The conversion ignores the line break: "51234\n" becomes 51234.
 */
const url = `http://127.0.0.1:${Number(await once(storage.stdout, 'data'))}`;

const folder = mkdtempSync(path.join(os.tmpdir(), 'lumarek-bench-'));
const localFilePath = path.join(folder, 'export.mp4');
const content = randomBytes(PART_SIZE_BYTES);
// Appends the same random part again and again, so that this process never holds more than 8 MiB
// of the file's content.
for (let count = 0; count < PART_COUNT; count++) appendFileSync(localFilePath, content);

/** Uploads the file, and returns this process's memory after each part. */
async function upload(): Promise<number[]> {
  const memoryBytes: number[] = [];
  await runMultipartUpload(
    {
      ...{ uploadSessionId: 'session', capabilityToken: 'token', localFilePath, completedParts: [] },
      ...{ fileSizeBytes: PART_SIZE_BYTES * PART_COUNT, partSizeBytes: PART_SIZE_BYTES, totalParts: PART_COUNT },
    },
    {
      apiClient: {
        getCapabilities: async () => ({ publishingEnabled: true }),
        // Gives the same address for every part, because the server doesn't distinguish them.
        requestPartUrls: async (_id, { partNumbers }) => ({
          parts: partNumbers.map((partNumber) => ({ partNumber, url })),
        }),
      },
      openRequest,
      signal: new AbortController().signal,
      onProgress: () => memoryBytes.push(process.memoryUsage.rss()),
    },
  );
  return memoryBytes;
}

/** Uploads the same file with plain requests for comparison, three parts at a time like the application. */
async function putPlainly(): Promise<void> {
  const file = await open(localFilePath);
  // Shared by the three loops. It is increased before the read is awaited, so no two loops take
  // the same part: they begin at 0, 8 MiB and 16 MiB.
  let nextPart = 0;
  async function putParts(): Promise<void> {
    // Each loop reuses its own buffer. The server answers only when the whole request has arrived,
    // so the next read can't overwrite data that is still being sent.
    const body = Buffer.allocUnsafe(PART_SIZE_BYTES);
    while (nextPart < PART_COUNT) {
      await file.read(body, 0, PART_SIZE_BYTES, nextPart++ * PART_SIZE_BYTES);
      const [response] = await once(request(url, { method: 'PUT' }).end(body), 'response');
      // The response must be read to its end, even though it is empty, or the "end" event wouldn't
      // come.
      await once(response.resume(), 'end');
    }
  }
  await Promise.all([putParts(), putParts(), putParts()]);
  await file.close();
}

try {
  const memoryBytes = await upload();
  const ratios: number[] = [];
  for (let run = 0; run < RUNS; run++) ratios.push((await timeMs(upload)) / (await timeMs(putPlainly)));
  // The first 64 readings are compared with the rest. Memory that grew with every part would make
  // the second half's maximum clearly higher.
  const [firstHalf, secondHalf] = [memoryBytes.slice(0, PART_COUNT / 2), memoryBytes.slice(PART_COUNT / 2)];
  rmSync(folder, { recursive: true });
  report([
    { name: 'uploading 1 GB, to plain PUTs of the same parts', ratio: median(ratios), limit: 1.5 },
    {
      name: 'most memory in the second half of that upload, to the first',
      ratio: Math.max(...secondHalf) / Math.max(...firstHalf),
      limit: 1.2,
    },
  ]);
} finally {
  // The folder is usually gone already, and force keeps that from being an error. After a failure
  // this call removes the large file.
  rmSync(folder, { recursive: true, force: true });
}
