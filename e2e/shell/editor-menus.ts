import assert from 'node:assert/strict';
import { isDeepStrictEqual } from 'node:util';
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
  /** Waits until the edit that is undone and redone is present, or until it is gone. */
  untilEdited: (isEdited: boolean) => Promise<unknown>;
  choose: (entry: string) => Promise<void>;
  /** A number field in which somebody is typing. */
  field: { role: string; name: string };
}

/** Undoes and redoes the same edit with the menu bar, the editor's own menu and the keyboard. */
async function undoAndRedo({ desktop }: Lumarek, { window, untilEdited, choose, field }: EditorAtWork): Promise<void> {
  await untilEdited(true);
  await desktop.menu('Edit', 'Undo');
  await untilEdited(false);
  await desktop.menu('Edit', 'Redo');
  await untilEdited(true);

  await choose('Undo');
  await untilEdited(false);
  // Presses keys that would open the menu again if its button had the focus.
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

/** Uses the menu bar's copy, paste, cut and delete in a text field. */
async function editTyping({ desktop }: Lumarek, { window, field }: EditorAtWork): Promise<void> {
  const untilTyped = (text: string) =>
    until(`"${text}" in the field`, async () => (await window.text(field)) === text || undefined);
  await window.fill(field, '8');
  await desktop.menu('Edit', 'Select All');
  await desktop.menu('Edit', 'Cut');
  await untilTyped('');
  await desktop.menu('Edit', 'Paste');
  await untilTyped('8');
  await desktop.menu('Edit', 'Delete');
  await desktop.menu('Edit', 'Select All');
  await desktop.menu('Edit', 'Copy');
  await desktop.until('the typing on the clipboard', () => desktop.state.clipboard.text === '8');
  await desktop.menu('Edit', 'Delete');
  await untilTyped('');
  await window.press('Enter');
}

/** Uses the menu bar's copy, paste, cut and delete with a selected layer or block. */
async function editSelected({ desktop }: Lumarek, untilCount: (count: number) => Promise<unknown>): Promise<void> {
  const steps = [
    ['Copy', 1],
    ['Paste', 2],
    ['Cut', 1],
    ['Paste', 2],
    ['Delete', 1],
  ] as const;
  for (const [item, count] of steps) {
    await desktop.menu('Edit', item);
    await untilCount(count);
  }
}

async function inScreenshotEditor(lumarek: Lumarek): Promise<void> {
  const { editor } = await ScreenshotEditor.take(lumarek, AREA);
  await editor.draw('r', [0.2, 0.2], [0.5, 0.5]);
  const untilLayers = (count: number) =>
    until(`${count} layers`, async () => (await editor.countLayers()) === count || undefined);
  const atWork: EditorAtWork = {
    window: editor.window,
    untilEdited: (isEdited) => untilLayers(Number(isEdited)),
    choose: (entry) => editor.menu('Edit', entry),
    field: { role: 'spinbutton', name: 'Stroke' },
  };
  await moveWindow(lumarek, editor.window);
  await undoAndRedo(lumarek, atWork);
  await editTyping(lumarek, atWork);
  await editor.click([0.2, 0.3]);
  await editSelected(lumarek, untilLayers);
}

async function inRecordingEditor(machine: Machine, lumarek: Lumarek): Promise<void> {
  const window = await openEditor(lumarek, await makeRecording(machine, 10));
  await moveWindow(lumarek, window);
  await window.press('ArrowRight');
  await chooseFromMenu(window, 'Edit', 'Split Clip');
  const atWork: EditorAtWork = {
    window,
    untilEdited: (isEdited) => untilBlocks(window, 'Video segment', isEdited ? 2 : 1),
    choose: (entry) => chooseFromMenu(window, 'Edit', entry),
    field: { role: 'spinbutton', name: 'Padding' },
  };
  await undoAndRedo(lumarek, atWork);
  await editTyping(lumarek, atWork);
  await window.click({ role: 'button', name: 'Add new asset' });
  await window.click({ role: 'button', name: 'Transition' });
  await window.waitUntilGone({ role: 'dialog' });
  await editSelected(lumarek, (count) => untilBlocks(window, 'Title card', count));
}

/** Moves the window with a menu and with the mouse. In full screen, it must stay in place. */
async function moveWindow({ desktop }: Lumarek, window: RemoteWindow): Promise<void> {
  const [first, second] = desktop.state.displays;
  const offersDisplays = () =>
    desktop.state.applicationMenu.flatMap(({ submenu }) => submenu).find(({ label }) => label === 'Move to Display')
      ?.isEnabled === true;
  await desktop.menu('View', 'Toggle Full Screen');
  await desktop.until('no display to be offered', () => !offersDisplays());
  await desktop.menu('View', 'Toggle Full Screen');
  await desktop.menu('Window', 'Move to Display', second!.label);
  await desktop.until('the window to fill the other display', () =>
    isDeepStrictEqual(window.record.bounds, second!.workArea),
  );
  const { x, y } = window.record.bounds;
  const grip = { x: x + 30, y: y + 8 };
  await desktop.drag(grip, { x: grip.x - 200, y: grip.y + 40 });
  assert.deepEqual([window.record.bounds.x, window.record.bounds.y], [x - 200, y + 40]);
  await desktop.menu('Window', 'Move to Display', first!.label);
}

/** Checks that the editor gets the keyboard after any menu, and that "Undo" does the same everywhere. */
await scenario(
  'editor-menus',
  async (machine) => {
    const lumarek = await machine.start();
    await inScreenshotEditor(lumarek);
    await inRecordingEditor(machine, lumarek);
  },
  { displays: ['1600x1000', '1280x800@2'] },
);
