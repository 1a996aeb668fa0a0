/**
 * The live state of the desktop and everything that a person can do with it. The runtime's modules write the state
 * and answer the actions; the page that shows the desktop and the tests' remote read the one and call the others.
 */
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

/** Tells a page that the pointer has left it. */
const OUTSIDE: Point = { x: -1, y: -1 };

/** The level of a dialog that belongs to no window. */
const MODAL_LEVEL = 8;

interface DesktopEvents {
  /** A section of the state was replaced. */
  changed: [section: keyof DesktopState];
  /** A window shows something new. Sent only while somebody watches. */
  picture: [picture: WindowPicture];
  /** A dialog opened; it may already be answered by `answerNextDialog`. */
  dialog: [dialog: DesktopDialog];

  // What the person did; the runtime's modules listen to these.
  watched: [isWatched: boolean];
  menuItemClicked: [itemId: number];
  notificationClicked: [notificationId: number, actionIndex: number | null];
  notificationClosed: [notificationId: number];
  shortcutPressed: [accelerator: string];
  activated: [];
  /** A key that no page kept for itself: the menus may know it. */
  keyLeft: [input: KeyInput];
  /** A press that no window took: another application has the person's attention. */
  screenPressed: [];
  urlOpened: [url: string];
  fileOpened: [path: string];
  quitAsked: [];
}

/** What stands behind a window on the desktop. */
export interface WindowContent {
  /** x and y are points inside the window. Resolves once the page has handled it. */
  pointer(input: PointerInput): Promise<void>;
  /** Resolves with true when the page kept the key for itself. */
  key(input: KeyInput): Promise<boolean>;
  dropFiles(paths: string[], at: Point): Promise<void>;
  takePicture(): Promise<Uint8Array>;
  /** Sends a command of Chromium's debugging protocol to the page, so that a test can find what is on it. */
  inspect(command: string, params?: object): Promise<unknown>;
  /** The person pressed a button in a window that may take the focus. */
  focus(): void;
  close(): void;
  minimize(): void;
  /** Fills the work area, or goes back to the size before. */
  zoom(): void;
  /** The person moved the window or pulled one of its edges. */
  setBounds(bounds: Rectangle): void;
}

/** As macOS has it: a file panel counts as confirmed, with the name that stands in it. */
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
    keepsDisplayAwake: false,
  },
});

export class Desktop extends EventEmitter<DesktopEvents> {
  /** Off for a person; a test turns it on, so that a dialog it did not foresee fails at once. */
  refusesUnexpectedDialogs = false;

  /** Global shortcuts are heard before any window. */
  takesShortcut: (input: KeyInput) => boolean = () => false;

  private readonly sections = initialState();
  private readonly contents = new Map<number, WindowContent>();
  private readonly waitingDialogs = new Map<number, (answer: DialogAnswer) => void>();
  private readonly preparedAnswers: DialogAnswer[] = [];
  private watchers = 0;
  private lastId = 0;
  /** Somebody waits for the person to point at something; the press itself reaches no window. */
  private picker: ((point: Point | null) => void) | null = null;
  private isPickerPressed = false;
  /** The window that a button was pressed in keeps the pointer until all buttons are up. */
  private pressedWindowId: number | null = null;
  /** The windows whose pages have the pointer over them. */
  private pointedWindowIds: number[] = [];

  get state(): Readonly<DesktopState> {
    return this.sections;
  }

  change<Section extends keyof DesktopState>(section: Section, value: DesktopState[Section]): void {
    this.sections[section] = value;
    this.emit('changed', section);
  }

  /** Changes some fields of a section that is a record. */
  patch<Section extends 'application' | 'permissions' | 'power'>(
    section: Section,
    fields: Partial<DesktopState[Section]>,
  ): void {
    this.change(section, { ...this.sections[section], ...fields });
  }

  /** An id for a menu item, a dialog, a tray or a notification. */
  nextId(): number {
    this.lastId += 1;
    return this.lastId;
  }

  // Windows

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

  /** Lays the window over the others of its level. */
  raiseWindow(id: number): void {
    const { windows } = this.sections;
    const raised = windows.find((window) => window.id === id);
    if (!raised || windows.at(-1) === raised) return;
    this.change('windows', [...windows.filter((window) => window !== raised), raised]);
  }

  /** Lays the window under the others of its level. */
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

  /** The top window that takes the mouse there; null where the pointer reaches the captured screen. */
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
   * Gives the input to the window under the pointer and resolves once its page has handled it: with the window's
   * id, or with null when no window took it, so that it belongs to the captured screen.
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

  /** Gives the key to the focused window, unless it is a global shortcut; what the page leaves goes to the menus. */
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

  /** Resolves with the next point that the person presses, or with null when they give up. */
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

  /** The next press belongs to whoever waits for a point, and to nobody else. */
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

  /** Ends the drag of files out of a window: over another window they are dropped there. */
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

  /** As its close button would: the application may refuse. */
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

  /** What the window shows now, as PNG with alpha. */
  takePicture(windowId: number): Promise<Uint8Array> {
    return this.contentOf(windowId).takePicture();
  }

  inspectWindow(windowId: number, command: string, params?: object): Promise<unknown> {
    return this.contentOf(windowId).inspect(command, params);
  }

  /** Asks for `picture` events until the returned function is called. Unwatched, no pictures are made. */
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

  // Dialogs

  /** Shows a dialog until the person, or an answer prepared by a test, settles it. */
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

  /** Why a person can't click the dialog; null when they can. */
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

  /** For a window that is asked to close, or has closed. */
  endPanels(ofWindowId: number): void {
    const panels = this.sections.dialogs.filter(({ windowId }) => windowId === ofWindowId);
    for (const panel of panels) this.settleDialog(panel.id, answerOfEndedPanel(panel));
  }

  /** The next dialog that opens gets this answer at once; several answers are used in order. */
  answerNextDialog(answer: DialogAnswer): void {
    this.preparedAnswers.push(answer);
  }

  // The rest of what a person does

  clickMenuItem(itemId: number): void {
    this.emit('menuItemClicked', itemId);
  }
  clickNotification(notificationId: number, actionIndex: number | null = null): void {
    this.emit('notificationClicked', notificationId, actionIndex);
  }
  closeNotification(notificationId: number): void {
    this.emit('notificationClosed', notificationId);
  }
  /** As if its keys were pressed, whatever has the focus. */
  pressShortcut(accelerator: string): void {
    this.emit('shortcutPressed', accelerator);
  }
  /** A click on the application's Dock icon. */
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
