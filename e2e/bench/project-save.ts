import { execFileSync } from 'node:child_process';
import { appendFileSync, rmSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { RemoteWindow } from '../../stand-ins/desktop/remote/remote-window';
import { median, report, takeMemory, timeMs } from '../support/bench';
import { EDITOR_ROOT } from '../support/editor-handle';
import { makeRecording } from '../support/editor-projects';
import { Machine } from '../support/machine';
import { openEditor, recordingPath } from '../support/open-editor';

const BOX_BYTES = 128 * 1024 * 1024;
const BOX_COUNT = 16;
const MEMORY_BYTES = 1.2 * BOX_BYTES * BOX_COUNT;
const RUNS = 3;
/** Time in which a newly opened editor reads its video and background. */
const LOADING_MS = 3_000;

const machine = await Machine.open('bench-project-save');
const lumarek = await machine.start();
const recording = await makeRecording(machine, 4);
const { videoPath } = recording;
// Enlarges the video with MP4 boxes of the type "free", which players ignore.
const box = Buffer.alloc(BOX_BYTES, 'free');
box.writeUInt32BE(BOX_BYTES);
for (let count = 0; count < BOX_COUNT; count++) appendFileSync(videoPath, box);
// Flushes the video, because a real recording is already on the disk when it ends.
execFileSync('sync', [videoPath]);

async function timeSave(editor: RemoteWindow, projectDir: string): Promise<number> {
  const dialog = lumarek.desktop.expectDialog();
  await editor.evaluate(`void (window.saving = ${EDITOR_ROOT}.session.saveAs())`);
  const chooser = await dialog;
  return timeMs(async () => {
    await chooser.choosePaths(projectDir);
    if ((await editor.evaluate('window.saving')) !== projectDir) throw new Error('The save has failed.');
  });
}

const bundles = ['first', 'second'].map((name) => path.join(machine.home, `${name}.lumarek`)) as [string, string];
const [copyMs, flushedCopyMs, firstSaveMs, saveAsMs]: [number[], number[], number[], number[]] = [[], [], [], []];
for (let run = 1; run <= RUNS; run++) {
  const copyPath = recordingPath(machine, `copy-${run}.mp4`);
  takeMemory(MEMORY_BYTES);
  copyMs.push(await timeMs(async () => execFileSync('cp', [videoPath, copyPath])));
  flushedCopyMs.push(copyMs.at(-1)! + (await timeMs(async () => execFileSync('sync', [copyPath]))));
  const editor = await openEditor(lumarek, { ...recording, videoPath: copyPath });
  await wait(LOADING_MS);
  firstSaveMs.push(await timeSave(editor, bundles[0]));
  takeMemory(MEMORY_BYTES);
  saveAsMs.push(await timeSave(editor, bundles[1]));
  await editor.close();
  await editor.waitUntilClosed();
  for (const bundle of bundles) rmSync(bundle, { recursive: true });
}
await machine.close();
report([
  { name: 'saving a 2 GB recording, to cp', ratio: median(firstSaveMs) / median(copyMs), limit: 1.2 },
  // Compares with a copy that is flushed to the disk, because "Save As" only reports success when its own copy of the
  // video is there.
  { name: 'Save As of its project, to cp and sync', ratio: median(saveAsMs) / median(flushedCopyMs), limit: 1.2 },
]);
