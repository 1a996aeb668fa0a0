/*
 * Shows the application's menu with its submenus and fixed entries, and decides which submenu is
 * open. One hook holds the name of the open submenu, and every entry with a submenu reports
 * pointer, focus and leaving to it. The hook answers at once or after a delay, depending on where
 * the pointer is heading, and the name flows back as a prop that opens one submenu and closes the
 * others. Groups of items come from the caller, whose callbacks do the actual work.
 */
import { Menu } from '@base-ui/react/menu';
import { Check, ChevronRight } from 'lucide-react';
import { Fragment, type PointerEvent, type ReactNode, useEffect, useRef, useState } from 'react';
import { CONTACT_URL, FEEDBACK_URL, openExternalLink } from '#page-services/window/external-links';
import { useTriggerFocusReturn } from '../dialogs/use-focus-return';
import { AlertDot } from '../icons/alert-dot';
import { PanelSurface } from '../layout/panel-surface';
import { stacking } from '../stacking';
import { AppMenuButton, type AppMenuMode } from './app-menu-button';
import styles from './app-menu-dropdown.module.css';

export interface AppMenuItem {
  /**
   * Is the React key of the item, and the first item's id is also the key of its group. It must
   * therefore be unique within a submenu.
   */
  id: string;
  label: string;
  onSelect: () => void;
  disabled?: boolean;
  /** Whether the item has a check mark; only in the Preferences submenu. */
  checked?: boolean;
}

/** Groups of items, separated by lines. */
export type AppSubmenu = readonly (readonly AppMenuItem[])[];

export interface AppMenuDropdownProps {
  subApp: AppMenuMode;
  fileGroups: AppSubmenu;
  editGroups: AppSubmenu;
  /**
   * Without it, the "Preferences" entry is left out. An empty list still shows the entry.
   */
  preferencesGroups?: AppSubmenu | undefined;
  onOpenSettings?: (() => void) | undefined;
  /**
   * Without a handler, "Account" is disabled, and so is "Dashboard" without its own. "Settings"
   * stays enabled either way.
   */
  onOpenAccount?: (() => void) | undefined;
  onOpenLibrary?: (() => void) | undefined;
  showSettingsAlert?: boolean;
}

type SubmenuName = 'File' | 'Edit' | 'Preferences';

/**
 * Used both for closing after the pointer has left and for switching while it heads for the open
 * submenu.
 */
const SUBMENU_DELAY_MS = 200;

/**
 * Keeps track of the open submenu. It stays open for a moment after the pointer has left it, since nobody moves there
 * in a straight line.
 */
function useOpenSubmenu() {
  // Holds a single name, so two submenus can't be open at once. Null means that none is.
  const [openSubmenu, setOpenSubmenu] = useState<SubmenuName | null>(null);
  // Shared by delayed opening and closing. Each new request cancels the pending one, so the latest
  // wins.
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);
  // Last position and a fading sum of movements. It is a ref because it changes with each pointer
  // event and needs no rendering.
  const pointer = useRef<{ x: number; y: number; wayX: number; wayY: number } | null>(null);

  const show = (name: SubmenuName | null) => {
    // Without this, an earlier delayed request could replace the submenu that is shown now.
    clearTimeout(timer.current);
    setOpenSubmenu(name);
  };
  const showAfterDelay = (name: SubmenuName | null) => {
    clearTimeout(timer.current);
    // The timer hands the name to the setter. As every movement over an entry restarts it, a
    // delayed submenu opens only 200 ms after the last one.
    timer.current = setTimeout(setOpenSubmenu, SUBMENU_DELAY_MS, name);
  };
  /** Estimates the pointer's direction. Recent movements have more weight. */
  const followPointer = ({ clientX: x, clientY: y }: PointerEvent) => {
    // The first event has nothing to compare with, so it yields no direction.
    const last = pointer.current ?? { x, y, wayX: 0, wayY: 0 };
    // Halves the old way before adding the new step. From a way of (10, 4), a step of 2 right and
    // 6 down gives (5 + 2, 2 + 6) = (7, 8).
    pointer.current = { x, y, wayX: last.wayX / 2 + x - last.x, wayY: last.wayY / 2 + y - last.y };
  };
  return {
    openSubmenu,
    show,
    // Coming back or reaching another entry within the delay cancels the closing.
    closeSoon: () => showAfterDelay(null),
    // Called on key presses. Otherwise, an old movement to the right would delay the submenus that
    // the arrow keys reach.
    forgetPointer: () => {
      pointer.current = null;
    },
    /**
     * Opens an item's submenu. If the pointer is moving towards the submenu that is open, that one stays until the
     * pointer rests.
     */
    reach(name: SubmenuName, event?: PointerEvent): void {
      // Focus brings no event, so it is judged by the last known movement. That matters when the
      // pointer itself moved the focus.
      if (event) followPointer(event);
      const { wayX, wayY } = pointer.current ?? { wayX: 0, wayY: 0 };
      // Submenus lie to the right, so only movement to the right counts, and it may be fairly
      // steep. A way of (10, 15) passes, since 10 > 7.5, but (10, 30) doesn't, since 10 < 15. The
      // entry whose submenu is open is excepted, so reaching it again just cancels a pending
      // close.
      const isMovingToOpenSubmenu = openSubmenu !== null && openSubmenu !== name && wayX > Math.abs(wayY) / 2;
      (isMovingToOpenSubmenu ? showAfterDelay : show)(name);
    },
  };
}

/** The menu that opens from the application's button in an editor. */
export function AppMenuDropdown({
  subApp,
  fileGroups,
  editGroups,
  preferencesGroups,
  onOpenSettings,
  onOpenAccount,
  onOpenLibrary,
  showSettingsAlert = false,
}: AppMenuDropdownProps) {
  const { openSubmenu, show, reach, closeSoon, forgetPointer } = useOpenSubmenu();
  const { trigger, finalFocus } = useTriggerFocusReturn();
  // Connects one entry to the shared state, so that all entries with submenus follow the same
  // rules.
  const submenu = (name: SubmenuName) => ({
    name,
    isOpen: openSubmenu === name,
    // Skips the direction check, because this is an explicit request to open, such as a click.
    onShow: () => show(name),
    onReach: (event?: PointerEvent) => reach(name, event),
    onLeave: closeSoon,
  });

  // Opening or closing the whole menu resets the submenu, so that it never starts with the one
  // from last time. Key presses inside submenus also reach the popup's handler, because React
  // passes events through portals to the parent component.
  return (
    <Menu.Root modal={false} onOpenChange={() => show(null)}>
      <Menu.Trigger ref={trigger} render={<AppMenuButton app={subApp} showAlert={showSettingsAlert} />} />
      <Menu.Portal>
        <Menu.Positioner align="end" sideOffset={10} style={{ zIndex: stacking.appMenu }}>
          <Menu.Popup
            render={<PanelSurface tone="floating" />}
            className={styles.menu}
            finalFocus={finalFocus}
            onKeyDown={forgetPointer}
          >
            <Submenu {...submenu('File')}>
              <Groups groups={fileGroups} render={(item) => <ActionItem key={item.id} item={item} />} />
            </Submenu>
            <Submenu {...submenu('Edit')}>
              <Groups groups={editGroups} render={(item) => <ActionItem key={item.id} item={item} />} />
            </Submenu>
            {preferencesGroups && (
              <Submenu {...submenu('Preferences')}>
                <Groups groups={preferencesGroups} render={(item) => <PreferenceItem key={item.id} item={item} />} />
              </Submenu>
            )}
            <Menu.Separator className={styles.separator} />
            <LinkItem label="Contact" url={CONTACT_URL} />
            <LinkItem label="Feedback" url={FEEDBACK_URL} />
            <Menu.Separator className={styles.separator} />
            <Menu.Item className={styles.item} onClick={() => onOpenSettings?.()}>
              <span className={styles.label}>
                Settings
                {showSettingsAlert && <AlertDot ringColor="var(--surface-floating)" />}
              </span>
            </Menu.Item>
            <Menu.Item className={styles.item} disabled={!onOpenAccount} onClick={() => onOpenAccount?.()}>
              Account
            </Menu.Item>
            <Menu.Item className={styles.item} disabled={!onOpenLibrary} onClick={() => onOpenLibrary?.()}>
              Dashboard
            </Menu.Item>
          </Menu.Popup>
        </Menu.Positioner>
      </Menu.Portal>
    </Menu.Root>
  );
}

interface SubmenuProps {
  name: SubmenuName;
  isOpen: boolean;
  onShow: () => void;
  /** Called when the item gets the pointer or the focus. There is no event for the focus. */
  onReach: (event?: PointerEvent) => void;
  /**
   * Starts the delayed closing; the submenu may still stay if it is reached again in time.
   */
  onLeave: () => void;
  children: ReactNode;
}

/**
 * The open state comes from outside, and only requests to open are passed on. Requests to close
 * just this submenu have no effect here: it closes when the entry is left, another is reached or
 * the whole menu changes. Opening on hover is off, since the wrapper handles the pointer. Closing
 * leaves the focus alone, as it may be on another entry already.
 */
function Submenu({ name, isOpen, onShow, onReach, onLeave, children }: SubmenuProps) {
  return (
    // Wraps an item and its submenu, whose events React passes on to this element.
    <div
      role="none"
      className={styles.entry}
      onPointerEnter={onReach}
      onPointerMove={onReach}
      onPointerLeave={onLeave}
      onFocus={() => onReach()}
      // Keeps the submenu open while the menu itself has the focus, as between two items.
      onBlur={({ relatedTarget }) => relatedTarget?.role !== 'menu' && onLeave()}
    >
      <Menu.SubmenuRoot open={isOpen} closeParentOnEsc onOpenChange={(open) => open && onShow()}>
        <Menu.SubmenuTrigger className={styles.item} openOnHover={false}>
          {name}
          <ChevronRight size={14} className={styles.mark} />
          {isOpen && <span className={styles.bridge} />}
        </Menu.SubmenuTrigger>
        <Menu.Portal>
          <Menu.Positioner sideOffset={20} style={{ zIndex: stacking.appMenu }}>
            <Menu.Popup render={<PanelSurface tone="floating" />} className={styles.submenu} finalFocus={false}>
              {children}
            </Menu.Popup>
          </Menu.Positioner>
        </Menu.Portal>
      </Menu.SubmenuRoot>
    </div>
  );
}

function Groups({ groups, render }: { groups: AppSubmenu; render: (item: AppMenuItem) => ReactNode }) {
  // Drops empty groups before counting, so no line comes first or twice: an empty group, then A,
  // then B gives A, line, B.
  return groups
    .filter((group) => group.length > 0)
    .map((group, index) => (
      <Fragment key={group[0]?.id ?? index}>
        {index > 0 && <Menu.Separator className={styles.separator} />}
        {group.map(render)}
      </Fragment>
    ));
}

function ActionItem({ item }: { item: AppMenuItem }) {
  return (
    <Menu.Item className={styles.item} disabled={item.disabled ?? false} onClick={() => item.onSelect()}>
      {item.label}
    </Menu.Item>
  );
}

/** An item that switches a preference. The menu stays open, so that several can be switched. */
function PreferenceItem({ item }: { item: AppMenuItem }) {
  // The check mark follows the item's checked value, so it changes only once the caller passes a
  // new one.
  return (
    <Menu.CheckboxItem
      className={styles.item}
      checked={item.checked ?? false}
      disabled={item.disabled ?? false}
      onClick={() => item.onSelect()}
    >
      <span className={styles.preference}>{item.label}</span>
      <Menu.CheckboxItemIndicator className={styles.mark}>
        <Check size={14} />
      </Menu.CheckboxItemIndicator>
    </Menu.CheckboxItem>
  );
}

function LinkItem({ label, url }: { label: string; url: string }) {
  return (
    <Menu.Item className={styles.item} onClick={() => openExternalLink(url)}>
      {label}
      <ChevronRight size={14} className={styles.mark} />
    </Menu.Item>
  );
}
