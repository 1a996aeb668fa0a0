/*
 * Runs the application on a small disk that is filled, freed and then joined by a read-only one.
 * The main function goes through these states in order, with a restart while the disk is full, and
 * hands the editor opened in that state to the function that crashes it. Results are checked both
 * in the application's answers and in the files on the disk.
 */
import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { mkdirSync, readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { until } from '../../stand-ins/desktop/remote/deadline';
import type { RemoteWindow } from '../../stand-ins/desktop/remote/remote-window';
import { chooseFromMenu, untilBlocks } from '../support/editor-projects';
import type { Lumarek, Machine } from '../support/machine';
import { makeNumberedVideo } from '../support/numbered-video';
import { expectEditor, openEditor, recordingPath } from '../support/open-editor';
import { scenario } from '../support/scenario';
import { fillDisk, onSmallDisk, takeOwnMounts } from '../support/small-disk';

/** Crashes an editor that was opened while the disk was full. Edits made after space was freed must be recoverable. */
async function loseEditor(machine: Machine, lumarek: Lumarek, editor: RemoteWindow): Promise<void> {
  await chooseFromMenu(editor, 'Edit', 'Add Block');
  await untilBlocks(editor, 'Title card', 1);
  // Only edits that have reached the disk can be recovered, so the crash has to wait until the
  // block is in the session's file.
  const sessions = path.join(machine.userData, 'editor-recovery', 'v1');
  await until('the edit to be kept', () => {
    const [session = ''] = readdirSync(sessions);
    return JSON.parse(readFileSync(path.join(sessions, session, 'current.json'), 'utf8')).state.fillerBlocks[0];
  });
  // Waits for the question from before the crash, and answers it only when the helper is ready for
  // the new editor.
  const prompt = lumarek.desktop.expectDialog();
  await editor.crash();
  const continued = await expectEditor(lumarek, async () => (await prompt).choose('Continue Editing'));
  await untilBlocks(continued, 'Title card', 1);
}

/**
 * Needs the machine's home on the small disk, because filling that disk is what makes the writes
 * fail.
 */
async function workOnFullDisk(machine: Machine): Promise<void> {
  const videoPath = recordingPath(machine, 'screen.mp4');
  await makeNumberedVideo(videoPath, { seconds: 2, width: 320, height: 180 });
  let lumarek = await machine.start();
  let dock = await lumarek.window('/dock');
  await dock.waitUntilShown();
  await dock.request('updateAppPreferences', { loopPlayback: true });
  const preferences = path.join(machine.userData, 'preferences.json');
  // Kept to show that a failed write leaves the old preferences untouched, rather than an empty or
  // half-written file.
  const before = readFileSync(preferences, 'utf8');

  const free = fillDisk(machine.home);
  await assert.rejects(dock.request('updateAppPreferences', { loopPlayback: false }), /no space left/i);
  // Unlike the preferences, a failed screenshot is not a rejected request but an answer with `ok`
  // false and a message. It must not leave a partial file on the desktop either.
  const shot = await dock.request('captureTake', { mode: 'full-screen' });
  assert.ok(!shot.ok && /space/i.test(shot.error), JSON.stringify(shot));
  assert.deepEqual(readdirSync(path.join(machine.home, 'Desktop')), []);
  assert.equal(readFileSync(preferences, 'utf8'), before);
  machine.keep('full.png', await lumarek.picture());
  await lumarek.quit();

  // The disk is still full here, so this start must manage without space and still read the old
  // preference.
  lumarek = await machine.start();
  dock = await lumarek.window('/dock');
  await dock.waitUntilShown();
  assert.equal((await dock.request('getAppPreferences')).loopPlayback, true);
  const editor = await openEditor(lumarek, { videoPath });
  // Freed only after the editor has opened, so that the editor must begin to keep its edits
  // without being reopened.
  free();
  assert.equal((await dock.request('captureTake', { mode: 'full-screen' })).ok, true);
  await loseEditor(machine, lumarek, editor);

  const captureFolder = path.join(machine.home, 'Archive');
  mkdirSync(captureFolder);
  // Nothing can be written to this folder, whatever space there is, so the screenshot must go
  // elsewhere and report where.
  execFileSync('mount', ['-t', 'tmpfs', '-o', 'ro', 'tmpfs', captureFolder]);
  await dock.request('updateAppPreferences', { captureFolder });
  const fromReadOnlyDisk = await dock.request('captureTake', { mode: 'full-screen' });
  assert.ok(fromReadOnlyDisk.ok, JSON.stringify(fromReadOnlyDisk));
  assert.equal(fromReadOnlyDisk.dir, path.join(machine.home, 'Desktop'));
}

// Has to be done before the scenario, which mounts file systems of its own.
await takeOwnMounts();
/**
 * Checks that a full disk is reported and loses nothing, that work continues once there is space, and that screenshots
 * for a read-only disk go to the desktop.
 */
await scenario('full-disk', (machine) => onSmallDisk(machine.home, 16, () => workOnFullDisk(machine)));
