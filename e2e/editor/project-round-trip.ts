import assert from 'node:assert/strict';
import { copyFileSync, existsSync, mkdirSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import sharp from 'sharp';
import { until } from '../../stand-ins/desktop/remote/deadline';
import {
  chooseFromMenu,
  choosingPath,
  digestOf,
  dropFile,
  makeRecording,
  readBundle,
  readProjectFile,
  save,
  saveAs,
  untilBlocks,
} from '../support/editor-projects';
import { makeNumberedVideo } from '../support/numbered-video';
import { expectEditor, openEditor, recordingPath, untilLoaded } from '../support/open-editor';
import { untilFrameShows } from '../support/preview';
import { scenario } from '../support/scenario';
import { openLibrary } from '../support/shares';

const WALLPAPER = { r: 250, g: 0, b: 250 };

/** Adds a wallpaper, a picture and a voiceover to a saved project, as if on another day. */
async function addAssets(projectDir: string, soundPath: string): Promise<void> {
  const [wallpaperFilename, src, audioUrl] = ['wallpaper.png', 'logo.png', 'voice.mp4'].map(
    (name) => `g-00000000-000-${name}`,
  ) as [string, string, string];
  const paint = (name: string, background: object) =>
    sharp({ create: { width: 64, height: 36, channels: 3, background } }).toFile(path.join(projectDir, 'assets', name));
  await Promise.all([paint(wallpaperFilename, WALLPAPER), paint(src, { r: 0, g: 250, b: 0 })]);
  copyFileSync(soundPath, path.join(projectDir, 'assets', audioUrl));
  const file = readProjectFile(projectDir);
  Object.assign(file.settings.background, { wallpaperUploadUrl: wallpaperFilename, wallpaperUploadSource: 'custom' });
  Object.assign(file, {
    wallpaperFilename,
    imageOverlays: [{ id: 'logo', src, startTime: 0, endTime: 1, x: 0, y: 0, width: 0.2, height: 0.2 }],
    imageOverlayFilenames: { logo: src },
    voiceoverSegments: [{ id: 'voice', audioUrl, startTime: 1, endTime: 2 }],
    voiceoverFilenames: [audioUrl],
  });
  writeFileSync(path.join(projectDir, 'project.json'), JSON.stringify(file));
}

/**
 * Returns the project's content without waveforms, which are added when they are ready, and without id and name, which
 * each Save As changes.
 */
const contentOf = (bundle: object) => ({
  ...bundle,
  projectId: null,
  projectName: null,
  audioWaveformFilenames: null,
  voiceoverWaveformFilenames: null,
});

await scenario('project-round-trip', async (machine) => {
  const inHome = (name: string) => path.join(machine.home, name);
  const [lumarek, recording, cameraPath, ownVideo] = await Promise.all([
    machine.start(),
    makeRecording(machine, 4),
    makeNumberedVideo(recordingPath(machine, 'camera.mp4'), { seconds: 4, source: 3, width: 320, height: 180 }),
    makeNumberedVideo(inHome('My video.mp4'), { seconds: 2, source: 1, width: 640, height: 360 }),
  ]);
  const digests = [recording.videoPath, cameraPath].map(digestOf);

  // Saves a recording as a project, edits it, saves again, and uses Save As.
  const [walk, copy] = [inHome('Walk.lumarek'), inHome('Copy.lumarek')];
  let editor = await openEditor(lumarek, { ...recording, cameraPath });
  const first = await saveAs(lumarek, editor, walk, 'Save Project');
  assert.deepEqual([...first.videoSourceFilenames, first.cameraVideoFilename], digests);
  await editor.press('ArrowRight');
  await chooseFromMenu(editor, 'Edit', 'Add Block');
  await untilBlocks(editor, 'Title card', 1);
  const second = await save(editor, walk);
  assert.deepEqual([second.videoSegments.length, second.fillerBlocks.length], [2, 1]);
  await saveAs(lumarek, editor, copy);
  // Renames the first project, which is possible because no editor uses it any more.
  const library = await openLibrary(lumarek);
  const renaming = await library.request('dashboardRenameProject', walk, 'First walk');
  assert.ok(renaming.ok, JSON.stringify(renaming));
  await library.close();

  // Deletes the open project. The recording still exists, so the project can be saved again.
  rmSync(copy, { recursive: true });
  const copied = await saveAs(lumarek, editor, copy);
  assert.deepEqual([contentOf(copied), copied.projectName], [contentOf(second), 'Copy']);
  assert.notEqual(copied.projectId, second.projectId);

  // A saved recording closes without a question, and its temporary files are deleted.
  await editor.close();
  await editor.waitUntilClosed();
  await until('the temporary recording to go', () => !existsSync(recording.videoPath) || undefined);

  // Opens a project from the dock. Its folder's name has characters that must be encoded in URLs.
  const moved = inHome('50% of #1?/Is it #2? 100% \\ Walk.lumarek');
  mkdirSync(path.dirname(moved));
  renameSync(copy, moved);
  await addAssets(moved, ownVideo);
  const laid = readBundle(moved);
  const dock = await lumarek.window('/dock');
  await dock.waitUntilShown();
  await dock.click({ role: 'button', name: 'Capture' });
  await dock.click({ role: 'button', name: 'Options' });
  editor = await expectEditor(lumarek, () =>
    choosingPath(lumarek, moved, () => dock.click({ role: 'menuitem', name: 'Open Project' })),
  );
  await until('the wallpaper', async () => {
    const { data } = await sharp(await editor.picture())
      .removeAlpha()
      .raw()
      .toBuffer({ resolveWithObject: true });
    return data.includes(Buffer.from(Object.values(WALLPAPER))) || undefined;
  });
  await untilBlocks(editor, 'Voiceover', 1);
  machine.keep('reopened.png', await editor.picture());
  // Saves the project twice, because the second save reads the result of the first.
  for (let count = 0; count < 2; count++) {
    const { projectId, projectName, ...saved } = await save(editor, moved);
    assert.deepEqual(contentOf(saved), contentOf(laid));
    assert.deepEqual([projectId, projectName], [copied.projectId, path.parse(moved).name]);
  }

  // Replaces the background and saves, which removes the old one from the project. Undo must still have it.
  await editor.click({ role: 'button', name: 'Mac' });
  await editor.click({ role: 'button', name: 'Wallpaper 1' });
  assert.equal((await save(editor, moved)).wallpaperFilename, null);
  await editor.click({ role: 'button', name: 'Custom' });
  assert.deepEqual(contentOf(await save(editor, moved)), contentOf(laid));

  // Imports another project as a clip. Its original folder must not be needed any more.
  await editor.click({ role: 'button', name: 'Add new asset' });
  await choosingPath(lumarek, renaming.project.path, () => editor.click({ role: 'button', name: 'Video Clip' }));
  await untilBlocks(editor, 'Video segment', 4);
  const joined = await save(editor, moved);
  assert.deepEqual(joined.videoSourceFilenames, [digests[0], digests[0]]);
  rmSync(renaming.project.path, { recursive: true });
  await lumarek.quit();

  // Opens the project from the command line.
  const next = await machine.start({ arguments: [moved] });
  editor = await next.window('/');
  await untilLoaded(editor);
  await untilBlocks(editor, 'Title card', 2);
  assert.deepEqual(contentOf(await saveAs(next, editor, copy)), contentOf(joined));

  // Drops a video on an editor with unsaved work. The work may be replaced only after a confirmation.
  await chooseFromMenu(editor, 'Edit', 'Add Block');
  await dropFile(next, editor, ownVideo);
  await editor.waitFor({ role: 'button', name: 'Keep Editing' });
  const { x, y } = editor.record.bounds;
  await next.desktop.click({ x: x + 20, y: y + 200 }, { window: editor });
  await editor.press('Backspace');
  await editor.click({ role: 'button', name: 'Keep Editing' });
  await untilBlocks(editor, 'Title card', 3);
  await dropFile(next, editor, ownVideo);
  await editor.click({ role: 'button', name: 'Discard' });
  await untilFrameShows(editor, { source: 1, frame: 0 });
  const video = await saveAs(next, editor, inHome('Video.lumarek'), 'Save Project');
  assert.deepEqual([video.videoSourceFilenames, video.fillerBlocks], [[digestOf(ownVideo)], []]);
  assert.equal(video.hasRecordedAudio, true, 'it can be heard');
  assert.deepEqual(contentOf(readBundle(copy)), contentOf(joined));

  // Types a number without leaving the field, which counts as unsaved work, too.
  await editor.fill({ role: 'spinbutton', name: 'Padding' }, '7');
  await editor.close();
  await editor.click({ role: 'button', name: 'Keep Editing' });
  assert.equal((await save(editor, inHome('Video.lumarek'))).settings.video.padding, 7);
});
