import { WebSocket as NodeWebSocket } from 'ws';
import type {
  ClipboardContent,
  DesktopDialog,
  DesktopMenuItem,
  DesktopNotification,
  DesktopPermissions,
  DesktopPower,
  DesktopState,
  DialogAnswer,
  Modifiers,
  Point,
} from '../desktop-records';
import type { DesktopActions } from '../page/desktop-actions';
import { type ActionName, DesktopConnection } from '../page/desktop-connection';
import { FatalError, stretchedForLoad, until } from './deadline';
import { type PressOptions, RemoteWindow } from './remote-window';

const BUTTON_BITS = { left: 1, right: 2, middle: 4 };
const DRAG_STEPS = 12;
const CALL_LIMIT_MS = 20_000;
const TAKE_MOUSE_LIMIT_MS = 1000;

/** A dialog that a test has expected, and can now answer. */
class RemoteDialog {
  constructor(
    private readonly desktop: RemoteDesktop,
    readonly record: DesktopDialog,
  ) {}

  /** All text in the dialog. */
  get text(): string {
    const { record } = this;
    return [record.title, 'message' in record && record.message, 'detail' in record && record.detail]
      .filter(Boolean)
      .join('\n');
  }

  /** Clicks the button with this label. */
  async choose(label: string): Promise<void> {
    const buttons = this.record.kind === 'message' ? this.record.buttons : [];
    const button = buttons.indexOf(label);
    if (button < 0) throw new FatalError(`The dialog has no button "${label}" but: ${buttons.join(', ')}.`);
    await this.answer({ button });
  }

  /** Chooses files or folders to open, or a path to save to. */
  choosePaths = (...paths: string[]) => this.answer({ paths });

  /** Clicks "OK" in a dialog of a page's script. The text answers a `prompt()`. */
  accept = (text?: string) => this.answer({ accepted: true, ...(text !== undefined && { text }) });

  cancel(): Promise<void> {
    if (this.record.kind === 'message') return this.answer({ button: this.record.cancelButton });
    return this.answer(this.record.kind === 'page' ? { accepted: false } : { paths: [] });
  }

  private answer = (answer: DialogAnswer) => this.desktop.call('answerDialog', this.record.id, answer);
}

/**
 * Controls the desktop of a running application as a person does. Every wait has a time limit, and an unexpected dialog
 * makes all calls fail.
 */
export class RemoteDesktop {
  private readonly expectedDialogs: ((dialog: RemoteDialog) => void)[] = [];
  private readonly seenDialogs = new Set<number>();
  private fail!: (reason: Error) => void;
  private readonly failure = new Promise<never>((_, reject) => {
    this.fail = reject;
  });

  /** Connects to the desktop at the address that a browser opens. */
  static async connect(address: string): Promise<RemoteDesktop> {
    const socket = new NodeWebSocket(`${address.replace('http', 'ws')}socket`);
    // Ignores errors of the socket, because the connection closes after them, which is handled elsewhere.
    socket.on('error', () => {});
    return new RemoteDesktop(await DesktopConnection.open(socket as unknown as WebSocket));
  }

  private constructor(private readonly connection: DesktopConnection) {
    this.failure.catch(() => {});
    connection.subscribe(() => this.meetDialogs());
    // Starts to watch for dialogs a moment later, so that the test can first announce one that the application opens at
    // its start.
    setTimeout(() => this.meetDialogs(), 0);
  }

  get state(): DesktopState {
    return this.connection.state();
  }

  call<Name extends ActionName>(
    action: Name,
    ...args: Parameters<DesktopActions[Name]>
  ): Promise<Awaited<ReturnType<DesktopActions[Name]>>> {
    return this.limited(`an answer to "${action}"`, this.connection.call(action, ...args));
  }

  /** Adds the time limit to a call, so that a test never hangs. */
  private async limited<Result>(what: string, answer: Promise<Result>): Promise<Result> {
    let timer: NodeJS.Timeout | undefined;
    const limit = new Promise<never>((_, reject) => {
      const limitMs = stretchedForLoad(CALL_LIMIT_MS);
      timer = setTimeout(() => reject(new Error(`Waited ${limitMs} ms for ${what}.`)), limitMs);
    });
    try {
      return await Promise.race([answer, limit, this.failure]);
    } finally {
      clearTimeout(timer);
    }
  }

  /** Waits until the probe returns something other than undefined or false. */
  async until<Result>(what: string, probe: () => Result | undefined | false, limitMs?: number): Promise<Result> {
    const wait = until(what, () => probe() || undefined, limitMs);
    return Promise.race([wait, this.failure]);
  }

  disconnect(): void {
    this.connection.close();
  }

  /** Returns the newest window of this route, even if it is hidden. Waits until it exists. */
  async window(route: string, limitMs?: number): Promise<RemoteWindow> {
    const search = until(
      `a window of "${route}"`,
      async () => {
        if (!this.connection.isOpen) throw new FatalError(`The application has ended, without a window of "${route}".`);
        const windows = await this.windows();
        const found = windows.findLast((window) => window.route === route);
        if (!found) throw new Error(`Open are: ${windows.map((window) => window.route).join(', ') || 'none'}.`);
        return found;
      },
      limitMs,
    );
    return Promise.race([search, this.failure]);
  }

  async windows(): Promise<RemoteWindow[]> {
    const routes = await Promise.allSettled(
      this.state.windows.map(async ({ id }) => {
        const route = await new RemoteWindow(this, id, '').evaluate('location.pathname');
        return new RemoteWindow(this, id, String(route));
      }),
    );
    return routes.filter((each) => each.status === 'fulfilled').map(({ value }) => value);
  }

  /** Presses a mouse button. Fails if another window than the expected one takes the press. */
  private async press(at: Point, count: number, { button = 'left', modifiers = {}, window }: PointerOptions) {
    const place = { ...at, button, modifiers, clickCount: count };
    const taken = await this.call('sendPointer', { ...place, type: 'down', buttons: BUTTON_BITS[button] });
    await this.call('sendPointer', { ...place, type: 'up', buttons: 0 });
    if (window && taken !== window.id) {
      const title = this.state.windows.find(({ id }) => id === taken)?.title;
      throw new FatalError(
        `The press at ${at.x}, ${at.y} was meant for "${window.route}" and reached ${taken === null ? 'the captured screen' : `the window "${title}"`}.`,
      );
    }
  }

  async click(at: Point, options: PointerOptions = {}): Promise<void> {
    await this.movePointer(at);
    if (options.window) await this.letTakeMouse(options.window);
    for (let count = 1; count <= (options.count ?? 1); count++) await this.press(at, count, options);
  }

  /**
   * Waits until a window takes mouse input. A click-through window does so a moment after the pointer has reached its
   * content.
   */
  private async letTakeMouse(window: RemoteWindow): Promise<void> {
    await until('the mouse to be taken', () => window.record.takesMouse || undefined, TAKE_MOUSE_LIMIT_MS).catch(
      () => {},
    );
  }

  async movePointer(to: Point, window?: RemoteWindow): Promise<void> {
    const taken = await this.call('sendPointer', { ...to, type: 'move', buttons: 0 });
    if (window && taken !== window.id)
      throw new FatalError(`Something lies over "${window.route}" at ${to.x}, ${to.y}.`);
  }

  async drag(from: Point, to: Point, { modifiers = {}, beforeRelease }: DragOptions = {}): Promise<void> {
    await this.movePointer(from);
    await this.call('sendPointer', { ...from, type: 'down', button: 'left', buttons: 1, clickCount: 1, modifiers });
    for (let step = 1; step <= DRAG_STEPS; step++) {
      const part = step / DRAG_STEPS;
      const at = { x: Math.round(from.x + (to.x - from.x) * part), y: Math.round(from.y + (to.y - from.y) * part) };
      await this.call('sendPointer', { ...at, type: 'move', buttons: 1, modifiers });
    }
    await beforeRelease?.();
    await this.call('sendPointer', { ...to, type: 'up', button: 'left', buttons: 0, clickCount: 1, modifiers });
  }

  /** Clicks an item of the application menu: `menu('File', 'Open…')`. */
  menu = (...labels: string[]) => this.clickItem('the application menu', () => this.state.applicationMenu, labels);

  /** Clicks an item in the status icon's menu. */
  statusMenu = (...labels: string[]) =>
    this.clickItem('the status menu', () => this.state.trays.flatMap(({ menu }) => menu), labels);

  private async clickItem(menuName: string, top: () => readonly DesktopMenuItem[], labels: string[]): Promise<void> {
    const item = await this.until(`"${labels.join(' > ')}" in ${menuName}`, () => {
      let items = top();
      let found: DesktopMenuItem | undefined;
      for (const label of labels) {
        found = items.find((each) => each.label === label);
        if (!found) throw new Error(`Instead of "${label}" it has: ${items.map((each) => each.label).join(', ')}.`);
        items = found.submenu;
      }
      if (!found?.isEnabled) throw new Error(`"${found?.label}" is disabled.`);
      return found;
    });
    await this.call('clickMenuItem', item.id);
  }

  /** Announces the next dialog. Call it before the action that opens the dialog, and await it afterwards. */
  expectDialog(limitMs?: number): Promise<RemoteDialog> {
    const opened = new Promise<RemoteDialog>((resolve) => this.expectedDialogs.push(resolve));
    let dialog: RemoteDialog | undefined;
    void opened.then((value) => {
      dialog = value;
    });
    const wait = this.until('a dialog', () => dialog, limitMs);
    wait.catch(() => {});
    return wait;
  }

  private meetDialogs(): void {
    for (const record of this.state.dialogs) {
      if (this.seenDialogs.has(record.id)) continue;
      this.seenDialogs.add(record.id);
      const dialog = new RemoteDialog(this, record);
      const expected = this.expectedDialogs.shift();
      if (expected) expected(dialog);
      else this.fail(new FatalError(`A dialog opened that the test does not expect: ${dialog.text}`));
    }
  }

  notification(title: string): Promise<DesktopNotification> {
    return this.until(`the notification "${title}"`, () =>
      this.state.notifications.find((notification) => notification.title === title),
    );
  }

  /** Presses a global shortcut once the application has registered it. */
  async pressShortcut(accelerator: string): Promise<void> {
    await this.until(`the shortcut "${accelerator}"`, () => {
      const { shortcuts } = this.state;
      if (!shortcuts.includes(accelerator)) throw new Error(`Registered are: ${shortcuts.join(', ') || 'none'}.`);
      return true;
    });
    await this.call('pressShortcut', accelerator);
  }

  setClipboard = (content: ClipboardContent) => this.call('setClipboard', content);
  setPower = (power: Partial<DesktopPower>) => this.call('patch', 'power', power);
  setPermissions = (permissions: Partial<DesktopPermissions>) => this.call('patch', 'permissions', permissions);
}

interface DragOptions {
  /** Modifier keys that are held from the press to the release. */
  modifiers?: Modifiers;
  /** Runs at the end of the drag, before the button is released. */
  beforeRelease?: () => Promise<unknown>;
}

interface PointerOptions extends PressOptions {
  /** The window that is expected to take the press. */
  window?: RemoteWindow;
}
