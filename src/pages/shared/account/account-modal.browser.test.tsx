/*
 * Runs the account dialog in a browser against a fake page bridge, whose answers each test
 * supplies. The helper `open` mounts the dialog and waits until the loaded first name is shown,
 * because the name fields are disabled before that. Tests then act through the visible controls
 * and check both the page and the calls that the fake bridge has recorded.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { type BridgeAnswers, installFakePageBridge } from '#page-services/testing/fake-page-bridge';
import { AccountModal } from './account-modal';

const field = (name: string) => page.getByRole('textbox', { name });
/**
 * A locator searches the page anew at each use, so this one can be made before the question
 * exists.
 */
const confirmation = page.getByRole('alertdialog');
const askToDelete = () => page.getByRole('button', { name: 'Delete account' }).click();

async function open(answers: BridgeAnswers = {}) {
  const status = { loggedIn: true, email: 'ada@example.org', firstName: 'Ada', lastName: 'Byron', avatarDataUrl: null };
  // The test's answers are spread last, so they can replace even the status.
  const main = installFakePageBridge({ authGetStatus: () => status, ...answers });
  const onClose = vi.fn();
  await render(<AccountModal onClose={onClose} />);
  await expect.element(field('First name')).toHaveValue('Ada');
  return { main, onClose };
}

async function enter(name: string, text: string, key = '{Enter}'): Promise<void> {
  // Enter and Escape both blur the field, and it is the blur that ends the edit.
  await field(name).fill(text);
  await userEvent.keyboard(key);
}

test('a second change of name waits for the first and carries it', async () => {
  // Stays pending so that the last name is entered while the first request is still running.
  const firstAnswer = Promise.withResolvers<void>();
  const { main } = await open({
    authUpdateProfile: (names) => firstAnswer.promise.then(() => ({ ok: true, ...names })),
  });
  await enter('First name', ' Augusta ');
  await enter('Last name', 'King');
  // The second request is queued behind the first, so one call is recorded so far. The queued one
  // will carry both "Augusta" and "King", since it starts from the names last requested and not
  // from those on display.
  expect(main.callsOf('authUpdateProfile')).toEqual([[{ firstName: 'Augusta', lastName: 'Byron' }]]);
  firstAnswer.resolve();
  // The answer "Augusta Byron" is never shown, because newer names have been requested by then.
  // The title changes with the second answer.
  await expect.element(page.getByText('Augusta King')).toBeVisible();
});

test('no name can be changed before the account has arrived', async () => {
  // A promise that never settles keeps the panel loading.
  installFakePageBridge({ authGetStatus: () => new Promise(() => {}) });
  await render(<AccountModal onClose={() => {}} />);
  for (const [name, shown] of Object.entries({ 'First name': 'Guest', 'Last name': 'User' })) {
    await expect.element(field(name)).toHaveValue(shown);
    await expect.element(field(name)).toBeDisabled();
  }
});

test('a name that is blank, given up or refused goes back to the old one', async () => {
  const alert = vi.spyOn(window, 'alert').mockImplementation(() => {});
  const { main, onClose } = await open({ authUpdateProfile: () => ({ ok: false, message: 'Not that name' }) });
  // The first two entries send nothing: a first name can't be blank, and Escape marks the edit as
  // finished before the blur. Just the third reaches the bridge.
  for (const [text, key] of [
    ['  ', '{Enter}'],
    ['Given up', '{Escape}'],
    ['Refused', '{Enter}'],
  ] as const) {
    await enter('First name', text, key);
    await expect.element(field('First name')).toHaveValue('Ada');
  }
  expect(main.callsOf('authUpdateProfile')).toEqual([[{ firstName: 'Refused', lastName: 'Byron' }]]);
  expect(alert).toHaveBeenCalledExactlyOnceWith('Not that name');
  expect(onClose).not.toHaveBeenCalled();
});

test('Escape answers the question first, and then closes the dialog', async () => {
  const { onClose } = await open();
  await askToDelete();
  await userEvent.keyboard('{Escape}');
  await expect.element(confirmation).not.toBeInTheDocument();
  expect(onClose).not.toHaveBeenCalled();
  await userEvent.keyboard('{Escape}');
  expect(onClose).toHaveBeenCalledOnce();
});

test('an editor that stays open after a sign-out offers no second one', async () => {
  const { main } = await open({
    authLogout() {
      const nobody = { loggedIn: false, email: null, firstName: null, lastName: null, avatarDataUrl: null };
      // Signing out loads the status again afterwards, so the answer has to change before this
      // handler returns.
      main.answers.authGetStatus = () => nobody;
    },
  });
  await page.getByRole('button', { name: 'Sign out' }).click();
  await expect.element(field('Email')).toHaveValue('Not signed in');
  // `query` looks once and doesn't wait, so the email line above must have changed first.
  expect(page.getByRole('button', { name: /Sign out|Delete account/ }).query()).toBeNull();
});

test('a deletion is no failure when only the sign-out after it fails', async () => {
  const { main } = await open({
    authDeleteAccount: () => ({ ok: true }),
    authLogout: () => Promise.reject(new Error('broken')),
  });
  await askToDelete();
  // Searched inside the question, as the button in the row behind it has the same name.
  await confirmation.getByRole('button', { name: 'Delete account' }).click();
  await expect.element(confirmation).not.toBeInTheDocument();
  // The failed call is swallowed by `signOut`, so the deletion still ends in its idle phase.
  expect(main.callsOf('authLogout')).toHaveLength(1);
  expect(page.getByRole('alert').query()).toBeNull();
});
