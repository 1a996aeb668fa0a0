/*
 * Crashes the page of an open screenshot editor through the application's menu while the dock and
 * the library are also open. The dialogs are answered as they come, then both remaining pages must
 * still answer a request, and finally the crash report is saved to disk and read back. The steps
 * build on each other: the report can only be asked for after the crash, and the dock is the page
 * that asks.
 */
import assert from 'node:assert/strict';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { gunzipSync } from 'node:zlib';
import { until } from '../../stand-ins/desktop/remote/deadline';
import { scenario } from '../support/scenario';
import { ScreenshotEditor, untilCheckpointHas } from '../support/screenshot-editor';

/** Kills one page's process. Its window must close, all others must work on, and a crash report must be available. */
await scenario('crash', async (machine) => {
  const lumarek = await machine.start();
  const { desktop } = lumarek;
  const dock = await lumarek.window('/dock');
  await dock.waitUntilShown();
  const project = path.join(machine.home, 'Walk.lumarek');
  mkdirSync(project);
  writeFileSync(path.join(project, 'screenshot.png'), await lumarek.picture());
  await desktop.call('openFile', project);
  const { window: editor } = await ScreenshotEditor.find(lumarek);
  await untilCheckpointHas(machine, 0);
  await desktop.statusMenu('Dashboard');
  const library = await lumarek.window('/library');
  await library.waitUntilShown();

  // Both dialogs are registered before the menu is used, so that neither can appear unnoticed. The
  // first promise takes the question before the crash, the second the prompt that follows it.
  const question = desktop.expectDialog();
  const recoveryPrompt = desktop.expectDialog();
  await desktop.menu('View', 'Test Crash', 'Active Editor Renderer');
  await (await question).choose('Crash Editor');
  await editor.waitUntilClosed();
  await (await recoveryPrompt).choose('Cancel');
  for (const page of [dock, library]) assert.equal(await page.request('getAppVersion'), '1.0.0');
  assert.equal(library.record.isShown, true);

  // The person saves the report, which must have the content stored on disk.
  await until('the report', async () => (await dock.request('getCrashReportStatus')).available || undefined);
  const offer = desktop.expectDialog();
  const chooser = desktop.expectDialog();
  // Not awaited yet, because the code that answers its two dialogs comes after it.
  const isDone = dock.request('openCrashReport');
  await (await offer).choose('Save Copy…');
  const copy = path.join(machine.home, 'report.json.gz');
  await (await chooser).choosePaths(copy);
  assert.equal(await isDone, true);
  const report = JSON.parse(gunzipSync(readFileSync(copy)).toString());
  assert.equal(report.crash.editorKind, 'capture');
  assert.equal(report.minidump.included, true);
  machine.keep('report.json', JSON.stringify(report, null, 2));
  machine.keep('desktop.png', await lumarek.picture());
});
