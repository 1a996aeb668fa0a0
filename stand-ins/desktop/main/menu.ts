import { EventEmitter } from 'node:events';
import type { MenuItemConstructorOptions, PopupOptions } from 'electron';
import type { DesktopMenuItem, KeyInput } from '../desktop-records';
import { desktop } from '../desktop-state';
import { parseAccelerator, pressedKeys } from './accelerator';
import { actInRole, roleOf } from './menu-roles';
import { focusedWindow } from './window-focus';

/** The items that can be clicked now, by their ids on the desktop. */
const shownItems = new Map<number, WeakRef<MenuItem>>();

const textOf = (label: string | (() => string) | undefined) => (typeof label === 'function' ? label() : (label ?? ''));

export class MenuItem {
  readonly commandId = desktop.nextId();
  readonly id: string;
  readonly role: string | undefined;
  readonly accelerator: string | undefined;
  readonly submenu: Menu | undefined;
  readonly type: DesktopMenuItem['type'];
  label: string;
  enabled: boolean;
  visible: boolean;
  private isChecked: boolean;
  /** The menu that holds the item. */
  menu: Menu | null = null;

  constructor(private readonly options: MenuItemConstructorOptions) {
    const role = options.role && roleOf(options.role);
    const submenu = options.submenu ?? (role ? role.submenu : undefined);
    this.id = options.id ?? '';
    this.role = options.role;
    this.label = options.label ?? (role ? textOf(role.label) : '');
    this.accelerator = options.accelerator ?? (role ? role.accelerator : undefined);
    this.submenu = Array.isArray(submenu) ? Menu.buildFromTemplate(submenu) : (submenu as unknown as Menu | undefined);
    this.type = (options.type as DesktopMenuItem['type'] | undefined) ?? (this.submenu ? 'submenu' : 'normal');
    this.enabled = options.enabled ?? true;
    this.visible = options.visible ?? true;
    this.isChecked = options.checked ?? false;
    shownItems.set(this.commandId, new WeakRef(this));
  }

  get checked(): boolean {
    return this.isChecked;
  }
  set checked(isChecked: boolean) {
    this.isChecked = isChecked;
    if (!isChecked || this.type !== 'radio') return;
    for (const item of this.menu?.items ?? []) if (item.type === 'radio' && item !== this) item.isChecked = false;
  }

  click(): void {
    if (!this.enabled) return;
    if (this.type === 'checkbox') this.checked = !this.checked;
    if (this.type === 'radio') this.checked = true;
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
      submenu: this.submenu?.describe() ?? [],
    };
  }
}

let applicationMenu: Menu | null = null;

export class Menu extends EventEmitter {
  readonly items: MenuItem[] = [];

  static buildFromTemplate(template: (MenuItemConstructorOptions | MenuItem)[]): Menu {
    const menu = new Menu();
    for (const entry of template) menu.append(entry instanceof MenuItem ? entry : new MenuItem(entry));
    return menu;
  }
  static setApplicationMenu(menu: Menu | null): void {
    applicationMenu = menu;
    desktop.change('applicationMenu', menu?.describe() ?? []);
  }
  static getApplicationMenu = () => applicationMenu;

  append(item: MenuItem): void {
    this.insert(this.items.length, item);
  }
  insert(position: number, item: MenuItem): void {
    item.menu = this;
    this.items.splice(position, 0, item);
  }
  getMenuItemById(id: string): MenuItem | null {
    for (const item of this.items) {
      const found = item.id === id ? item : item.submenu?.getMenuItemById(id);
      if (found) return found;
    }
    return null;
  }

  popup({ x, y, callback }: PopupOptions = {}): void {
    const window = focusedWindow();
    const { pointer } = desktop.state;
    const corner = window?.getBounds() ?? { x: 0, y: 0 };
    const at = x === undefined || y === undefined ? pointer : { x: corner.x + x, y: corner.y + y };
    this.emit('menu-will-show');
    desktop.change('openMenu', { at, windowId: window?.id ?? null, menu: this.describe() });
    // Holds the menu until it is closed, too.
    onMenuClosed = () => {
      this.emit('menu-will-close');
      callback?.();
    };
  }
  closePopup(): void {
    closeOpenMenu();
  }

  describe(): DesktopMenuItem[] {
    return this.items.filter(({ visible }) => visible).map((item) => item.describe());
  }

  /** The item that these keys stand for. */
  itemOfKeys(keys: string): MenuItem | null {
    for (const item of this.items) {
      const isMatch = item.enabled && item.accelerator && parseAccelerator(item.accelerator) === keys;
      const found = isMatch ? item : item.submenu?.itemOfKeys(keys);
      if (found) return found;
    }
    return null;
  }
}

let onMenuClosed: (() => void) | null = null;

function closeOpenMenu(): void {
  if (!desktop.state.openMenu) return;
  desktop.change('openMenu', null);
  const closed = onMenuClosed;
  onMenuClosed = null;
  closed?.();
}

/** Editing items are left to the page, which has acted on the keys already. */
const EDITING_ROLES = ['undo', 'redo', 'cut', 'copy', 'paste', 'selectall'];

function pressMenuKeys(input: KeyInput): void {
  const item = applicationMenu?.itemOfKeys(pressedKeys(input));
  if (item && !EDITING_ROLES.includes(item.role?.toLowerCase() ?? '')) setImmediate(() => clickItem(item));
}

function clickItem(item: MenuItem): void {
  closeOpenMenu();
  item.click();
  // A check mark may have changed.
  desktop.change('applicationMenu', applicationMenu?.describe() ?? []);
}

desktop.on('keyLeft', pressMenuKeys);
desktop.on('menuClosed', closeOpenMenu);
desktop.on('menuItemClicked', (itemId) => {
  const item = shownItems.get(itemId)?.deref();
  if (item) setImmediate(() => clickItem(item));
  else console.error(`There is no menu item ${itemId} any more.`);
});
