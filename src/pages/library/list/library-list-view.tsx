import { startTransition, useCallback, useState } from 'react';
import { useLibrary } from '../data/library-context';
import {
  isMultiSelectable,
  isOfType,
  type LibraryEntry,
  type LibraryTab,
  type LibraryTypeFilter,
} from '../data/library-items';
import type { LibraryState } from '../data/library-state';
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
  /** Before the type filter. */
  entriesInTab: readonly LibraryEntry[];
}

export function LibraryListView({ tab, state, pinnedIds, entriesInTab }: LibraryListViewProps) {
  const { store, shares } = useLibrary();
  const [rowCount, setRowCount] = useState(ITEMS_PER_STEP);
  const [checkedKeys, setCheckedKeys] = useState(NO_KEYS);

  const entries = entriesInTab.filter((entry) => isOfType(entry, state.typeFilter));
  const checkedEntries = entries.filter(({ key }) => checkedKeys.has(key));
  // An entry that leaves the list, as by a reload of the shares, must not come back selected and be deleted unseen.
  if (checkedEntries.length < checkedKeys.size) setCheckedKeys(new Set(checkedEntries.map(({ key }) => key)));
  const selectedIndex = Math.max(
    0,
    entries.findIndex(({ key }) => key === state.selectedKey),
  );
  // The arrow keys may lead below the rows that scrolling has brought.
  const shownEntries = entries.slice(0, Math.max(rowCount, selectedIndex + 1));
  const uncheckAll = () => setCheckedKeys(NO_KEYS);
  useListKeys(entries, selectedIndex, ({ key }) => store.update({ selectedKey: key }), uncheckAll);

  function changeTypeFilter(typeFilter: LibraryTypeFilter): void {
    if (typeFilter === state.typeFilter) return;
    store.update({ typeFilter });
    setRowCount(ITEMS_PER_STEP);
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
  const hasMore = hasHiddenRows || (canHoldShares && state.nextCursor !== null);
  // As a transition, the new rows are built between the frames of the scrolling.
  const step = () =>
    hasHiddenRows ? startTransition(() => setRowCount(shownEntries.length + ITEMS_PER_STEP)) : void shares.loadMore();

  // What lies on this machine doesn't wait for the network.
  const awaitsShares = state.shares === null && tab !== 'exports' && entries.length === 0;
  const awaitsOwnItems = state.receipts === null || state.pinnedIds === null;
  const isLoading = awaitsShares || awaitsOwnItems;
  const errorCode = tab === 'shared' ? state.listErrorCode : null;

  function renderList() {
    if (isLoading) return <LoadingPlaceholder comesLater={!awaitsOwnItems} />;
    if (errorCode) return <ShareListError code={errorCode} />;
    if (entriesInTab.length === 0) return <EmptyTab tab={tab} />;
    if (entries.length === 0) return <NothingOfType tab={tab} typeFilter={state.typeFilter} />;
    return (
      <ScrollArea key={state.typeFilter}>
        <div className={styles.rows}>{shownEntries.map(renderRow)}</div>
        {hasMore && (
          <LoadMoreFooter
            key={`${shownEntries.length} ${entries.length} ${state.nextCursor}`}
            hint="More items load as you scroll"
            isLoading={state.loadingMore}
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
        {!isLoading && !errorCode && entriesInTab.length > 0 && <LibraryDetailPanel entry={entries[selectedIndex]} />}
      </div>
    </>
  );
}
