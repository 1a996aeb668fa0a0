/*
 * Opens damaged projects and unusable videos in an editor that already has good work, and expects
 * a message for each. The saved project `Good.lumarek` is the reference: `openSpoiled` copies it
 * to `Bad.lumarek`, damages the copy and opens it. Later saves are compared with `saved`, which
 * shows that the failures changed nothing and that rejected parts were left out. The steps run in
 * order in one editor, up to the last one, which opens a separate editor.
 */
import assert from 'node:assert/strict';
import { once } from 'node:events';
import { copyFileSync, cpSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import path from 'node:path';
import { projectFolder } from '../../stand-ins/project-folder';
import {
  chooseFromMenu,
  choosingPath,
  dismissMessage,
  dropFile,
  makeRecording,
  readProjectFile,
  save,
  saveAs,
  untilBlocks,
} from '../support/editor-projects';
import { openEditor } from '../support/open-editor';
import { untilFrameShows } from '../support/preview';
import { scenario } from '../support/scenario';

const MISSING = 'One or more project assets are missing or unreadable.';
const NO_PICTURE = "The image overlay at 0:00 can't be found on the disk any more.";
const NO_VIDEO = "The video's format can't be opened.";

/** Checks that every problem with a project or video is reported, and that the open work doesn't change. */
await scenario('bad-projects', async (machine) => {
  const inHome = (name: string) => path.join(machine.home, name);
  const [lumarek, recording] = await Promise.all([machine.start(), makeRecording(machine, 2)]);
  const editor = await openEditor(lumarek, { ...recording, hasMicAudio: false });
  const [good, bad, privateVideo] = [inHome('Good.lumarek'), inHome('Bad.lumarek'), inHome('private.mp4')];
  // A playable video outside the project, so a refusal must come from where the path leads and not
  // from the content.
  copyFileSync(recording.videoPath, privateVideo);
  // Content of the untouched project, against which the later saves are compared.
  const saved = await saveAs(lumarek, editor, good);
  const file = readProjectFile(good);
  const videoInBad = path.join(bad, 'assets', file.videoSourceFilenames[0]);
  const writeText = (text: string) => writeFileSync(path.join(bad, 'project.json'), text);
  // Replaces whole top-level fields of the good project and keeps the rest.
  const write = (changes: object) => writeText(JSON.stringify({ ...readProjectFile(good), ...changes }));
  // Starts from a fresh copy each time, so that one kind of damage doesn't carry over to the next.
  // The damage is done before the project is chosen in the dialog.
  async function openSpoiled(spoil: () => void): Promise<void> {
    rmSync(bad, { recursive: true, force: true });
    cpSync(good, bad, { recursive: true });
    spoil();
    await choosingPath(lumarek, bad, () => chooseFromMenu(editor, 'File', 'Open Project'));
  }

  /** Saves the project, which is a copy, and returns its content with the original's id and name. */
  async function saveBad() {
    // A copy must get its own id and take its name from the folder. After checking this, the two
    // fields are set back, so that the result can be compared with `saved` as a whole.
    const { projectId, projectName, ...content } = await save(editor, bad);
    assert.deepEqual([projectId === saved.projectId, projectName], [false, 'Bad']);
    return { ...content, projectId: saved.projectId, projectName: saved.projectName };
  }

  // The first case cuts the JSON off after 200 characters, so it can't be parsed. The path
  // `../../private.mp4` leads from `Bad.lumarek/assets` up to the home folder, where the private
  // video really exists.
  const cases: [message: string, spoil: () => void][] = [
    ['This project file is corrupted or unreadable.', () => writeText(JSON.stringify(file).slice(0, 200))],
    ['Unsupported project version', () => write({ version: 2 })],
    [MISSING, () => write({ videoSegments: 'none' })],
    [MISSING, () => rmSync(videoInBad)],
    [MISSING, () => writeFileSync(videoInBad, 'no video')],
    [MISSING, () => write({ videoSourceFilenames: ['../../private.mp4'] })],
    [
      MISSING,
      () => {
        // Keeps the expected file name but makes it a link, so the name alone looks right while
        // the content lies outside the project.
        rmSync(videoInBad);
        symlinkSync(privateVideo, videoInBad);
      },
    ],
  ];
  for (const [message, spoil] of cases) {
    await openSpoiled(spoil);
    await dismissMessage(editor, message);
  }
  // Uses the folder that the last case left behind, now without its project file.
  rmSync(path.join(bad, 'project.json'));
  // Starts listening before the folder is opened, so that the dialog can't appear unnoticed.
  const notice = lumarek.desktop.expectDialog();
  await lumarek.desktop.call('openFile', bad);
  assert.match((await notice).text, /^"Bad\.lumarek" holds no project\.\nIf it is still being copied/);
  await (await notice).choose('OK');

  const letter = inHome('letter.mp4');
  // Has the ending of a video but plain text as content, so the failure comes from reading it.
  writeFileSync(letter, 'Dear reader');
  await dropFile(lumarek, editor, letter);
  await editor.waitFor({ text: NO_VIDEO });
  machine.keep('no-video.png', await editor.picture());
  await dismissMessage(editor, NO_VIDEO);
  await untilFrameShows(editor, { frame: 0 });
  // The first frame is still shown and a save gives the same content as at the start, so none of
  // the failures above touched the open work.
  assert.deepEqual(await save(editor, good), saved);

  // Adds paths that lead out of the project, which must be neither loaded nor saved. This web server records any
  // visits.
  const visits: unknown[] = [];
  // `push` returns the new length, so one expression records the visit and provides the response.
  const site = createServer(({ url }, response) => response.end(String(visits.push(url))));
  // Port 0 lets the system choose a free port, which is known only once the server is listening.
  await once(site.listen(0, '127.0.0.1'), 'listening');
  const src = `http://127.0.0.1:${(site.address() as AddressInfo).port}/spy.png`;
  const span = { startTime: 0, endTime: 1 };
  await openSpoiled(() =>
    write({
      imageOverlays: [{ id: 'spy', src, ...span, x: 0, y: 0, width: 0.2, height: 0.2 }],
      voiceoverSegments: [{ id: 'thief', audioUrl: `lumarek-file://${recording.videoPath}`, ...span }],
    }),
  );
  await dismissMessage(editor, 'Part of this project is missing');
  // The video itself is intact, so the rest of the project must open despite the message.
  await untilBlocks(editor, 'Video segment', 1);
  // The list of visits is compared after the save has finished, so a request made while saving
  // would be noticed too.
  assert.deepEqual([await saveBad(), visits], [saved, []]);

  // Deletes a picture while its project is open. The save must report this and continue without the picture.
  const picture = path.join(bad, 'assets/logo.png');
  // The copy of the project exists before this runs, so its assets folder can take the picture.
  await openSpoiled(() => {
    copyFileSync(path.join(projectFolder(), 'src/pages/public/balance-tooltip.png'), picture);
    write({
      imageOverlays: [{ id: 'logo', src: 'logo.png', ...span, x: 0.4, y: 0.4, width: 0.2, height: 0.2 }],
      imageOverlayFilenames: { logo: 'logo.png' },
    });
  });
  // Selects the overlay, which Backspace removes below. It also ensures that the project is open
  // before the picture is deleted.
  await editor.click({ role: 'button', name: 'Image overlay' });
  rmSync(picture);
  await chooseFromMenu(editor, 'File', 'Save Project');
  await editor.waitFor({ text: NO_PICTURE });
  machine.keep('missing-picture.png', await editor.picture());
  await dismissMessage(editor, NO_PICTURE);
  await editor.press('Backspace');
  await editor.waitUntilGone({ role: 'button', name: 'Image overlay' });
  // With the overlay gone, the save succeeds again and matches the project without any picture.
  assert.deepEqual(await saveBad(), saved);

  // Opens an unreadable recording. The editor must close with the message, so that the dock can offer the recording
  // again later.
  const unreadable = await openEditor(lumarek, { videoPath: letter });
  await unreadable.waitFor({ text: NO_VIDEO });
  await unreadable.click({ role: 'button', name: 'Dismiss' });
  await unreadable.waitUntilClosed();
});
