/**
 * Replaces Electron in the unit tests of the main process. Opens nothing, records all calls, and answers dialogs from a
 * prepared list. Tests import their controls from this module; the tested code imports it as 'electron'. Contains only
 * what tests have needed so far, with Electron's names and order of events.
 */
import { randomUUID } from 'node:crypto';
import { EventEmitter } from 'node:events';
import os from 'node:os';
import path from 'node:path';

/** This folder is never created. Tests that write files must set the paths to a folder of their own. */
const home = path.join(os.tmpdir(), `lumarek-unit-${randomUUID()}`);

class App extends EventEmitter {
  isPackaged = true;
  name = 'Lumarek';
  paths: Record<string, string> = {};
  /** Calls to the application, in order: `['quit']`, `['exit', 1]`. */
  readonly asked: unknown[][] = [];
  private ready = true;

  getPath(name: string) {
    return this.paths[name] ?? path.join(home, name);
  }
  setPath(name: string, value: string) {
    this.paths[name] = value;
  }
  getAppPath = () => home;
  getName = () => this.name;
  setName(name: string) {
    this.name = name;
  }
  getVersion = () => '1.0.0';
  isReady = () => this.ready;
  setReady(ready: boolean) {
    this.ready = ready;
  }
  whenReady = async () => {};
  setAsDefaultProtocolClient() {}
  readonly commandLine = {
    appendSwitch() {},
    removeSwitch: (name: string) => this.asked.push(['removeSwitch', name]),
  };
  hasSingleInstanceLock = true;
  requestSingleInstanceLock() {
    this.asked.push(['requestSingleInstanceLock']);
    return this.hasSingleInstanceLock;
  }
  setLoginItemSettings = (settings: object) => this.asked.push(['setLoginItemSettings', settings]);
  wasOpenedAtLogin = false;
  getLoginItemSettings = () => ({ wasOpenedAtLogin: this.wasOpenedAtLogin });
  setActivationPolicy = (policy: string) => this.asked.push(['setActivationPolicy', policy]);
  /** Whether the macOS Dock shows the application's icon. */
  isDockIconVisible = true;
  readonly dock = {
    isVisible: () => this.isDockIconVisible,
    show: async () => {
      this.isDockIconVisible = true;
    },
    hide: () => {
      this.isDockIconVisible = false;
    },
  };
  quit = () => this.asked.push(['quit']);
  exit = (code: number) => this.asked.push(['exit', code]);
  gpuFeatureStatus: Record<string, string> = {};
  getGPUFeatureStatus = () => this.gpuFeatureStatus;
  isHardwareAccelerationEnabled = () => true;
  getAppMetrics = () => [
    {
      pid: process.pid,
      type: 'Browser',
      creationTime: 7,
      cpu: { percentCPUUsage: 2, idleWakeupsPerSecond: 3 },
      memory: { workingSetSize: 4, peakWorkingSetSize: 5 },
    },
  ];
  focus = (options?: object) => this.asked.push(['focus', options]);
  relaunch = () => this.asked.push(['relaunch']);
  hide = () => this.asked.push(['hide']);
  isHidden = () => false;
}

export const app = new App();

class Dialog {
  /** Title and text of each error box. */
  readonly errorBoxes: [string, string][] = [];
  /** Options of each dialog shown so far. */
  readonly shown: Record<string, unknown>[] = [];
  /** The user's answers to the next dialogs. A dialog without an answer throws. */
  readonly answers: object[] = [];

  private readonly ask = async (...args: unknown[]) => {
    this.shown.push(args.at(-1) as Record<string, unknown>);
    const answer = this.answers.shift();
    if (!answer) throw new Error(`Nobody answers the dialog ${JSON.stringify(args.at(-1))}`);
    return answer;
  };
  showErrorBox = (title: string, content: string) => this.errorBoxes.push([title, content]);
  showMessageBox = this.ask;
  showSaveDialog = this.ask;
  showOpenDialog = this.ask;
}

export const dialog = new Dialog();

export const autoUpdater = new EventEmitter();

export const crashReporter = { start() {} };

class PowerMonitor extends EventEmitter {
  isOnBatteryPower = () => false;
  getCurrentThermalState = () => 'nominal';
}

export const powerMonitor = new PowerMonitor();

export const powerSaveBlocker = {
  /** Types of the active power-save blockers, by id. */
  held: new Map<number, string>(),
  lastId: 0,
  start(type: string) {
    powerSaveBlocker.held.set(++powerSaveBlocker.lastId, type);
    return powerSaveBlocker.lastId;
  },
  stop: (id: number) => powerSaveBlocker.held.delete(id),
  isStarted: (id: number) => powerSaveBlocker.held.has(id),
};

export const desktopCapturer = {
  sources: [] as object[],
  getSources: async () => desktopCapturer.sources,
};

interface Rectangle {
  x: number;
  y: number;
  width: number;
  height: number;
}

const overlap = (a: Rectangle, b: Rectangle) =>
  Math.max(0, Math.min(a.x + a.width, b.x + b.width) - Math.max(a.x, b.x)) *
  Math.max(0, Math.min(a.y + a.height, b.y + b.height) - Math.max(a.y, b.y));

class Screen extends EventEmitter {
  displays: object[] = [
    {
      id: 1,
      label: 'Display',
      bounds: { x: 0, y: 0, width: 1600, height: 1000 },
      size: { width: 1600, height: 1000 },
      workArea: { x: 0, y: 0, width: 1600, height: 1000 },
      scaleFactor: 2,
      displayFrequency: 60,
    },
  ];
  getAllDisplays = () => this.displays;
  getPrimaryDisplay = () => this.displays[0];
  getDisplayMatching(wanted: Rectangle) {
    const displays = this.displays as { bounds: Rectangle }[];
    return displays.toSorted((a, b) => overlap(wanted, b.bounds) - overlap(wanted, a.bounds))[0];
  }
  cursor = { x: 0, y: 0 };
  getCursorScreenPoint = () => this.cursor;
  /** Returns the display at this point. Only correct for points on a display. */
  getDisplayNearestPoint = ({ x, y }: { x: number; y: number }) =>
    this.getDisplayMatching({ x, y, width: 1, height: 1 });
}

export const screen = new Screen();

interface MenuItem {
  label?: string;
  role?: string;
  type?: string;
  enabled?: boolean;
  submenu?: MenuItem[];
  click?: (item?: object) => void;
}

/** A menu that keeps its template for inspection. */
export class Menu {
  static application: Menu | null = null;
  static buildFromTemplate = (items: MenuItem[]) => new Menu(items);
  static setApplicationMenu(menu: Menu) {
    Menu.application = menu;
  }

  constructor(readonly items: MenuItem[]) {}

  /** Returns the label or role of each item in a menu and its submenus, without separators. */
  static labels = (items: MenuItem[]): string[] =>
    items.flatMap(({ type, label, role, submenu }) =>
      type === 'separator' ? [] : [label ?? role ?? '', ...(submenu ? Menu.labels(submenu) : [])],
    );
  static find = (items: MenuItem[], label: string): MenuItem | undefined =>
    items
      .map((item) => (item.label === label ? item : Menu.find(item.submenu ?? [], label)))
      .find((item) => item !== undefined);
}

export class Tray {
  static readonly open = new Set<Tray>();
  menu: Menu | null = null;

  constructor() {
    Tray.open.add(this);
  }
  setToolTip() {}
  setContextMenu(menu: Menu) {
    this.menu = menu;
  }
  destroy = () => Tray.open.delete(this);
}

export const nativeImage = {
  /** False simulates a missing or damaged picture. */
  canLoad: true,
  createFromPath: () => ({ isEmpty: () => !nativeImage.canLoad, setTemplateImage() {} }),
  createFromBuffer: (png: Buffer) => ({ png, isEmpty: () => !nativeImage.canLoad }),
};

export const systemPreferences = {
  mediaAccess: { screen: 'granted', microphone: 'granted', camera: 'granted' } as Record<string, string>,
  isTrusted: true,
  /** The user's answer when the system asks for access to a device. */
  grantsWhenAsked: true,
  /** Permission prompts that the system was asked to show. */
  prompts: [] as string[],
  getMediaAccessStatus: (medium: string) => systemPreferences.mediaAccess[medium],
  askForMediaAccess: async (medium: string) => {
    systemPreferences.prompts.push(medium);
    systemPreferences.mediaAccess[medium] = systemPreferences.grantsWhenAsked ? 'granted' : 'denied';
    return systemPreferences.grantsWhenAsked;
  },
  isTrustedAccessibilityClient: (prompt: boolean) => {
    if (prompt) systemPreferences.prompts.push('accessibility');
    return systemPreferences.isTrusted;
  },
};

export const globalShortcut = {
  registered: new Map<string, () => void>(),
  /** Accelerators that other applications have registered. */
  taken: new Set<string>(),
  register(accelerator: string, callback: () => void) {
    if (globalShortcut.taken.has(accelerator)) return false;
    globalShortcut.registered.set(accelerator, callback);
    return true;
  },
  isRegistered: (accelerator: string) => globalShortcut.registered.has(accelerator),
  unregister: (accelerator: string) => globalShortcut.registered.delete(accelerator),
  unregisterAll: () => globalShortcut.registered.clear(),
  press(accelerator: string) {
    const callback = globalShortcut.registered.get(accelerator);
    if (!callback) throw new Error(`Nothing listens to "${accelerator}"`);
    callback();
  },
};

let lastPageId = 0;

export class WebContents extends EventEmitter {
  readonly id = ++lastPageId;
  readonly mainFrame = {};
  /** Messages to this page, each as a channel followed by its payload. */
  readonly sent: unknown[][] = [];
  private destroyed = false;
  private answerNewWindow = (): { action: string } => ({ action: 'allow' });

  send(channel: string, ...payload: unknown[]) {
    this.sent.push([channel, ...payload]);
  }
  setWindowOpenHandler(handler: () => { action: string }) {
    this.answerNewWindow = handler;
  }
  /** Simulates a request by the page: a new window, a navigation or an embedded page. Returns whether it is allowed. */
  asks(what: 'new-window' | 'will-navigate' | 'will-attach-webview', url = ''): boolean {
    if (what === 'new-window') return this.answerNewWindow().action === 'allow';
    let allowed = true;
    this.emit(what, {
      url,
      preventDefault: () => {
        allowed = false;
      },
    });
    return allowed;
  }
  /** The last file that was dragged out of the page. */
  dragged: string | null = null;
  startDrag({ file }: { file: string }) {
    this.dragged = file;
  }
  isDestroyed = () => this.destroyed;
  /** True simulates a hanging page, which never answers. */
  standsStill = false;
  executeJavaScript = () => (this.standsStill ? new Promise<never>(() => {}) : Promise.resolve());
  url = '';
  getURL = () => this.url;
  loading = false;
  isLoading = () => this.loading;
  getOSProcessId = () => 4321;
  setZoomFactor() {}
  setBackgroundThrottling() {}
  focus() {}
  destroy() {
    this.destroyed = true;
    this.emit('destroyed');
  }
}

export class BrowserWindow extends EventEmitter {
  private static readonly open = new Set<BrowserWindow>();
  static getAllWindows = () => [...BrowserWindow.open];
  static fromWebContents = (page: WebContents) =>
    BrowserWindow.getAllWindows().find(({ webContents }) => webContents === page) ?? null;

  /** True simulates a locked screen, on which no window is visible. */
  static isScreenLocked = false;
  static focused: BrowserWindow | null = null;
  static getFocusedWindow = () => BrowserWindow.focused;

  readonly webContents = new WebContents();
  /** Calls to the window, in order: `['show']`, `['loadURL', address]`. */
  readonly asked: unknown[][] = [];
  private destroyed = false;
  private visible = false;
  private seen = false;
  private minimized = false;
  private opacity = 1;
  private focusable: boolean;
  private bounds: object;

  constructor(readonly options: { focusable?: boolean; [name: string]: unknown } = {}) {
    super();
    this.bounds = options;
    this.focusable = options.focusable ?? true;
    BrowserWindow.open.add(this);
    app.emit('web-contents-created', {}, this.webContents);
    app.emit('browser-window-created', {}, this);
  }
  private readonly ask =
    (name: string, act: (...args: never[]) => void = () => {}) =>
    (...args: unknown[]) => {
      this.asked.push([name, ...args]);
      act(...(args as never[]));
    };
  private setVisible = (visible: boolean) => () => {
    this.visible = visible;
    queueMicrotask(this.tellSight);
  };
  /** Emits "show" or "hide" like macOS: a moment later, and only if the visibility has really changed. */
  private tellSight = () => {
    const isSeen = this.visible && !BrowserWindow.isScreenLocked;
    if (this.destroyed || isSeen === this.seen) return;
    this.seen = isSeen;
    this.emit(isSeen ? 'show' : 'hide');
  };
  show = this.ask('show', this.setVisible(true));
  showInactive = this.ask('showInactive', this.setVisible(true));
  hide = this.ask('hide', this.setVisible(false));
  minimize = this.ask('minimize', () => {
    this.minimized = true;
    this.emit('minimize');
  });
  restore = this.ask('restore', () => {
    this.minimized = false;
    this.emit('restore');
  });
  focus = this.ask('focus');
  blur = this.ask('blur');
  moveTop = this.ask('moveTop');
  setBounds = this.ask('setBounds', (bounds: object) => {
    this.bounds = { ...this.bounds, ...bounds };
  });
  setAlwaysOnTop = this.ask('setAlwaysOnTop');
  setVisibleOnAllWorkspaces = this.ask('setVisibleOnAllWorkspaces');
  setIgnoreMouseEvents = this.ask('setIgnoreMouseEvents');
  setContentProtection = this.ask('setContentProtection');
  setOpacity = this.ask('setOpacity', (opacity: number) => {
    this.opacity = opacity;
  });
  getOpacity = () => this.opacity;
  setFocusable = this.ask('setFocusable', (focusable: boolean) => {
    this.focusable = focusable;
  });
  isFocusable = () => this.focusable;
  isFocused = () => BrowserWindow.focused === this;
  getBounds = () => this.bounds;
  isVisible = () => this.visible;
  isMinimized = () => this.minimized;
  isFullScreen = () => false;
  async loadURL(address: string) {
    this.ask('loadURL')(address);
    this.webContents.url = address;
  }
  isDestroyed = () => this.destroyed;
  close() {
    let refused = false;
    const preventDefault = () => {
      refused = true;
    };
    this.emit('close', { preventDefault });
    if (!refused) this.destroy();
  }
  destroy() {
    if (this.destroyed) return;
    this.destroyed = true;
    BrowserWindow.open.delete(this);
    this.webContents.destroy();
    this.emit('closed');
  }
}

type Handler = (event: object, ...args: unknown[]) => unknown;

class IpcMain extends EventEmitter {
  private readonly handlers = new Map<string, Handler>();

  handle(channel: string, handler: Handler) {
    if (this.handlers.has(channel)) throw new Error(`Attempted to register a second handler for '${channel}'`);
    this.handlers.set(channel, handler);
  }
  removeHandler(channel: string) {
    this.handlers.delete(channel);
  }
  handledChannels = () => [...this.handlers.keys()];
  /** Calls a request handler as a window's page would. Any other object than the main frame simulates a sub-frame. */
  async request(sender: WebContents, channel: string, args: unknown[] = [], senderFrame: object = sender.mainFrame) {
    const handler = this.handlers.get(channel);
    if (!handler) throw new Error(`No handler registered for '${channel}'`);
    return handler({ sender, senderFrame }, ...args);
  }
  /** Sends a one-way message as a window's page would. */
  message(sender: WebContents, channel: string, ...args: unknown[]) {
    this.emit(channel, { sender, senderFrame: sender.mainFrame }, ...args);
  }
}

export const ipcMain = new IpcMain();

interface AskingFrame {
  isMainFrame: boolean;
}
type PermissionCheck = (page: WebContents | null, permission: string, origin: string, frame: AskingFrame) => boolean;
type PermissionRequest = (
  page: WebContents,
  permission: string,
  answer: (granted: boolean) => void,
  frame: AskingFrame,
) => void;

class Session {
  private onRequest: PermissionRequest = (_page, _permission, answer) => answer(true);
  private onCheck: PermissionCheck = () => true;

  setPermissionRequestHandler(handler: PermissionRequest) {
    this.onRequest = handler;
  }
  setPermissionCheckHandler(handler: PermissionCheck) {
    this.onCheck = handler;
  }
  /** Returns the answers to a page's permission request and to its check of the permission's state. */
  permission(page: WebContents, permission: string, isMainFrame = true): [requested: boolean, checked: boolean] {
    let requested = false;
    const answer = (granted: boolean) => {
      requested = granted;
    };
    this.onRequest(page, permission, answer, { isMainFrame });
    return [requested, this.onCheck(page, permission, 'https://example.com', { isMainFrame })];
  }
}

export const session = { defaultSession: new Session() };

/** Uses Node.js's own network functions instead of Electron's. */
export const net = { fetch: (url: string, init?: RequestInit) => fetch(url, init) };

class Protocol {
  private readonly handlers = new Map<string, (request: Request) => Response | Promise<Response>>();

  registerSchemesAsPrivileged() {}
  handle(scheme: string, handler: (request: Request) => Response | Promise<Response>) {
    this.handlers.set(scheme, handler);
  }
  /** Loads a URL with a custom scheme, as a page would. */
  async fetch(url: string, init?: RequestInit) {
    const scheme = url.slice(0, url.indexOf(':'));
    const handler = this.handlers.get(scheme);
    if (!handler) throw new Error(`Nothing handles the scheme "${scheme}"`);
    return handler(new Request(url, init));
  }
}

export const protocol = new Protocol();

export const clipboard = {
  text: '',
  writeText(text: string) {
    clipboard.text = text;
  },
  /** The last picture that was copied, with its type. */
  picture: null as { type: string; png: Buffer } | null,
  writeBuffer(type: string, png: Buffer) {
    clipboard.picture = { type, png };
  },
  writeImage({ png }: { png: Buffer }) {
    clipboard.picture = { type: 'image', png };
  },
};

export class Notification extends EventEmitter {
  static readonly shown: Notification[] = [];

  constructor(readonly options: { title?: string; body?: string }) {
    super();
  }
  show = () => Notification.shown.push(this);
}

export const shell = {
  /** Files that were shown in their folder. */
  revealed: [] as string[],
  showItemInFolder: (filePath: string) => shell.revealed.push(filePath),
  /** Links that were opened by the system. */
  opened: [] as string[],
  openExternal: async (url: string) => {
    shell.opened.push(url);
  },
};

/** "Encrypts" a text by reversing it, which is enough to detect texts that were stored without encryption. */
export const safeStorage = {
  available: true,
  /** True simulates a system key that has changed since the files were encrypted. */
  keyLost: false,
  isEncryptionAvailable: () => safeStorage.available,
  encryptString: (text: string) => Buffer.from(`sealed ${Buffer.from(text).reverse().toString('base64')}`),
  decryptString(bytes: Buffer) {
    const content = bytes.toString();
    if (this.keyLost || !content.startsWith('sealed ')) throw new Error('Error while decrypting the ciphertext.');
    return Buffer.from(content.slice('sealed '.length), 'base64').reverse().toString();
  },
};

// Allows tests to simulate another system and its tools by environment variables.
process.versions.standIn = '1';
