/*
 * Builds menus from templates and mirrors the application menu to the desktop as plain records.
 * Menu.buildFromTemplate and the MenuItem constructor call each other, so nested templates become
 * nested menus, and setApplicationMenu publishes the tree that describe() makes. Input comes back
 * as two desktop events: a key press is matched against the shortcuts of the application menu, and
 * a clicked item is looked up by its id in shownItems. Both paths end in clickItem, which runs the
 * item and publishes the application menu again.
 */
import type { MenuItemConstructorOptions } from 'electron';
import type { DesktopMenuItem, KeyInput } from '../desktop-records';
import { desktop } from '../desktop-state';
import { parseAccelerator, pressedKeys } from './accelerator';
import { actInRole, roleOf } from './menu-roles';
import { unhideApplication } from './windows/hidden-application';
import { focusedWindow } from './windows/window-focus';

/** Items of the menus that are shown now, by their ids on the desktop. */
const shownItems = new Map<number, WeakRef<MenuItem>>();

const textOf = (label: string | (() => string) | undefined) => (typeof label === 'function' ? label() : (label ?? ''));

export class MenuItem {
  readonly commandId = desktop.nextId();
  readonly role: string | undefined;
  readonly accelerator: string | undefined;
  readonly submenu: Menu | undefined;
  readonly type: DesktopMenuItem['type'];
  label: string;
  enabled: boolean;
  checked: boolean;

  constructor(private readonly options: MenuItemConstructorOptions) {
    const role = options.role && roleOf(options.role);
    const submenu = options.submenu ?? (role ? role.submenu : undefined);
    this.role = options.role;
    this.label = options.label ?? (role ? textOf(role.label) : '');
    this.accelerator = options.accelerator ?? (role ? role.accelerator : undefined);
    this.submenu = Array.isArray(submenu) ? Menu.buildFromTemplate(submenu) : (submenu as unknown as Menu | undefined);
    this.type = (options.type as DesktopMenuItem['type'] | undefined) ?? (this.submenu ? 'submenu' : 'normal');
    // An explicit `enabled` wins. Otherwise an item is enabled unless its role is marked as
    // missing, so an item without a role is enabled.
    this.enabled = options.enabled ?? !role?.isMissing;
    this.checked = options.checked ?? false;
    // The weak reference lets items of replaced menus be collected although their ids stay in the
    // map.
    shownItems.set(this.commandId, new WeakRef(this));
  }

  click(): void {
    if (!this.enabled) return;
    // The check mark flips before the handler runs, so the handler sees the new state.
    if (this.type === 'checkbox') this.checked = !this.checked;
    if (this.options.click) this.options.click(this as never, focusedWindow() as never, {} as never);
    else if (this.role) actInRole(this.role);
  }

  describe(): DesktopMenuItem {
    return {
      id: this.commandId,
      type: this.type,
      label: this.label,
      accelerator: this.accelerator ?? null,
      isEnabled: this.enabled,
      isChecked: this.checked,
      listsWindows: this.role?.toLowerCase() === 'windowmenu',
      submenu: this.submenu?.describe() ?? [],
    };
  }
}

let applicationMenu: Menu | null = null;

export class Menu {
  readonly items: MenuItem[] = [];

  static buildFromTemplate(template: MenuItemConstructorOptions[]): Menu {
    const menu = new Menu();
    for (const options of template) menu.items.push(new MenuItem(options));
    return menu;
  }
  /** Has no effect: this desktop's dialogs handle their keys themselves. */
  static sendActionToFirstResponder(action: string): void {
    if (action === 'unhideWithoutActivation') unhideApplication();
  }
  static setApplicationMenu(menu: Menu | null): void {
    applicationMenu = menu;
    // The desktop gets a snapshot, so a label changed later stays invisible until the next
    // publication. Null publishes an empty menu.
    desktop.change('applicationMenu', menu?.describe() ?? []);
  }

  describe(): DesktopMenuItem[] {
    return this.items.map((item) => item.describe());
  }

  /** Finds the menu item with this shortcut. */
  itemOfKeys(keys: string): MenuItem | null {
    for (const item of this.items) {
      // A disabled item's own shortcut is ignored, but its submenu is still searched. The search
      // goes depth first, and the first match wins.
      const isMatch = item.enabled && item.accelerator && parseAccelerator(item.accelerator) === keys;
      const found = isMatch ? item : item.submenu?.itemOfKeys(keys);
      if (found) return found;
    }
    return null;
  }
}

/** Menu roles whose shortcuts the page has already handled when the menu gets the key. */
const EDITING_ROLES = ['cut', 'copy', 'paste', 'selectall'];

function pressMenuKeys(input: KeyInput): void {
  const item = applicationMenu?.itemOfKeys(pressedKeys(input));
  // Roles are compared in lower case, because Electron spells some with capitals, such as
  // 'selectAll'. The click waits until the handlers of the current event are done.
  if (item && !EDITING_ROLES.includes(item.role?.toLowerCase() ?? '')) setImmediate(() => clickItem(item));
}

function clickItem(item: MenuItem): void {
  item.click();
  // Updates the menu on the desktop, because the click may have changed a check mark.
  desktop.change('applicationMenu', applicationMenu?.describe() ?? []);
}

desktop.on('keyLeft', pressMenuKeys);
desktop.on('menuItemClicked', (itemId) => {
  const item = shownItems.get(itemId)?.deref();
  if (item) setImmediate(() => clickItem(item));
  else console.error(`There is no menu item ${itemId} any more.`);
});
