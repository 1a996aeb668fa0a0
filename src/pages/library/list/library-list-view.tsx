import { startTransition, useCallback, useState } from 'react';
import { useLibrary } from '../data/library-context';
import {
  isBeingShared,
  isMultiSelectable,
  isOfType,
  type LibraryEntry,
  type LibraryTab,
  type LibraryTypeFilter,
} from '../data/library-items';
import type { LibraryState } from '../data/library-state';
import { useMoreShares } from '../data/use-more-shares';
import { ITEMS_PER_STEP, LoadingPlaceholder, LoadMoreFooter, ScrollArea } from '../frame/content-areas';
import { LibrarySectionTabs, TYPE_FILTER_OPTIONS } from '../frame/library-section-tabs';
import { LibraryDetailPanel } from './library-detail-panel';
import type { RowPlace } from './library-list-row';
import styles from './library-list-view.module.css';
import { EmptyTab, NothingOfType, ShareListError } from './list-empty-states';
import { ReceiptRow } from './receipt-row';
import { SelectionActions } from './selection-actions';
import { ShareRow } from './share-row';
import { useListKeys } from './use-list-keys';

const NO_KEYS: ReadonlySet<string> = new Set();

interface LibraryListViewProps {
  tab: LibraryTab;
  state: LibraryState;
  pinnedIds: ReadonlySet<string>;
  /** Rows of the tab before the type filter is applied. */
  entriesInTab: readonly LibraryEntry[];
}

export function LibraryListView({ tab, state, pinnedIds, entriesInTab }: LibraryListViewProps) {
  const library = useLibrary();
  const { store, shares } = library;
  /**
   * Date of the last row that was added by scrolling. If the number of rows were stored instead, new rows above would
   * push the last ones out.
   */
  const [scrolledToMs, setScrolledToMs] = useState(Number.POSITIVE_INFINITY);
  const [checkedKeys, setCheckedKeys] = useState(NO_KEYS);

  const errorCode = tab === 'shared' ? state.listErrorCode : null;
  const entries = entriesInTab.filter(
    (entry) => isOfType(entry, state.typeFilter) && (errorCode === null || isBeingShared(entry)),
  );
  const checkedEntries = entries.filter(({ key }) => checkedKeys.has(key));
  // Unchecks rows that have left the list. The user might delete them by accident when they come back.
  if (checkedEntries.length < checkedKeys.size) setCheckedKeys(new Set(checkedEntries.map(({ key }) => key)));
  const selectedIndex = Math.max(
    0,
    entries.findIndex(({ key }) => key === state.selectedKey),
  );
  const scrolledCount = entries.findLastIndex(({ dateMs }) => dateMs >= scrolledToMs) + 1;
  // Includes the selected row, which the arrow keys may have moved further down.
  const shownEntries = entries.slice(0, Math.max(ITEMS_PER_STEP, scrolledCount, selectedIndex + 1));
  const uncheckAll = () => setCheckedKeys(NO_KEYS);
  useListKeys(entries, selectedIndex, ({ key }) => store.update({ selectedKey: key }), uncheckAll);

  function changeTypeFilter(typeFilter: LibraryTypeFilter): void {
    if (typeFilter === state.typeFilter) return;
    store.update({ typeFilter });
    setScrolledToMs(Number.POSITIVE_INFINITY);
    uncheckAll();
  }

  const check = useCallback((key: string, change: 'only' | 'toggle') => {
    setCheckedKeys((before) => {
      const keys = new Set(change === 'only' ? [] : before);
      if (!keys.delete(key)) keys.add(key);
      return keys;
    });
  }, []);

  function renderRow(entry: LibraryEntry, index: number) {
    const place: RowPlace = {
      entryKey: entry.key,
      pinId: entry.pinId,
      selected: index === selectedIndex,
      pinned: pinnedIds.has(entry.pinId),
      checked: checkedEntries.length > 0 ? checkedKeys.has(entry.key) : null,
      onCheck: isMultiSelectable(entry) ? check : null,
    };
    if (entry.kind === 'receipt') return <ReceiptRow key={entry.key} {...place} receipt={entry.receipt} />;
    return <ShareRow key={entry.key} {...place} share={entry.libraryItem.share} job={entry.libraryItem.job} />;
  }

  const hasHiddenRows = shownEntries.length < entries.length;
  const canHoldShares = tab !== 'exports' && state.typeFilter !== 'capture';
  // Whether the list continues. The "Pinned" tab needs no further shares, because all pinned ones were loaded when the
  // window opened.
  const hasMore = hasHiddenRows || (canHoldShares && tab !== 'pinned' && state.nextCursor !== null);
  // Loads more shares if some of them may belong between the visible local files.
  const oldestShareMs = Date.parse(state.shares?.at(-1)?.createdAt ?? '');
  const lastShownMs = shownEntries.at(-1)?.dateMs ?? Number.POSITIVE_INFINITY;
  useMoreShares(library, canHoldShares && lastShownMs < oldestShareMs);

  function step(): void {
    if (!hasHiddenRows) return void shares.loadMore();
    const lastEntry = entries[shownEntries.length + ITEMS_PER_STEP - 1] ?? entries.at(-1)!;
    // Renders the new rows as a transition, so that they don't interrupt scrolling.
    startTransition(() => setScrolledToMs(lastEntry.dateMs));
  }

  // Waits for the shares only if there are no local files to show.
  const awaitsShares = state.shares === null && tab !== 'exports' && entries.length === 0;
  const awaitsOwnItems = state.receipts === null || state.pinnedIds === null;
  const isLoading = awaitsShares || awaitsOwnItems;

  function renderList() {
    if (isLoading) return <LoadingPlaceholder comesLater={!awaitsOwnItems} />;
    if (errorCode && entries.length === 0) return <ShareListError code={errorCode} />;
    if (entriesInTab.length === 0) return <EmptyTab tab={tab} />;
    if (entries.length === 0) return <NothingOfType tab={tab} typeFilter={state.typeFilter} />;
    return (
      <ScrollArea key={state.typeFilter}>
        <div className={styles.rows}>{shownEntries.map(renderRow)}</div>
        {errorCode && <ShareListError code={errorCode} />}
        {hasMore && !errorCode && (
          <LoadMoreFooter
            key={`${shownEntries.length} ${entries.length} ${state.nextCursor}`}
            hint="More items load as you scroll"
            isLoading={!hasHiddenRows && state.pageRequest === 'loading'}
            onStep={step}
          />
        )}
      </ScrollArea>
    );
  }

  return (
    <>
      <LibrarySectionTabs options={TYPE_FILTER_OPTIONS} active={state.typeFilter} onSelect={changeTypeFilter}>
        <SelectionActions entries={checkedEntries} onCancel={uncheckAll} />
      </LibrarySectionTabs>
      <div className={styles.columns}>
        {renderList()}
        {!isLoading && (errorCode ? entries : entriesInTab).length > 0 && (
          <LibraryDetailPanel entry={entries[selectedIndex]} />
        )}
      </div>
    </>
  );
}
