import assert from 'node:assert/strict';
import { until } from '../../stand-ins/desktop/remote/deadline';
import type { RemoteWindow } from '../../stand-ins/desktop/remote/remote-window';
import { chooseFromMenu, makeRecording, untilBlocks } from '../support/editor-projects';
import type { Lumarek, Machine } from '../support/machine';
import { openEditor } from '../support/open-editor';
import { scenario } from '../support/scenario';
import { ScreenshotEditor } from '../support/screenshot-editor';

const AREA = { x: 100, y: 100, width: 600, height: 400 };

interface EditorAtWork {
  window: RemoteWindow;
  /** Waits until the one edit that was made is there, or is gone. */
  untilEdited: (isEdited: boolean) => Promise<unknown>;
  choose: (entry: string) => Promise<void>;
  /** A number that the keyboard is typing. */
  field: { role: string; name: string };
}

/** The menu bar, the editor's own menu and the keys undo and redo the same edit, one after the other. */
async function undoAndRedo({ desktop }: Lumarek, { window, untilEdited, choose, field }: EditorAtWork): Promise<void> {
  await untilEdited(true);
  await desktop.menu('Edit', 'Undo');
  await untilEdited(false);
  await desktop.menu('Edit', 'Redo');
  await untilEdited(true);

  await choose('Undo');
  await untilEdited(false);
  // These would open the menu again if its button had the focus.
  for (const key of ['ArrowDown', 'Enter', 'Enter']) await window.press(key);
  assert.equal(await window.count({ role: 'menu' }), 0);
  await window.press('Meta+Shift+z');
  await untilEdited(true);

  const before = await window.text(field);
  await window.fill(field, '7');
  await desktop.menu('Edit', 'Undo');
  await until('the typing to be undone', async () => (await window.text(field)) === before || undefined);
  await window.press('Meta+Shift+z');
  await until('the typing to be done again', async () => (await window.text(field)) === '7' || undefined);
  await untilEdited(true);
}

async function inScreenshotEditor(lumarek: Lumarek): Promise<void> {
  const { editor } = await ScreenshotEditor.take(lumarek, AREA);
  await editor.draw('r', [0.2, 0.2], [0.5, 0.5]);
  await undoAndRedo(lumarek, {
    window: editor.window,
    untilEdited: (isEdited) =>
      until('the rectangle to come or go', async () => (await editor.countLayers()) === Number(isEdited) || undefined),
    choose: (entry) => editor.menu('Edit', entry),
    field: { role: 'spinbutton', name: 'Stroke' },
  });
}

async function inRecordingEditor(machine: Machine, lumarek: Lumarek): Promise<void> {
  const window = await openEditor(lumarek, await makeRecording(machine, 10));
  await window.press('ArrowRight');
  await chooseFromMenu(window, 'Edit', 'Split Clip');
  await undoAndRedo(lumarek, {
    window,
    untilEdited: (isEdited) => untilBlocks(window, 'Video segment', isEdited ? 2 : 1),
    choose: (entry) => chooseFromMenu(window, 'Edit', entry),
    field: { role: 'spinbutton', name: 'Padding' },
  });
}

/** Whichever menu was used, the next key is the editor's, and "Undo" means the same everywhere. */
await scenario('editor-menus', async (machine) => {
  const lumarek = await machine.start();
  await inScreenshotEditor(lumarek);
  await inRecordingEditor(machine, lumarek);
});
