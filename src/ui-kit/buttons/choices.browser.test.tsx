/*
 * Tests the select fields and the segmented control with real pointer and key input in a browser.
 * Most tests use `renderControlled`, which feeds a chosen value back into the control and gathers
 * the reported values in `reports`, so one array shows both what was reported and in which order.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { SelectField, SelectFieldWithAction } from '../fields/select-field';
import { renderControlled } from '../testing/render-controlled';
import { SegmentedControl } from './segmented-control';

/**
 * Numbers as values, so that a control which turned them into strings would fail the comparisons.
 */
const sizes = [
  { value: 16, label: 'Small' },
  { value: 24, label: 'Large' },
];

test('a press anywhere on a field opens its list, and a choice keeps its type', async () => {
  const reports = await renderControlled(16, (value, onChange) => (
    <SelectField value={value} options={sizes} onChange={onChange} />
  ));
  // Presses near the top left corner instead of the middle, to show that the whole field reacts.
  await page.getByRole('combobox', { name: 'Small' }).click({ position: { x: 8, y: 8 } });
  await page.getByRole('option', { name: 'Large' }).click();
  expect(reports).toEqual([24]);

  await page.getByRole('combobox', { name: 'Large' }).click();
  // The list opens on "Large", so one step up reaches "Small" and Enter reports 16.
  await userEvent.keyboard('{ArrowUp}{Enter}');
  expect(reports).toEqual([24, 16]);
});

// 99 matches neither size, so the field has no text to take its accessible name from.
test('a value that is not in the list shows as nothing, and every entry can still be chosen', async () => {
  const reports = await renderControlled(99, (value, onChange) => (
    <SelectField value={value} options={sizes} onChange={onChange} />
  ));
  await expect.element(page.getByRole('combobox')).toHaveAccessibleName('');
  await page.getByRole('combobox').click();
  await page.getByRole('option', { name: 'Small' }).click();
  expect(reports).toEqual([16]);
});

test('the keys of an open list reach nothing behind it, and Escape closes only the list', async () => {
  const editorKeys: string[] = [];
  const listener = ({ key }: KeyboardEvent) => editorKeys.push(key);
  // Listens on the window, where a key arrives only if nothing stopped it on its way up.
  addEventListener('keydown', listener);
  await renderControlled(16, (value, onChange) => <SelectField value={value} options={sizes} onChange={onChange} />);
  await page.getByRole('combobox').click();
  // The letter, the arrow and Escape are all meant for the list, which Escape then closes.
  await userEvent.keyboard('s{ArrowDown}{Escape}');
  await expect.element(page.getByRole('option', { name: 'Large' })).not.toBeVisible();
  expect(editorKeys).toEqual([]);
  // With the list closed, the same key does get through, which also proves that the listener
  // works.
  await userEvent.keyboard('{Escape}');
  expect(editorKeys).toEqual(['Escape']);
  removeEventListener('keydown', listener);
});

test('the button beside a choice tells where the field stands', async () => {
  const open = vi.fn();
  await render(
    <div style={{ width: 260 }}>
      <SelectFieldWithAction value={16} options={sizes} onChange={() => {}} showAction onActionClick={open} />
    </div>,
  );
  await page.getByRole('button', { name: 'Open animation settings' }).click();
  // The action receives a rectangle of the whole field: its width is the 260 pixels of the
  // wrapper, not that of the small button.
  expect(open.mock.calls[0]![0]).toMatchObject({ width: 260, height: 36 });
});

test('a segment reports itself even when it is chosen already, unless it is disabled', async () => {
  const reports = await renderControlled('png', (value, onChange) => (
    <SegmentedControl
      options={[
        { value: 'png', label: 'PNG' },
        { value: 'jpeg', label: 'JPEG' },
        { value: 'webp', label: 'WebP', disabled: true },
      ]}
      value={value}
      onChange={onChange}
    />
  ));
  await page.getByRole('button', { name: 'PNG' }).click();
  // Tab moves from PNG to JPEG, and Enter presses it.
  await userEvent.keyboard('{Tab}{Enter}');
  // `force` skips the wait for an enabled button, which would never end here.
  await page.getByRole('button', { name: 'WebP' }).click({ force: true });
  expect(reports).toEqual(['png', 'jpeg']);
  await expect.element(page.getByRole('button', { pressed: true })).toHaveTextContent('JPEG');
});
