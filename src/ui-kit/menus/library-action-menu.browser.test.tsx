/*
 * Checks how groups become menu entries, where the menu opens and that clicks in it stay away from
 * the row behind it. The position tests use a fixed window size, because they compare exact
 * pixels.
 */
import { createRef } from 'react';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { groupMenuItems, LibraryActionMenu, type LibraryActionMenuHandle } from './library-action-menu';

const item = (key: string, onSelect = () => {}) => ({ key, label: key, onSelect });
const menu = page.getByRole('menu');
const trigger = page.getByRole('button', { name: 'More actions' });

test('groups leave out what is missing and have a divider between them', () => {
  // The empty group and the one with only null vanish without using up a divider number, so
  // "delete" follows divider-1.
  const groups = [[item('copy'), item('open')], [], [null, item('rename')], [null], [item('delete')]];
  expect(groupMenuItems(groups).map(({ key }) => key)).toEqual([
    'copy',
    'open',
    'divider-0',
    'rename',
    'divider-1',
    'delete',
  ]);
});

test('a right click near the corner opens the menu inside the window, the button right below itself', async () => {
  await page.viewport(1000, 700);
  const handle = createRef<LibraryActionMenuHandle>();
  const items = groupMenuItems([[item('a'), item('b'), item('c')], [item('d')]]);
  const row = (isHovered: boolean) => (
    <div style={{ position: 'absolute', top: 50, left: 400 }}>
      <LibraryActionMenu ref={handle} items={items} visible={isHovered} />
    </div>
  );
  const { rerender } = await render(row(false));
  const boundsOf = (element: Element) => element.getBoundingClientRect();
  // Neither hovered nor open, so the button is hidden.
  expect(getComputedStyle(trigger.element()).opacity).toBe('0');

  handle.current!.openAt(990, 690);
  await expect.element(menu).toBeVisible();
  // The menu is shifted to keep 8 pixels from the window's edges: 812 + 180 = 992 and 539 + 153 =
  // 692.
  expect(boundsOf(menu.element())).toMatchObject({ left: 812, top: 539, width: 180, height: 153 });
  // The open menu alone makes the button visible, as the row still isn't hovered.
  await vi.waitFor(() => expect(getComputedStyle(trigger.element()).opacity).toBe('1'));

  await rerender(row(true));
  // Closes the menu opened at a point. The next click opens it from the button, which must discard
  // that point.
  await trigger.click();
  await expect.element(menu).not.toBeInTheDocument();
  await trigger.click();
  await expect.element(menu).toBeVisible();
  expect(boundsOf(menu.element()).top).toBe(boundsOf(trigger.element()).bottom + 6);
  expect(boundsOf(menu.element()).right).toBe(boundsOf(trigger.element()).right);

  await userEvent.keyboard('{Escape}');
  await expect.element(menu).not.toBeInTheDocument();
});

test('the row behind the menu gets none of its clicks', async () => {
  const openRow = vi.fn();
  const remove = vi.fn();
  await render(
    // biome-ignore lint/a11y: stands for a row of the library
    <div onClick={openRow}>
      <LibraryActionMenu items={[item('Rename'), { ...item('Delete', remove), destructive: true }]} />
      <p>elsewhere</p>
    </div>,
  );
  await trigger.click();
  await page.getByRole('menuitem', { name: 'Delete' }).click();
  expect(remove).toHaveBeenCalledOnce();
  await expect.element(menu).not.toBeInTheDocument();
  // The menu is in a portal, but React would still pass its clicks on to the row.
  expect(openRow).not.toHaveBeenCalled();

  await trigger.click();
  await expect.element(menu).toBeVisible();
  // This click lands in the row itself, so openRow is checked before it.
  await page.getByText('elsewhere').click();
  await expect.element(menu).not.toBeInTheDocument();
});
