/*
 * Opens and closes the video editor and the screenshot editor many times and compares the
 * application's memory, open files and processes before and after. `openBothEditors` does one
 * round and counts it in the shared `round`, which names the files and marks the first export.
 * Warm-up rounds come before the first reading, and both readings are taken after the same rest.
 */
import { copyFileSync, readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { until } from '../../stand-ins/desktop/remote/deadline';
import { report } from '../support/bench';
import { EDITOR_ROOT } from '../support/editor-handle';
import { choosingPath, makeRecording } from '../support/editor-projects';
import { Machine } from '../support/machine';
import { openEditor, recordingPath } from '../support/open-editor';
import { untilFrameShows } from '../support/preview';
import { ScreenshotEditor } from '../support/screenshot-editor';
import { button, untilShown } from '../support/transcripts';

const OPENINGS = 20;
const EXPORTS = 10;
/** Number of rounds that aren't measured: first uses load code and fill caches, which isn't a leak. */
const WARM_UP_ROUNDS = 2;
/** Time for idle processes to end and for garbage collection. */
const REST_MS = 25_000;

const machine = await Machine.open('bench-leaks');
const lumarek = await machine.start();
const { videoPath } = await makeRecording(machine, 1);
let round = 0;

async function openBothEditors(exports: boolean): Promise<void> {
  round += 1;
  // With a copy for each round, each opening starts with a video that no earlier round has used.
  const copy = recordingPath(machine, `take-${round}.mp4`);
  copyFileSync(videoPath, copy);
  const editor = await openEditor(lumarek, { videoPath: copy, hasMicAudio: true, recordingResolution: '720p' });
  await untilFrameShows(editor, { frame: 0 });
  // Waits for the desktop's wallpaper. If it arrived during an export, the project would have an unexported change.
  const readWallpaper = () =>
    editor.evaluate(`${EDITOR_ROOT}.editor.getDocument().settings.background.wallpaperUploadUrl`);
  await until("the desktop's wallpaper", readWallpaper);
  if (exports) {
    const file = path.join(machine.home, `export-${round}.mp4`);
    await choosingPath(lumarek, file, () => editor.click({ css: '[data-export-trigger] > button:first-child' }));
    // The question with "No thanks" is expected at the first export alone. Round 1 is a warm-up
    // round that exports, so the question is out of the way before anything is measured.
    if (round === 1) {
      await untilShown(editor, button('No thanks'));
      await editor.click(button('No thanks'));
    }
    await untilShown(editor, button('Open in Finder'));
    await editor.close();
  } else {
    await editor.close();
    // Without an export, closing asks what to do with the recording, and the window stays until
    // that is answered.
    await editor.click(button('Discard'));
  }
  await editor.waitUntilClosed();

  const { window } = (await ScreenshotEditor.take(lumarek, { x: 0, y: 0, width: 800, height: 500 })).editor;
  await window.close();
  await window.waitUntilClosed();
}

async function measureAtRest() {
  await wait(REST_MS);
  const total = { memoryKb: 0, openFiles: 0, processes: 0 };
  for (const { pid } of machine.processes()) {
    // `RssAnon` is in kB and leaves out file-backed pages, such as shared program code. A process
    // without that line counts as 0.
    total.memoryKb += Number(/^RssAnon:\s*(\d+)/m.exec(readFileSync(`/proc/${pid}/status`, 'utf8'))?.[1] ?? 0);
    total.openFiles += readdirSync(`/proc/${pid}/fd`).length;
    total.processes += 1;
  }
  return total;
}

for (let index = 0; index < WARM_UP_ROUNDS; index++) await openBothEditors(true);
const before = await measureAtRest();
// The first 10 rounds export, the other 10 discard their recording.
for (let index = 0; index < OPENINGS; index++) await openBothEditors(index < EXPORTS);
const after = await measureAtRest();
await machine.close();

const name = (what: string) => `${what} after ${OPENINGS} openings of each editor and ${EXPORTS} exports, to before`;
// A limit of 1 for processes allows not even one more than before, while memory may grow by 15%.
report([
  { name: name('memory'), ratio: after.memoryKb / before.memoryKb, limit: 1.15 },
  { name: name('open files'), ratio: after.openFiles / before.openFiles, limit: 1.05 },
  { name: name('processes'), ratio: after.processes / before.processes, limit: 1 },
]);
