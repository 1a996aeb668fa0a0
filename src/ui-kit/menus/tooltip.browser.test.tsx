import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { IconButton } from '../buttons/icon-button';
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

  await userEvent.keyboard('{Tab}');
  await expect.element(page.getByText('Delete')).toBeVisible();
});
