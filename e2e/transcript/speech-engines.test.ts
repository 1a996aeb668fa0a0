import { existsSync, mkdirSync, readdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest';
import type { TranscriptProgress } from '../../src/contracts/project/transcript';
import { createModelInstaller } from '../../src/main-process/editing/speech/install-model';
import { isParakeetInstalled, MODEL_NAME } from '../../src/main-process/editing/speech/model-files';
import { createParakeetRunner } from '../../src/main-process/editing/speech/parakeet-runner';
import { temporaryFolder } from '../../src/main-process/testing/temporary-folder';
import { type Delivery, type ModelHost, startModelHost } from '../../stand-ins/cloud/model-host';
import { openRequest } from '../../stand-ins/desktop/main/open-request';
import { makeSpeech, recognizeFile } from '../support/speech';

let host: ModelHost;
let baseFolder: string;
/**
 * The controller is not kept, so nothing can abort this signal. It serves the calls that should
 * run to their end.
 */
const { signal } = new AbortController();
const ignore = () => {};

beforeAll(async () => {
  host = await startModelHost();
});
afterAll(() => host.close());
beforeEach(() => {
  host.fault = null;
  baseFolder = temporaryFolder();
});
// Restores the clock even after a failed test, since some tests move the date or replace timers.
afterEach(() => void vi.useRealTimers());

/** Sends this many redirects before the file. The test's host adds another one itself. */
const afterRedirects = (count: number): Delivery => {
  // The counter lives as long as the delivery, across requests. With a count of 4, four requests
  // are redirected and the fifth gets the file. Together with the host's own redirect that makes
  // five, which is still accepted, while a count of 5 makes six and fails.
  let left = count;
  return (response, bytes) => (left-- > 0 ? response.writeHead(307, { Location: 'model' }).end() : response.end(bytes));
};
/**
 * Writing before ending makes Node send the body in chunks without a Content-Length. The installer
 * then can't learn the size from the headers and has to count what arrives.
 */
const withoutLength =
  (change: (bytes: Buffer) => Buffer): Delivery =>
  (response, bytes) =>
    response.write(change(bytes), () => response.end());

describe('the download of the model', () => {
  // The first column is both the test's title and a part of the expected message. "Not found" has
  // 9 bytes, hence "received 9". The reversed archive keeps its length of 1613 bytes, so only the
  // checksum can reveal it.
  test.each<[string, Delivery]>([
    ['HTTP 503', (response) => response.writeHead(503).end()],
    ['redirect missing location', (response) => response.writeHead(301).end()],
    ['too many redirects', afterRedirects(5)],
    ['redirect to ftp: refused', (response) => response.writeHead(302, { Location: 'ftp://127.0.0.1/' }).end()],
    ['size mismatch (expected 1613, received 9)', (response) => response.end('Not found')],
    ['size mismatch (expected 1613, received 1612)', withoutLength((bytes) => bytes.subarray(1))],
    ['exceeded its pinned size', withoutLength((bytes) => Buffer.concat([bytes, bytes]))],
    ['checksum mismatch', (response, bytes) => response.end(Buffer.from(bytes).reverse())],
    [
      'the connection was lost',
      (response, bytes) => response.setHeader('Content-Length', bytes.length).write('half', () => response.destroy()),
    ],
  ])('fails with "%s", leaves nothing, and works a minute later', async (message, fault) => {
    // The same installer makes all three attempts, so that the second one meets the wait that the
    // first one caused.
    const install = createModelInstaller({ baseFolder, archive: host.archive }, openRequest);
    host.fault = fault;
    await expect(install(ignore, signal)).rejects.toThrow(message);
    expect(readdirSync(baseFolder)).toEqual([]);
    host.fault = null;
    // The host works again here, so this refusal comes from the wait after a failure and not from
    // the download.
    await expect(install(ignore, signal)).rejects.toThrow(/recently failed\. Try again in \d\d seconds/);
    // Moves only the date, by the full minute, instead of really waiting.
    vi.setSystemTime(Date.now() + 60_000);
    await install(ignore, signal);
    expect(isParakeetInstalled(baseFolder)).toBe(true);
  });

  test('follows five redirects, and replaces a short model and what a killed attempt left', async () => {
    // Prepares two leftovers: a model folder with an encoder that is too short, and an archive of
    // an earlier attempt. The final listing may contain only the model folder, so the archive must
    // be gone too.
    mkdirSync(path.join(baseFolder, MODEL_NAME));
    writeFileSync(path.join(baseFolder, MODEL_NAME, 'encoder.int8.onnx'), 'short');
    writeFileSync(path.join(baseFolder, 'parakeet-download-1-a.tar.bz2'), 'old');
    host.fault = afterRedirects(4);
    await createModelInstaller({ baseFolder, archive: host.archive }, openRequest)(ignore, signal);
    expect([isParakeetInstalled(baseFolder), readdirSync(baseFolder)]).toEqual([true, [MODEL_NAME]]);
  });

  test('fails once nothing has come for two minutes, but may take longer than that', async () => {
    // Only these two timer functions are faked, so the test controls the time limit while the date
    // stays real.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    const half = Math.floor(host.archive.bytes / 2);
    let sendMore = () => {};
    // Announces the whole length but sends only half and never ends the response, so the download
    // stays open. `sendMore` adds 100 bytes on request.
    host.fault = (response, bytes) => {
      response.setHeader('Content-Length', bytes.length).write(bytes.subarray(0, half));
      sendMore = () => response.write(bytes.subarray(half, half + 100));
    };
    const reports: number[] = [];
    const install = createModelInstaller({ baseFolder, archive: host.archive }, openRequest);
    // Turns success and failure into text at once, so that a rejection during the later steps is
    // already handled.
    const outcome = install(({ percent }) => percent && reports.push(percent), signal).then(
      () => 'installed',
      ({ message }) => message,
    );
    // The clock may move only after the first piece has been reported. Otherwise the time could
    // pass before the download has begun. Reports of 0 percent aren't counted.
    await expect.poll(() => reports).toHaveLength(1);
    vi.advanceTimersByTime(119_000);
    sendMore();
    await expect.poll(() => reports).toHaveLength(2);
    // Now 238 seconds have passed in total, but only 119 since the last bytes, so the partial
    // download must still exist. One more second completes the two minutes and ends it.
    vi.advanceTimersByTime(119_000);
    expect(readdirSync(baseFolder)).not.toEqual([]);
    vi.advanceTimersByTime(1000);
    expect(await outcome).toMatch('nothing has come for two minutes');
    expect(readdirSync(baseFolder)).toEqual([]);
  });

  test('can be cancelled halfway and begun again at once', async () => {
    const install = createModelInstaller({ baseFolder, archive: host.archive }, openRequest);
    const cancel = new AbortController();
    // Sends 800 of the 1613 bytes and then stalls. The first report above 0 percent triggers the
    // cancellation.
    host.fault = (response, bytes) => response.setHeader('Content-Length', bytes.length).write(bytes.subarray(0, 800));
    await expect(install(({ percent }) => percent && cancel.abort(), cancel.signal)).rejects.toThrow();
    expect(readdirSync(baseFolder)).toEqual([]);
    host.fault = null;
    // Succeeds without moving the clock, because a cancellation doesn't start the wait that
    // follows a failure.
    await install(ignore, signal);
  });

  test('is refused by a build that knows no checksum', async () => {
    // This folder doesn't exist yet, so its absence afterwards shows that the refusal came before
    // anything was created.
    const folder = path.join(baseFolder, 'speech');
    await expect(
      createModelInstaller({ baseFolder: folder, archive: null }, openRequest)(ignore, signal),
    ).rejects.toThrow('checksum');
    expect(existsSync(folder)).toBe(false);
  });
});

test('the real engine runs the downloaded model, which is loaded once', async () => {
  const speak = (name: string, seconds: number) =>
    makeSpeech(path.join(baseFolder, name), [[1, 'hello there']], seconds);
  // The tiny file lasts a thousandth of a second and covers input with almost no sound.
  const [clip, tiny] = await Promise.all([speak('clip.wav', 3), speak('tiny.wav', 0.001)]);
  const loading: boolean[] = [];
  const reports: TranscriptProgress[] = [];
  const transcribe = createParakeetRunner(
    { baseFolder, archive: host.archive },
    (state) => loading.push(state),
    openRequest,
  );

  // The tiny file comes first, so the word must be anchored to source 1, with a start counted
  // within that clip. The model answers "sound" whatever was said, so the test checks times and
  // not recognition.
  const { duration, segments } = await transcribe([tiny, clip], (progress) => reports.push(progress), signal);
  expect(duration).toBeCloseTo(3, 1);
  expect(segments[0]!.words![0]).toMatchObject({
    text: 'sound',
    anchor: { sourceIndex: 1, start: expect.closeTo(1.2, 0) },
  });
  // A report without a percentage gets an empty text, which explains the space at the end of
  // "unpacking_model ".
  expect(reports.map(({ phase, percent = '' }) => `${phase} ${percent}`)).toEqual([
    ...['downloading_model 0', 'downloading_model 1', 'unpacking_model '],
    ...['transcribing 0', 'transcribing 0.5', 'transcribing 1'],
  ]);

  // Speech after more than two minutes checks that times stay right late in a long file.
  const long = await makeSpeech(path.join(baseFolder, 'long.wav'), [[130, 'goodbye']], 140);
  const { segments: heardLate } = await transcribe([long], ignore, signal);
  expect(heardLate[0]!.words![0]!.start).toBeCloseTo(130.2, 0);
  // Still a single pair after two calls, so the second call reused the loaded model.
  expect(loading).toEqual([true, false]);
});

test('the engine that stands in for it hears words at their times', async () => {
  const script: [number, string][] = [
    [1, 'welcome to the garden'],
    [7, 'the weather is beautiful today'],
  ];
  const words = await recognizeFile(await makeSpeech(path.join(baseFolder, 'speech.wav'), script, 11));
  // Gives undefined for a word that wasn't heard, which fails the comparison below. The times may
  // be off by less than half a second.
  const startOf = (text: string) => words.find((word) => word.text === text)?.start;
  expect(['welcome', 'weather'].map(startOf)).toEqual([1.2, 7.3].map((time) => expect.closeTo(time, 0)));
});
