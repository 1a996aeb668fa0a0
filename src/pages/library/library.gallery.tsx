/*
 * Defines sample pictures of the library window in its various states. Each one installs a fake
 * page bridge with fixed answers, creates a new library on top of it and renders the real window.
 * From there, the selectors in `press` lead to the state to be shown, while `answers` replaces
 * single bridge answers, for example to simulate a failed request.
 */
import { createDefaultAppPreferences } from '#contracts/application/preferences';
import type { DashboardProjectEntry } from '#contracts/library/dashboard';
import { type BridgeAnswers, installFakePageBridge } from '#page-services/testing/fake-page-bridge';
import { drawSampleScreen } from '#render-model/gallery/sample-screen';
import { failed, inDays, sampleShare, sampleShareJob, succeeded } from '#shared/sharing/testing/sample-shares.ts';
import type { Picture, Pictures } from '#ui-kit/gallery/picture.ts';
import { createLibrary } from './data/library';
import { LibraryWindow } from './library-window';
import { sampleReceipt } from './testing/sample-receipt';

const LONG_TITLE = 'How we close the books at the end of every quarter, step by step and with examples';

/**
 * "Tour" has no thumbnail path, which the 'no-thumbnail' picture relies on. The dates are relative
 * to now, so the order of the rows stays the same on any day.
 */
const receipts = [
  sampleReceipt('Screenshot LK-2026-07-29 at 15.17.53', { thumbnailPath: '/shot.png' }),
  sampleReceipt('Tour', { kind: 'recording', durationMs: 83_000, createdAtIso: inDays(-0.1) }),
  sampleReceipt(LONG_TITLE, { kind: 'recording', thumbnailPath: '/video.jpg', createdAtIso: inDays(-3) }),
];
const shares = [
  sampleShare('Launch demo', { visibility: 'private', expiresAt: inDays(3) }),
  sampleShare('Onboarding', { state: 'revoked', recoveryDeadline: inDays(5), createdAt: inDays(-2) }),
  sampleShare('Release notes', { state: 'pending', currentVersionId: null, createdAt: inDays(-4) }),
];
/**
 * The squared index spreads the dates unevenly: the five projects were updated 0, 1, 4, 9 and 16
 * days ago.
 */
const projects = ['Pitch', 'Quarterly chart', 'Without a picture', LONG_TITLE, 'Tour'].map(
  (title, index): DashboardProjectEntry => ({
    path: `/${title}.lumarek`,
    title,
    kind: index === 1 ? 'capture' : 'recording',
    updatedAtIso: inDays(-index * index),
  }),
);

/** Fakes the main process, which serves local files with its own protocol. */
function serveLocalPictures(picture: Blob): void {
  const address = URL.createObjectURL(picture);
  // Images appear and change their source while the window renders, so the whole document is
  // observed. Replacing `src` triggers the observer once more, but the new address no longer
  // matches the selector, which ends the cycle.
  new MutationObserver(() => {
    for (const image of document.querySelectorAll<HTMLImageElement>('img[src^="lumarek-file:"]')) image.src = address;
  }).observe(document, { subtree: true, childList: true, attributeFilter: ['src'] });
}

const library = (press: string[] = [], answers: BridgeAnswers = {}): Picture => ({
  width: 1600,
  height: 900,
  press,
  waitMs: 500,
  // The order matters: the observer and the bridge must be in place before the library is created
  // and the window renders, because both may ask for data right away.
  async show() {
    const picture = await (await drawSampleScreen()).convertToBlob({ type: 'image/jpeg' });
    const data = new Uint8Array(await picture.arrayBuffer());
    serveLocalPictures(picture);
    installFakePageBridge({
      getAppPreferences: () => createDefaultAppPreferences(false),
      dashboardReceiptsList: () => receipts,
      dashboardReceiptMetadata: (_path, kind) => ({
        ok: true,
        metadata: { sizeBytes: 2_400_000, format: kind === 'capture' ? 'PNG' : 'MP4', width: 1920, height: 1080 },
      }),
      dashboardPinnedList: () => ['Launch demo'],
      dashboardProjectsList: () => projects,
      // Matches the title "Without a picture", which is part of that project's path, so one card
      // shows the state without a thumbnail.
      dashboardProjectThumbnail: (path) => ({ path: path.includes('Without') ? null : '/project.jpg' }),
      dashboardOpenProject: () => ({ ok: true }),
      shareList: () => [sampleShareJob('Weekly update', { updatedAt: inDays(-0.5) })],
      libraryList: () => succeeded({ shares, nextCursor: null }),
      libraryGetThumbnail: () => succeeded({ contentType: 'image/jpeg', data } as const),
      libraryListViewers: () => succeeded({ emails: ['grace@example.org', 'alan@example.org'] }),
      // Renaming a share fails by default, which 'rename-refused' needs after pressing "Save".
      libraryRename: () => failed('NETWORK_ERROR'),
      ...answers,
    });
    return <LibraryWindow library={createLibrary()} />;
  },
});

const row = (title: string) => `[data-scroll-area] [aria-label="${title}"]`;
/**
 * Presses the row first, because a row only renders its menu button after it was hovered or
 * focused.
 */
const menuOf = (title: string) => [row(title), `${row(title)} [aria-label="More actions"]`];
const choose = (title: string, action: string) => [...menuOf(title), `[role=menuitem]:text-is("${action}")`];
/**
 * "Select" checks the first row, which makes the checkboxes of the other rows usable. The second
 * row is then added through its label, which doesn't change the row shown in the detail panel.
 */
const selectTwo = [...choose('Tour', 'Select'), `${row('Onboarding')} label`];
const SHARES = 'nav >> text="Shares"';
const PROJECTS = 'nav >> text="Projects"';
/**
 * Successful but empty answers, so that the window shows its empty states instead of a loading or
 * error state.
 */
const nothing: BridgeAnswers = {
  dashboardReceiptsList: () => [],
  dashboardProjectsList: () => [],
  shareList: () => [],
  libraryList: () => succeeded({ shares: [], nextCursor: null }),
};

export default {
  recent: library(),
  'recent-small': { ...library([row(LONG_TITLE)]), width: 1000, height: 640 },
  'no-thumbnail': library([row('Tour')]),
  'running-job': library([SHARES]),
  'share-menu': library(menuOf('Launch demo')),
  selection: library(selectTwo),
  empty: library([], nothing),
  offline: library([SHARES], { libraryList: () => failed('NETWORK_ERROR') }),
  'offline-upload': library([SHARES], {
    // When the share list fails, the "Shares" tab keeps only entries that are being shared. The
    // uploading job provides such an entry next to the error message.
    libraryList: () => failed('NETWORK_ERROR'),
    shareList: () => [sampleShareJob('Weekly update', { shareId: 'link', stage: 'uploading' })],
  }),
  'sign-in-expired': library([SHARES], { libraryList: () => failed('AUTH_REQUIRED') }),
  projects: library([PROJECTS, row('Tour')]),
  'no-projects': library([PROJECTS], nothing),
  'app-menu': library(['aside header button']),
  'rename-refused': library([...choose('Launch demo', 'Rename'), 'text="Save"']),
  restore: library(choose('Onboarding', 'Restore link')),
  access: library(choose('Launch demo', 'Manage access')),
  delete: library(choose('Launch demo', 'Delete')),
  'delete-several': library([...selectTwo, 'text="Delete"']),
} satisfies Pictures;
