import { Check } from 'lucide-react';
import {
  Fragment,
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
  type Ref,
  useEffect,
  useRef,
  useState,
} from 'react';
import type { EditorKind } from '#contracts/editing/editor-launch';
import { EditableTitle, type EditableTitleProps } from '#ui-kit/fields/editable-title.tsx';
import {
  groupMenuItems,
  LibraryActionMenu,
  type LibraryActionMenuHandle,
  type LibraryMenuItem,
} from '#ui-kit/menus/library-action-menu.tsx';
import { useLibrary } from '../data/library-context';
import { PinnedIcon } from '../frame/section-icons';
import { ThumbnailPicture } from '../frame/thumbnail-picture';
import styles from './library-list-row.module.css';

/** Props that a row gets from its list. Only simple values, so that unchanged rows aren't rendered again. */
export interface RowPlace {
  entryKey: string;
  pinId: string;
  /** Whether the row is shown in the detail panel. */
  selected: boolean;
  pinned: boolean;
  /** Whether this row's checkbox is checked, or null while no row is checked. */
  checked: boolean | null;
  /** Called to check the row. Null if the row doesn't support multi-selection. */
  onCheck: ((key: string, change: 'only' | 'toggle') => void) | null;
}

/** Returns a menu item, or null if it isn't available. */
export const menuItem = (isOffered: unknown, label: string, onSelect: () => void, destructive = false) =>
  isOffered ? { key: label, label, onSelect, destructive } : null;

const FILL_ROW = { flex: 1 };

type MenuGroup = (LibraryMenuItem | null)[];

interface LibraryListRowProps {
  place: RowPlace;
  title: EditableTitleProps;
  facts: ReactNode[];
  thumbnail: { src: string | null; kind: EditorKind; tightCrop?: boolean; ref?: Ref<HTMLDivElement> };
  /** Menu items before and after "Pin", "Select" and "Rename", which all rows have. */
  menu: { before: MenuGroup; rename: LibraryMenuItem | null; after: MenuGroup[] };
}

function SelectionCheckbox({ checked, onChange }: { checked: boolean | null; onChange: () => void }) {
  return (
    <label className={styles.checkbox} inert={checked === null}>
      <input
        type="checkbox"
        aria-label={checked ? 'Deselect item' : 'Select item'}
        checked={checked ?? false}
        onChange={onChange}
      />
      <Check size={14} strokeWidth={2.4} />
    </label>
  );
}

export function LibraryListRow({ place, title, facts, thumbnail, menu }: LibraryListRowProps) {
  const { entryKey, pinId, selected, pinned, checked, onCheck } = place;
  const { store, setPinned } = useLibrary();
  const row = useRef<HTMLDivElement>(null);
  const menuHandle = useRef<LibraryActionMenuHandle>(null);
  // Creates the menu, tooltip and checkbox only when they are needed, because they are slow to render.
  const [wasHoveredOrFocused, setWasHoveredOrFocused] = useState(false);
  const [hasCheckbox, setHasCheckbox] = useState(false);
  if (checked !== null && !hasCheckbox) setHasCheckbox(true);
  const select = () => store.update({ selectedKey: entryKey });

  // Scrolls to the selected row and moves the focus there, since the arrow keys may have changed the selection.
  useEffect(() => {
    if (!selected || store.getState().selectedKey !== entryKey) return;
    row.current?.scrollIntoView({ block: 'nearest' });
    if (document.activeElement?.matches(`.${styles.row}`)) row.current?.focus();
  }, [selected, store, entryKey]);

  function handleKey(event: KeyboardEvent): void {
    if (event.target !== event.currentTarget || (event.key !== 'Enter' && event.key !== ' ')) return;
    event.preventDefault();
    select();
  }

  function openMenuAtPointer(event: MouseEvent): void {
    event.preventDefault();
    menuHandle.current?.openAt(event.clientX, event.clientY);
  }

  const commonItems = [
    menuItem(true, pinned ? 'Unpin' : 'Pin', () => void setPinned(pinId, !pinned)),
    menuItem(onCheck, 'Select', () => onCheck?.(entryKey, 'only')),
    menu.rename,
  ];
  return (
    // biome-ignore lint/a11y/useSemanticElements: a button element could not hold the row's own controls
    <div
      ref={row}
      role="button"
      tabIndex={0}
      className={styles.row}
      aria-label={title.value}
      aria-pressed={selected}
      onClick={({ target }) => !(target as Element).closest('label') && select()}
      onPointerEnter={() => setWasHoveredOrFocused(true)}
      onFocus={() => setWasHoveredOrFocused(true)}
      onKeyDown={handleKey}
      onContextMenu={openMenuAtPointer}
    >
      <div className={styles.checkSlot} data-open={checked !== null || undefined}>
        {hasCheckbox && onCheck && <SelectionCheckbox checked={checked} onChange={() => onCheck(entryKey, 'toggle')} />}
      </div>
      <div ref={thumbnail.ref} className={styles.thumbnail} data-tight={thumbnail.tightCrop || undefined}>
        <ThumbnailPicture src={thumbnail.src} kind={thumbnail.kind} />
      </div>
      <div className={styles.text}>
        <div className={styles.title}>
          {pinned && <PinnedIcon size={13} className={styles.pin} aria-label="Pinned" />}
          <EditableTitle {...title} identityKey={entryKey} hasTooltip={wasHoveredOrFocused} style={FILL_ROW} />
        </div>
        <div className={styles.facts}>
          {[...facts.filter(Boolean).entries()].map(([position, fact]) => (
            <Fragment key={position}>
              {position > 0 && ' · '}
              {fact}
            </Fragment>
          ))}
        </div>
      </div>
      <div className={styles.menu}>
        {wasHoveredOrFocused && (
          <LibraryActionMenu ref={menuHandle} items={groupMenuItems([menu.before, commonItems, ...menu.after])} />
        )}
      </div>
    </div>
  );
}
