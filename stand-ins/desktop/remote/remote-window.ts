import type { PageBridge } from '#contracts/page-bridge';
import type { DesktopWindow, Modifiers, Point } from '../desktop-records';
import { FatalError, until } from './deadline';
import { type CommandAnswers, type ElementQuery, findElements, type Inspect, resultOf } from './element-query';
import type { RemoteDesktop } from './remote-desktop';

/**
 * Returns the position at which a person would click the element. Fails while it moves, is covered or is outside the
 * page.
 */
/** `down` is the part of the element's height above the point, from 0 to 1. */
const getAim = (down: number) => `async function () {
  this.scrollIntoViewIfNeeded();
  const place = () => { const { x, y, width, height } = this.getBoundingClientRect(); return [x, y, width, height]; };
  const before = place();
  await new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)));
  const [x, y, width, height] = place();
  if (String(before) !== String([x, y, width, height])) throw 'It still moves.';
  if (width === 0 || height === 0) throw 'It has no size.';
  if (this.disabled || this.getAttribute('aria-disabled') === 'true') throw 'It is disabled.';
  const [aimX, aimY] = [x + width / 2, y + ${down} * height];
  const top = document.elementFromPoint(aimX, aimY);
  const isReached = top && (this.contains(top) || top.closest('label')?.control === this);
  if (!isReached) throw 'It is covered by ' + (top ? top.outerHTML.slice(0, 120) : 'nothing: it lies outside of the page') + '.';
  return { x: aimX / innerWidth, y: aimY / innerHeight };
}`;

const READ = `function () { return this.matches('input, textarea, select') ? this.value : this.innerText; }`;

const KEY_CODES: Record<string, string> = { ' ': 'Space' };

function codeOf(key: string): string {
  if (/^[a-z]$/i.test(key)) return `Key${key.toUpperCase()}`;
  return /^\d$/.test(key) ? `Digit${key}` : (KEY_CODES[key] ?? key);
}

type BridgeCall<Member extends keyof PageBridge> = Extract<PageBridge[Member], (...args: never[]) => unknown>;

const MODIFIERS: Record<string, keyof Modifiers> = { Shift: 'shift', Control: 'control', Alt: 'alt', Meta: 'meta' };

export interface PressOptions {
  button?: 'left' | 'middle' | 'right';
  count?: number;
  modifiers?: Modifiers;
}

/** A window of the application. Clicks and keys go through the desktop, like those of a person. */
export class RemoteWindow {
  constructor(
    private readonly desktop: RemoteDesktop,
    readonly id: number,
    /** The page's path, such as "/dock". */
    readonly route: string,
  ) {}

  get isOpen(): boolean {
    return this.desktop.state.windows.some(({ id }) => id === this.id);
  }

  /** The window's bounds, level and other properties on the desktop. */
  get record(): DesktopWindow {
    const record = this.desktop.state.windows.find(({ id }) => id === this.id);
    if (!record) throw new FatalError(`The window of "${this.route}" is closed.`);
    return record;
  }

  private readonly inspect: Inspect = (command, params) =>
    this.desktop.call('inspectWindow', this.id, command, params) as Promise<CommandAnswers[typeof command]>;

  private describe = (query: ElementQuery) => `${JSON.stringify(query)} in "${this.route}"`;

  /** Returns the text of the only matching element. Waits until it exists. */
  async text(query: ElementQuery): Promise<string> {
    return until(this.describe(query), async () => {
      const element = await this.one(query);
      return (await this.on(element, READ)) as string;
    });
  }

  async count(query: ElementQuery): Promise<number> {
    return (await findElements(this.inspect, query)).length;
  }

  async waitFor(query: ElementQuery): Promise<void> {
    await until(this.describe(query), async () => (await this.one(query)) && true);
  }

  async waitUntilGone(query: ElementQuery): Promise<void> {
    await until(`no ${this.describe(query)}`, async () => (await this.count(query)) === 0 || undefined);
  }

  /** Returns the element's centre, or another point in its middle column, as a point on the desktop. */
  async place(query: ElementQuery, down = 0.5): Promise<Point> {
    return until(this.describe(query), async () => {
      const at = (await this.on(await this.one(query), getAim(down))) as Point;
      const { bounds } = this.record;
      return { x: Math.round(bounds.x + at.x * bounds.width), y: Math.round(bounds.y + at.y * bounds.height) };
    });
  }

  async hover(query: ElementQuery): Promise<void> {
    await this.desktop.movePointer(await this.place(query), this);
  }

  async click(query: ElementQuery, options: PressOptions = {}): Promise<void> {
    await this.desktop.click(await this.place(query), { ...options, window: this });
  }

  /** Drags the element by this distance in points. */
  async drag(query: ElementQuery, by: Point, down?: number): Promise<void> {
    const from = await this.place(query, down);
    await this.desktop.drag(from, { x: from.x + by.x, y: from.y + by.y });
  }

  /** Replaces a field's text. */
  async fill(query: ElementQuery, text: string): Promise<void> {
    await this.click(query);
    await this.press('Meta+a');
    await (text === '' ? this.press('Backspace') : this.type(text));
  }

  async type(text: string): Promise<void> {
    for (const key of text) await this.press(key === '\n' ? 'Enter' : key);
  }

  /** Presses a key with modifiers, such as "Meta+Shift+z". The focused window gets it. */
  async press(keys: string): Promise<void> {
    const parts = keys === '+' ? ['+'] : keys.split(/\+(?=.)/);
    const key = parts.pop()!;
    const modifiers: Modifiers = {};
    for (const name of parts) {
      const modifier = MODIFIERS[name];
      if (!modifier) throw new FatalError(`"${name}" in "${keys}" is no modifier. Use ${Object.keys(MODIFIERS)}.`);
      modifiers[modifier] = true;
    }
    if (!this.record.isFocused) await this.desktop.call('focusWindow', this.id);
    for (const type of ['down', 'up'] as const) {
      await this.desktop.call('sendKey', { type, key, code: codeOf(key), modifiers });
    }
  }

  /** Sends a request to the main process through the page's bridge. */
  async request<Member extends keyof PageBridge>(
    member: Member,
    ...args: Parameters<BridgeCall<Member>>
  ): Promise<Awaited<ReturnType<BridgeCall<Member>>>> {
    return (await this.evaluate(`pageBridge[${JSON.stringify(member)}](...${JSON.stringify(args)})`)) as never;
  }

  /** Evaluates an expression in the page and returns its awaited value. */
  async evaluate(expression: string): Promise<unknown> {
    const options = { expression, awaitPromise: true, returnByValue: true };
    return resultOf(await this.inspect('Runtime.evaluate', options)).value;
  }

  /** Returns the window's picture as a PNG with alpha. */
  async picture(): Promise<Buffer> {
    return Buffer.from(await this.desktop.call('takePicture', this.id), 'base64');
  }

  /** Clicks the window's close button. The application may ask a question first. */
  async close(): Promise<void> {
    await this.desktop.call('closeWindow', this.id);
  }

  async waitUntilClosed(): Promise<void> {
    await until(`"${this.route}" to close`, () => !this.isOpen || undefined);
  }

  async waitUntilShown(): Promise<void> {
    await until(`"${this.route}" to be shown`, () => this.record.isShown || undefined);
  }

  /** Crashes the page's process. */
  async crash(): Promise<void> {
    // Doesn't wait for an answer, because a crashed page never gives one.
    this.inspect('Page.crash').catch(() => {});
  }

  private async one(query: ElementQuery): Promise<string> {
    const [element, ...others] = await findElements(this.inspect, query);
    if (!element) throw new Error('The page has no such element.');
    if (others.length > 0) throw new Error(`The page has ${others.length + 1} of them; name one.`);
    return element;
  }

  private async on(objectId: string, functionDeclaration: string): Promise<unknown> {
    const options = { objectId, functionDeclaration, awaitPromise: true, returnByValue: true };
    const { result, exceptionDetails } = await this.inspect('Runtime.callFunctionOn', options);
    if (exceptionDetails) throw new Error(String(exceptionDetails.exception?.value ?? exceptionDetails.text));
    return result.value;
  }
}
