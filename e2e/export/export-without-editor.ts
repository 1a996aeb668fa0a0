import assert from 'node:assert/strict';
import { existsSync, mkdirSync } from 'node:fs';
import path from 'node:path';
import { until } from '../../stand-ins/desktop/remote/deadline';
import { runMediaTool } from '../support/export/export-helper';
import { openEditor, recordingPath } from '../support/open-editor';
import { scenario } from '../support/scenario';

const EXPORT_LIMIT_MS = 120_000;

/** A person starts an export and gives the recording up: it goes with its editor, but not before the video is made. */
await scenario('export-without-editor', async (machine) => {
  const lumarek = await machine.start();
  const videoPath = recordingPath(machine, 'screen.mp4');
  // Noise makes the file larger than what an engine holds of it in memory.
  const picture = 'testsrc2=s=640x360:r=30:d=12,noise=alls=80:allf=t,format=yuv420p';
  await runMediaTool('ffmpeg', '-f', 'lavfi', '-i', picture, '-crf', '18', '-preset', 'ultrafast', '-y', videoPath);
  const file = path.join(machine.home, 'Exports', 'Demo.mp4');
  mkdirSync(path.dirname(file));

  const editor = await openEditor(lumarek, { videoPath });
  const dialog = lumarek.desktop.expectDialog();
  await editor.click({ css: '[data-export-trigger] > button:first-child' });
  await (await dialog).choosePaths(file);
  const dock = await lumarek.window('/dock');
  const readJob = async () => (await dock.request('listExportJobs'))[0];
  await until('frames', async () => (await readJob())?.framesEncoded, EXPORT_LIMIT_MS);
  await editor.close();
  await editor.click({ role: 'button', name: 'Discard' });
  await editor.waitUntilClosed();
  await until('the export to end', async () => (await readJob()) === undefined || undefined, EXPORT_LIMIT_MS);
  assert.ok(existsSync(file), 'the video is whole');
  await until('the recording to go', () => !existsSync(videoPath) || undefined);
});
