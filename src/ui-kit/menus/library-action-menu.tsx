import { Menu } from '@base-ui/react/menu';
import { clsx } from 'clsx';
import { Ellipsis, EllipsisVertical } from 'lucide-react';
import { type Ref, type SyntheticEvent, useImperativeHandle, useState } from 'react';
import { IconButton } from '../buttons/icon-button';
import { PanelSurface } from '../layout/panel-surface';
import { stacking } from '../stacking';
import styles from './library-action-menu.module.css';

export interface LibraryMenuItem {
  key: string;
  label: string;
  onSelect: () => void;
  destructive?: boolean;
}

interface LibraryMenuDivider {
  key: string;
  type: 'divider';
}

type LibraryMenuEntry = LibraryMenuItem | LibraryMenuDivider;

const isDivider = (entry: LibraryMenuEntry): entry is LibraryMenuDivider => 'type' in entry && entry.type === 'divider';

/** Builds a menu from groups of actions. Null stands for an action that isn't available for this item. */
export function groupMenuItems(groups: readonly (readonly (LibraryMenuItem | null)[])[]): LibraryMenuEntry[] {
  return groups
    .map((group) => group.filter((item) => item !== null))
    .filter((group) => group.length > 0)
    .flatMap((group, index) => (index === 0 ? group : [{ key: `divider-${index - 1}`, type: 'divider' }, ...group]));
}

export interface LibraryActionMenuHandle {
  /** Opens the menu with its top left corner at this position in the window. */
  openAt: (x: number, y: number) => void;
}

interface LibraryActionMenuProps {
  items: readonly LibraryMenuEntry[];
  triggerAppearance?: 'default' | 'compact-horizontal';
  /** Whether the button is visible while the menu is closed. */
  visible?: boolean;
  ref?: Ref<LibraryActionMenuHandle>;
}

/** Keeps clicks in the menu from elements around it, such as a row that opens its item. */
const stopPropagation = (event: SyntheticEvent) => event.stopPropagation();

/** The "More actions" menu of an item in a list. It opens from its button or by a right click on the item. */
export function LibraryActionMenu({
  items,
  triggerAppearance = 'default',
  visible = true,
  ref,
}: LibraryActionMenuProps) {
  const [isOpen, setIsOpen] = useState(false);
  const [openPoint, setOpenPoint] = useState<DOMRect | null>(null);

  useImperativeHandle(ref, () => ({
    openAt: (x, y) => {
      setOpenPoint(new DOMRect(x, y, 0, 0));
      setIsOpen(true);
    },
  }));

  if (items.length === 0) return null;

  const isCompact = triggerAppearance === 'compact-horizontal';
  return (
    <Menu.Root
      modal={false}
      open={isOpen}
      onOpenChange={(open) => {
        if (open) setOpenPoint(null);
        setIsOpen(open);
      }}
    >
      <Menu.Trigger
        onClick={stopPropagation}
        render={
          <IconButton
            title="More actions"
            size={isCompact ? 16 : 28}
            radius={isCompact ? 4 : 8}
            chromeOpacity={isCompact ? 1 : 0.6}
            className={clsx(styles.trigger, !visible && !isOpen && styles.hidden)}
          >
            {isCompact ? <Ellipsis size={16} /> : <EllipsisVertical size={16} />}
          </IconButton>
        }
      />
      <Menu.Portal>
        <Menu.Positioner
          anchor={openPoint && { getBoundingClientRect: () => openPoint }}
          align={openPoint ? 'start' : 'end'}
          sideOffset={openPoint ? 0 : 6}
          collisionPadding={8}
          collisionAvoidance={{ side: 'shift', align: 'shift' }}
          style={{ zIndex: stacking.libraryMenu }}
          onClick={stopPropagation}
          onDoubleClick={stopPropagation}
          onContextMenu={stopPropagation}
        >
          <Menu.Popup render={<PanelSurface tone="floating" />} className={styles.menu}>
            {items.map((entry) =>
              isDivider(entry) ? (
                <Menu.Separator key={entry.key} className={styles.divider} />
              ) : (
                <Menu.Item
                  key={entry.key}
                  className={styles.item}
                  data-destructive={entry.destructive ? '' : undefined}
                  onClick={() => entry.onSelect()}
                >
                  {entry.label}
                </Menu.Item>
              ),
            )}
          </Menu.Popup>
        </Menu.Positioner>
      </Menu.Portal>
    </Menu.Root>
  );
}
