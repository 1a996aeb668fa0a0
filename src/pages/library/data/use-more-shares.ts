import { useEffect, useState } from 'react';
import { useStore } from '#page-services/store';
import type { Library } from './library';
import type { LibraryEntry } from './library-items';
import type { LibraryState } from './library-state';

/**
 * Loads one page of links after another while they are wanted. A page that has failed is asked for again only by a
 * person or after a reload: offline, the requests would never end.
 */
export function useMoreShares({ store, shares }: Library, areWanted: boolean): void {
  const nextCursor = useStore(store, (state) => state.nextCursor);
  const pageRequest = useStore(store, (state) => state.pageRequest);
  useEffect(() => {
    if (areWanted && nextCursor !== null && pageRequest === 'done') void shares.loadMore();
  }, [shares, areWanted, nextCursor, pageRequest]);
}

/**
 * Loads the list of links until it has all pinned ones, or ends. It does so once: the pin of another account's link is
 * never found, and each reload would have to load the whole list again.
 */
export function usePinnedShares(library: Library, state: LibraryState, entries: readonly LibraryEntry[]): void {
  const [isDone, setDone] = useState(false);
  const { shares, listErrorCode, nextCursor, receipts, pinnedIds } = state;
  const isSearching = !isDone && shares !== null && listErrorCode === null && receipts !== null && pinnedIds !== null;
  const isAnyMissing = isSearching && [...pinnedIds].some((id) => !entries.some(({ pinId }) => pinId === id));
  if (isSearching && (!isAnyMissing || nextCursor === null)) setDone(true);
  useMoreShares(library, isAnyMissing);
}
