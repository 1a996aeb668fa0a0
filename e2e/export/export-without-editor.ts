import assert from 'node:assert/strict';
import { copyFileSync, existsSync, mkdirSync, readdirSync, renameSync } from 'node:fs';
import path from 'node:path';
import { until } from '../../stand-ins/desktop/remote/deadline';
import type { RemoteWindow } from '../../stand-ins/desktop/remote/remote-window';
import { killAll } from '../../stand-ins/processes-of';
import { runMediaTool } from '../support/export/export-helper';
import type { Lumarek } from '../support/machine';
import { expectEditor, openEditor, recordingPath } from '../support/open-editor';
import { scenario } from '../support/scenario';
import { openLibrary } from '../support/shares';

const EXPORT_LIMIT_MS = 120_000;

const readJob = async (lumarek: Lumarek) => (await (await lumarek.window('/dock')).request('listExportJobs'))[0];

async function exportAndGiveUp(lumarek: Lumarek, editor: RemoteWindow, file: string): Promise<void> {
  const dialog = lumarek.desktop.expectDialog();
  await editor.click({ css: '[data-export-trigger] > button:first-child' });
  await (await dialog).choosePaths(file);
  await until('frames', async () => (await readJob(lumarek))?.framesEncoded, EXPORT_LIMIT_MS);
  await editor.close();
  await editor.click({ role: 'button', name: 'Discard' });
  await editor.waitUntilClosed();
}

/** Closes the editor while its page still converts the camera's video, before the main process knows of the export. */
async function giveUpWhilePreparing(
  lumarek: Lumarek,
  recording: { videoPath: string; cameraPath: string },
  file: string,
) {
  const editor = await openEditor(lumarek, recording);
  const dialog = lumarek.desktop.expectDialog();
  await editor.click({ css: '[data-export-trigger] > button:first-child' });
  await (await dialog).choosePaths(file);
  await editor.close();
  await editor.click({ role: 'button', name: 'Discard' });
  await lumarek.desktop.until('the editor to go', () => !editor.isOpen || !editor.record.isShown);
  assert.equal(await readJob(lumarek), undefined, 'the export is still being prepared');
  await (await lumarek.window('/dock')).waitUntilShown();
}

/** A person starts an export and discards the recording. It must be deleted, but only after the video is finished. */
await scenario('export-without-editor', async (machine) => {
  let lumarek = await machine.start();
  const [first, second] = [recordingPath(machine, 'screen.mp4'), recordingPath(machine, 'sck-2.mp4')];
  // Noise makes the file larger than the part that an engine keeps in memory.
  const picture = 'testsrc2=s=640x360:r=30:d=12,noise=alls=80:allf=t,format=yuv420p';
  await runMediaTool('ffmpeg', '-f', 'lavfi', '-i', picture, '-crf', '18', '-preset', 'ultrafast', '-y', first);
  // Video for the last export, which must still be running when the application quits. It gets a recording's name only
  // later, because a starting dock would offer it.
  const long = path.join(machine.home, 'long.mp4');
  await runMediaTool('ffmpeg', '-stream_loop', '4', '-i', first, '-c', 'copy', '-y', long);
  const inFolder = (name: string) => path.join(machine.home, 'Exports', name);
  mkdirSync(inFolder(''));

  await lumarek.desktop.setPermissions({ notifications: false });
  await exportAndGiveUp(lumarek, await openEditor(lumarek, { videoPath: first }), inFolder('Demo.mp4'));
  const message = lumarek.desktop.expectDialog();
  killAll(machine.processes().filter(({ command }) => /export-helper.* run /.test(command)));
  assert.match((await message).text, /^Export failed\nDemo\.mp4: Native export helper exited/);
  await (await message).choose('OK');
  await lumarek.desktop.setPermissions({ notifications: true });

  // Continues the recording, which the dock must offer again because the export failed.
  const dock = await lumarek.window('/dock');
  await dock.waitFor({ text: 'A recording is waiting' });
  machine.keep('waiting.png', await lumarek.picture());
  const continued = await expectEditor(lumarek, () => dock.click({ role: 'button', name: 'Continue Editing' }));
  await exportAndGiveUp(lumarek, continued, inFolder('Demo.mp4'));

  // Opens the next recording during the export. Its editor must not show the export, which continues and announces its
  // end.
  copyFileSync(long, second);
  const next = await openEditor(lumarek, { videoPath: second });
  assert.ok(await readJob(lumarek), 'the export is still under way');
  const listBlockers = () => lumarek.desktop.state.power.saveBlockers;
  assert.deepEqual(listBlockers(), ['prevent-app-suspension']);
  const library = await openLibrary(lumarek);
  const isAnnounced = () => lumarek.desktop.state.notifications.some(({ body }) => body === 'Demo.mp4 is ready.');
  await until('the export to be announced', () => isAnnounced() || undefined, EXPORT_LIMIT_MS);
  assert.ok(existsSync(inFolder('Demo.mp4')), 'the video is whole');
  await lumarek.desktop.until('the system to be allowed to sleep', () => listBlockers().length === 0);
  await next.close();
  await next.click({ role: 'button', name: 'Discard' });
  await next.waitUntilClosed();
  // Waits for the video's picture in the library. The window was in front all the time, so only the end of the export
  // can make it reload.
  await library.waitFor({ css: '[data-scroll-area] [aria-label=Demo] img' });
  await until('the recording to go', () => !existsSync(first) || undefined);

  const [demo] = await library.request('dashboardReceiptsList');
  const watched = await expectEditor(lumarek, () => library.request('dashboardEditReceipt', demo!.id));
  await watched.close();
  await watched.waitUntilClosed();

  const withCamera = {
    videoPath: recordingPath(machine, 'face.mp4'),
    cameraPath: recordingPath(machine, 'camera.mp4'),
  };
  const camera = 'testsrc2=s=640x360:r=30:d=20,format=yuv420p';
  await runMediaTool('ffmpeg', '-f', 'lavfi', '-i', camera, '-preset', 'ultrafast', '-y', withCamera.cameraPath);
  copyFileSync(withCamera.cameraPath, withCamera.videoPath);
  await giveUpWhilePreparing(lumarek, withCamera, inFolder('Face.mp4'));
  await until('the video', () => existsSync(inFolder('Face.mp4')) || undefined, EXPORT_LIMIT_MS);
  const isGone = () => !Object.values(withCamera).some((file) => existsSync(file));
  await until('the recording and its camera to go', () => isGone() || undefined);
  const listConverted = () => readdirSync(path.join(machine.unsavedWork, 'lumarek-export-assets'));
  await until('the converted camera to go', () => !listConverted().some((name) => /camera/.test(name)) || undefined);

  // Exports another recording and quits. This ends the export, so the recording must be offered again.
  renameSync(long, second);
  await exportAndGiveUp(lumarek, await openEditor(lumarek, { videoPath: second }), inFolder('Cut.mp4'));
  await lumarek.quit();
  assert.equal(existsSync(inFolder('Cut.mp4')), false);
  lumarek = await machine.start();
  const nextDock = await lumarek.window('/dock');
  const offered = await until(
    'the recording',
    async () => (await nextDock.request('getEditorRecoveryStatus')) ?? undefined,
  );
  assert.deepEqual([offered.title, offered.isWaiting], ['sck-2', true]);
});
