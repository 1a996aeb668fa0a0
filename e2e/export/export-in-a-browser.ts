/*
 * Serves the built pages from a local server, uploads a numbered video through the page's file
 * dialog and reads the frame numbers of the download. The export thus runs with nothing but what
 * the page itself can do. A second attempt, as a GIF, has to end in a message. The server must be
 * listening before the page is opened, and waiting for the dialog and the download must begin
 * before the clicks that cause them.
 */
import assert from 'node:assert/strict';
import { once } from 'node:events';
import { readFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import path from 'node:path';
import { projectFolder } from '../../stand-ins/project-folder';
import { withOwnBrowser } from '../support/browser/own-browser';
import { makeNumberedVideo, readFrameNumbers } from '../support/numbered-video';
import { scenario } from '../support/scenario';

const PAGES = path.join(projectFolder(), 'dist/application/out');
const TYPES: Record<string, string> = { '.html': 'text/html', '.js': 'text/javascript', '.css': 'text/css' };
/** Position of the video inside the default padding, in fractions of the canvas. */
const VIDEO_AREA = { x: 113.8 / 1920, y: 64 / 1080, width: 1692.4 / 1920, height: 952 / 1080 };

/** Exports a video in an ordinary browser, without the application, and downloads it. */
await scenario('export-in-a-browser', async (machine) => {
  // A file that can't be read becomes null and is answered with 404 and an empty body, so a
  // missing page doesn't stop the server.
  const server = createServer(async ({ url = '' }, response) => {
    const file = await readFile(path.join(PAGES, url)).catch(() => null);
    response
      .writeHead(file ? 200 : 404, { 'Content-Type': TYPES[path.extname(url)] ?? 'application/octet-stream' })
      .end(file);
  });
  // Port 0 lets the system choose a free port, which `address()` knows only once the server is
  // listening.
  await once(server.listen(0, '127.0.0.1'), 'listening');
  const video = await makeNumberedVideo(path.join(machine.folder, 'screen.mp4'), {
    seconds: 1,
    width: 640,
    height: 360,
  });

  await withOwnBrowser(async (browser) => {
    const page = await browser.newPage({ viewport: { width: 1600, height: 1000 } });
    page.setDefaultTimeout(60_000);
    page.on('pageerror', (error) => console.error(error));
    const click = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).click();
    // Listens for the file dialog early, because the browser takes a moment to report it.
    const chooser = page.waitForEvent('filechooser');
    await page.goto(`http://127.0.0.1:${(server.address() as AddressInfo).port}/index.html`);
    await click(/upload/i);
    await (await chooser).setFiles(video);

    const [download] = await Promise.all([page.waitForEvent('download'), click('Export 720p')]);
    await page.getByText('Exported successfully.').waitFor();
    machine.keep('exported.png', await page.screenshot());
    assert.match(download.suggestedFilename(), /^[\w -]+\.mp4$/);
    // One second at 30 frames per second has to give frames 0 to 29, with none missing, repeated
    // or out of order.
    assert.deepEqual(
      (await readFrameNumbers(await download.path(), VIDEO_AREA)).map((number) => number?.frame),
      Array.from({ length: 30 }, (_, index) => index),
    );

    await page.keyboard.press('Escape');
    await click('Export settings');
    await click('GIF');
    await click('Export File');
    await page.getByText('The browser export path only writes MP4 video.').waitFor();
  });
});
