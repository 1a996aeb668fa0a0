/*
 * Checks that changes to the access of a shared link reach the service in the right order, or are
 * reported if they fail, even when the window closes or the application quits meanwhile. An
 * interceptor counts the changes and holds their answers back, so the scenario decides when and
 * how the service responds. The counter and the link's record carry over from one part to the
 * next, which makes the expected numbers depend on all parts before.
 */
import assert from 'node:assert/strict';
import type { Fault } from '../../stand-ins/cloud/http-service';
import { until } from '../../stand-ins/desktop/remote/deadline';
import type { RemoteWindow } from '../../stand-ins/desktop/remote/remote-window';
import { ownerIdOf } from '../support/library-contents';
import { scenario } from '../support/scenario';
import { openLibrary, seedShare } from '../support/shares';

const button = (name: string) => ({ role: 'button', name });
const ROW = { css: '[data-scroll-area] [aria-label="Demo"]' };
const DIALOG = { role: 'dialog' };

/**
 * Leaves the dialog open, so that the caller can change the access straight away.
 */
async function manageAccess(library: RemoteWindow): Promise<void> {
  await library.click(button('Shares'));
  await library.click(ROW, { button: 'right' });
  await library.click({ role: 'menuitem', name: 'Manage access' });
  await library.waitFor(DIALOG);
}

await scenario('link-access', async (machine) => {
  const { shareService } = machine.cloud;
  const demo = seedShare(shareService, ownerIdOf(machine), { title: 'Demo', viewers: ['ada@example.org'] });
  const lumarek = await machine.start();
  let library = await openLibrary(lumarek);
  // Holds back the answers of the service until the scenario lets them go.
  const changes: string[] = [];
  let answer = (_fault?: Fault) => {};
  let held: Promise<Fault | undefined>;
  // Must run before the changes it is meant to hold. Once `answer` has been called, later changes
  // get the same result at once, until this function creates a new promise.
  const holdAnswers = () => {
    held = new Promise((resolve) => {
      answer = resolve;
    });
  };
  shareService.intercept((name) => {
    // Reading stays possible while changes are held, otherwise the library couldn't show its list.
    if (name.startsWith('GET')) return undefined;
    changes.push(name);
    return held;
  });

  holdAnswers();
  await manageAccess(library);
  await library.click(button('Private'));
  await library.waitFor({ text: 'ada@example.org' });
  await library.click(button('Done'));
  await library.waitFor({ text: 'Saving…' });
  machine.keep('saving.png', await library.picture());
  answer('cut');
  await library.waitFor({ role: 'alert' });
  machine.keep('failed.png', await library.picture());
  // The change was cut off, so the service must still have the old value although the person chose
  // Private.
  assert.equal(demo.visibility, 'public');
  await library.click(button('Done'));
  await library.waitUntilGone(DIALOG);

  // Makes the link private, public by mistake and private again, and closes the window at once.
  holdAnswers();
  await manageAccess(library);
  for (const visibility of ['Private', 'Public', 'Private']) await library.click(button(visibility));
  await library.close();
  await library.waitUntilClosed();
  answer();
  // One change comes from the first part and three from this one. `answer()` without a fault lets
  // them through.
  await until('all changes', () => changes.length === 4 || undefined);
  await until('the last change', () => demo.visibility === 'private' || undefined);

  // Without a window that could show the error, the person gets a notification.
  library = await openLibrary(lumarek);
  holdAnswers();
  await manageAccess(library);
  await library.click(button('Remove ada@example.org'));
  await library.close();
  await library.waitUntilClosed();
  answer('cut');
  await lumarek.desktop.notification('Couldn’t change your shared links');
  // The failed removal must leave the viewer on the service's list.
  assert.deepEqual(demo.viewers, ['ada@example.org']);

  // Quits twice while the service is still busy with the first of two changes.
  library = await openLibrary(lumarek);
  holdAnswers();
  await manageAccess(library);
  for (const visibility of ['Public', 'Private']) await library.click(button(visibility));
  const quitting = lumarek.quit();
  await library.waitUntilClosed();
  await lumarek.desktop.call('quit');
  answer();
  await quitting;
  // Adds up all parts: 1 + 3 + 1 + 2 = 7 changes. The second quit must not drop the last one,
  // which makes the link private.
  assert.deepEqual([changes.length, demo.visibility], [7, 'private']);
});
