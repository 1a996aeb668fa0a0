/** The live state of the simulated desktop, and everything that a person can do with it. */
import { EventEmitter } from 'node:events';
import type {
  DesktopDialog,
  DesktopState,
  DesktopWindow,
  DialogAnswer,
  KeyInput,
  Point,
  PointerInput,
  Rectangle,
  WindowPicture,
} from './desktop-records';
import { placeOfDialog, shownWindows } from './shown-windows';

/** Position of the pointer for a page that it has left. */
const OUTSIDE: Point = { x: -1, y: -1 };

/** Stacking level of a dialog without a window. */
const MODAL_LEVEL = 8;

interface DesktopEvents {
  /** A section of the desktop's state was replaced. */
  changed: [section: keyof DesktopState];
  /** A window has a new picture. Sent only while somebody watches the desktop. */
  picture: [picture: WindowPicture];
  /** A dialog has opened. A test may have answered it already. */
  dialog: [dialog: DesktopDialog];

  // The events below report what a person does on the simulated desktop.
  watched: [isWatched: boolean];
  menuItemClicked: [itemId: number];
  notificationClicked: [notificationId: number, actionIndex: number | null];
  notificationClosed: [notificationId: number];
  shortcutPressed: [accelerator: string];
  activated: [];
  /** A key that no page has handled. It may be a menu's shortcut. */
  keyLeft: [input: KeyInput];
  /** A mouse press outside all windows, which activates another application. */
  screenPressed: [];
  urlOpened: [url: string];
  fileOpened: [path: string];
  quitAsked: [];
}

/** The page behind a window on the desktop. */
export interface WindowContent {
  /** Sends mouse input at a position inside the window. Resolves once the page has handled it. */
  pointer(input: PointerInput): Promise<void>;
  /** Sends a key. Resolves with true if the page called `preventDefault`. */
  key(input: KeyInput): Promise<boolean>;
  dropFiles(paths: string[], at: Point): Promise<void>;
  takePicture(): Promise<Uint8Array>;
  /** Sends a command of Chromium's debugging protocol to the page, so that a test can find what is on it. */
  inspect(command: string, params?: object): Promise<unknown>;
  /** Called when the person presses a mouse button in a focusable window. */
  focus(): void;
  close(): void;
  minimize(): void;
  /** Makes the window fill the work area, or restores its previous size. */
  zoom(): void;
  /** Called when the person has moved or resized the window. */
  setBounds(bounds: Rectangle): void;
}

/** The answer of a file panel whose window closes. As on macOS, the panel counts as confirmed with its present name. */
function answerOfEndedPanel(dialog: DesktopDialog): DialogAnswer {
  if (dialog.kind === 'message') return { button: dialog.cancelButton };
  if (dialog.kind === 'page') return { accepted: false };
  return { paths: dialog.defaultPath ? [dialog.defaultPath] : [] };
}

const includes = ({ x, y, width, height }: Rectangle, point: Point) =>
  point.x >= x && point.x < x + width && point.y >= y && point.y < y + height;

const initialState = (): DesktopState => ({
  application: { name: '', isActive: false, isBehindFullScreen: false, hasDockIcon: true, opensAtLogin: false },
  displays: [],
  pointer: { x: 0, y: 0 },
  windows: [],
  applicationMenu: [],
  trays: [],
  dialogs: [],
  notifications: [],
  clipboard: {},
  shortcuts: [],
  shortcutsOfOthers: [],
  openedAddresses: [],
  revealedFiles: [],
  fileDrag: null,
  permissions: {
    microphone: 'granted',
    camera: 'granted',
    screen: 'granted',
    staleScreen: null,
    accessibility: true,
    notifications: true,
    grantsWhenAsked: null,
  },
  power: {
    thermalState: 'nominal',
    speedLimit: 100,
    isOnBattery: false,
    isScreenLocked: false,
    saveBlockers: [],
  },
});

export class Desktop extends EventEmitter<DesktopEvents> {
  /** True in tests, so that an unexpected dialog fails at once. In normal use, a person answers it. */
  refusesUnexpectedDialogs = false;

  /** Handles a key if it is a global shortcut, before any window gets it. */
  takesShortcut: (input: KeyInput) => boolean = () => false;

  private readonly sections = initialState();
  private readonly contents = new Map<number, WindowContent>();
  private readonly waitingDialogs = new Map<number, (answer: DialogAnswer) => void>();
  private readonly preparedAnswers: DialogAnswer[] = [];
  private watchers = 0;
  private lastId = 0;
  /**
   * Receives the next point on which the person clicks, for instance for a colour picker. No window gets that click.
   */
  private picker: ((point: Point | null) => void) | null = null;
  private isPickerPressed = false;
  /** The window in which a button was pressed. It gets all pointer events until every button is released. */
  private pressedWindowId: number | null = null;
  /** Ids of the windows whose page believes that the pointer is over it. */
  private pointedWindowIds: number[] = [];

  get state(): Readonly<DesktopState> {
    return this.sections;
  }

  change<Section extends keyof DesktopState>(section: Section, value: DesktopState[Section]): void {
    this.sections[section] = value;
    this.emit('changed', section);
  }

  /** Changes some fields of a section. */
  patch<Section extends 'application' | 'permissions' | 'power'>(
    section: Section,
    fields: Partial<DesktopState[Section]>,
  ): void {
    this.change(section, { ...this.sections[section], ...fields });
  }

  /** Returns a new id for a menu item, a dialog, a tray icon or a notification. */
  nextId(): number {
    this.lastId += 1;
    return this.lastId;
  }

  addWindow(window: DesktopWindow, content: WindowContent): void {
    this.contents.set(window.id, content);
    this.change('windows', [...this.sections.windows, window]);
  }

  changeWindow(id: number, fields: Partial<DesktopWindow>): void {
    this.change(
      'windows',
      this.sections.windows.map((window) => (window.id === id ? { ...window, ...fields } : window)),
    );
  }

  /** Moves the window to the top of its level. */
  raiseWindow(id: number): void {
    const { windows } = this.sections;
    const raised = windows.find((window) => window.id === id);
    if (!raised || windows.at(-1) === raised) return;
    this.change('windows', [...windows.filter((window) => window !== raised), raised]);
  }

  /** Moves the window to the bottom of its level. */
  lowerWindow(id: number): void {
    const { windows } = this.sections;
    const lowered = windows.find((window) => window.id === id);
    if (lowered) this.change('windows', [lowered, ...windows.filter((window) => window !== lowered)]);
  }

  removeWindow(id: number): void {
    this.contents.delete(id);
    if (this.pressedWindowId === id) this.pressedWindowId = null;
    this.change(
      'windows',
      this.sections.windows.filter((window) => window.id !== id),
    );
    this.endPanels(id);
  }

  /** Returns the topmost window that takes mouse input at this point, or null above the X screen behind the windows. */
  windowAt(point: Point): DesktopWindow | null {
    return (
      shownWindows(this.sections).findLast(({ bounds, takesMouse }) => takesMouse && includes(bounds, point)) ?? null
    );
  }

  private contentOf(windowId: number): WindowContent {
    const content = this.contents.get(windowId);
    if (!content) throw new Error(`There is no window ${windowId} on the desktop.`);
    return content;
  }

  /**
   * Sends the input to the window under the pointer. Resolves once its page has handled it, with the window's id, or
   * with null if no window takes the input.
   */
  async sendPointer(input: PointerInput): Promise<number | null> {
    this.change('pointer', { x: input.x, y: input.y });
    if (this.takesPick(input)) return null;
    const pressed = this.sections.windows.find(({ id }) => id === this.pressedWindowId);
    const target = pressed ?? this.windowAt(input);
    if (input.type === 'down') {
      this.pressedWindowId = target?.id ?? null;
      if (!target) this.emit('screenPressed');
    }
    if (input.type === 'up' && !input.buttons) this.pressedWindowId = null;

    const local = ({ bounds }: DesktopWindow) => ({ ...input, x: input.x - bounds.x, y: input.y - bounds.y });
    const deliveries: Promise<void>[] = [];
    if (input.type === 'move') {
      const hearers = shownWindows(this.sections).filter(
        (window) => window !== target && !window.takesMouse && window.forwardsMoves && includes(window.bounds, input),
      );
      for (const window of hearers) deliveries.push(this.contentOf(window.id).pointer(local(window)));
      const pointedIds = [...hearers, ...(target ? [target] : [])].map(({ id }) => id);
      for (const id of this.pointedWindowIds.filter((pointed) => !pointedIds.includes(pointed))) {
        const left = this.contents.get(id)?.pointer({ ...input, ...OUTSIDE });
        if (left) deliveries.push(left);
      }
      this.pointedWindowIds = pointedIds;
    }
    if (target) {
      if (input.type === 'down' && target.isFocusable) this.contentOf(target.id).focus();
      deliveries.push(this.contentOf(target.id).pointer(local(target)));
    }
    await Promise.all(deliveries);
    return target?.id ?? null;
  }

  /**
   * Runs a global shortcut, or sends the key to the focused window and then, if the page doesn't handle it, to the
   * menus.
   */
  async sendKey(input: KeyInput): Promise<number | 'shortcut' | null> {
    if (this.picker && input.key === 'Escape') {
      this.stopPicking();
      return 'shortcut';
    }
    if (this.takesShortcut(input)) return 'shortcut';
    const focused = this.sections.windows.find(({ isFocused }) => isFocused);
    const isKept = focused ? await this.contentOf(focused.id).key(input) : false;
    if (input.type === 'down' && !isKept && (focused || this.sections.application.isActive))
      this.emit('keyLeft', input);
    return focused?.id ?? null;
  }

  /** Lets the person pick a point on the desktop. Resolves with null if they cancel. */
  pickPoint(): Promise<Point | null> {
    this.stopPicking();
    return new Promise((resolve) => {
      this.picker = resolve;
    });
  }

  stopPicking(): void {
    this.picker?.(null);
    this.picker = null;
  }

  /** True while the next press, or the present one, chooses a point. */
  get isPicking(): boolean {
    return this.picker !== null || this.isPickerPressed;
  }

  private takesPick({ type, x, y }: PointerInput): boolean {
    if (this.picker && type === 'down') {
      this.picker({ x, y });
      this.picker = null;
      this.isPickerPressed = true;
      return true;
    }
    const isTaken = this.isPickerPressed;
    if (type === 'up') this.isPickerPressed = false;
    return isTaken;
  }

  /** Ends a drag of files. A window under the pointer gets them as a drop. */
  async endFileDrag(at: Point | null): Promise<void> {
    const drag = this.sections.fileDrag;
    this.change('fileDrag', null);
    if (drag && at && this.windowAt(at)?.id !== drag.windowId) await this.dropFiles(drag.paths, at);
  }

  async dropFiles(paths: string[], at: Point): Promise<number | null> {
    const target = this.windowAt(at);
    if (!target) return null;
    await this.contentOf(target.id).dropFiles(paths, { x: at.x - target.bounds.x, y: at.y - target.bounds.y });
    return target.id;
  }

  focusWindow(windowId: number): void {
    this.contentOf(windowId).focus();
  }

  /** Presses the window's close button. The application may keep the window open. */
  closeWindow(windowId: number): void {
    this.contentOf(windowId).close();
  }

  minimizeWindow(windowId: number): void {
    this.contentOf(windowId).minimize();
  }

  zoomWindow(windowId: number): void {
    this.contentOf(windowId).zoom();
  }

  setWindowBounds(windowId: number, bounds: Rectangle): void {
    this.contentOf(windowId).setBounds(bounds);
  }

  /** Returns the window's present picture as a PNG with alpha. */
  takePicture(windowId: number): Promise<Uint8Array> {
    return this.contentOf(windowId).takePicture();
  }

  inspectWindow(windowId: number, command: string, params?: object): Promise<unknown> {
    return this.contentOf(windowId).inspect(command, params);
  }

  /** Turns on `picture` events until the returned function is called. Pictures are made only while somebody watches. */
  watch(): () => void {
    this.watchers += 1;
    if (this.watchers === 1) this.emit('watched', true);
    let isWatching = true;
    return () => {
      if (!isWatching) return;
      isWatching = false;
      this.watchers -= 1;
      if (this.watchers === 0) this.emit('watched', false);
    };
  }

  get isWatched(): boolean {
    return this.watchers > 0;
  }

  /** Shows a dialog. Resolves when the person answers it, or at once with a test's prepared answer. */
  ask(dialog: DesktopDialog): Promise<DialogAnswer> {
    this.emit('dialog', dialog);
    const prepared = this.preparedAnswers.shift();
    if (prepared) return Promise.resolve(prepared);
    if (this.refusesUnexpectedDialogs) {
      const text = 'message' in dialog ? dialog.message : dialog.title;
      return Promise.reject(new Error(`A ${dialog.kind} dialog opened that the test does not answer: "${text}"`));
    }
    return new Promise((resolve) => {
      this.waitingDialogs.set(dialog.id, resolve);
      this.change('dialogs', [...this.sections.dialogs, dialog]);
    });
  }

  /** The reason why a person can't click the dialog, or null. */
  private obstacleBefore(dialog: DesktopDialog): string | null {
    if ('isFromSystem' in dialog) return null;
    if (!this.sections.application.isActive) return 'the application is not active';
    const place = placeOfDialog(dialog, this.sections);
    const above = place && this.windowAt({ x: place.x + place.width / 2, y: place.y + place.height / 2 });
    const level = this.sections.windows.find(({ id }) => id === dialog.windowId)?.level ?? MODAL_LEVEL;
    return above && above.level > level ? `the window "${above.title}" lies above it` : null;
  }

  answerDialog(dialogId: number, answer: DialogAnswer): void {
    const dialog = this.sections.dialogs.find(({ id }) => id === dialogId);
    if (!dialog) throw new Error(`No dialog ${dialogId} waits for an answer.`);
    const obstacle = this.obstacleBefore(dialog);
    if (obstacle) throw new Error(`The dialog takes no clicks: ${obstacle}.`);
    this.settleDialog(dialogId, answer);
  }

  private settleDialog(dialogId: number, answer: DialogAnswer): void {
    const resolve = this.waitingDialogs.get(dialogId);
    this.waitingDialogs.delete(dialogId);
    this.change(
      'dialogs',
      this.sections.dialogs.filter(({ id }) => id !== dialogId),
    );
    resolve?.(answer);
  }

  /** Closes the file panels of a window that is asked to close or has closed. */
  endPanels(ofWindowId: number): void {
    const panels = this.sections.dialogs.filter(({ windowId }) => windowId === ofWindowId);
    for (const panel of panels) this.settleDialog(panel.id, answerOfEndedPanel(panel));
  }

  /** Answers the next dialog as soon as it opens. Several answers are used in order. */
  answerNextDialog(answer: DialogAnswer): void {
    this.preparedAnswers.push(answer);
  }

  clickMenuItem(itemId: number): void {
    this.emit('menuItemClicked', itemId);
  }
  clickNotification(notificationId: number, actionIndex: number | null = null): void {
    this.emit('notificationClicked', notificationId, actionIndex);
  }
  closeNotification(notificationId: number): void {
    this.emit('notificationClosed', notificationId);
  }
  /** Triggers a global shortcut, whichever window has the focus. */
  pressShortcut(accelerator: string): void {
    this.emit('shortcutPressed', accelerator);
  }
  /** Clicks the application's Dock icon. */
  activate(): void {
    this.emit('activated');
  }
  openUrl(url: string): void {
    this.emit('urlOpened', url);
  }
  openFile(path: string): void {
    this.emit('fileOpened', path);
  }
  quit(): void {
    this.emit('quitAsked');
  }
}

/** The one desktop of this process. */
export const desktop = new Desktop();
