/*
 * Implements the application's windows as records on a simulated desktop, each paired with a page.
 * The constructor works out the bounds, creates the page with its view, adds the record to the
 * desktop, and only then registers, listens and shows. Bounds, visibility, level and focus live in
 * the desktop record, which is looked up by id, so most setters change the record first and then
 * inform the page. The maximised, full-screen and closing states are kept on the object itself. A
 * window ends through `close`, which the application may refuse, or through `destroy`, which it
 * can't.
 */
import { EventEmitter } from 'node:events';
import type { BrowserWindowConstructorOptions, BrowserWindow as ElectronBrowserWindow } from 'electron';
import { PageView } from '../../chromium/page-view';
import type { DesktopWindow, Rectangle } from '../../desktop-records';
import { desktop } from '../../desktop-state';
import { runtime } from '../../runtime';
import { markDestroyed } from '../destroyed-object';
import { lifecycle, openWindows } from '../lifecycle';
import { preventable } from '../preventable-event';
import { displayOf } from '../screen';
import { documentScript, workerScript } from './document-script';
import { leaveHidden, waitForApplication } from './hidden-application';
import { pageIdentity } from './page-identity';
import { WebContents } from './web-contents';
import { parseWindowColor } from './window-color';
import { windowContent } from './window-content';
import { activateApplication, focusedWindow, focusWindow, passFocusOn } from './window-focus';
import { levelNumber } from './window-levels';

const TRANSPARENT = { r: 0, g: 0, b: 0, a: 0 };
const WHITE = '#FFFFFF';
const DEFAULT_SIZE = { width: 800, height: 600 };
/** Position of the buttons in a window with a hidden title bar, as on macOS. */
const DEFAULT_BUTTONS = { x: 12, y: 12 };

/**
 * Raised before it is used, so the first window gets the id 1 and no id is used twice in a
 * process.
 */
let lastWindowId = 0;

/**
 * Limits the check by `implements` to the members listed here, so the class must match Electron's
 * types for these without having to provide the rest.
 */
type BrowserWindowPart = Pick<
  ElectronBrowserWindow,
  | 'id'
  | 'show'
  | 'showInactive'
  | 'hide'
  | 'focus'
  | 'blur'
  | 'minimize'
  | 'restore'
  | 'maximize'
  | 'unmaximize'
  | 'isMaximized'
  | 'setFullScreen'
  | 'isFullScreen'
  | 'moveTop'
  | 'close'
  | 'destroy'
  | 'isDestroyed'
  | 'isVisible'
  | 'isMinimized'
  | 'isFocused'
  | 'isFocusable'
  | 'getBounds'
  | 'setBounds'
  | 'getSize'
  | 'getMinimumSize'
  | 'setAlwaysOnTop'
  | 'setIgnoreMouseEvents'
  | 'setContentProtection'
  | 'setFocusable'
  | 'setOpacity'
  | 'getOpacity'
  | 'setTitle'
  | 'getTitle'
  | 'setVisibleOnAllWorkspaces'
  | 'loadURL'
  | 'reload'
>;

const round = ({ x, y, width, height }: Rectangle): Rectangle => ({
  x: Math.round(x),
  y: Math.round(y),
  width: Math.round(width),
  height: Math.round(height),
});

/**
 * Centres in the work area rather than the whole display. In a work area of 1440 by 875 at (0,
 * 25), a window of 800 by 600 gets x = 320 and y = 25 + 137.5 = 162.5, which is rounded to 163.
 */
function centred(
  { width, height }: { width: number; height: number },
  { workArea }: { workArea: Rectangle },
): Rectangle {
  return round({
    x: workArea.x + (workArea.width - width) / 2,
    y: workArea.y + (workArea.height - height) / 2,
    width,
    height,
  });
}

export class BrowserWindow extends EventEmitter implements BrowserWindowPart {
  /**
   * Returns a copy of the set, so a caller can destroy windows while it goes through the result,
   * as `destroy` does with its children.
   */
  static getAllWindows = (): BrowserWindow[] => [...openWindows];
  static getFocusedWindow = (): BrowserWindow | null => focusedWindow();
  static fromWebContents = (page: WebContents): BrowserWindow | null =>
    BrowserWindow.getAllWindows().find(({ webContents }) => webContents === page) ?? null;

  readonly id = ++lastWindowId;
  readonly webContents: WebContents;

  private readonly parent: BrowserWindow | null;
  /**
   * Width and height, applied in the constructor and again in `setBounds`. Zero means that no
   * minimum was given.
   */
  private readonly minimumSize: [number, number];
  /**
   * True from the start of a `close` event until the window is destroyed or the application
   * refuses, so a second `close` in between does nothing.
   */
  private isClosing = false;
  /** Bounds of the window before it was maximised. */
  private normalBounds: Rectangle | null = null;
  /** Bounds of the window before it went into full screen. */
  private windowedBounds: Rectangle | null = null;

  constructor(readonly options: BrowserWindowConstructorOptions = {}) {
    super();
    const { width = DEFAULT_SIZE.width, height = DEFAULT_SIZE.height, x, y } = options;
    this.parent = (options.parent as unknown as BrowserWindow) ?? null;
    this.minimumSize = [options.minWidth ?? 0, options.minHeight ?? 0];
    const size = { width: Math.max(width, this.minimumSize[0]), height: Math.max(height, this.minimumSize[1]) };
    // A position counts only if both coordinates are given; with `x` alone, the window is centred
    // on the first display. The size is raised to the minimum before that, so a width of 300 with
    // a `minWidth` of 400 is centred as 400.
    const bounds =
      x === undefined || y === undefined ? centred(size, desktop.state.displays[0]!) : round({ x, y, ...size });

    const preferences = options.webPreferences ?? {};
    // The page calls this factory inside its own constructor, when `webContents` isn't assigned
    // yet and the desktop has no record. `createView` therefore gets the bounds as an argument and
    // must not read `record`.
    this.webContents = new WebContents(this, preferences, (socketUrl) => this.createView(bounds, socketUrl));
    desktop.addWindow(this.describe(bounds), windowContent(this));
    // Until this line, the window counts as destroyed. The record has to exist first, because code
    // that goes through the open windows reads it.
    openWindows.add(this);
    this.listen();
    lifecycle.emit('windowCreated', this);
    // Comes last, so listeners of `windowCreated` get the window while it is still hidden. Only an
    // explicit `false` keeps it hidden.
    if (options.show !== false) this.show();
  }

  private createView(bounds: Rectangle, socketUrl: string): PageView {
    const { browser, pages } = runtime();
    return new PageView(browser, {
      bounds,
      scaleFactor: displayOf(bounds).scaleFactor,
      background: this.backgroundColor,
      documentScript: documentScript(socketUrl, this.options.webPreferences?.preload),
      workerScript: workerScript(),
      identity: pageIdentity(),
      ownOrigin: pages.origin,
      socketOrigin: new URL(socketUrl).origin,
    });
  }

  private get backgroundColor() {
    return this.options.transparent ? TRANSPARENT : parseWindowColor(this.options.backgroundColor ?? WHITE);
  }

  private describe(bounds: Rectangle): DesktopWindow {
    // The alpha value is written last, so a transparent window gets `rgb(0 0 0 / 0)`. The test for
    // covered windows looks for the ending `/ 1)`, so this format must stay the same in both
    // places.
    const { r, g, b, a } = this.backgroundColor;
    const { title, frame = true, transparent, hasShadow, alwaysOnTop, focusable, resizable } = this.options;
    // A window that is frameless or transparent has no buttons, even if the options give a
    // position for them.
    const hasButtons = frame && !transparent;
    return {
      id: this.id,
      title: title ?? '',
      bounds,
      level: alwaysOnTop ? levelNumber('floating') : 0,
      isShown: false,
      isMinimized: false,
      opacity: this.options.opacity ?? 1,
      color: `rgb(${r} ${g} ${b} / ${a})`,
      hasShadow: hasShadow ?? true,
      takesMouse: true,
      forwardsMoves: false,
      isFocusable: focusable ?? true,
      isFocused: false,
      isPanel: this.options.type === 'panel',
      isProtected: false,
      buttonsAt: hasButtons ? (this.options.trafficLightPosition ?? DEFAULT_BUTTONS) : null,
      isResizable: resizable ?? true,
      parentId: this.parent?.id ?? null,
      cursor: 'default',
    };
  }

  private listen(): void {
    const { view } = this.webContents;
    // Belongs to the window and not to one load, so "ready-to-show" is emitted at most once, by
    // the first paint or the first finished wait, and not again after a reload.
    let isDrawn = false;
    const drawn = () => {
      if (isDrawn || this.isDestroyed()) return;
      isDrawn = true;
      this.emit('ready-to-show');
    };
    view.on('painted', drawn);
    // Emits "ready-to-show" two frames after the load, for a page that never paints anything.
    view.on('loaded', () => {
      // If the script fails, nothing is emitted here, and the event is left to a later paint or
      // load.
      view
        .evaluate('new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(() => done())))')
        .then(drawn, () => {});
    });
    view.on('picture', (file) => desktop.emit('picture', { windowId: this.id, file }));
  }

  /** The window's bounds, level and other properties on the desktop. */
  get record(): DesktopWindow {
    // Found anew at each access, so it shows the present state. The window must be on the desktop:
    // nothing may read this before `addWindow` or after `removeWindow`.
    return desktop.state.windows.find(({ id }) => id === this.id)!;
  }

  private change(fields: Partial<DesktopWindow>): void {
    desktop.changeWindow(this.id, fields);
  }

  /** Tells the window's page whether it is visible. */
  updateVisibility(): void {
    const { isShown, isMinimized, bounds } = this.record;
    const { view } = this.webContents;
    const isSeen = isShown && !isMinimized;
    // With throttling off, a page isn't told that it became hidden, so it keeps working as if it
    // were visible. It is still told when it becomes visible.
    if (isSeen || this.webContents.getBackgroundThrottling()) {
      this.webContents.windowChanges(view.setVisible(isSeen, displayOf(bounds).scaleFactor));
    }
    // Runs even if the page was told nothing, because pictures depend on the real visibility.
    this.updateStreaming();
  }

  /**
   * Starts or stops the pictures of the window, which are made only while it is visible and somebody watches the
   * desktop.
   */
  updateStreaming(): void {
    void this.webContents.view.setStreaming(this.isVisible() && desktop.isWatched);
  }

  showInactive(): void {
    // While the application is hidden, the window only joins those to be shown later, and
    // `isShown` stays false.
    if (waitForApplication(this)) return;
    this.change({ isShown: true });
    desktop.raiseWindow(this.id);
    this.updateVisibility();
  }

  /**
   * Restores first, because a minimised window would stay invisible with `isShown` alone.
   * `takeFocus` also runs if the window has to wait for the application, and tests the visibility
   * itself.
   */
  show(): void {
    this.restore();
    this.showInactive();
    this.takeFocus();
  }

  private takeFocus(): void {
    // A panel can get the focus without activating the application. For other windows, the
    // activation comes first, so the test below sees what it has changed.
    if (!this.record.isPanel) activateApplication();
    if (this.isVisible() && this.isFocusable()) focusWindow(this);
  }

  hide(): void {
    // Comes before the check, because a window that waits for the hidden application isn't shown.
    // Without this line it would appear again together with the application.
    leaveHidden(this);
    if (!this.record.isShown) return;
    // Recorded before the focus moves on, so that `passFocusOn` finds this window already hidden.
    this.change({ isShown: false });
    passFocusOn(this);
    this.updateVisibility();
  }

  focus(): void {
    if (!this.isVisible()) return;
    desktop.raiseWindow(this.id);
    this.takeFocus();
  }

  /** Moves the window to the bottom and gives the focus to the next one, as macOS does. */
  blur(): void {
    passFocusOn(this);
    desktop.lowerWindow(this.id);
  }

  minimize(): void {
    if (this.isMinimized()) return;
    // Leaves `isShown` as it is, so `restore` can bring the window back by clearing this one
    // field.
    this.change({ isMinimized: true });
    passFocusOn(this);
    this.updateVisibility();
    this.emit('minimize');
  }

  restore(): void {
    if (!this.isMinimized()) return;
    this.change({ isMinimized: false });
    this.updateVisibility();
    this.emit('restore');
  }

  maximize(): void {
    // Keeps the bounds of the first call. A second `maximize` would otherwise store the maximised
    // size, and `unmaximize` could no longer return to the earlier one.
    this.normalBounds ??= this.getBounds();
    this.setBounds(displayOf(this.getBounds()).workArea);
    this.emit('maximize');
  }

  unmaximize(): void {
    if (!this.normalBounds) return;
    this.setBounds(this.normalBounds);
    this.normalBounds = null;
    this.emit('unmaximize');
  }

  isMaximized = () => this.normalBounds !== null;

  setFullScreen(isFull: boolean): void {
    if (isFull === this.isFullScreen()) return;
    // On the way in, `windowedBounds` is null and the target is the whole display, not its work
    // area. On the way out, the target is the stored bounds.
    const bounds = this.windowedBounds ?? displayOf(this.getBounds()).bounds;
    const before = this.getBounds();
    // `setBounds` does nothing while `windowedBounds` is set, so it is cleared before the call and
    // filled after it. From 800 by 600, entering stores that size once the window is as large as
    // the display, and leaving applies it again.
    this.windowedBounds = null;
    this.setBounds(bounds);
    if (isFull) this.windowedBounds = before;
    // Waits for a later turn, so a caller can still add a listener after the call.
    setImmediate(() => this.emit(isFull ? 'enter-full-screen' : 'leave-full-screen'));
  }
  isFullScreen = () => this.windowedBounds !== null;

  moveTop(): void {
    desktop.raiseWindow(this.id);
  }

  /** Asks the application to close the window, which it may refuse. Open file panels end in any case. */
  close(): void {
    if (this.isClosing) return;
    desktop.endPanels(this.id);
    const event = preventable();
    // Set before the event, so a listener that calls `close` again doesn't start a second round.
    this.isClosing = true;
    this.emit('close', event);
    // A listener may have destroyed the window itself, and then nothing is left to do.
    if (this.isDestroyed()) return;
    if (event.defaultPrevented) {
      this.isClosing = false;
      lifecycle.emit('closeRefused');
      return;
    }
    // Lets the calling code finish first. The window is tested again because something may have
    // destroyed it in the meantime.
    setImmediate(() => this.isDestroyed() || this.destroy());
  }

  destroy(): void {
    // Children go first, each with its own children, while this window still has its record. No
    // `close` event is emitted, so none of them can refuse.
    for (const child of this.getChildWindows()) child.destroy();
    // Needs the record, so it must come before `removeWindow`.
    passFocusOn(this);
    openWindows.delete(this);
    desktop.removeWindow(this.id);
    this.webContents.destroy();
    markDestroyed(this);
    this.emit('closed');
    lifecycle.emit('windowClosed');
  }

  isDestroyed = () => !openWindows.has(this);
  isVisible = () => this.record.isShown && !this.record.isMinimized;
  isMinimized = () => this.record.isMinimized;
  isFocused = () => this.record.isFocused;
  isFocusable = () => this.record.isFocusable;

  getBounds = () => ({ ...this.record.bounds });

  setBounds(part: Partial<Rectangle>): void {
    if (this.isFullScreen()) return;
    const before = this.record.bounds;
    // Fields that the caller leaves out keep their present value.
    const bounds = round({ ...before, ...part });
    // The 1 applies when no minimum was given, so a width of 0 becomes 1.
    bounds.width = Math.max(bounds.width, this.minimumSize[0], 1);
    bounds.height = Math.max(bounds.height, this.minimumSize[1], 1);
    const isResized = bounds.width !== before.width || bounds.height !== before.height;
    const isMoved = bounds.x !== before.x || bounds.y !== before.y;
    // Without a real change, neither the page nor the application hears anything. Fractions that
    // round to the present bounds count as no change.
    if (!isResized && !isMoved) return;
    this.change({ bounds });
    this.webContents.windowChanges(this.webContents.view.setBounds(bounds, displayOf(bounds).scaleFactor));
    if (isResized) this.emit('resize');
    if (isMoved) this.emit('move');
  }

  getMinimumSize = () => [...this.minimumSize];
  getSize = () => [this.record.bounds.width, this.record.bounds.height];

  setAlwaysOnTop(isOnTop: boolean, level = 'floating', relativeLevel = 0): void {
    this.change({ level: isOnTop ? levelNumber(level, relativeLevel) : 0 });
  }

  setIgnoreMouseEvents(ignores: boolean, { forward = false } = {}): void {
    // Moves are forwarded only while the mouse is ignored, so `forward` has no effect when
    // `ignores` is false.
    this.change({ takesMouse: !ignores, forwardsMoves: ignores && forward });
  }

  setContentProtection(isProtected: boolean): void {
    this.change({ isProtected });
  }

  /** Changes whether the window can get the focus. A window that already has the focus keeps it. */
  setFocusable(isFocusable: boolean): void {
    this.change({ isFocusable });
  }

  setOpacity(opacity: number): void {
    // Keeps the value between 0 and 1: 1.4 becomes 1 and -0.2 becomes 0.
    this.change({ opacity: Math.min(1, Math.max(0, opacity)) });
  }
  getOpacity = () => this.record.opacity;

  setTitle(title: string): void {
    this.change({ title });
  }
  getTitle = () => this.record.title;

  /** Has no effect, because the simulated desktop has only one workspace. */
  setVisibleOnAllWorkspaces(_isVisible: boolean): void {}

  getChildWindows = () => BrowserWindow.getAllWindows().filter(({ parent }) => parent === this);

  loadURL(url: string): Promise<void> {
    return this.webContents.loadURL(url);
  }
  reload(): void {
    this.webContents.reload();
  }

  /** Shows the page's new title on the window, unless the application prevents it. */
  pageTitleChanged(title: string): void {
    const event = preventable();
    this.emit('page-title-updated', event, title, true);
    if (!event.defaultPrevented) this.setTitle(title);
  }
}
