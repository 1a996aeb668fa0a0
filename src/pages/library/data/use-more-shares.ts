import { useEffect, useState } from 'react';
import { useStore } from '#page-services/store';
import type { Library } from './library';
import type { LibraryEntry } from './library-items';
import type { LibraryState } from './library-state';

/**
 * Loads further pages of shares while they are needed. Stops after a failure, or the requests would never end offline.
 */
export function useMoreShares({ store, shares }: Library, areWanted: boolean): void {
  const nextCursor = useStore(store, (state) => state.nextCursor);
  const pageRequest = useStore(store, (state) => state.pageRequest);
  useEffect(() => {
    if (areWanted && nextCursor !== null && pageRequest === 'done') void shares.loadMore();
  }, [shares, areWanted, nextCursor, pageRequest]);
}

/**
 * Loads shares once until all pinned ones are found. The pin of another account's share is never found, and must not
 * load the complete list after each reload.
 */
export function usePinnedShares(library: Library, state: LibraryState, entries: readonly LibraryEntry[]): void {
  const [isDone, setDone] = useState(false);
  const { shares, listErrorCode, nextCursor, receipts, pinnedIds } = state;
  const isSearching = !isDone && shares !== null && listErrorCode === null && receipts !== null && pinnedIds !== null;
  const isAnyMissing = isSearching && [...pinnedIds].some((id) => !entries.some(({ pinId }) => pinId === id));
  if (isSearching && (!isAnyMissing || nextCursor === null)) setDone(true);
  useMoreShares(library, isAnyMissing);
}
