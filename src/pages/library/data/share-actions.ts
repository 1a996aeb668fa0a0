import type { ShareExpiryDays, ShareVisibility } from '#contracts/sharing/share-job';
import type { LibraryResult, ShareList, ShareSummary } from '#contracts/sharing/share-library';
import { getPageBridge } from '#page-services/page-bridge';
import { libraryErrorMessage, settleLibraryRequest } from '#shared/sharing/share-messages.ts';
import type { LibraryActionResult, LibraryStore } from './library-state';

const LIBRARY_PAGE_SIZE = 20;

async function toLibraryActionResult<Data>(
  request: Promise<LibraryResult<Data>>,
): Promise<LibraryActionResult<{ data: Data }>> {
  const result = await settleLibraryRequest(request);
  return result.ok ? result : { ok: false, message: libraryErrorMessage(result.error.code, result.error.message) };
}

export function createShareActions(store: LibraryStore) {
  const bridge = getPageBridge();
  const listPage = (cursor: string | null) =>
    settleLibraryRequest(bridge.libraryList({ cursor, limit: LIBRARY_PAGE_SIZE }));
  const loadedShares = () => store.getState().shares ?? [];
  const knownShares = () => [...loadedShares(), ...store.getState().staleShares];
  let reloadCount = 0;
  let lastReload = Promise.resolve();

  /** Appends a loaded page of shares to the newer shares. */
  function addPage(newerShares: readonly ShareSummary[], { shares: page, nextCursor }: ShareList): void {
    const newerIds = new Set(newerShares.map(({ id }) => id));
    const shares = [...newerShares, ...page.filter(({ id }) => !newerIds.has(id))];
    const ids = new Set(shares.map(({ id }) => id));
    const oldestMs = Date.parse(shares.at(-1)?.createdAt ?? '');
    // Whether a share is older than the loaded pages. A newer one that isn't in them was deleted.
    const isBeyondPage = ({ id, createdAt }: ShareSummary) => Date.parse(createdAt) <= oldestMs && !ids.has(id);
    const staleShares = nextCursor === null ? [] : knownShares().filter(isBeyondPage);
    store.update({ shares, staleShares, nextCursor, pageRequest: 'done' });
  }

  async function loadFirstPage(showsFailure: boolean): Promise<void> {
    const turn = ++reloadCount;
    store.update({ pageRequest: 'loading' });
    const result = await listPage(null);
    if (turn !== reloadCount) return lastReload;
    if (result.ok) addPage([], result.data);
    else store.update({ shares: loadedShares(), pageRequest: 'failed' });
    if (result.ok || showsFailure) store.update({ listErrorCode: result.ok ? null : result.error.code });
  }

  function reload(): Promise<void> {
    lastReload = loadFirstPage(true);
    return lastReload;
  }

  /** Reloads the list in the background. After a failure, the old list stays visible, and so does an open dialog. */
  function refresh(): Promise<void> {
    lastReload = loadFirstPage(false);
    return lastReload;
  }

  async function loadMore(): Promise<void> {
    // Waits for a running reload instead of ignoring the call, because scrolling to the end of the list calls this
    // function only once.
    await lastReload;
    const { nextCursor, pageRequest } = store.getState();
    if (nextCursor === null || pageRequest === 'loading') return;
    const turn = reloadCount;
    store.update({ pageRequest: 'loading' });
    const result = await listPage(nextCursor);
    // Loads the next shares again if the list was reloaded in the meantime.
    if (turn !== reloadCount) return loadMore();
    if (result.ok) addPage(loadedShares(), result.data);
    else store.update({ pageRequest: 'failed' });
  }

  function editList(edit: (shares: readonly ShareSummary[]) => ShareSummary[]): void {
    store.update({ shares: edit(loadedShares()), staleShares: edit(store.getState().staleShares) });
  }

  const showChange = (shareId: string, fields: Partial<ShareSummary>) =>
    editList((shares) => shares.map((share) => (share.id === shareId ? { ...share, ...fields } : share)));

  /** Waits for a change and updates the list. A failed change may have been made, if only its answer was lost. */
  async function change<Data>(request: Promise<LibraryResult<Data>>): Promise<LibraryActionResult<{ data: Data }>> {
    const result = await toLibraryActionResult(request);
    void refresh();
    return result;
  }

  /** Deletes a link permanently. The list must be reloaded afterwards, since its pages have changed. */
  async function removeWithoutReload(shareId: string): Promise<LibraryActionResult> {
    const result = await toLibraryActionResult(bridge.libraryDeletePermanently(shareId));
    if (!result.ok) return result;
    editList((shares) => shares.filter(({ id }) => id !== shareId));
    // Unpins the deleted link. Otherwise the library would load all pages to look for it each time it opens.
    if (store.getState().pinnedIds?.has(shareId)) void bridge.dashboardSetPinned(shareId, false).catch(() => {});
    return result;
  }

  return {
    reload,
    refresh,
    loadMore,
    removeWithoutReload,
    async remove(shareId: string): Promise<LibraryActionResult> {
      const result = await removeWithoutReload(shareId);
      if (result.ok) void reload();
      return result;
    },
    async rename(shareId: string, title: string): Promise<LibraryActionResult> {
      const oldTitle = knownShares().find(({ id }) => id === shareId)?.title;
      showChange(shareId, { title });
      const result = await change(bridge.libraryRename(shareId, title));
      if (!result.ok && oldTitle !== undefined) showChange(shareId, { title: oldTitle });
      return result;
    },
    revoke: (shareId: string) => change(bridge.libraryRevoke(shareId)),
    restore: (shareId: string, days: ShareExpiryDays) => change(bridge.libraryRestore(shareId, days)),
    renew: (shareId: string, days: ShareExpiryDays) => change(bridge.libraryRenew(shareId, days)),
    async setVisibility(shareId: string, visibility: ShareVisibility) {
      const result = await change(bridge.librarySetVisibility(shareId, visibility));
      if (result.ok) showChange(shareId, result.data);
      return result;
    },
    listViewers: (shareId: string) => toLibraryActionResult(bridge.libraryListViewers(shareId)),
    addViewer: (shareId: string, email: string) => toLibraryActionResult(bridge.libraryAddViewer(shareId, email)),
    removeViewer: (shareId: string, email: string) => toLibraryActionResult(bridge.libraryRemoveViewer(shareId, email)),
    retryJob: (jobId: string) => void bridge.shareRetry(jobId).catch(() => {}),
    cancelJob: (jobId: string) => void bridge.shareCancel(jobId).catch(() => {}),
  };
}
