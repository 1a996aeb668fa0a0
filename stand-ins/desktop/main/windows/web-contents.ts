/*
 * Gives a window's page the interface of Electron's web contents, on top of a browser view and a
 * message connection. Events of the view update the state kept here and are passed on under
 * Electron's names. Messages from the page arrive in `receive`, which hands them to IPC, the
 * clipboard, the desktop or the owning window. Messages to the page go through the connection,
 * which can hold them back until the page has noticed a change. A page exists for as long as it is
 * in the `pages` map.
 */
import { EventEmitter } from 'node:events';
import type { WebContents as ElectronWebContents, WebPreferences } from 'electron';
import type { PageMessage } from '../../bridge/messages';
import { PageConnection, type PageDocument } from '../../bridge/page-connection';
import type { PageView } from '../../chromium/page-view';
import type { KeyInput } from '../../desktop-records';
import { desktop } from '../../desktop-state';
import { runtime } from '../../runtime';
import { clipboard } from '../clipboard';
import { markDestroyed } from '../destroyed-object';
import { ipcMain } from '../ipc-main';
import { lifecycle } from '../lifecycle';
import { NativeImage } from '../native-image';
import { preventable } from '../preventable-event';
import { session } from '../session';
import { announceFiles, answerPageDialog, chooseFiles } from './page-dialogs';
import { answerQuestion } from './page-questions';

/**
 * Numbers for the error names that the view reports. A name that isn't listed gets -2 where the
 * table is used.
 */
const ERROR_CODES: Record<string, number> = {
  ERR_FAILED: -2,
  ERR_ABORTED: -3,
  ERR_FILE_NOT_FOUND: -6,
  ERR_CONNECTION_REFUSED: -102,
  ERR_NAME_NOT_RESOLVED: -105,
  ERR_INVALID_URL: -300,
  ERR_UNSAFE_PORT: -312,
};

/** Electron's reasons for the end of a page's process, by the browser's. */
const GONE_REASONS: Record<string, string> = {
  killed: 'killed',
  crashed: 'crashed',
  oom: 'oom',
  'abnormal exit': 'abnormal-exit',
  'failed to launch': 'launch-failed',
};

/**
 * Holds the pages that aren't destroyed: `isDestroyed` only tests whether the id is in here.
 */
const pages = new Map<number, WebContents>();
let lastPageId = 0;

type NewWindowHandler = Parameters<ElectronWebContents['setWindowOpenHandler']>[0];

type WebContentsPart = Pick<
  ElectronWebContents,
  | 'id'
  | 'loadURL'
  | 'getURL'
  | 'getTitle'
  | 'isDestroyed'
  | 'isLoading'
  | 'isCrashed'
  | 'reload'
  | 'reloadIgnoringCache'
  | 'send'
  | 'executeJavaScript'
  | 'setWindowOpenHandler'
  | 'setZoomFactor'
  | 'getZoomFactor'
  | 'getOSProcessId'
  | 'openDevTools'
  | 'isDevToolsOpened'
  | 'closeDevTools'
  | 'toggleDevTools'
  | 'getBackgroundThrottling'
  | 'setBackgroundThrottling'
  | 'isFocused'
  | 'focus'
  | 'forcefullyCrashRenderer'
  | 'close'
>;

/** What a page needs to know about the window that shows it. */
export interface PageOwner {
  /**
   * Also names the window in dialogs, cursor changes and file drags.
   */
  readonly id: number;
  isFocused(): boolean;
  focus(): void;
  close(): void;
  pageTitleChanged(title: string): void;
}

export class WebContents extends EventEmitter implements WebContentsPart {
  readonly id = ++lastPageId;
  readonly session = session.defaultSession;
  /** The only frame that sends messages: frames inside the page have no bridge. */
  readonly mainFrame: { readonly url: string };
  /** The browser's view of the page, for the window that shows it. */
  readonly view: PageView;

  /**
   * Both functions look things up only when they are called, so the second one tells the focus as
   * it is at that moment.
   */
  private readonly connection = new PageConnection(
    (message, document) => this.receive(message, document),
    () => ['focus', this.owner.isFocused()],
  );
  /**
   * The address as the application knows it, after `toOriginal`. It changes when the view reports
   * a navigation, not when `loadURL` is called.
   */
  private url = '';
  private title = '';
  /** True if the page was loaded by the application's own URL scheme. Its HTTP address is then translated back. */
  private isOnPageScheme = false;
  private isBusy = false;
  /**
   * Set when the page's process ends, and cleared by the next navigation.
   */
  private hasGone = false;
  private hasDevTools = false;
  /**
   * The window reads this when its visibility changes, to decide whether the page hears that it is
   * hidden.
   */
  private isThrottled: boolean;
  private newWindowHandler: NewWindowHandler | null = null;

  constructor(
    private readonly owner: PageOwner,
    preferences: WebPreferences,
    createView: (socketUrl: string) => PageView,
  ) {
    super();
    this.isThrottled = preferences.backgroundThrottling ?? true;
    // Connecting gives the socket address that the view's scripts need, so it must come before the
    // view is created.
    this.view = createView(runtime().pages.connect(this.connection));
    // Inside the getter below, `this` is the frame object, so the page needs a name of its own.
    const page = this;
    this.mainFrame = {
      get url() {
        return page.url;
      },
    };
    // Comes before the listeners and `pageCreated`, because the page counts as destroyed until it
    // is in the map.
    pages.set(this.id, this);
    this.listen();
    lifecycle.emit('pageCreated', this);
  }

  private listen(): void {
    const { view } = this;
    view.allowsNavigation = (url, isMainFrame) => this.mayNavigate(this.toOriginal(url), isMainFrame);
    view.on('loadingStarted', () => {
      // The connection is prepared for the new document before the application hears of the load.
      this.connection.expectDocument();
      this.isBusy = true;
      this.emit('did-start-loading');
    });
    view.on('navigationStarted', (url, isSameDocument) => {
      this.emit('did-start-navigation', { url: this.toOriginal(url), isSameDocument, isMainFrame: true });
    });
    view.on('navigated', (url) => {
      // A page that has navigated is running again, so an earlier crash no longer counts.
      this.hasGone = false;
      this.url = this.toOriginal(url);
      this.emit('did-navigate', {}, this.url, 200, 'OK');
    });
    // A move within the document changes the address without a `did-navigate` event.
    view.on('navigatedInPage', (url) => {
      this.url = this.toOriginal(url);
    });
    view.on('domReady', () => this.emit('dom-ready', {}));
    view.on('loaded', () => {
      // Comes before the event, so that a listener which sends messages finds the connection up to
      // date.
      this.connection.documentLoaded();
      this.emit('did-finish-load', {});
    });
    view.on('loadingStopped', () => {
      this.isBusy = false;
      this.emit('did-stop-loading', {});
    });
    view.on('loadFailed', ({ url, description }) => {
      this.isBusy = false;
      this.emit(
        'did-fail-load',
        {},
        ERROR_CODES[description] ?? -2,
        description,
        this.toOriginal(url),
        true,
        this.id,
        1,
      );
    });
    // Follows the console only once somebody listens. Node emits `newListener` before it adds the
    // listener, so a count of 0 means that this is the first.
    this.on('newListener', (event) => {
      if (event === 'console-message' && this.listenerCount(event) === 0) this.followConsole();
    });
    view.on('dialogOpened', (dialog) => void answerPageDialog(this.owner.id, view, dialog));
    view.on('filesAsked', (chooser) => void chooseFiles(this.owner.id, view, this.connection, chooser));
  }

  private followConsole(): void {
    this.view
      .followConsole(({ type, args, stackTrace }) => {
        // Takes the description of a value where there is one and otherwise the value as text. The
        // values "a" and true without descriptions give "a true".
        const message = args.map(({ value, description }) => description ?? String(value)).join(' ');
        // Other kinds, such as `log`, are reported as "info".
        const level = type === 'error' || type === 'warning' || type === 'debug' ? type : 'info';
        const { url = '', lineNumber = -1 } = stackTrace?.callFrames[0] ?? {};
        this.emit('console-message', { message, level, sourceId: this.toOriginal(url), lineNumber: lineNumber + 1 });
      })
      .catch(() => {});
  }

  private toOriginal(url: string): string {
    const { origin, pageScheme, pageHost } = runtime().pages;
    // Replaces only the origin, so the path, query and fragment stay the same. Other addresses,
    // and those of pages loaded without the application's scheme, come back unchanged.
    return this.isOnPageScheme && url.startsWith(origin)
      ? `${pageScheme}://${pageHost}${url.slice(origin.length)}`
      : url;
  }

  private mayNavigate(url: string, isMainFrame: boolean): boolean {
    // Frames inside the page may go anywhere, and the application isn't asked.
    if (!isMainFrame) return true;
    const details = preventable({ url, isMainFrame, isSameDocument: false });
    this.emit('will-navigate', details);
    return !details.defaultPrevented;
  }

  private receive(message: PageMessage, document: PageDocument): void {
    // Calls the application's listener in a separate tick, so that an error in it doesn't stop later messages.
    process.nextTick(() => {
      // The page may have been destroyed between the arrival of the message and this tick.
      if (this.isDestroyed()) return;
      switch (message[0]) {
        case 'invoke':
          return void ipcMain.answer(this, document, message);
        case 'send':
          return ipcMain.deliver(this, message[1], message[2]);
        case 'ask':
          return void answerQuestion(this, document, message[1], message[2]);
        case 'open window':
          return this.openedWindow(message[1], message[2], message[3]);
        case 'close window':
          return this.owner.close();
        case 'stop picking':
          return desktop.stopPicking();
        case 'end desktop stream':
          return document.release(message[1]);
        case 'copied':
          return clipboard.writeText(message[1]);
        case 'title':
          return this.changeTitle(message[1]);
        case 'cursor':
          return desktop.changeWindow(this.owner.id, { cursor: message[1] });
      }
    });
  }

  private changeTitle(title: string): void {
    // Stored before the window is told, so `getTitle` gives the page's title even if the
    // application keeps it off the window.
    this.title = title;
    this.owner.pageTitleChanged(title);
  }

  /** Called when the page opens a window. The application denies all of them, so allowing one isn't supported. */
  openedWindow(url: string, frameName = '', features = ''): void {
    const referrer = { url: this.url, policy: 'strict-origin-when-cross-origin' as const };
    const details = { url, frameName, features, disposition: 'foreground-tab' as const, referrer };
    // Without a handler nothing is denied, so that case ends in the error below as well.
    if (this.newWindowHandler?.(details as never).action === 'deny') return;
    throw new Error(`A page opened a window for "${url}". This runtime opens none for pages: deny it in the handler.`);
  }

  async loadURL(url: string): Promise<void> {
    const { pages: server } = runtime();
    // Must be set before the load starts, because the events of this load translate their
    // addresses by it.
    this.isOnPageScheme = server.pageScheme !== null && url.startsWith(`${server.pageScheme}:`);
    this.isBusy = true;
    this.connection.expectDocument();
    // The promise is settled by the page's events, whichever comes first. The listeners are added
    // before `load` is called, so an early failure isn't missed.
    const outcome = new Promise<void>((resolve, reject) => {
      // Removes all three listeners before it finishes, so a later load can't reach this promise
      // and no listeners pile up.
      const settle = (finish: () => void) => {
        this.off('did-finish-load', onLoaded);
        this.off('did-fail-load', onFailed);
        this.off('destroyed', onDestroyed);
        finish();
      };
      const fail = (code: string, errno: number) =>
        settle(() => reject(Object.assign(new Error(`${code} (${errno}) loading '${url}'`), { code, errno, url })));
      const onLoaded = () => settle(resolve);
      const onFailed = (_event: object, errno: number, code: string) => fail(code, errno);
      // Without this, a caller would wait forever for a page that is destroyed while it loads.
      const onDestroyed = () => fail('ERR_FAILED', -2);
      this.on('did-finish-load', onLoaded);
      this.on('did-fail-load', onFailed);
      this.on('destroyed', onDestroyed);
    });
    // Prevents unhandled rejections, because many callers ignore whether the page was loaded.
    outcome.catch(() => {});
    // A load that can't start is reported by the same event as other failures, and `onFailed` then
    // rejects the promise. A destroyed page needs no event, because "destroyed" has already
    // settled it.
    this.view.load(server.toBrowser(url)).catch((error: Error) => {
      if (!this.isDestroyed()) this.emit('did-fail-load', {}, -2, error.message, url, true, this.id, 1);
    });
    return outcome;
  }

  getURL = () => this.url;
  getTitle = () => this.title;
  isDestroyed = () => !pages.has(this.id);
  isLoading = () => this.isBusy;
  isCrashed = () => this.hasGone;

  reload(): void {
    void this.view.reload(false);
  }
  reloadIgnoringCache(): void {
    void this.view.reload(true);
  }

  send(channel: string, ...args: unknown[]): void {
    if (typeof channel !== 'string') throw new TypeError('Missing required channel argument');
    this.connection.send(['push', channel, args]);
  }

  async executeJavaScript(code: string, userGesture = false): Promise<unknown> {
    return this.view.evaluate(code, userGesture);
  }

  setWindowOpenHandler(handler: NewWindowHandler): void {
    this.newWindowHandler = handler;
  }

  /** Has no effect: the browser profile sets the zoom of every page. */
  setZoomFactor(factor: number): void {
    if (factor !== this.getZoomFactor()) throw new Error(`Pages have the zoom factor 0.8 here, not ${factor}.`);
  }
  getZoomFactor = () => 0.8;

  getOSProcessId = () => this.view.processId;

  /** Only remembers the call. The developer tools are those of the browser that shows the desktop. */
  openDevTools(): void {
    if (this.hasDevTools) return;
    this.hasDevTools = true;
    this.emit('devtools-opened');
  }
  /** False, so that nobody waits for developer tools to close. */
  isDevToolsOpened = () => false;
  closeDevTools(): void {
    if (!this.hasDevTools) return;
    this.hasDevTools = false;
    this.emit('devtools-closed');
  }
  toggleDevTools(): void {
    // Uses the private field, because `isDevToolsOpened` returns false even after `openDevTools`.
    if (this.hasDevTools) this.closeDevTools();
    else this.openDevTools();
  }

  getBackgroundThrottling = () => this.isThrottled;
  setBackgroundThrottling(allowed: boolean): void {
    this.isThrottled = allowed;
  }

  isFocused = () => this.owner.isFocused();
  focus(): void {
    this.owner.focus();
  }
  close(): void {
    this.owner.close();
  }

  forcefullyCrashRenderer(): void {
    void this.view.crash();
  }

  /** Starts a drag of files. As on macOS, it returns at once, and its end isn't reported. */
  startDrag({ file, files, icon }: { file: string; files?: string[]; icon: NativeImage | string }): void {
    const image = typeof icon === 'string' ? NativeImage.fromPath(icon) : icon;
    // Checked before the desktop changes, so a drag without a picture never starts.
    if (image.isEmpty()) throw new Error('Must specify non-empty "icon" option');
    // If `files` is given, it replaces `file` and isn't added to it.
    desktop.change('fileDrag', { windowId: this.owner.id, paths: files ?? [file], icon: image.toDataURL() });
  }

  // Called by the window when it gets or loses the focus.

  changeFocus(isFocused: boolean): void {
    this.connection.send(['focus', isFocused]);
    this.emit(isFocused ? 'focus' : 'blur');
  }

  /** Delays later messages until the page has noticed a change of its window, such as another size. */
  windowChanges(change: Promise<unknown>): void {
    void this.connection.holdUntil(change);
  }

  async pressKey(input: KeyInput): Promise<boolean> {
    await this.view.key(input);
    // Asked after the key was delivered, because only the page knows whether one of its listeners
    // kept the key for itself.
    const isKept = await this.connection.keptLastKey();
    // Command+V pastes only if the page didn't keep the key, and only on the way down, so
    // releasing it doesn't paste again. Lower case makes "V" count too.
    if (input.type === 'down' && !isKept && input.modifiers?.meta && input.key.toLowerCase() === 'v')
      await this.paste();
    return isKept;
  }

  /** Runs one of the browser's editing commands. Later messages to the page wait for it. */
  edit(name: string): void {
    void this.connection.holdUntil(this.view.edit(name));
  }
  undo = () => this.edit('Undo');
  redo = () => this.edit('Redo');
  delete = () => this.edit('Delete');

  async paste(): Promise<void> {
    // Takes the content from the simulated desktop's clipboard.
    await this.connection.paste(desktop.state.clipboard);
  }

  announceFiles(paths: string[]): Promise<void> {
    return announceFiles(this.connection, paths);
  }

  processGone(status: string, exitCode: number): void {
    // The state changes before any event, so listeners already see a crashed page that isn't
    // loading. The page isn't destroyed by this.
    this.hasGone = true;
    this.isBusy = false;
    this.view.processGone();
    // The browser's "abnormal exit" becomes "abnormal-exit", and an unknown status counts as
    // "crashed".
    const details = { reason: GONE_REASONS[status] ?? 'crashed', exitCode };
    // Informs the application first, so that the crash dump is on disk when the window hears of the crash.
    lifecycle.emit('pageGone', this, details);
    this.emit('render-process-gone', {}, details);
  }

  destroy(): void {
    if (this.isDestroyed()) return;
    // Comes first, so that whatever the next steps call already finds the page destroyed.
    pages.delete(this.id);
    runtime().pages.disconnect(this.connection);
    // The listeners go before the view closes, so that closing it causes no more events on this
    // page.
    this.view.removeAllListeners();
    this.view.close();
    markDestroyed(this);
    // Comes last, and also rejects the promise of a `loadURL` that is still waiting.
    this.emit('destroyed');
  }
}
