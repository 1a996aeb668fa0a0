/*
 * Checks what happens to typed values and to the focus when something in the editor's layout goes
 * away: a panel, a menu or a message. The small editors here keep their state with `useState` and
 * fill the shell with real menus, dialogs and number fields. After a popup closes, the tests look
 * at both the focused element and the place from which Tab continues, since these can differ.
 */
import { useState } from 'react';
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { InfoDialog } from '../dialogs/info-dialog';
import { AppMenuDropdown } from '../menus/app-menu-dropdown';
import { InputSlider } from '../number-fields/input-slider';
import { NumberInput } from '../number-fields/number-input';
import { EditorShell } from './editor-shell';

function Editor({ onChange }: { onChange: (value: number) => void }) {
  // Once this is false, the sidebar's `aside` stays, because the shell leaves out only
  // `undefined`. Just the field is removed.
  const [isSelected, setIsSelected] = useState(true);
  return (
    <EditorShell
      rightSidebar={isSelected && <NumberInput label="Scale" unit="%" value={50} onChange={onChange} />}
      canvas={
        <button type="button" onPointerDown={() => setIsSelected(false)}>
          Other layer
        </button>
      }
    />
  );
}

// The press removes the field on pointer down, before the browser would move the focus. The shell
// must blur it first, or 75 would be lost. The exact list also rules out a second report.
test('a typed number counts when a press takes its panel away', async () => {
  const reported: number[] = [];
  await render(<Editor onChange={(value) => reported.push(value)} />);
  await page.getByRole('spinbutton').fill('75');
  await page.getByRole('button', { name: 'Other layer' }).click();
  expect(reported).toEqual([75]);
});

/** An editor whose message dialog also opens by itself, like the one at the end of an export. */
function EditorWithPopups() {
  // Set by the Save entry of the menu, and by a `contextmenu` event that reaches the root, which
  // opens the message without any menu.
  const [hasMessage, setHasMessage] = useState(false);
  const item = (label: string, onSelect = () => {}) => ({ id: label, label, onSelect });
  return (
    <EditorShell
      topBar={
        <div style={{ pointerEvents: 'auto' }}>
          <AppMenuDropdown
            subApp="clip"
            fileGroups={[[item('Save', () => setHasMessage(true))]]}
            editGroups={[[item('Redo')]]}
          />
          <button type="button">Share</button>
        </div>
      }
      rightSidebar={
        <div style={{ paddingTop: 100 }}>
          <InputSlider label="Padding" value={40} onChange={() => {}} />
          <InputSlider label="Radius" value={8} onChange={() => {}} />
        </div>
      }
      rootProps={{ onContextMenu: () => setHasMessage(true) }}
      rootAfter={hasMessage && <InfoDialog title="Saved" description="Done." onClose={() => setHasMessage(false)} />}
    />
  );
}

/**
 * `exact` keeps a name from matching entries that merely contain it.
 */
const entry = (name: string) => page.getByRole('menuitem', { name, exact: true });

/**
 * Chooses an entry of a submenu with the keyboard. Waits for its focus, because the submenu handles keys only after its
 * layout.
 */
async function chooseByKeys(wayIntoSubmenu: string, name: string): Promise<void> {
  await userEvent.keyboard(wayIntoSubmenu);
  await expect.element(entry(name)).toHaveFocus();
  await userEvent.keyboard('{Enter}');
}

// Each way starts with the menu open and ends with no popup. By keyboard, one step down leads to
// the submenu with Save, two steps to the one with Redo.
test.each<[how: string, close: () => Promise<unknown>]>([
  [
    'by a click on an entry',
    () =>
      entry('Edit')
        .click()
        .then(() => entry('Redo').click()),
  ],
  ['by the keyboard', () => chooseByKeys('{ArrowDown}{ArrowDown}{ArrowRight}', 'Redo')],
  ['by Escape', () => userEvent.keyboard('{Escape}')],
  [
    'for a message, which is read',
    () =>
      chooseByKeys('{ArrowDown}{ArrowRight}', 'Save').then(() => page.getByRole('button', { name: 'Dismiss' }).click()),
  ],
])("the keys are the editor's once its menu has closed %s, and Tab goes on behind the menu", async (_, close) => {
  await page.viewport(1000, 700);
  await render(<EditorWithPopups />);
  // Focuses a field before the menu is opened.
  await page.getByRole('spinbutton', { name: 'Padding' }).fill('41');
  await page.getByRole('button', { name: /menu$/ }).click();
  await close();
  await expect.element(page.getByRole('menu')).not.toBeInTheDocument();
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
  // The focused body means that no element has the focus: neither the menu's button nor the
  // Padding field that had it before.
  await expect.poll(() => document.activeElement).toBe(document.body);
  // The browser remembers where the focus was last, so Tab goes on from the menu's button to
  // Share, not from the start of the page.
  await userEvent.keyboard('{Tab}');
  await expect.element(page.getByRole('button', { name: 'Share' })).toHaveFocus();
});

test('after a message, typing goes on in its field, and a dragged slider leaves the keys to the editor', async () => {
  await render(<EditorWithPopups />);
  const padding = page.getByRole('spinbutton', { name: 'Padding' });
  // A scripted event opens the message without a press, so the focus is still where the test left
  // it.
  const readMessage = async () => {
    padding.element().dispatchEvent(new MouseEvent('contextmenu', { bubbles: true }));
    await page.getByRole('button', { name: 'Dismiss' }).click();
    await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
  };
  await padding.click();
  await readMessage();
  await expect.element(padding).toHaveFocus();

  // This is the Padding slider's button, the first of that name. No typing is under way now, so
  // closing the message must not focus the field, yet Tab must go on to Radius.
  await page.getByRole('button', { name: 'Increase value' }).first().click({ force: true });
  await readMessage();
  await expect.poll(() => document.activeElement).toBe(document.body);
  await userEvent.keyboard('{Tab}');
  await expect.element(page.getByRole('spinbutton', { name: 'Radius' })).toHaveFocus();
});
