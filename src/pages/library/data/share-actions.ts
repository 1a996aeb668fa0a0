import type { ShareExpiryDays, ShareVisibility } from '#contracts/sharing/share-job';
import type { LibraryResult, ShareSummary } from '#contracts/sharing/share-library';
import { getPageBridge } from '#page-services/page-bridge';
import { libraryErrorMessage, settleLibraryRequest } from '#shared/sharing/share-messages.ts';
import type { LibraryActionResult, LibraryStore } from './library-state';

const LIBRARY_PAGE_SIZE = 20;

export async function toLibraryActionResult<Data>(
  request: Promise<LibraryResult<Data>>,
): Promise<LibraryActionResult<{ data: Data }>> {
  const result = await settleLibraryRequest(request);
  return result.ok ? result : { ok: false, message: libraryErrorMessage(result.error.code, result.error.message) };
}

export function createShareActions(store: LibraryStore) {
  const bridge = getPageBridge();
  const listPage = (cursor: string | null) =>
    settleLibraryRequest(bridge.libraryList({ cursor, limit: LIBRARY_PAGE_SIZE }));
  const currentShares = () => store.getState().shares ?? [];
  let reloadCount = 0;

  async function reload(): Promise<void> {
    const turn = ++reloadCount;
    const result = await listPage(null);
    if (turn !== reloadCount) return;
    if (result.ok) store.update({ ...result.data, listErrorCode: null });
    else store.update({ shares: currentShares(), listErrorCode: result.error.code });
  }

  async function loadMore(): Promise<void> {
    const { nextCursor, loadingMore } = store.getState();
    if (nextCursor === null || loadingMore) return;
    store.update({ loadingMore: true });
    const result = await listPage(nextCursor);
    // After a reload, this page doesn't belong to the list any more.
    if (result.ok && store.getState().nextCursor === nextCursor) {
      const added = result.data.shares.filter(({ id }) => !currentShares().some((share) => share.id === id));
      store.update({ shares: [...currentShares(), ...added], nextCursor: result.data.nextCursor });
    }
    store.update({ loadingMore: false });
  }

  async function change(request: Promise<LibraryResult<unknown>>): Promise<LibraryActionResult> {
    const result = await toLibraryActionResult(request);
    if (result.ok) void reload();
    return result;
  }

  const showChange = (shareId: string, fields: Partial<ShareSummary>) =>
    store.update({ shares: currentShares().map((share) => (share.id === shareId ? { ...share, ...fields } : share)) });

  return {
    reload,
    loadMore,
    async rename(shareId: string, title: string): Promise<LibraryActionResult> {
      const oldTitle = currentShares().find(({ id }) => id === shareId)?.title;
      showChange(shareId, { title });
      const result = await change(bridge.libraryRename(shareId, title));
      if (!result.ok && oldTitle !== undefined) showChange(shareId, { title: oldTitle });
      return result;
    },
    revoke: (shareId: string) => change(bridge.libraryRevoke(shareId)),
    restore: (shareId: string, days: ShareExpiryDays) => change(bridge.libraryRestore(shareId, days)),
    renew: (shareId: string, days: ShareExpiryDays) => change(bridge.libraryRenew(shareId, days)),
    deletePermanently: (shareId: string) => change(bridge.libraryDeletePermanently(shareId)),
    /** A reload would drop the row of a share beyond the first page, and with it the dialog that is still in use. */
    async setVisibility(shareId: string, visibility: ShareVisibility): Promise<LibraryActionResult> {
      const result = await toLibraryActionResult(bridge.librarySetVisibility(shareId, visibility));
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
