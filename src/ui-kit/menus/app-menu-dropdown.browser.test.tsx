/*
 * Runs the dropdown in a browser and checks when its submenus open, stay and close, what a chosen
 * entry does and where the focus ends up. Most tests start with openMenu, which clicks the button
 * and lets a test replace single props. Submenu timing is checked both with real waiting and with
 * fake timers, because it depends on a delay and on the pointer's direction.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { installFakePageBridge } from '#page-services/testing/fake-page-bridge';
import { CONTACT_URL } from '#page-services/window/external-links';
import { centreOf, createPointer } from '../testing/pointer';
import { AppMenuDropdown, type AppMenuDropdownProps } from './app-menu-dropdown';

/**
 * The label doubles as the id, so labels must differ within a submenu.
 */
const item = (label: string, onSelect = () => {}) => ({ id: label, label, onSelect });
const entry = (name: string) => page.getByRole('menuitem', { name, exact: true });

async function openMenu(props: Partial<AppMenuDropdownProps> = {}) {
  await page.viewport(1000, 700);
  await render(
    <div style={{ width: 300 }}>
      <AppMenuDropdown
        subApp="clip"
        fileGroups={[[item('New'), item('Open')], [item('Save')]]}
        editGroups={[
          [item('Undo'), item('Redo')],
          [item('Cut'), item('Copy'), item('Paste')],
        ]}
        {...props}
      />
    </div>,
  );
  await page.getByRole('button', { name: 'Lumarek Recording menu' }).click();
}

// Covers both sides of the closing delay: a pointer heading for the submenu keeps it, one that
// settles on a plain entry loses it.
test('a submenu stays open on a slanting way into it, and closes when the pointer rests elsewhere', async () => {
  await openMenu();
  const pointer = createPointer();
  const jumpTo = (target: Parameters<typeof pointer.moveTo>[0]) => pointer.moveTo(target, { steps: 1 });
  const edit = entry('Edit').element().getBoundingClientRect();
  await jumpTo({ x: edit.right - 8, y: edit.top + 18 });
  await expect.element(entry('Cut')).toBeVisible();

  // Goes 32 pixels right and 22 down, so the sideways part is well above half of the vertical
  // part.
  await pointer.moveTo({ x: edit.right + 24, y: edit.top + 40 }, { durationMs: 400, steps: 8 });
  // Moves to the separator between two groups, which belongs to the submenu, too.
  const paste = entry('Paste').element();
  await jumpTo(page.getByRole('menu').getByRole('separator').last().element());
  // Waits longer than the submenu delay of 200 ms, so a pending close would have happened by now.
  await new Promise((resolve) => setTimeout(resolve, 300));
  // Checks the element found earlier, because a submenu that had closed and opened again would
  // have a new one.
  expect(paste.isConnected).toBe(true);

  await jumpTo(entry('Settings').element());
  await expect.element(entry('Paste')).not.toBeInTheDocument();
  // No submenu is open at this point, so this one opens without the delay.
  await jumpTo(entry('File').element());
  await expect.element(entry('Save')).toBeVisible();
});

test('an entry that the pointer crosses on its way into a submenu opens its own only when the pointer rests', async () => {
  await openMenu();
  await entry('File').hover();
  await expect.element(entry('Save')).toBeVisible();
  // Leaves requestAnimationFrame real, since the frames below must pass while the delay stands
  // still.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const [file, edit] = [entry('File').element(), entry('Edit').element()];
  const { x, y } = centreOf(file);
  // From the centre of "File", this is a way of 60 right and 36 down. As 60 is more than 18, it
  // counts as heading for the open submenu.
  const at = { bubbles: true, clientX: x + 60, clientY: y + 36 };
  // React derives both the leaving of "File" and the entering of "Edit" from this one event.
  file.dispatchEvent(new PointerEvent('pointerout', { ...at, relatedTarget: edit }));
  // Focus arrives without a position, so the direction of the last movement must still delay the
  // opening.
  (edit as HTMLElement).focus();
  // Gives React time to render, so that a submenu opened too early would show up.
  for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame);
  expect([entry('Save').query() !== null, entry('Undo').query()]).toEqual([true, null]);

  vi.runAllTimers();
  vi.useRealTimers();
  await expect.element(entry('Undo')).toBeVisible();
});

test('a submenu closes when the keyboard goes on from under a resting pointer', async () => {
  await openMenu();
  await entry('Edit').hover();
  await expect.element(entry('Paste')).toBeVisible();
  // The pointer doesn't move, so only the change of focus can close the submenu.
  await userEvent.keyboard('{ArrowDown}');
  await expect.element(entry('Contact')).toHaveFocus();
  await expect.element(entry('Paste')).not.toBeInTheDocument();
});

test('the keyboard opens submenus on its way, goes into them and leaves everything by one Escape', async () => {
  const undo = vi.fn();
  // Opened by a mouse click, the menu needs one arrow key to reach its first entry.
  await openMenu({ editGroups: [[item('Undo', undo), item('Redo')]] });
  await userEvent.keyboard('{ArrowDown}');
  await expect.element(entry('Save')).toBeVisible();
  await userEvent.keyboard('{ArrowDown}');
  await expect.element(entry('Undo')).toBeVisible();
  await expect.element(entry('Save')).not.toBeInTheDocument();

  await userEvent.keyboard('{ArrowRight}');
  await expect.element(entry('Undo')).toHaveFocus();
  await userEvent.keyboard('{ArrowDown}');
  await expect.element(entry('Redo')).toHaveFocus();
  await userEvent.keyboard('{Escape}');
  await expect.element(page.getByRole('menu')).not.toBeInTheDocument();
  await expect.element(page.getByRole('button', { name: 'Lumarek Recording menu' })).toHaveFocus();

  // Opened by Enter, the menu has its first entry focused already, so one arrow key leads to
  // "Edit".
  for (const [key, reached] of [
    ['{Enter}', 'File'],
    ['{ArrowDown}', 'Edit'],
    ['{ArrowRight}', 'Undo'],
  ] as const) {
    await userEvent.keyboard(key);
    await expect.element(entry(reached)).toHaveFocus();
  }
  await userEvent.keyboard('{Enter}');
  expect(undo).toHaveBeenCalledOnce();
  await expect.element(page.getByRole('menu')).not.toBeInTheDocument();
});

test('preferences are switched in a row, an action closes the menu', async () => {
  const switched = vi.fn();
  const openLibrary = vi.fn();
  await openMenu({
    preferencesGroups: [[{ ...item('Keep tool', switched), checked: true }]],
    onOpenLibrary: openLibrary,
  });
  await entry('Preferences').click();
  const preference = page.getByRole('menuitemcheckbox', { name: 'Keep tool' });
  await expect.element(preference).toBeChecked();
  // Clicks twice in a row, which works only if the first click leaves the menu open.
  await preference.click();
  await preference.click();
  expect(switched).toHaveBeenCalledTimes(2);

  // No onOpenAccount is passed, which disables this entry, while "Dashboard" has its handler.
  await expect.element(entry('Account')).toHaveAttribute('aria-disabled', 'true');
  await entry('Dashboard').click();
  expect(openLibrary).toHaveBeenCalledOnce();
  await expect.element(page.getByRole('menu')).not.toBeInTheDocument();
});

test('"Contact" opens the website in the browser', async () => {
  const main = installFakePageBridge({ openExternalLink: () => {} });
  await openMenu();
  await entry('Contact').click();
  expect(main.callsOf('openExternalLink')).toEqual([[CONTACT_URL]]);
});

// Each row has a name, a way to press the button and whether the focus returns. A click by script
// stands for VoiceOver, as it comes without pointer events.
test.each([
  ['a mouse', (button: HTMLElement) => userEvent.click(button), false],
  ['VoiceOver', (button: HTMLElement) => button.click(), true],
  ['keys', (button: HTMLElement) => userEvent.type(button, '{Enter}', { skipClick: true }), true],
])(
  'in an editor, its menu gives the focus back to whoever opened it with %s: %s',
  async (_means, press, isReturned) => {
    await render(
      <div data-editor>
        <AppMenuDropdown subApp="clip" fileGroups={[[item('New')]]} editGroups={[]} />
      </div>,
    );
    const button = page.getByRole('button', { name: 'Lumarek Recording menu' }).element() as HTMLElement;
    // Focuses the button first, so that ending on the body proves that the focus was given up.
    button.focus();
    await press(button);
    await expect.element(entry('File')).toBeVisible();
    await userEvent.keyboard('{Escape}');
    await expect.element(entry('File')).not.toBeInTheDocument();
    await expect.poll(() => document.activeElement).toBe(isReturned ? button : document.body);
  },
);
