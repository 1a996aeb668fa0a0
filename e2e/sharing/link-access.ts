import assert from 'node:assert/strict';
import { setTimeout as sleep } from 'node:timers/promises';
import { until } from '../../stand-ins/desktop/remote/deadline';
import type { RemoteWindow } from '../../stand-ins/desktop/remote/remote-window';
import { ownerIdOf } from '../support/library-contents';
import { scenario } from '../support/scenario';
import { openLibrary, seedShare } from '../support/shares';

const button = (name: string) => ({ role: 'button', name });
const ROW = { css: '[data-scroll-area] [aria-label="Demo"]' };
const DIALOG = { role: 'dialog' };
const ANSWER_DELAY_MS = 1000;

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
  let isFailing = true;
  const changes: string[] = [];
  // Simulates a slow service, which fails at first.
  shareService.intercept(async (name) => {
    if (name.startsWith('GET')) return undefined;
    changes.push(name);
    await sleep(ANSWER_DELAY_MS);
    return isFailing ? { status: 503 } : undefined;
  });

  await manageAccess(library);
  await library.click(button('Private'));
  await library.waitFor({ text: 'ada@example.org' });
  await library.click(button('Done'));
  machine.keep('saving.png', await library.picture());
  await library.waitFor({ role: 'alert' });
  machine.keep('failed.png', await library.picture());
  assert.equal(demo.visibility, 'public');
  await library.click(button('Done'));
  await library.waitUntilGone(DIALOG);

  // Makes the link private, public by mistake and private again, and closes the window at once.
  isFailing = false;
  changes.length = 0;
  await manageAccess(library);
  for (const visibility of ['Private', 'Public', 'Private']) await library.click(button(visibility));
  await library.close();
  await library.waitUntilClosed();
  await until('all changes', () => changes.length === 3 || undefined);
  await until('the last change', () => demo.visibility === 'private' || undefined);

  // Without a window that could show the error, the person gets a notification.
  library = await openLibrary(lumarek);
  isFailing = true;
  await manageAccess(library);
  await library.click(button('Remove ada@example.org'));
  await library.close();
  await lumarek.desktop.notification('Couldn’t change your shared links');
  assert.deepEqual(demo.viewers, ['ada@example.org']);
});
