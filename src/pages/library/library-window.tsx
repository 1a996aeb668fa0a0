/*
 * Renders the library page from one store. The effect starts the library, and each store change
 * rebuilds a single list of entries, from which the sidebar's pinned flag and the current tab's
 * rows are derived. The stored section is corrected before use, so that sidebar and content agree
 * within the same render.
 */
import { useEffect, useMemo } from 'react';
import { useStore } from '#page-services/store';
import type { Library } from './data/library';
import { LibraryContext } from './data/library-context';
import { buildLibraryEntries, buildLibraryShareItems, isInTab, type LibraryTab } from './data/library-items';
import type { LibrarySection } from './data/library-state';
import { usePinnedShares } from './data/use-more-shares';
import { LibrarySidebar } from './frame/library-sidebar';
import styles from './library-window.module.css';
import { LibraryListView } from './list/library-list-view';
import { ProjectsGrid } from './projects/projects-grid';
import { AccountView, LibrarySettingsView } from './settings-views';

/**
 * Sections missing here leave `tab` undefined, so the list view isn't rendered and the section's
 * own view takes its place.
 */
const LIST_TABS: Partial<Record<LibrarySection, LibraryTab>> = {
  recent: 'all',
  exports: 'exports',
  shares: 'shared',
  pinned: 'pinned',
};
const NO_PINS = new Set<string>();

export function LibraryWindow({ library }: { library: Library }) {
  useEffect(() => library.start(), [library]);
  const state = useStore(library.store, (whole) => whole);
  const { shares, staleShares, jobs, receipts } = state;
  const hasListFailed = state.listErrorCode !== null;
  const pinnedIds = state.pinnedIds ?? NO_PINS;
  // Lists that are still null count as empty here. The list view checks the state itself to tell
  // loading from empty.
  const entries = useMemo(() => {
    const items = buildLibraryShareItems([...(shares ?? []), ...staleShares], jobs, hasListFailed);
    return buildLibraryEntries(items, receipts ?? []);
  }, [shares, staleShares, jobs, hasListFailed, receipts]);

  usePinnedShares(library, state, entries);

  const showPinned = entries.some((entry) => isInTab(entry, 'pinned', pinnedIds));
  // With 'pinned' stored but no pinned entry, `section` is 'recent' and `tab` becomes 'all'.
  const section = state.section === 'pinned' && !showPinned ? 'recent' : state.section;
  const tab = LIST_TABS[section];

  // Leaves the empty "Pinned" section, which would open again with the next pinned item.
  useEffect(() => {
    // After this update both values are equal, so the effect doesn't update the store a second
    // time.
    if (section !== state.section) library.store.update({ section, selectedKey: null, typeFilter: 'all' });
  }, [library, section, state.section]);

  return (
    <LibraryContext value={library}>
      <div className={styles.window}>
        <LibrarySidebar active={section} showPinned={showPinned} onSelect={library.showSection} />
        <div className={styles.content}>
          {tab && (
            <LibraryListView
              key={tab}
              tab={tab}
              state={state}
              pinnedIds={pinnedIds}
              entriesInTab={entries.filter((entry) => isInTab(entry, tab, pinnedIds))}
            />
          )}
          {section === 'projects' && <ProjectsGrid typeFilter={state.typeFilter} />}
          {section === 'account' && <AccountView />}
          {section === 'settings' && <LibrarySettingsView />}
        </div>
      </div>
    </LibraryContext>
  );
}
