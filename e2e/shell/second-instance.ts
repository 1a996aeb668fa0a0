import assert from 'node:assert/strict';
import { mkdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import type { Lumarek } from '../support/machine';
import { scenario } from '../support/scenario';

/** Waits until the dock is hidden, since it would take the Escape key from the editor's dialogs. */
async function untilEditorHasEscape(lumarek: Lumarek): Promise<void> {
  const { desktop } = lumarek;
  const dock = await lumarek.window('/dock');
  await desktop.until(
    'the dock to make way',
    () => !dock.record.isShown && !desktop.state.shortcuts.includes('Escape'),
  );
}

/** Checks that starting the program again only notifies the running application, and leaves no files. */
await scenario('second-instance', async (machine) => {
  const lumarek = await machine.start();
  await (await lumarek.window('/dock')).waitUntilShown();

  const project = path.join(machine.home, 'Walk.lumarek');
  mkdirSync(project);
  writeFileSync(path.join(project, 'screenshot.png'), await lumarek.picture());
  assert.equal(await machine.startAgain('Walk.lumarek'), 0);
  const editor = await lumarek.window('/capture-editor');
  await editor.waitUntilShown();
  const opened = await editor.request('consumePendingCaptureData');
  assert.equal(opened?.pngPath, path.join(project, 'screenshot.png'));
  await untilEditorHasEscape(lumarek);

  await lumarek.desktop.call('minimizeWindow', editor.id);
  assert.equal(editor.record.isMinimized, true);
  assert.equal(await machine.startAgain('lumarek://open'), 0);
  await lumarek.desktop.until(
    'the editor to come forward',
    () => !editor.record.isMinimized && editor.record.isFocused,
  );
  machine.keep('desktop.png', await lumarek.picture());

  // Expects no crash report. A launch that didn't find the running application would have created one.
  const dock = await lumarek.window('/dock');
  assert.equal((await dock.request('getCrashReportStatus')).available, false);
  await lumarek.kill();
  const next = await machine.start({ arguments: ['Walk.lumarek', 'lumarek://open'] });
  await (await next.window('/capture-editor')).waitUntilShown();
  await untilEditorHasEscape(next);
  assert.equal((await (await next.window('/dock')).request('getCrashReportStatus')).available, true);
});
