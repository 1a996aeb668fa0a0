/*
 * Quits twice while a recording runs and a screenshot editor holds unsaved work. The first quit is
 * refused in the editor, and the application must carry on as before; the second is accepted, and
 * the process must end in good order. The run marker on disk and the length of the video are then
 * compared with what happened, and a new start must offer the recording.
 */
import assert from 'node:assert/strict';
import { readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { until } from '../../stand-ins/desktop/remote/deadline';
import { playVideo } from '../../stand-ins/video';
import { DockRecorder } from '../support/dock-recorder';
import { scenario } from '../support/scenario';
import { ScreenshotEditor } from '../support/screenshot-editor';

const RECORDING_MS = 1500;

/** A person quits during a recording. It continues if an editor stays open, or else it ends and is kept. */
await scenario('quit', async (machine) => {
  const lumarek = await machine.start();
  const dock = await lumarek.window('/dock');
  await dock.waitUntilShown();
  machine.keep('desktop.png', await lumarek.picture());

  // Reads the file anew on each call, since the same marker is checked while the application runs
  // and after it has ended.
  const runMarker = () => JSON.parse(readFileSync(path.join(machine.userData, 'crash-reports/v1/run.json'), 'utf8'));
  assert.equal(runMarker().cleanExit, false);

  // Makes the editor ask before its capture is lost; the rest of the scenario relies on that
  // question.
  await dock.request('updateAppPreferences', { askBeforeClosingUnsavedCaptures: true });
  const screenshotEditor = (await ScreenshotEditor.take(lumarek, { x: 0, y: 0, width: 200, height: 100 })).editor;
  const editor = screenshotEditor.window;
  const quit = () => lumarek.desktop.menu('Lumarek Dev', 'Quit Lumarek Dev');

  const video = await new DockRecorder(dock).start({ type: 'display', displayId: 1, fps: 30, resolution: '720p' });
  const startedAtMs = Date.now();
  const saving = lumarek.desktop.expectDialog();
  await screenshotEditor.menu('File', 'Save Project');
  // The save dialog is only awaited and gets no answer, so the first quit comes while it is still
  // pending.
  await saving;
  await lumarek.desktop.call('minimizeWindow', editor.id);
  await quit();
  // The editor was minimized just before, and a question in a hidden window could not be answered.
  await lumarek.desktop.until('the question to be in view', () => !editor.record.isMinimized);
  await editor.click({ role: 'button', name: 'Keep Editing' });
  const projects = readdirSync(machine.home, { recursive: true, encoding: 'utf8' }).filter((name) =>
    name.endsWith('.lumarek'),
  );
  assert.deepEqual(projects, [], 'nobody has chosen where to save');
  await lumarek.desktop.until('the shortcuts to be back', () => lumarek.desktop.state.shortcuts.length > 0);
  await sleep(RECORDING_MS);
  // Measured before the second quit, so it covers only time in which the recording had to be
  // running. The tenth that may be missing allows for a slow start: after 3 s, the video must be
  // longer than 2.7 s.
  const recordedSeconds = (Date.now() - startedAtMs) / 1000;
  await quit();
  await editor.waitFor({ role: 'button', name: 'Discard' });
  // The application may end before it confirms the click.
  void editor.click({ role: 'button', name: 'Discard' }).catch(() => {});
  await lumarek.ended;
  assert.equal(lumarek.exitCode, 0);
  assert.equal(runMarker().cleanExit, true);
  await until('every process to end', () => machine.processes().length === 0 || undefined);
  const { seconds } = await playVideo(video);
  assert.ok(seconds > 0.9 * recordedSeconds, `Only ${seconds} s were recorded until the quit.`);

  const next = await machine.start();
  await (await next.window('/dock')).waitFor({ text: 'A recording is waiting' });
  machine.keep('waiting.png', await next.picture());
});
