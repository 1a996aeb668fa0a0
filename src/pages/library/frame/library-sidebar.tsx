/*
 * Draws the navigation of the library, with the app menu above the sections. The caller owns the
 * active section: a click reports the id through `onSelect`, and the mark moves when `active`
 * changes.
 */
import { type LucideIcon, Settings } from 'lucide-react';
import { Divider } from '#ui-kit/layout/divider.tsx';
import type { LibrarySection } from '../data/library-state';
import { LibraryAppMenu } from './library-app-menu';
import styles from './library-sidebar.module.css';
import { AccountIcon, ExportsIcon, PinnedIcon, ProjectsIcon, RecentIcon, SharesIcon } from './section-icons';

interface LibrarySidebarProps {
  active: LibrarySection;
  /**
   * Shows the entry for pinned items together with the divider below it, so that two dividers
   * never meet.
   */
  showPinned: boolean;
  onSelect: (section: LibrarySection) => void;
}

export function LibrarySidebar({ active, showPinned, onSelect }: LibrarySidebarProps) {
  // A plain function that returns elements, not a component. The active entry gets
  // `aria-current="page"`, which the browser tests check.
  const item = (id: LibrarySection, label: string, Icon: LucideIcon) => (
    <button type="button" className={styles.item} aria-current={id === active && 'page'} onClick={() => onSelect(id)}>
      <Icon size={18} strokeWidth={1.75} />
      {label}
    </button>
  );
  // One element can stand in several places, because React elements are only descriptions.
  const divider = <Divider tone="soft" className={styles.divider} />;
  return (
    <aside className={styles.sidebar}>
      <header className={styles.header}>
        <span className={styles.rule} />
        <LibraryAppMenu />
      </header>
      <nav className={styles.sections} aria-label="Sections">
        {item('recent', 'Recent', RecentIcon)}
        {item('exports', 'Exports', ExportsIcon)}
        {item('shares', 'Shares', SharesIcon)}
        {divider}
        {showPinned && item('pinned', 'Pinned', PinnedIcon)}
        {showPinned && divider}
        {item('projects', 'Projects', ProjectsIcon)}
        <span className={styles.spacer} />
        {divider}
        {item('account', 'Account', AccountIcon)}
        {item('settings', 'Settings', Settings)}
      </nav>
    </aside>
  );
}
