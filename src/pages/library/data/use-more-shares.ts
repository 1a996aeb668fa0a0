import { useEffect, useState } from 'react';
import { useStore } from '#page-services/store';
import type { Library } from './library';
import type { LibraryEntry } from './library-items';
import type { LibraryState } from './library-state';

/**
 * Loads further pages of shares while they are needed. A failed page isn't retried automatically, because the requests
 * would never end while the user is offline.
 */
export function useMoreShares({ store, shares }: Library, areWanted: boolean): void {
  const nextCursor = useStore(store, (state) => state.nextCursor);
  const pageRequest = useStore(store, (state) => state.pageRequest);
  useEffect(() => {
    if (areWanted && nextCursor !== null && pageRequest === 'done') void shares.loadMore();
  }, [shares, areWanted, nextCursor, pageRequest]);
}

/**
 * Loads shares until all pinned ones are found. Only done once, since a pinned share of another account is never found
 * and would cause the complete list to be loaded again after each reload.
 */
export function usePinnedShares(library: Library, state: LibraryState, entries: readonly LibraryEntry[]): void {
  const [isDone, setDone] = useState(false);
  const { shares, listErrorCode, nextCursor, receipts, pinnedIds } = state;
  const isSearching = !isDone && shares !== null && listErrorCode === null && receipts !== null && pinnedIds !== null;
  const isAnyMissing = isSearching && [...pinnedIds].some((id) => !entries.some(({ pinId }) => pinId === id));
  if (isSearching && (!isAnyMissing || nextCursor === null)) setDone(true);
  useMoreShares(library, isAnyMissing);
}
