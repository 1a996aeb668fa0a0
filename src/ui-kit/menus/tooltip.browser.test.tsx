/*
 * Checks in a browser when the page's tooltip appears and when it stays away. Both tests render a
 * `TooltipLayer` beside the buttons, since the layer is what draws the popup for the shared
 * handle. They then drive the pointer and the keyboard and look for the tooltip by its text.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { IconButton } from '../buttons/icon-button';
import { LibraryActionMenu } from './library-action-menu';
import { TooltipLayer } from './tooltip';

test('an icon is explained to a resting pointer and to the keyboard, until it is pressed', async () => {
  await render(
    <div style={{ display: 'flex', gap: 200, padding: 100 }}>
      <IconButton title="Copy" />
      <IconButton title="Delete" />
      <TooltipLayer />
    </div>,
  );
  const copy = page.getByRole('button', { name: 'Copy' });
  await copy.hover();
  await expect.element(page.getByText('Copy')).toBeVisible();
  await copy.click();
  await expect.element(page.getByText('Copy')).not.toBeInTheDocument();

  // The click left the focus on the first button, so a single Tab reaches the second.
  await userEvent.keyboard('{Tab}');
  await expect.element(page.getByText('Delete')).toBeVisible();
});

test('a button that gets the focus back from its menu is not explained', async () => {
  await render(
    <div style={{ padding: 100 }}>
      <LibraryActionMenu items={[{ key: 'rename', label: 'Rename', onSelect: () => {} }]} />
      <TooltipLayer />
    </div>,
  );
  const button = page.getByRole('button', { name: 'More actions' });
  await userEvent.keyboard('{Tab}{Enter}');
  await expect.element(page.getByText('Rename')).toHaveFocus();
  await userEvent.keyboard('{Escape}');
  await expect.element(button).toHaveFocus();
  // Closing the menu focuses the button again, which would open the tooltip if `TooltipLayer`
  // didn't cancel it.
  expect(page.getByText('More actions').query()).toBeNull();
});
