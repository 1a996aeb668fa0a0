/*
 * Builds the product menu from groups of items that the caller supplies. `AppMenuDropdown` puts
 * each list of groups into a `Submenu`, `Groups` draws the lines between groups, and its `render`
 * argument decides whether an entry becomes an `ActionItem` or a `PreferenceItem`. A choice goes
 * straight to the caller's callback, and the only state kept here is whether each submenu is open.
 * Checked marks and disabled entries follow the props, so they change only when the caller renders
 * again with new items.
 */
import { Menu } from '@base-ui/react/menu';
import { Check, ChevronRight } from 'lucide-react';
import { Fragment, type ReactNode, useState } from 'react';
import { CONTACT_URL, FEEDBACK_URL, openExternalLink } from '#page-services/external-links';
import { AlertDot } from './alert-dot';
import { AppMenuButton, type AppMenuMode } from './app-menu-button';
import styles from './app-menu-dropdown.module.css';
import { stacking } from './stacking';

/**
 * One entry of a submenu. The `id` is its React key, so it must be unique within its group, and
 * the first id of a group also has to differ between groups.
 */
export interface AppMenuItem {
  id: string;
  label: string;
  onSelect: () => void;
  disabled?: boolean;
  /** Read in the Preferences submenu only. */
  checked?: boolean;
}

/** Groups of items, with a line between them. */
export type AppSubmenu = readonly (readonly AppMenuItem[])[];

/**
 * The `onOpen` callbacks belong to the fixed entries below the submenus. Leaving out
 * `onOpenAccount` or `onOpenLibrary` keeps the entry visible but disables it.
 */
export interface AppMenuDropdownProps {
  subApp: AppMenuMode;
  fileGroups: AppSubmenu;
  editGroups: AppSubmenu;
  /**
   * Without this the Preferences submenu is missing altogether. An empty array still shows it,
   * with nothing inside.
   */
  preferencesGroups?: AppSubmenu | undefined;
  onOpenSettings?: (() => void) | undefined;
  onOpenAccount?: (() => void) | undefined;
  onOpenLibrary?: (() => void) | undefined;
  /**
   * Puts the dot both on the menu button and on the Settings entry, so that it can be followed
   * from one to the other.
   */
  showSettingsAlert?: boolean;
}

/**
 * Time in milliseconds that a submenu opened by hovering stays open after the pointer leaves,
 * which lets the pointer cross the gap of 20 pixels beside it.
 */
const SUBMENU_CLOSE_DELAY_MS = 200;

/** The menu behind the product button of an editor. */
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
  // With `modal` off, the page behind the open menu still takes the pointer. Submenus are rendered
  // in portals of their own, so they set the same z-index again.
  return (
    <Menu.Root modal={false}>
      <Menu.Trigger render={<AppMenuButton app={subApp} showAlert={showSettingsAlert} />} />
      <Menu.Portal>
        <Menu.Positioner align="end" sideOffset={10} style={{ zIndex: stacking.appMenu }}>
          <Menu.Popup className={styles.menu}>
            <Submenu label="File">
              <Groups groups={fileGroups} render={(item) => <ActionItem key={item.id} item={item} />} />
            </Submenu>
            <Submenu label="Edit">
              <Groups groups={editGroups} render={(item) => <ActionItem key={item.id} item={item} />} />
            </Submenu>
            {preferencesGroups && (
              <Submenu label="Preferences">
                <Groups groups={preferencesGroups} render={(item) => <PreferenceItem key={item.id} item={item} />} />
              </Submenu>
            )}
            <Menu.Separator className={styles.separator} />
            <LinkItem label="Contact" url={CONTACT_URL} />
            <LinkItem label="Feedback" url={FEEDBACK_URL} />
            <Menu.Separator className={styles.separator} />
            <Menu.Item className={styles.item} onClick={onOpenSettings}>
              <span className={styles.label}>
                Settings
                {showSettingsAlert && <AlertDot ringColor="#181818" />}
              </span>
            </Menu.Item>
            <Menu.Item className={styles.item} disabled={!onOpenAccount} onClick={onOpenAccount}>
              Account
            </Menu.Item>
            <Menu.Item className={styles.item} disabled={!onOpenLibrary} onClick={onOpenLibrary}>
              Dashboard
            </Menu.Item>
          </Menu.Popup>
        </Menu.Positioner>
      </Menu.Portal>
    </Menu.Root>
  );
}

/**
 * Opens at once under the pointer, because `delay` is 0, and closes late. Each submenu holds its
 * own open state.
 */
function Submenu({ label, children }: { label: string; children: ReactNode }) {
  const [isOpen, setIsOpen] = useState(false);
  return (
    <Menu.SubmenuRoot open={isOpen} onOpenChange={setIsOpen}>
      <Menu.SubmenuTrigger className={styles.item} delay={0} closeDelay={SUBMENU_CLOSE_DELAY_MS}>
        {label}
        <ChevronRight size={14} className={styles.mark} />
      </Menu.SubmenuTrigger>
      <Menu.Portal>
        <Menu.Positioner sideOffset={20} style={{ zIndex: stacking.appMenu }}>
          <Menu.Popup className={styles.submenu}>{children}</Menu.Popup>
        </Menu.Positioner>
      </Menu.Portal>
    </Menu.SubmenuRoot>
  );
}

function Groups({ groups, render }: { groups: AppSubmenu; render: (item: AppMenuItem) => ReactNode }) {
  // A line precedes each group but the first, so groups of 3 and 2 items get one line, above the
  // fourth item. An empty group has no first id and falls back to its index as key.
  return groups.map((group, index) => (
    <Fragment key={group[0]?.id ?? index}>
      {index > 0 && <Menu.Separator className={styles.separator} />}
      {group.map(render)}
    </Fragment>
  ));
}

/**
 * A `Menu.Item` closes the menu when it is clicked, which suits commands that run once.
 */
function ActionItem({ item }: { item: AppMenuItem }) {
  return (
    <Menu.Item className={styles.item} disabled={item.disabled ?? false} onClick={item.onSelect}>
      {item.label}
    </Menu.Item>
  );
}

/** Leaves the menu open, so that several can be switched in a row. */
function PreferenceItem({ item }: { item: AppMenuItem }) {
  // `checked` is always a boolean, so the menu never keeps a checked state of its own: `onSelect`
  // has to change the caller's value.
  return (
    <Menu.CheckboxItem
      className={styles.item}
      checked={item.checked ?? false}
      disabled={item.disabled ?? false}
      onClick={item.onSelect}
    >
      <span className={styles.preference}>{item.label}</span>
      <Menu.CheckboxItemIndicator className={styles.mark}>
        <Check size={14} />
      </Menu.CheckboxItemIndicator>
    </Menu.CheckboxItem>
  );
}

/**
 * The arrow is the same icon as on a submenu, but a click hands the URL to `openExternalLink`.
 */
function LinkItem({ label, url }: { label: string; url: string }) {
  return (
    <Menu.Item className={styles.item} onClick={() => openExternalLink(url)}>
      {label}
      <ChevronRight size={14} className={styles.mark} />
    </Menu.Item>
  );
}
