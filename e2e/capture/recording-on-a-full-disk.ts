/*
 * Checks that a full disk ends a recording with an error that names the cause, and that the video
 * recorded so far still plays. The folder for recordings is on a very small disk while the
 * application runs. First the dock's page records a canvas and passes on its chunks, then the
 * native recorder records the display to the same disk.
 */
import assert from 'node:assert/strict';
import { mkdirSync, rmSync } from 'node:fs';
import path from 'node:path';
import { RECORDER_ENDED } from '../../src/contracts/capture/recording';
import { until } from '../../stand-ins/desktop/remote/deadline';
import { playVideo } from '../../stand-ins/video';
import { DockRecorder } from '../support/dock-recorder';
import { scenario } from '../support/scenario';
import { onSmallDisk, takeOwnMounts } from '../support/small-disk';

/** Size of the disk. It is small, because a busy machine records few pictures, of up to 200 KB each. */
const DISK_MIB = 2;

/** Records a changing picture in the page until the disk is full. Returns the error and the video. */
const RECORD_IN_PAGE = `(async () => {
  const canvas = Object.assign(document.createElement('canvas'), { width: 960, height: 540 });
  const context = canvas.getContext('2d');
  const drawing = setInterval(() => {
    for (let count = 0; count < 500; count += 1) {
      context.fillStyle = 'hsl(' + Math.random() * 360 + ' 90% 50%)';
      context.fillRect(Math.random() * canvas.width, Math.random() * canvas.height, 20, 20);
    }
  }, 33);
  const mimeType = 'video/webm;codecs=vp8';
  const recorder = new MediaRecorder(canvas.captureStream(30), { mimeType, videoBitsPerSecond: 8_000_000 });
  const token = await pageBridge.recordingStreamBegin({ kind: 'screen', mimeType });
  const failure = await new Promise((resolve) => {
    recorder.ondataavailable = async ({ data }) => {
      const chunk = await data.arrayBuffer();
      if (chunk.byteLength > 0) await pageBridge.recordingStreamAppend(token, chunk).catch((error) => resolve(error.message));
    };
    recorder.start(100);
  });
  recorder.stop();
  clearInterval(drawing);
  const { filePath } = await pageBridge.recordingStreamFinish({ token, isCutShort: true });
  return { failure, filePath };
})()`;

async function assertPlays(filePath: string): Promise<void> {
  // A file that merely exists isn't enough: at least six pictures must be readable.
  const { frames } = await playVideo(filePath);
  assert.ok(frames.length > 5, `Only ${frames.length} pictures are left.`);
}

await takeOwnMounts();
await scenario('recording-on-a-full-disk', async (machine) => {
  const folder = path.join(machine.unsavedWork, 'lumarek-recordings');
  mkdirSync(folder, { recursive: true });
  // The application starts inside the callback, so its folder is already limited when it first
  // writes there.
  await onSmallDisk(folder, DISK_MIB, async () => {
    const lumarek = await machine.start();
    const dock = await lumarek.window('/dock');
    await dock.waitUntilShown();

    // Returns only once a chunk couldn't be written. The first failure settles the page's promise,
    // and later ones change nothing.
    const { failure, filePath } = (await dock.evaluate(RECORD_IN_PAGE)) as Record<'failure' | 'filePath', string>;
    assert.match(failure, /ENOSPC/);
    await assertPlays(filePath);
    // Frees the disk again, because the native recorder would otherwise have no room for its first
    // pictures.
    rmSync(filePath);

    const recorder = new DockRecorder(dock);
    const nativePath = await recorder.start({ type: 'display', displayId: 1, fps: 30, resolution: '1080p' });
    // Events without an error become empty parts of the joined text, so they don't disturb the
    // searches in it.
    const errors = () => dock.evaluate('testRecording.events.map(({ error }) => error).join()');
    const hasEnded = async () => String(await errors()).includes(RECORDER_ENDED) || undefined;
    // The disk has to fill up first, and how long this takes depends on the size of the pictures,
    // so the wait gets its own limit.
    await until('the recorder to end', hasEnded, 60_000);
    assert.match(String(await errors()), /disk-full/);
    // Stopping must still return the path from the start, although the recorder has already ended
    // by itself.
    assert.equal((await recorder.stop()).videoPath, nativePath);
    await assertPlays(nativePath);
  });
});
