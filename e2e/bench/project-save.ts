import { execFileSync } from 'node:child_process';
import { appendFileSync, rmSync } from 'node:fs';
import path from 'node:path';
import { median, report, timeMs } from '../support/bench';
import { EDITOR_ROOT } from '../support/editor-handle';
import { makeRecording } from '../support/editor-projects';
import { Machine } from '../support/machine';
import { openEditor } from '../support/open-editor';

const BOX_BYTES = 128 * 1024 * 1024;
const BOX_COUNT = 16;
const RUNS = 3;

const machine = await Machine.open('bench-project-save');
const lumarek = await machine.start();
const recording = await makeRecording(machine, 4);
const { videoPath } = recording;
// Players skip a box of this kind.
const box = Buffer.alloc(BOX_BYTES, 'free');
box.writeUInt32BE(BOX_BYTES);
for (let count = 0; count < BOX_COUNT; count++) appendFileSync(videoPath, box);
// A recording is written over minutes, and is on the disk when it ends.
execFileSync('sync', [videoPath]);
const editor = await openEditor(lumarek, recording);

async function timeSave(projectDir: string): Promise<number> {
  const dialog = lumarek.desktop.expectDialog();
  await editor.evaluate(`void (window.saving = ${EDITOR_ROOT}.session.saveAs())`);
  const chooser = await dialog;
  return timeMs(async () => {
    await chooser.choosePaths(projectDir);
    if ((await editor.evaluate('window.saving')) !== projectDir) throw new Error('The save has failed.');
  });
}

const bundle = (index: number) => path.join(machine.home, `${index}.lumarek`);
const copyPath = path.join(machine.home, 'copy.mp4');
const firstSaveMs = await timeSave(bundle(0));
const [copyMs, flushedCopyMs, saveAsMs]: [number[], number[], number[]] = [[], [], []];
for (let run = 1; run <= RUNS; run++) {
  copyMs.push(await timeMs(async () => execFileSync('cp', [videoPath, copyPath])));
  flushedCopyMs.push(copyMs.at(-1)! + (await timeMs(async () => execFileSync('sync', [copyPath]))));
  rmSync(copyPath);
  saveAsMs.push(await timeSave(bundle(run)));
  rmSync(bundle(run - 1), { recursive: true });
}
await machine.close();
report([
  { name: 'saving a 2 GB recording, to cp', ratio: firstSaveMs / median(copyMs), limit: 1.2 },
  // It has to copy the video, and says "saved" only when that is on the disk.
  { name: 'Save As of its project, to cp and sync', ratio: median(saveAsMs) / median(flushedCopyMs), limit: 1.2 },
]);
