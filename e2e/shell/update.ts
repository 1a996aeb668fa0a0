import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { cpSync } from 'node:fs';
import path from 'node:path';
import { projectFolder } from '../../stand-ins/project-folder';
import { DockRecorder } from '../support/dock-recorder';
import type { Lumarek, Machine } from '../support/machine';
import { publishRelease } from '../support/release/publish-release';
import { scenario } from '../support/scenario';
import { ScreenshotEditor } from '../support/screenshot-editor';
import { takeOwnMounts } from '../support/small-disk';

/** Checks for an update in the menu and clicks these buttons in the dialogs. Returns the last dialog's text. */
async function checkForUpdates({ desktop }: Lumarek, ...buttons: string[]): Promise<string> {
  const dialogs = buttons.map(() => desktop.expectDialog());
  await desktop.menu('Lumarek', 'Check for Updates...');
  let text = '';
  for (const [index, button] of buttons.entries()) {
    const dialog = await dialogs[index]!;
    text = dialog.text;
    // The application may end before it confirms the click.
    await dialog.choose(button).catch(() => {});
  }
  return text;
}

async function update(machine: Machine): Promise<void> {
  const resources = path.join(machine.folder, 'resources');
  cpSync(path.join(projectFolder(), 'dist/application/main-process/native/.generated'), resources, { recursive: true });
  const downloads = await publishRelease('9.0.0', resources);
  const launch = { runtimeOptions: ['--packaged'], environment: { LUMAREK_RESOURCES: resources } };

  // Makes the application read-only, as if opened from its disk image.
  execFileSync('mount', ['--bind', '-o', 'ro', resources, resources]);
  let lumarek = await machine.start(launch);
  const dock = await lumarek.window('/dock');
  await dock.waitUntilShown();
  assert.match(await checkForUpdates(lumarek, 'Download Update', 'OK'), /Move Lumarek to the Applications folder/);
  assert.deepEqual(downloads, []);
  execFileSync('umount', ['--lazy', resources]);

  await dock.request('updateAppPreferences', { askBeforeClosingUnsavedCaptures: true });
  const { editor } = await ScreenshotEditor.take(lumarek, { x: 0, y: 0, width: 200, height: 100 });
  await checkForUpdates(lumarek, 'Download Update', 'Restart Now');
  await editor.window.click({ role: 'button', name: 'Keep Editing' });
  await lumarek.desktop.until('the shortcuts to be back', () => lumarek.desktop.state.shortcuts.length > 0);

  const recorder = new DockRecorder(dock);
  await recorder.start({ type: 'display', displayId: 1, fps: 30, resolution: '720p' });
  assert.match(await checkForUpdates(lumarek, 'Restart Now', 'OK'), /recording/);
  await recorder.stop();

  // Quits normally. The restart that was refused during the recording must not happen now.
  void lumarek.quit();
  await editor.window.click({ role: 'button', name: 'Discard' }).catch(() => {});
  await lumarek.ended;

  lumarek = await machine.start(launch);
  await (await lumarek.window('/dock')).waitUntilShown();
  await checkForUpdates(lumarek, 'Download Update', 'Restart Now');
  await (await (await lumarek.restarted()).window('/dock')).waitUntilShown();
  assert.equal(downloads.length, 1);
}

await takeOwnMounts();
/** Checks that an update restarts the application only when the system is ready and every editor agrees. */
await scenario('update', update);
