/*
 * Starts one sample application for all tests and checks what its pages get for different
 * addresses: files of its own scheme, whole or in ranges, a page scheme, downloads and a load that
 * fails. It also sends plain HTTP requests from outside the pages, which must be refused. File
 * addresses go into the callbacks as arguments, and results come back as return values to be
 * compared out here.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { endSamples, type SampleApplication, startSample } from '../testing/sample-application';

/** A PNG with one red pixel. */
const RED_PNG = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8DwHwAFBQIAX8jx0gAAAABJRU5ErkJggg==',
  'base64',
);

let sample: SampleApplication;

beforeAll(async () => {
  sample = await startSample();
  // The space and the "#" in the name make the picture test cover escaped addresses as well.
  writeFileSync(path.join(sample.home, 'red #1.png'), RED_PNG);
  // Each digit equals its own offset, so the text of a range shows which bytes were sent.
  writeFileSync(path.join(sample.home, 'digits.txt'), '0123456789');
});
afterAll(endSamples);

/**
 * encodeURI escapes the space but leaves "#", which would start a fragment and cut the path short,
 * so that is replaced separately.
 */
const addressOf = (name: string) => `sample-file://${encodeURI(path.join(sample.home, name)).replace('#', '%23')}`;

test('pictures of the application’s own scheme can be read back only when asked for across origins, and keep their address', async () => {
  const result = await sample.run(async ({ openWindow, inPage }, address) => {
    const window = await openWindow();
    const drawn = await inPage(
      window,
      async (source) => {
        const image = new Image();
        // Has to be set before the source, because setting the source starts the load.
        image.crossOrigin = 'anonymous';
        image.src = source;
        await image.decode();
        const element = document.createElement('img');
        element.setAttribute('src', source);
        await element.decode();
        const context = new OffscreenCanvas(1, 1).getContext('2d')!;
        context.drawImage(image, 0, 0);
        // Read before the second drawing, since a picture loaded without cross-origin permission
        // taints the canvas and blocks all reading from then on.
        const pixel = [...context.getImageData(0, 0, 1, 1).data];
        context.drawImage(element, 0, 0);
        // If the canvas could still be exported, this would be the text of a blob instead of an
        // error's name, and the test would fail.
        const refusal = await context.canvas.convertToBlob().then(String, (error: Error) => error.name);
        return { pixel, refusal, addresses: [image.src, image.currentSrc, element.src, element.getAttribute('src')] };
      },
      address,
    );
    window.destroy();
    return drawn;
  }, addressOf('red #1.png'));
  expect(result.pixel).toEqual([255, 0, 0, 255]);
  expect(result.refusal).toBe('SecurityError');
  // Four equal addresses shrink to a set of one, so a single differing address fails the test.
  expect(new Set(result.addresses)).toEqual(new Set([addressOf('red #1.png')]));
});

test('pages and their workers fetch ranges of a file', async () => {
  const result = await sample.run(async ({ openWindow, inPage }, address) => {
    const window = await openWindow();
    const parts = await inPage(
      window,
      async (source) => {
        const load = async (url: string) => {
          const response = await fetch(url, { headers: { range: 'bytes=2-5' } });
          return [response.status, response.headers.get('content-range'), await response.text(), response.url];
        };
        // The worker gets the function as source text, so load may use nothing from the scope
        // around it.
        const code = `const load = ${load}; onmessage = async ({ data }) => postMessage(await load(data));`;
        const worker = new Worker(URL.createObjectURL(new Blob([code])));
        const inWorker = new Promise((resolve) => {
          worker.onmessage = ({ data }) => resolve(data);
        });
        worker.postMessage(source);
        return [await load(source), await inWorker];
      },
      address,
    );
    window.destroy();
    return parts;
  }, addressOf('digits.txt'));
  // Both bounds are inclusive, so 2-5 means four bytes of the ten.
  const expected = [206, 'bytes 2-5/10', '2345', addressOf('digits.txt')];
  expect(result).toEqual([expected, expected]);
});

test('a page of the application’s page scheme is loaded under that address', async () => {
  const url = await sample.run(async ({ electron: { BrowserWindow } }) => {
    const window = new BrowserWindow();
    await window.loadURL('sample://bundle/page.html?job=1');
    const address = window.webContents.getURL();
    window.destroy();
    return address;
  });
  expect(url).toBe('sample://bundle/page.html?job=1');
});

test('programs other than our pages get no file, whatever name they call the server by', async () => {
  const port = await sample.run(() => process.env.PORT);
  const statusOf = (url: string) =>
    fetch(url).then(
      ({ status }) => status,
      () => 'no answer',
    );
  // The first request must get exactly 403. The second, which names a real file, may end in any
  // way but status 200, even without an answer.
  expect(await statusOf(`http://127.0.0.1:${port}/page.html`)).toBe(403);
  expect(await statusOf(`http://localhost:${port}/@guess?${encodeURIComponent(addressOf('digits.txt'))}`)).not.toBe(
    200,
  );
});

test('an address that can’t be decoded is refused', async () => {
  const status = await sample.run(async ({ openWindow, inPage }) => {
    const window = await openWindow();
    // The image's markup shows the address that its source attribute really holds. Splitting at
    // quotes and question marks leaves that address, without its query, as the second part.
    const base = await inPage(
      window,
      () => Object.assign(new Image(), { src: 'sample-file:' }).outerHTML.split(/["?]/)[1]!,
    );
    window.destroy();
    const { host, port, pathname } = new URL(base);
    const { get } = process.getBuiltinModule('node:http');
    return new Promise((resolve) =>
      get({ host: '127.0.0.1', port, path: `${pathname}?%`, headers: { host } }, ({ statusCode }) =>
        resolve(statusCode),
      ),
    );
  });
  expect(status).toBe(404);
});

test('what a page downloads is saved where the person says', async () => {
  const saved = path.join(sample.home, 'saved.txt');
  await sample.run(async ({ desktop, openWindow, inPage }, file) => {
    // The answer has to be ready before the click that leads to the dialog.
    desktop.answerNextDialog({ paths: [file] });
    await inPage(await openWindow(), () => {
      const href = URL.createObjectURL(new Blob(['a report']));
      Object.assign(document.createElement('a'), { href, download: 'report.txt' }).click();
    });
  }, saved);
  // Saving goes on after the click has returned, so the file is read repeatedly; a read that fails
  // because it does not exist yet just leads to another try.
  await expect.poll(() => readFileSync(saved, 'utf8')).toBe('a report');
});

test('a load that fails is told to whoever waits for it', async () => {
  const failure = await sample.run(async ({ electron: { BrowserWindow } }) => {
    const window = new BrowserWindow({ show: false });
    // Listens before the load starts, so that the event can't be missed.
    const told = new Promise((resolve) =>
      window.webContents.once('did-fail-load', (_event, code, description) => resolve([code, description])),
    );
    // Chromium blocks port 9 itself, so the result doesn't depend on whether anything listens
    // there.
    const message = await window.loadURL('http://127.0.0.1:9/').then(String, (error: Error) => error.message);
    window.destroy();
    return [message, await told];
  });
  expect(failure).toEqual(["ERR_UNSAFE_PORT (-312) loading 'http://127.0.0.1:9/'", [-312, 'ERR_UNSAFE_PORT']]);
});
