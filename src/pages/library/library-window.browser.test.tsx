/*
 * Tests the whole library window in a real browser against a fake page bridge. `open` installs the
 * bridge with default answers, which a test can override, and renders the window. The tests then
 * act like a user and check what is shown or which calls reached the bridge. Many replace an
 * answer midway and then push a bridge event or dispatch "online" to make the page load again; the
 * answer has to be replaced first, or the reload would still get the old one.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { createDefaultAppPreferences } from '#contracts/application/preferences';
import type { ShareVisibility } from '#contracts/sharing/share-job';
import { type BridgeAnswers, installFakePageBridge } from '#page-services/testing/fake-page-bridge';
import { nextFrame } from '#page-services/testing/next-frame';
import { failed, inDays, sampleShare, sampleShareJob, succeeded } from '#shared/sharing/testing/sample-shares.ts';
import { TooltipLayer } from '#ui-kit/menus/tooltip.tsx';
import { createLibrary } from './data/library';
import { LibraryWindow } from './library-window';
import { sampleReceipt } from './testing/sample-receipt';

/**
 * Items are buttons named by their title. The exact match keeps "Old" from also finding "Older".
 */
const button = (name: string) => page.getByRole('button', { name, exact: true });
const details = page.getByRole('complementary', { name: 'Details' });

/**
 * Opens the context menu of an item by a right click and picks an entry. The clicks wait for their
 * target, so an item that is still loading can be chosen.
 */
async function choose(title: string, action: string): Promise<void> {
  await button(title).click({ button: 'right' });
  await page.getByRole('menuitem', { name: action, exact: true }).click();
}

/**
 * Without overrides, the library has one share, "Demo", and no jobs, local items or pins. The
 * bridge is installed before the library is created, so that its requests find the answers.
 */
async function open(answers: BridgeAnswers) {
  const pins = new Set<string>();
  const bridge = installFakePageBridge({
    getAppPreferences: () => createDefaultAppPreferences(false),
    libraryList: () => succeeded({ shares: [sampleShare('Demo')], nextCursor: null }),
    shareList: () => [],
    dashboardReceiptsList: () => [],
    dashboardReceiptMetadata: () => ({ ok: false, error: 'Unknown.' }),
    dashboardPinnedList: () => [],
    // Answers with the full list of pins after the change. A test that overrides this answer
    // leaves the returned `pins` untouched.
    dashboardSetPinned(id, pinned) {
      pins[pinned ? 'add' : 'delete'](id);
      return [...pins];
    },
    ...answers,
  });
  await render(
    <>
      <LibraryWindow library={createLibrary()} />
      <TooltipLayer />
    </>,
  );
  return { bridge, pins };
}

// The size of the window decides which rows are near the visible area, and so how much is loaded.
// A fixed size keeps the counted calls the same.
beforeEach(() => page.viewport(1280, 720));
// Gives `alert` and `confirm` back to the window after the tests that replace them.
afterEach(() => vi.restoreAllMocks());

test('a pinned job keeps its pin when it becomes a share', async () => {
  const { bridge, pins } = await open({
    libraryList: () => succeeded({ shares: [], nextCursor: null }),
    shareList: () => [sampleShareJob('Tour')],
  });
  await choose('Tour', 'Pin');
  // From here on the backend lists the share, so the page can find it when the job update names
  // its id.
  bridge.answers.libraryList = () => succeeded({ shares: [sampleShare('share', { title: 'Tour' })], nextCursor: null });
  bridge.push('share:job-update', sampleShareJob('Tour', { shareId: 'share', stage: 'uploading' }));
  // Compares the whole list: the pin has to be set for the share and also removed from the job
  // "Tour".
  await expect.poll(() => [...pins]).toEqual(['share']);
  await button('Pinned').click();
  await expect.element(button('Tour')).toHaveTextContent('Public');
});

test('the section of pinned items goes with the last of them, and the next pin does not lead back there', async () => {
  // Answers a confirmation with yes at once, as a real dialog would hold up the test.
  vi.spyOn(window, 'confirm').mockReturnValue(true);
  await open({
    dashboardReceiptsList: () => [sampleReceipt('Shot')],
    dashboardDeleteReceipt: () => ({ ok: true }),
  });
  await choose('Shot', 'Pin');
  await button('Pinned').click();
  await choose('Shot', 'Delete locally');
  // "Demo" isn't pinned yet, so it can be chosen only after the window has left the empty section
  // of pinned items.
  await choose('Demo', 'Pin');
  await expect.element(button('Pinned')).toBeVisible();
  await expect.element(button('Recent')).toHaveAttribute('aria-current', 'page');
});

test('a share beyond the first page is made private and given a viewer in one dialog', async () => {
  // Holds the share as the backend knows it, so that a reload after the change of visibility
  // returns the changed share.
  let old = sampleShare('Old');
  await open({
    // The first request has no cursor and gets "New" with the cursor "2". The request with that
    // cursor gets "Old" and ends the list.
    libraryList: ({ cursor }) =>
      succeeded(cursor ? { shares: [old], nextCursor: null } : { shares: [sampleShare('New')], nextCursor: '2' }),
    libraryListViewers: () => succeeded({ emails: [] }),
    librarySetVisibility: (id, visibility) => {
      old = sampleShare(id, { visibility });
      return succeeded(old);
    },
    libraryAddViewer: (_id, email) => succeeded({ emails: [email] }),
  });
  await choose('Old', 'Manage access');
  await button('Private').click();
  await page.getByRole('textbox').fill('Grace@example.org');
  await button('Add viewer').click();
  await expect.element(button('Remove grace@example.org')).toBeVisible();
  await button('Done').click();
  await expect.element(button('Old')).toHaveTextContent('Private');
});

test('viewers that could not be loaded are not said to be none', async () => {
  const shares = [sampleShare('Demo', { visibility: 'private' })];
  await open({
    libraryList: () => succeeded({ shares, nextCursor: null }),
    libraryListViewers: () => failed('NETWORK_ERROR'),
  });
  await choose('Demo', 'Manage access');
  await expect.element(page.getByRole('alert')).toBeVisible();
  // `query` looks once and doesn't wait. The check above has to come first, so that the failed
  // answer has already arrived.
  expect(page.getByText('No viewer emails yet.').query()).toBeNull();
});

test('shares that were missing without a network join the local items once it is back', async () => {
  const { bridge } = await open({
    libraryList: () => failed('NETWORK_ERROR'),
    dashboardReceiptsList: () => [sampleReceipt('Shot')],
  });
  // Waits until the local item is shown although the shares failed. Only then does the network
  // come back.
  await expect.element(button('Shot')).toBeVisible();
  bridge.answers.libraryList = () => succeeded({ shares: [sampleShare('Demo')], nextCursor: null });
  dispatchEvent(new Event('online'));
  await expect.element(button('Demo')).toBeVisible();
});

test('an upload that waits for the network can be cancelled, though its link can’t be listed', async () => {
  // The job already has the id of a share, but the list fails, so the job is all the page knows of
  // it.
  const upload = sampleShareJob('Tour', { shareId: 'link', stage: 'uploading' });
  const { bridge } = await open({ libraryList: () => failed('NETWORK_ERROR'), shareList: () => [upload] });
  await button('Shares').click();
  await expect.element(page.getByText("You're offline")).toBeVisible();
  await choose('Tour', 'Cancel');
  expect(bridge.callsOf('shareCancel')).toEqual([['Tour']]);
  // The backend reports the cancelling through a job update. The test pushes it, as the fake
  // bridge doesn't do so by itself.
  bridge.push('share:job-update', { ...upload, isCancelling: true });
  await expect.element(button('Tour')).toHaveTextContent('Cancelling…');
});

/**
 * Opens a library with a screenshot and a share for each of the last 60 days. The backend returns the shares in pages.
 */
function openFullLibrary(answers: BridgeAnswers = {}) {
  const days = Array.from({ length: 60 }, (_, day) => day);
  // Each link is a tenth of a day older than the screenshot of its day, so by time the rows
  // alternate: Shot 0, Link 0, Shot 1, Link 1 and so on. The first 50 rows end with Link 24.
  const links = days.map((day) => sampleShare(`Link ${day}`, { createdAt: inDays(-day - 0.1) }));
  return open({
    dashboardReceiptsList: () => days.map((day) => sampleReceipt(`Shot ${day}`, { createdAtIso: inDays(-day) })),
    libraryList({ cursor, limit }) {
      // A missing cursor counts as 0. With a limit of 20, the first page holds links 0 to 19 and
      // the cursor "20". The third page ends at 60, which is the number of links, so its cursor is
      // null.
      const end = Number(cursor) + limit!;
      return succeeded({ shares: links.slice(end - limit!, end), nextCursor: end < links.length ? `${end}` : null });
    },
    ...answers,
  });
}

test('the shown rows have the links of their time, however many there are', async () => {
  const { bridge } = await openFullLibrary();
  await expect.element(button('Link 24')).toBeInTheDocument();
  // 50 rows need links 0 to 24, which lie on the first two pages. A request with the cursor "40"
  // would load more than is shown.
  expect(bridge.callsOf('libraryList').map(([{ cursor }]) => cursor)).toEqual([null, '20']);
});

test('a page of links that failed is asked for again only once the network is back', async () => {
  const { bridge } = await openFullLibrary();
  const listAll = bridge.answers.libraryList!;
  await expect.element(button('Link 24')).toBeInTheDocument();
  // The first page still succeeds, and the pages after it fail.
  bridge.answers.libraryList = (query) => (query.cursor ? failed('NETWORK_ERROR') : listAll(query));
  bridge.push('library:shares-changed');
  // Two calls come from opening the library and two from the reload, whose second page fails.
  await expect.poll(() => bridge.callsOf('libraryList')).toHaveLength(4);
  // A repeated request would come shortly after the failure. Waiting some frames gives it the time
  // to show up in the count.
  for (let frame = 0; frame < 5; frame++) await nextFrame();
  expect(bridge.callsOf('libraryList')).toHaveLength(4);
  // Shares from before the reload are still shown.
  await expect.element(button('Link 24')).toBeInTheDocument();
  // Leaves out Link 24, so its disappearance proves that the second page was really loaded again
  // and isn't just the old one.
  bridge.answers.libraryList = async (query) => {
    const page = await listAll(query);
    return page.ok ? succeeded({ ...page.data, shares: page.data.shares.filter(({ id }) => id !== 'Link 24') }) : page;
  };
  dispatchEvent(new Event('online'));
  await expect.element(button('Link 24')).not.toBeInTheDocument();
  // Link 23 is on the same page, so the page has been replaced and not merely dropped.
  await expect.element(button('Link 23')).toBeInTheDocument();
});

test('a pinned link is found on the last page, and the list isn’t searched again for pins that nothing has', async () => {
  // Link 59 is on the third and last page, so it is found only if the search goes through the
  // whole list. The other pin belongs to no item at all.
  const { bridge } = await openFullLibrary({ dashboardPinnedList: () => ['Link 59', 'of another account'] });
  await button('Pinned').click();
  await expect.element(button('Link 59')).toBeVisible();
  await button('Exports').click();
  // Counted after the search for the pins is done, so that the difference comes from the reload
  // alone.
  const count = bridge.callsOf('libraryList').length;
  bridge.push('library:shares-changed');
  // The reload asks for one page. The pin without an item must not start another search through
  // the rest.
  await expect.poll(() => bridge.callsOf('libraryList')).toHaveLength(count + 1);
  for (let frame = 0; frame < 5; frame++) await nextFrame();
  expect(bridge.callsOf('libraryList')).toHaveLength(count + 1);
  await expect.element(button('Pinned')).toBeVisible();
});

test('the pointer on a title is told how to rename it, and does so', async () => {
  const { bridge } = await open({ libraryRename: (id, title) => succeeded(sampleShare(id, { title })) });
  await button('Demo').hover();
  // The hint belongs to the title within the row, so the pointer has to be moved from the row onto
  // the text itself.
  const title = button('Demo').getByText('Demo');
  await title.hover();
  await expect.element(page.getByText('Double-click to rename')).toBeVisible();
  await title.dblClick();
  const field = button('Demo').getByRole('textbox').element();
  // The text field is as wide as the line below it.
  expect(field.getBoundingClientRect().right).toBe(
    field.parentElement!.parentElement!.nextElementSibling!.getBoundingClientRect().right,
  );
  // The field isn't cleared first. That "Tour" alone is sent shows that typing replaces the old
  // title.
  await userEvent.keyboard('Tour{Enter}');
  await expect.poll(() => bridge.callsOf('libraryRename')).toEqual([['Demo', 'Tour']]);
});

test('a filter that hides everything says so, and a section without anything in it does too', async () => {
  await open({ dashboardReceiptsList: () => [sampleReceipt('Shot')] });
  // This section contains "Demo", so it is the filter that empties it. The exports are empty
  // without a filter and get a different text.
  await button('Shares').click();
  await button('Captures').click();
  await expect.element(page.getByText('No captures here')).toBeVisible();
  await button('Exports').click();
  await expect.element(page.getByText('No saved exports yet')).toBeVisible();
});

test('a long title can be corrected as long as it is, and one that is longer says so', async () => {
  // A Korean name with 42 syllables, in the decomposed form that macOS returns.
  const title = '녹'.repeat(42).normalize('NFD');
  const { bridge } = await open({
    dashboardReceiptsList: () => [sampleReceipt('Shot', { title })],
    // The refusal plays no part here, as the test ends with what was sent.
    dashboardRenameReceipt: () => ({ ok: false, error: 'Refused.' }),
  });
  // In its decomposed form each syllable of the title consists of three code points, 126 in all,
  // though a reader sees 42 characters.
  await choose(title, 'Rename');
  const field = page.getByRole('textbox');
  await field.fill('x'.repeat(43));
  await expect.element(page.getByRole('alert')).toHaveTextContent('At most 42 characters. This name has 43.');
  await expect.element(button('Save')).toBeDisabled();
  // Exactly at the limit, so it can be saved, whereas the 43 letters before could not.
  await field.fill('음'.repeat(42));
  await button('Save').click();
  await expect.poll(() => bridge.callsOf('dashboardRenameReceipt')).toEqual([['Shot', '음'.repeat(42)]]);
});

test('a refused rename says why and puts the title back', async () => {
  await open({ libraryRename: () => failed('VALIDATION_FAILED', 'That title is not allowed.') });
  await choose('Demo', 'Rename');
  await page.getByRole('textbox').fill('Other');
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByRole('alert')).toHaveTextContent('That title is not allowed.');
  // The refused name is still in the dialog until it is cancelled. After that the item must have
  // its old title again.
  await button('Cancel').click();
  await expect.element(button('Demo')).toBeVisible();
});

test('what could not be deleted of several items is told once, and stays selected', async () => {
  const alert = vi.spyOn(window, 'alert').mockImplementation(() => {});
  await open({
    dashboardReceiptsList: () => [sampleReceipt('Shot')],
    dashboardDeleteReceipt: () => ({ ok: true }),
    libraryDeletePermanently: () => failed('NETWORK_ERROR'),
  });
  await choose('Shot', 'Select');
  // "Shot" is already selected, so the checkbox with this exact name is the one of "Demo". A click
  // fails if its locator matches several elements.
  await page.getByRole('checkbox', { name: 'Select item', exact: true }).click();
  await button('Delete').click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click();
  await expect.element(page.getByText('1 selected')).toBeVisible();
  await expect.element(button('Shot')).not.toBeInTheDocument();
  // Compares all calls of `alert`, so a second message would fail the test. "Shot" is the deleted
  // item and "Demo" the one that failed.
  await expect
    .poll(() => alert.mock.calls)
    .toEqual([
      ["Deleted 1 item(s). 1 couldn't be deleted: Couldn't reach the network. Check your connection and try again."],
    ]);
});

test('several links are deleted with one reload of the list, and without their pins', async () => {
  const { bridge } = await open({
    libraryList: () => succeeded({ shares: [sampleShare('Old'), sampleShare('Older')], nextCursor: null }),
    dashboardPinnedList: () => ['Old'],
    dashboardSetPinned: () => [],
    libraryDeletePermanently: () => succeeded({}),
  });
  await choose('Old', 'Select');
  await page.getByRole('checkbox', { name: 'Select item', exact: true }).click();
  await button('Delete').click();
  // Taken right before the confirmation, so that the count covers just the reload after the
  // deletion.
  const count = bridge.callsOf('libraryList').length;
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click();
  await expect.poll(() => bridge.callsOf('libraryList')).toHaveLength(count + 1);
  expect(bridge.callsOf('libraryDeletePermanently')).toHaveLength(2);
  // "Older" has no pin, so there is nothing to remove for it.
  expect(bridge.callsOf('dashboardSetPinned')).toEqual([['Old', false]]);
});

test('Escape closes the question about the selected items first, then ends their selection', async () => {
  await open({ dashboardReceiptsList: () => [sampleReceipt('Shot')] });
  await choose('Shot', 'Select');
  await button('Delete').click();
  await expect.element(page.getByRole('alertdialog')).toBeVisible();
  await userEvent.keyboard('{Escape}');
  // The second Escape must not be pressed before the question is gone, or it could go to the
  // dialog again.
  await expect.element(page.getByRole('alertdialog')).not.toBeInTheDocument();
  await expect.element(page.getByText('1 selected')).toBeVisible();
  await userEvent.keyboard('{Escape}');
  await expect.element(page.getByText('1 selected')).not.toBeInTheDocument();
});

test('an item that leaves the list does not come back selected, to be deleted unseen', async () => {
  const list = (...titles: string[]) =>
    succeeded({ shares: titles.map((title) => sampleShare(title)), nextCursor: null });
  const { bridge } = await open({ libraryList: () => list('New', 'Old') });
  // Changes the list and makes the page reload it by reporting a finished upload. The job is named
  // after the titles, "New" and then "New,Old", so the second reload comes from a different job.
  const reloadAs = (...titles: string[]) => {
    bridge.answers.libraryList = () => list(...titles);
    bridge.push('share:job-update', sampleShareJob(titles.join(), { shareId: 'New', stage: 'ready' }));
  };
  await choose('Old', 'Select');
  await expect.element(page.getByText('1 selected')).toBeVisible();
  reloadAs('New');
  // The item has to be seen to go before it returns. Otherwise the page might never have noticed
  // its absence.
  await expect.element(button('Old')).not.toBeInTheDocument();
  reloadAs('New', 'Old');
  await expect.element(button('Old')).toBeVisible();
  await expect.element(page.getByText('1 selected')).not.toBeInTheDocument();
});

test('a video whose size the system did not know yet is asked about again', async () => {
  // The bridge answers with this same object each time, so fields added to it later are in the
  // next answer.
  const metadata = { sizeBytes: 1024, format: 'MP4' };
  const { bridge } = await open({
    dashboardReceiptsList: () => [sampleReceipt('Tour', { kind: 'recording', createdAtIso: inDays(0) })],
    dashboardReceiptMetadata: () => ({ ok: true, metadata }),
  });
  await expect.element(details).toHaveTextContent('FormatMP4');
  Object.assign(metadata, { width: 640, height: 360, durationMs: 2000 });
  // Moves to the next item and back, which makes the details ask for the metadata again, as the
  // size was missing.
  await userEvent.keyboard('{ArrowDown}{ArrowUp}');
  await expect.element(details).toHaveTextContent('Resolution640 × 360Duration0:02');
  await userEvent.keyboard('{ArrowDown}{ArrowUp}');
  // After the complete answer, the same move causes no third call.
  expect(bridge.callsOf('dashboardReceiptMetadata')).toHaveLength(2);
});

test('"Done" enters an address that was only typed, and stays when that fails or it is none', async () => {
  const { bridge } = await open({
    libraryList: () => succeeded({ shares: [sampleShare('Demo', { visibility: 'private' })], nextCursor: null }),
    libraryListViewers: () => succeeded({ emails: ['alan@example.org'] }),
    libraryAddViewer: () => failed('NETWORK_ERROR'),
  });
  await choose('Demo', 'Manage access');
  const dialog = page.getByRole('dialog', { name: 'Manage access' });
  const field = dialog.getByRole('textbox');
  await expect.element(dialog).toHaveTextContent('alan@example.org');
  await field.fill('grace@');
  await button('Done').click();
  await expect.element(dialog.getByRole('alert')).toHaveTextContent('"grace@" is no email address.');

  // This is a valid address, so it is sent, but the request fails. The dialog has to stay open and
  // keep what was typed.
  await field.fill('Grace@example.org');
  await button('Done').click();
  await expect.element(dialog.getByRole('alert')).toHaveTextContent("Couldn't reach the network.");
  bridge.answers.libraryAddViewer = (_shareId, email) => succeeded({ emails: ['alan@example.org', email] });
  await button('Done').click();
  await expect.element(dialog).not.toBeInTheDocument();
  // Looks at the last call, as the failed attempt is recorded too. The address is sent in lower
  // case.
  expect(bridge.callsOf('libraryAddViewer').at(-1)).toEqual(['Demo', 'grace@example.org']);
});

test('a late answer to a dialog that was closed leaves the next one open', async () => {
  // Holds back the answers to both requests until the test resolves it, by which time their
  // dialogs are closed.
  const network = Promise.withResolvers<void>();
  await open({
    libraryList: () => succeeded({ shares: [sampleShare('Demo', { visibility: 'private' })], nextCursor: null }),
    libraryListViewers: () => succeeded({ emails: [] }),
    libraryAddViewer: (_shareId, email) => network.promise.then(() => succeeded({ emails: [email] })),
    libraryRename: () => network.promise.then(() => succeeded(sampleShare('Demo'))),
  });
  // A locator searches anew each time it is used, so this one serves all three dialogs in turn.
  const field = page.getByRole('dialog').getByRole('textbox');
  await choose('Demo', 'Manage access');
  await field.fill('grace@example.org');
  await button('Done').click();
  await userEvent.keyboard('{Escape}');
  await choose('Demo', 'Rename');
  await button('Save').click();
  await userEvent.keyboard('{Escape}');
  await choose('Demo', 'Manage access');
  await field.fill('alan@');
  network.resolve();
  // Gives the late answers time to take effect. The text typed into the third dialog shows that it
  // was neither closed nor replaced.
  for (let frame = 0; frame < 3; frame++) await nextFrame();
  await expect.element(field, { timeout: 1000 }).toHaveValue('alan@');
});

/** Opens the access of a share whose changes are answered by the test, in their order. */
async function openAccess(visibility: ShareVisibility) {
  let demo = sampleShare('Demo', { visibility });
  // One entry for each change that was sent, in the order of the calls. Resolving it with true
  // lets the change succeed, with false it fails as a network error.
  const requests: PromiseWithResolvers<boolean>[] = [];
  // The comma after `Data` keeps the parser from reading the type parameter as a JSX tag.
  const answer = async <Data,>(data: Data) => {
    const request = Promise.withResolvers<boolean>();
    requests.push(request);
    return (await request.promise) ? succeeded(data) : failed('NETWORK_ERROR');
  };
  const { bridge } = await open({
    libraryList: () => succeeded({ shares: [demo], nextCursor: null }),
    libraryListViewers: () => succeeded({ emails: ['ada@example.org', 'alan@example.org'] }),
    librarySetVisibility: async (id, visibility) => {
      const result = await answer(sampleShare(id, { visibility }));
      // The list keeps the old visibility until a change has succeeded, as a backend would.
      if (result.ok) demo = result.data;
      return result;
    },
    libraryRemoveViewer: () => answer({}),
  });
  await button('Shares').click();
  await choose('Demo', 'Manage access');
  return { bridge, requests, dialog: page.getByRole('dialog', { name: 'Manage access' }) };
}
/**
 * The pressed button is the visibility that the dialog currently shows, whether or not it has been
 * saved.
 */
const expectVisibility = (name: string) => expect.element(button(name)).toHaveAttribute('aria-pressed', 'true');

test('a link that was made public by mistake and private again at once is sent both times', async () => {
  const { bridge, requests, dialog } = await openAccess('private');
  await button('Public').click();
  await expectVisibility('Public');
  await button('Private').click();
  await expectVisibility('Private');
  // Neither request has been answered yet, so both were sent without waiting. The second must not
  // be left out just because it returns to the saved value.
  expect(bridge.callsOf('librarySetVisibility')).toEqual([
    ['Demo', 'public'],
    ['Demo', 'private'],
  ]);
  await button('Done').click();
  // The answer to the older request says "public", but the later choice has to stay visible. The
  // dialog goes on saving until the second answer arrives.
  requests[0]!.resolve(true);
  for (let frame = 0; frame < 3; frame++) await nextFrame();
  await expectVisibility('Private');
  await expect.element(dialog.getByText('Saving…')).toBeVisible();
  requests[1]!.resolve(true);
  await expect.element(dialog).not.toBeInTheDocument();
  await expect.element(button('Demo')).toHaveTextContent('Private');
});

test('a change of access that failed keeps the dialog open, whatever succeeds after it', async () => {
  const { requests, dialog } = await openAccess('private');
  await button('Remove ada@example.org').click();
  await button('Public').click();
  await button('Private').click();
  await dialog.getByRole('button', { name: 'Close' }).click();
  // The requests are in the order of the clicks above: the removed viewer, then public, then
  // private.
  const [removal, toPublic, toPrivate] = requests;
  removal!.resolve(false);
  await expect.element(dialog.getByRole('alert')).toHaveTextContent("Couldn't reach the network.");
  toPublic!.resolve(true);
  toPrivate!.resolve(false);
  // The change to public succeeded and the one to private failed, so the dialog returns to the
  // last visibility that was confirmed.
  await expectVisibility('Public');
  await button('Private').click();
  requests[3]!.resolve(true);
  // The button is enabled again once nothing is being saved. After that, the error of the removal
  // must still be there despite the later success.
  await expect.element(button('Remove ada@example.org')).toBeEnabled();
  await expect.element(dialog.getByRole('alert')).toBeVisible();
  await button('Done').click();
  await expect.element(dialog).not.toBeInTheDocument();
});

test('a link that was made public, though the answer was lost, is not shown as private', async () => {
  const { bridge, requests, dialog } = await openAccess('private');
  await button('Public').click();
  // The list has to fail as well, so the page can't learn the real visibility and falls back to
  // the last one it knows.
  bridge.answers.libraryList = () => failed('NETWORK_ERROR');
  requests[0]!.resolve(false);
  await expect.element(dialog.getByRole('alert')).toBeVisible();
  await expectVisibility('Private');
  // The backend did make the link public, as this list shows. The open dialog has to take that
  // over after the reload.
  bridge.answers.libraryList = () => succeeded({ shares: [sampleShare('Demo')], nextCursor: null });
  dispatchEvent(new Event('online'));
  await expectVisibility('Public');
  await button('Done').click();
  await expect.element(button('Demo')).toHaveTextContent('Public');
});

test('a dialog that waits for a dead connection can be closed, and the failure is told all the same', async () => {
  const alert = vi.spyOn(window, 'alert').mockImplementation(() => {});
  const { requests, dialog } = await openAccess('public');
  await button('Private').click();
  await button('Done').click();
  // While saving, a click on this text closes the dialog without waiting for the answer.
  await dialog.getByText('Saving…').click();
  await expect.element(dialog).not.toBeInTheDocument();
  requests[0]!.resolve(false);
  // With the dialog gone, the error can't be shown in it. The message therefore names the share it
  // is about.
  await expect
    .poll(() => alert.mock.calls)
    .toEqual([
      [`Couldn't change who can view "Demo". Couldn't reach the network. Check your connection and try again.`],
    ]);
});

test('a link that couldn’t be renewed is told of after its dialog was closed', async () => {
  const alert = vi.spyOn(window, 'alert').mockImplementation(() => {});
  const network = Promise.withResolvers<void>();
  await open({
    libraryList: () => succeeded({ shares: [sampleShare('Demo', { expiresAt: inDays(3) })], nextCursor: null }),
    libraryRenew: () => network.promise.then(() => failed('NETWORK_ERROR')),
  });
  await choose('Demo', 'Renew link');
  await button('Renew').click();
  await userEvent.keyboard('{Escape}');
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
  // The request fails only now that the dialog is closed, so exactly one message has to report it.
  network.resolve();
  await expect.poll(() => alert.mock.calls).toEqual([[expect.stringContaining("Couldn't reach the network.")]]);
});
