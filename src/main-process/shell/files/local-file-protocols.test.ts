/*
 * Requests local files and the preview picture through the handlers registered for the two URL
 * schemes, and checks status, headers, body and metrics. One temporary folder serves the whole
 * file: `root` is a managed folder, while in `chosen` a single video is readable because the
 * receipts double owns it. The metrics and the preview double are shared too, so a test that
 * counts resets the metrics first, and the preview test removes the picture as its last step.
 */
import { mkdirSync, truncateSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { beforeAll, expect, test, vi } from 'vitest';
import { protocol } from '../../testing/electron-double';
import { canCountOpenFiles, countOpenFiles } from '../../testing/open-files';
import { providePartialServices } from '../../testing/provide-partial-services';
import { sharedTemporaryFolder } from '../../testing/temporary-folder';
import { getFileRangeMetricsSnapshot, resetFileRangeMetrics } from './file-range-metrics';
import { registerLocalFileProtocolHandlers } from './local-file-protocols';
import { registerManagedRoot } from './managed-paths';

const home = sharedTemporaryFolder();
/**
 * The service double holds this very object, so a test can change what the handler sees by
 * assigning to it.
 */
const preview = { capturePreviewGeneration: 7, capturePreviewThumbnail: Buffer.from('picture') };

beforeAll(async () => {
  mkdirSync(path.join(home, 'root'));
  mkdirSync(path.join(home, 'chosen'));
  // The first name contains characters that would start a query or a fragment in a URL, so it is
  // found only if the path is decoded after the URL is split.
  for (const file of ['root/what? #1.mp4', 'chosen/video.mp4', 'chosen/neighbour.mp4']) {
    writeFileSync(path.join(home, file), '0123456789');
  }
  await registerManagedRoot(path.join(home, 'root'));
  // Owning one file must not open its folder: the neighbour in `chosen` has to stay refused.
  providePartialServices({
    receipts: { ownsFile: (file) => file === path.join(home, 'chosen/video.mp4'), list: async () => [] },
    capturePreview: preview,
  });
  registerLocalFileProtocolHandlers();
});

// A query doesn't change which file is meant. The encoded slash fails while the URL is converted
// to a path, and as that error isn't ENOENT, the answer is 403. The folder itself passes the path
// check and gets its 404 when it is opened as a regular file.
test.each([
  ['root/what%3F%20%231.mp4', 200, '0123456789'],
  ['root/what%3F%20%231.mp4?revision=3', 200, '0123456789'],
  ['chosen/video.mp4', 200, '0123456789'],
  ['chosen/neighbour.mp4', 403, 'assetPath is outside managed readable roots.'],
  ['root/missing.mp4', 404, 'ENOENT'],
  ['root%2Fwhat%3F%20%231.mp4', 403, 'must not include encoded / characters'],
  ['root', 404, 'File not found'],
])('%s is answered with %i', async (name, status, body) => {
  const response = await protocol.fetch(`lumarek-file://${home}/${name}`);
  expect(response.status).toBe(status);
  expect(response.headers.get('Access-Control-Allow-Origin')).toBe('*');
  expect(await response.text()).toContain(body);
});

test('pages on other machines and writes are refused', async () => {
  // The host `server` would name another machine, which the conversion to a path refuses with an
  // error, hence 403.
  expect((await protocol.fetch(`lumarek-file://server${home}/chosen/video.mp4`)).status).toBe(403);
  // A host can't contain a space, even an encoded one, so this URL can't be parsed and gets 400
  // before any path exists.
  expect((await protocol.fetch('lumarek-file://a%20b/video.mp4')).status).toBe(400);
  expect((await protocol.fetch(`lumarek-file://${home}/chosen/video.mp4`, { method: 'PUT', body: '' })).status).toBe(
    405,
  );
});

test('a range and the size alone can be asked for, and both are counted', async () => {
  resetFileRangeMetrics();
  const url = `lumarek-file://${home}/chosen/video.mp4`;
  // A range without a start counts from the end: 10 - 4 = 6, so bytes 6 to 9 are served.
  const part = await protocol.fetch(url, { headers: { Range: 'bytes=-4' } });
  expect([part.status, part.headers.get('Content-Range')]).toEqual([206, 'bytes 6-9/10']);
  expect(await part.text()).toBe('6789');

  const size = await protocol.fetch(url, { method: 'HEAD' });
  expect([size.status, size.headers.get('Content-Length'), await size.text()]).toEqual([200, '10', '']);

  // The 14 bytes are 4 from the range and 10 from the HEAD request, which counts with its
  // announced length although it has no body.
  expect(getFileRangeMetricsSnapshot()).toEqual({
    requests: 2,
    headRequests: 1,
    rangeRequests: 1,
    bytesServed: 14,
    largestResponseBytes: 10,
    statusCounts: { 206: 1, 200: 1 },
  });
});

test('only the picture of the capture preview that is shown is served', async () => {
  const statusFor = async (query: string) => (await protocol.fetch(`lumarek-thumb://preview${query}`)).status;
  const current = await protocol.fetch('lumarek-thumb://preview?token=7&attempt=2');
  expect([current.headers.get('Content-Type'), await current.text()]).toEqual(['image/png', 'picture']);
  // `seven` becomes NaN, which equals no generation, and a missing token is refused before it is
  // compared.
  expect([await statusFor('?token=6'), await statusFor('?token=seven'), await statusFor('')]).toEqual([404, 404, 404]);

  Object.assign(preview, { capturePreviewThumbnail: null });
  expect(await statusFor('?token=7')).toBe(404);
});

test.runIf(canCountOpenFiles)(
  'a large file is read as far as a page takes it, and closed when the page stops',
  async () => {
    const large = path.join(home, 'root/large.mp4');
    writeFileSync(large, '');
    // Extends the file to 1 GiB without writing that much data.
    truncateSync(large, 1024 ** 3);
    // This body is never read, yet its file is already open, so cancelling must close it too.
    const unread = await protocol.fetch(`lumarek-file://${large}`);
    const begun = await protocol.fetch(`lumarek-file://${large}`);
    const memoryBefore = process.memoryUsage().arrayBuffers;
    const reader = begun.body!.getReader();
    await reader.read();
    // Leaves time for reading too far ahead, which the memory limit below would then reveal.
    await wait(100);
    expect(process.memoryUsage().arrayBuffers - memoryBefore).toBeLessThan(8 * 1024 ** 2);
    expect(countOpenFiles(large)).toBe(2);

    // Cancelling destroys the underlying stream, which closes its file. The closing is
    // asynchronous, so the count is polled.
    await Promise.all([unread.body!.cancel(), reader.cancel()]);
    await vi.waitFor(() => expect(countOpenFiles(large)).toBe(0));
  },
);
