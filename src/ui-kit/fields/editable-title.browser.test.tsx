/*
 * Drives the title in a real browser: a double click opens the field, keys are typed, and the
 * calls of `save` are compared with the text that shows afterwards. Except in the last test,
 * `value` never changes after the first render, so a new name on screen comes from the component's
 * own pending title.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { EditableTitle } from './editable-title';

const input = page.getByRole('textbox');

// `saved` lists every title passed to `onSave`, so ['New'] also proves that Enter and the loss of
// focus that follows don't save twice.
test.each([
  { what: 'Enter saves without the spaces around', keys: '  New  {Enter}', saved: ['New'], shown: 'New' },
  { what: 'leaving the field saves', keys: 'New{Tab}', saved: ['New'], shown: 'New' },
  { what: 'Escape keeps the old name', keys: 'New{Escape}', saved: [], shown: 'Old' },
  { what: 'an empty name is none', keys: ' {Enter}', saved: [], shown: 'Old' },
  { what: 'the same name is no renaming', keys: ' Old {Enter}', saved: [], shown: 'Old' },
])('$what', async ({ keys, saved, shown }) => {
  const save = vi.fn(async (_title: string) => ({ ok: true }));
  const openItem = vi.fn();
  await render(
    // biome-ignore lint/a11y: stands for the item around the title
    <div onClick={openItem} onKeyDown={openItem}>
      <EditableTitle value="Old" onSave={save} />
    </div>,
  );
  await page.getByText('Old').dblClick();
  // The clicks that make up the double click do reach the outer element. They are forgotten here,
  // so that the last check covers only clicks and keys inside the field.
  openItem.mockClear();
  // Selects the whole text, so that the typed keys replace "Old", and at the same time tests that
  // clicks in the field don't open the item.
  await input.click({ clickCount: 3 });
  await userEvent.keyboard(keys);
  await expect.element(input).not.toBeInTheDocument();
  expect(save.mock.calls.flat()).toEqual(saved);
  await expect.element(page.getByText(shown, { exact: true })).toBeVisible();
  expect(openItem).not.toHaveBeenCalled();
});

test('the Enter that accepts a composed character goes on with the name', async () => {
  const save = vi.fn(async (_title: string) => ({ ok: true }));
  await render(<EditableTitle value="Old" onSave={save} />);
  await page.getByText('Old').dblClick();
  // Built by hand to set `isComposing`. It must bubble, because React listens at the root and not
  // on the input.
  const accept = new KeyboardEvent('keydown', { key: 'Enter', isComposing: true, bubbles: true });
  input.element().dispatchEvent(accept);
  await userEvent.keyboard('名前{Enter}');
  expect(save.mock.calls.flat()).toEqual(['名前']);
});

// The parent still passes "Old" when it is typed again. It counts as a change because it is
// compared with the pending "New"; compared with `value`, it would be dropped.
test('the old name can be given back before the new one has arrived', async () => {
  const save = vi.fn(async (_title: string) => ({ ok: true }));
  await render(<EditableTitle value="Old" onSave={save} />);
  await page.getByText('Old').dblClick();
  await userEvent.keyboard('New{Enter}');
  await page.getByText('New').dblClick();
  await userEvent.keyboard('Old{Enter}');
  expect(save.mock.calls.flat()).toEqual(['New', 'Old']);
  await expect.element(page.getByText('Old')).toBeVisible();
});

test('a refused name gives way to the old one, with the reason', async () => {
  const alert = vi.spyOn(window, 'alert').mockReturnValue();
  // Each attempt takes one answer. The second has no message and so leads to the general text.
  const refusals = [{ ok: false, message: 'That name is taken.' }, { ok: false }];
  await render(<EditableTitle value="Old" onSave={async () => refusals.shift()!} />);
  // The second round can only begin once "Old" is back on screen, so it also tests that the
  // refused name was withdrawn.
  for (const reason of ['That name is taken.', "Couldn't rename."]) {
    await page.getByText('Old').dblClick();
    await userEvent.keyboard('New{Enter}');
    await vi.waitFor(() => expect(alert).toHaveBeenLastCalledWith(reason));
  }
  await expect.element(page.getByText('Old')).toBeVisible();
});

test('a name that changes for the same item is swept over, another item only shows', async () => {
  const save = async () => ({ ok: true });
  const isSwept = (title: string) => getComputedStyle(page.getByText(title).element()).animationName !== 'none';
  const { rerender } = await render(<EditableTitle identityKey="1" value="One" onSave={save} />);
  await rerender(<EditableTitle identityKey="1" value="One again" onSave={save} />);
  expect(isSwept('One again')).toBe(true);

  await page.getByText('One again').dblClick();
  await userEvent.keyboard('Typed for the first');
  // Arrives while the field is open. "Two" is found as text only if editing has ended, since an
  // input's value isn't text.
  await rerender(<EditableTitle identityKey="2" value="Two" onSave={save} />);
  expect(isSwept('Two')).toBe(false);
});
