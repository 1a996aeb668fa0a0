/*
 * Tests the dialogs in a browser, above all where the keyboard focus goes and who receives Escape.
 * The dialogs are open as long as they are rendered, so the small host components hold the open
 * state and remove a dialog when it asks to close. Tests with bare mocks leave the dialog
 * standing, which lets them count several attempts on it.
 */
import { useState } from 'react';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { ConfirmDialog } from './confirm-dialog';
import { InfoDialog } from './info-dialog';
import { isForPopup } from './is-for-popup';

/**
 * Only cancelling closes the question here. Confirming just calls `onConfirm`, so the dialog
 * stays.
 */
function PageWithQuestion({ onConfirm }: { onConfirm: () => void }) {
  const [isAsking, setIsAsking] = useState(false);
  return (
    <>
      <button type="button" onClick={() => setIsAsking(true)}>
        Delete…
      </button>
      {isAsking && (
        <ConfirmDialog
          title="Delete preset?"
          description="This action cannot be undone."
          confirmLabel="Delete"
          destructive
          onConfirm={onConfirm}
          onCancel={() => setIsAsking(false)}
        />
      )}
    </>
  );
}

test('a question starts on the harmless button, keeps the keyboard inside and gives it back', async () => {
  const confirm = vi.fn();
  await render(<PageWithQuestion onConfirm={confirm} />);
  const opener = page.getByRole('button', { name: 'Delete…' });
  await opener.click();
  const question = page.getByRole('alertdialog', { name: 'Delete preset?' });
  await expect.element(question).toHaveAccessibleDescription('This action cannot be undone.');
  const cancel = page.getByRole('button', { name: 'Cancel' });
  await expect.element(cancel).toHaveFocus();
  // The question has two buttons, so the first Tab goes to Delete and the second wraps round to
  // Cancel.
  await userEvent.keyboard('{Tab}{Tab}');
  await expect.element(cancel).toHaveFocus();

  // Clicks outside, which must not close the dialog or take the keyboard focus from it.
  await userEvent.click(document.body, { position: { x: 2, y: 2 }, force: true });
  await expect.element(question).toBeVisible();
  await expect.element(cancel).toHaveFocus();

  await userEvent.keyboard('{Escape}');
  await expect.element(question).not.toBeInTheDocument();
  // Removing the dialog must hand the focus back to the button that opened it.
  await expect.element(opener).toHaveFocus();

  await opener.click();
  // Names match by substring otherwise, and "Delete…" on the opener contains this one.
  await page.getByRole('button', { name: 'Delete', exact: true }).click();
  expect(confirm).toHaveBeenCalledOnce();
});

test('nothing closes a question whose answer is being carried out, and no key goes to the page behind it', async () => {
  // One mock for both callbacks, so a single check covers confirming and cancelling.
  const answer = vi.fn();
  await render(
    <ConfirmDialog
      title="Delete?"
      description="Everything."
      confirmLabel="Deleting…"
      disabled
      onConfirm={answer}
      onCancel={answer}
    />,
  );
  await userEvent.keyboard('{Escape}{Enter}');
  // `force` clicks although the button is disabled.
  await page.getByRole('button', { name: 'Cancel' }).click({ force: true });
  expect(answer).not.toHaveBeenCalled();
  // While the dialog is open, even a key whose target is the body counts as the dialog's, so page
  // shortcuts can leave it alone.
  expect(isForPopup(document.body)).toBe(true);
});

test('a message closes by its button, by Escape and by a press beside it', async () => {
  const close = vi.fn();
  // The mock doesn't remove the dialog, so all three ways of closing can be tried on one
  // rendering.
  await render(<InfoDialog title="Export" description="Done." actionLabel="Fine" onClose={close} />);
  await page.getByRole('button', { name: 'Fine' }).click();
  await userEvent.keyboard('{Escape}');
  await userEvent.click(document.body, { position: { x: 2, y: 2 }, force: true });
  expect(close).toHaveBeenCalledTimes(3);
});

/** An editor in which an export ends while the window asks whether to close, so that two dialogs are open. */
function EditorWithDialogs({ dialogs }: { dialogs: readonly ('result' | 'question')[] }) {
  // Holds the names of the open dialogs. Each press on the window button opens one more from the
  // front of `dialogs`: first "result", then "result" and "question". Further presses change
  // nothing, as `slice` stops at the end.
  const [open, setOpen] = useState<readonly string[]>([]);
  const close = (dialog: string) => setOpen((before) => before.filter((each) => each !== dialog));
  return (
    <>
      <button type="button">Share</button>
      <div data-testid="window-button" onPointerDown={() => setOpen((before) => dialogs.slice(0, before.length + 1))} />
      {open.includes('result') && (
        <InfoDialog title="Export" description="Done." actionLabel="Fine" onClose={() => close('result')} zIndex={1} />
      )}
      {open.includes('question') && (
        <ConfirmDialog
          title="Close?"
          description="Your edits will be lost."
          confirmLabel="Close"
          zIndex={2}
          onConfirm={() => {}}
          onCancel={() => close('question')}
        />
      )}
    </>
  );
}

/**
 * Sends the event straight to the element. A real press would hit the open dialog's layer above
 * it, and could close the dialog or move the focus.
 */
const openNextDialog = () =>
  page
    .getByTestId('window-button')
    .element()
    .dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));

test('of two dialogs only the upper one shades the window and takes Escape', async () => {
  await render(<EditorWithDialogs dialogs={['result', 'question']} />);
  openNextDialog();
  // Waits until the first dialog has the focus, so that the second one opens on top of a settled
  // one.
  await expect.element(page.getByRole('button', { name: 'Fine' })).toHaveFocus();
  openNextDialog();
  const question = page.getByRole('alertdialog');
  await expect.element(question).toBeVisible();
  // Counts the layers that really darken the page, leaving out those that are transparent or
  // hidden. Both dialogs render a backdrop, so counting elements alone would give too many.
  const countShades = () =>
    [...document.querySelectorAll('[role=presentation]')].filter(
      (layer) =>
        layer.checkVisibility({ opacityProperty: true }) &&
        getComputedStyle(layer).backgroundColor !== 'rgba(0, 0, 0, 0)',
    ).length;
  await expect.poll(countShades).toBe(1);

  await userEvent.keyboard('{Escape}');
  await expect.element(question).not.toBeInTheDocument();
  await expect.element(page.getByRole('dialog', { name: 'Export' })).toBeVisible();
  // The lower dialog takes over the shade when the upper one is gone.
  await expect.poll(countShades).toBe(1);
  await userEvent.keyboard('{Escape}');
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
});

test('a dialog that opened while nothing had the focus leaves it to nothing', async () => {
  await render(<EditorWithDialogs dialogs={['question']} />);
  const share = page.getByRole('button', { name: 'Share' });
  // Focuses the button, from which an earlier dialog then opens.
  await share.click();
  openNextDialog();
  await userEvent.keyboard('{Escape}');
  // The first round shows that the focus does return to Share, which makes Share the wrong answer
  // that the second round could give.
  await expect.element(share).toHaveFocus();
  // Leaves the body as the active element, the state from which the next dialog opens.
  (document.activeElement as HTMLElement).blur();

  openNextDialog();
  await expect.element(page.getByRole('button', { name: 'Cancel' })).toHaveFocus();
  await userEvent.keyboard('{Escape}');
  await expect.element(page.getByRole('alertdialog')).not.toBeInTheDocument();
  // The focus must not jump to Share, which had it before the earlier dialog.
  expect(document.activeElement).toBe(document.body);
});
