import assert from 'node:assert/strict';
import { prepareSignIn } from '../../stand-ins/machine/prepare-sign-in';
import { scenario } from '../support/scenario';
import { ScreenshotEditor, untilCheckpointHas } from '../support/screenshot-editor';

/** Locks the account during an edit. The person didn't close the editor, so the edit must be offered again. */
await scenario('revoked-session', async (machine) => {
  const { accounts } = machine.cloud.backend;
  // Makes access tokens expire so soon that each use refreshes them.
  accounts.accessTokenSeconds = 60;
  const lumarek = await machine.start();
  const { editor } = await ScreenshotEditor.take(lumarek, { x: 100, y: 100, width: 640, height: 480 });
  await editor.draw('r', [0.2, 0.3], [0.5, 0.6]);
  await untilCheckpointHas(machine, 1);

  // Presses Backspace in a dialog, which must not delete the selected layer behind it.
  await editor.window.click({ role: 'button', name: 'Lumarek Capture menu' });
  await editor.window.click({ role: 'menuitem', name: 'Settings' });
  await editor.window.waitFor({ css: '[role=dialog]:focus-within' });
  await editor.window.press('Backspace');
  assert.equal(await editor.countLayers(), 1);

  const { id } = accounts.list()[0]!;
  accounts.setAccess(id, 'locked');
  // Opens a window, because this refreshes the tokens, and the backend then reports the locked account.
  (await lumarek.window('/dock')).request('openAreaOverlay').catch(() => {});
  await (await lumarek.window('/auth')).waitUntilShown();
  await editor.window.waitUntilClosed();
  await lumarek.quit();

  accounts.setAccess(id, 'active');
  accounts.accessTokenSeconds = 3600;
  const next = await machine.start({ environment: prepareSignIn(machine.cloud, machine.folder) });
  const dock = await next.window('/dock');
  await dock.click({ role: 'button', name: 'Continue Editing' });
  const reopened = await ScreenshotEditor.find(next);
  assert.equal(await reopened.countLayers(), 1);

  // Copies the picture before the account is signed out everywhere. The copied picture replaces the screenshot when the
  // editor closes, so its layers must not be drawn a second time later.
  await reopened.window.click({ role: 'button', name: 'Copy screenshot to clipboard' });
  await next.desktop.until('the copy', () => next.desktop.state.clipboard.image);
  accounts.revokeSignIns(id);
  dock.request('libraryList', {}).catch(() => {});
  await (await next.window('/auth')).waitUntilShown();
  await reopened.window.waitUntilClosed();
  await untilCheckpointHas(machine, 0);
});
