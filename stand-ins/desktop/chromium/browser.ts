import { EventEmitter } from 'node:events';
import { setTimeout as delay } from 'node:timers/promises';
import type { Protocol } from 'devtools-protocol';
import type { DesktopDisplay, Rectangle } from '../desktop-records';
import type { DevToolsPipe, DevToolsSession } from './devtools-pipe';
import { type Chromium, launchChromium } from './launch-chromium';
import { PAGE_ZOOM } from './profile-folder';

export interface BrowserWindowTarget {
  session: DevToolsSession;
  targetId: string;
  windowId: number;
  /** The process that runs the page. */
  processId: number;
}

interface BrowserEvents {
  crashed: [targetId: string, status: string, errorCode: number];
  closed: [targetId: string];
  /** A page opened a window without asking, for instance by a link. */
  opened: [openerId: string, url: string];
  /** The browser itself has ended. */
  ended: [];
}

const PROCESS_PAUSE_MS = 5;
const FIRST_BOUNDS = { x: 0, y: 0, width: 800, height: 600 };

/** The one Chromium behind all windows. Its windows have a tool bar, which lies above the bounds that we give. */
export class Browser extends EventEmitter<BrowserEvents> {
  private readonly chromium: Chromium;
  private readonly pipe: DevToolsPipe;
  private readonly ownTargets = new Set<string>();
  private toolBarHeight = 0;
  /** Windows are made one after another, so that each can be told its process. */
  private lastCreation: Promise<unknown>;
  /** Made while the application still starts, for its first window. */
  private spare: Promise<BrowserWindowTarget> | null;

  constructor(displays: readonly DesktopDisplay[]) {
    super();
    this.chromium = launchChromium(displays);
    this.pipe = this.chromium.pipe;
    this.chromium.process.on('exit', () => this.emit('ended'));
    this.watchTargets();
    this.spare = this.createFirstWindow();
    this.lastCreation = this.spare;
    this.spare.catch(() => {});
  }

  get process() {
    return this.chromium.process;
  }

  get dumpsFolder(): string {
    return this.chromium.dumpsFolder;
  }

  get session(): DevToolsSession {
    return this.pipe.browser;
  }

  end(): void {
    this.chromium.end();
  }

  async createWindow(bounds: Rectangle): Promise<BrowserWindowTarget> {
    const { spare } = this;
    if (spare) {
      this.spare = null;
      const window = await spare;
      await this.session.send('Browser.setWindowBounds', {
        windowId: window.windowId,
        bounds: this.toBrowserBounds(bounds),
      });
      return window;
    }
    const creation = this.lastCreation.catch(() => {}).then(() => this.openWindow(bounds));
    this.lastCreation = creation;
    return creation;
  }

  closeWindow(target: BrowserWindowTarget): void {
    this.session.attempt('Target.closeTarget', { targetId: target.targetId });
    this.pipe.forget(target.session);
  }

  workerSession(sessionId: string): DevToolsSession {
    return this.pipe.session(sessionId);
  }

  toBrowserBounds({ x, y, width, height }: Rectangle): Protocol.Browser.Bounds {
    return {
      left: Math.round(x),
      top: Math.round(y) - this.toolBarHeight,
      width: Math.max(1, Math.round(width)),
      height: Math.max(1, Math.round(height)) + this.toolBarHeight,
    };
  }

  private watchTargets(): void {
    this.session.on('Target.targetCreated', ({ targetInfo }) => {
      const { type, targetId, openerId, url } = targetInfo;
      if (type !== 'page' || !openerId || this.ownTargets.has(targetId)) return;
      this.session.attempt('Target.closeTarget', { targetId });
      this.emit('opened', openerId, url);
    });
    this.session.on('Target.targetCrashed', ({ targetId, status, errorCode }) => {
      this.emit('crashed', targetId, status, errorCode);
    });
    this.session.on('Target.targetDestroyed', ({ targetId }) => {
      this.ownTargets.delete(targetId);
      this.emit('closed', targetId);
    });
    this.session.attempt('Target.setDiscoverTargets', { discover: true });
    // The application decides who gets them, before the browser is asked.
    this.session.attempt('Browser.grantPermissions', { permissions: ['audioCapture', 'videoCapture'] });
  }

  private async pageProcesses(): Promise<number[]> {
    const { processInfo } = await this.session.send('SystemInfo.getProcessInfo');
    return processInfo.filter(({ type }) => type === 'renderer').map(({ id }) => id);
  }

  /** A busy machine lists the process a moment after its window exists. */
  private async newPageProcess(before: Set<number>): Promise<number> {
    for (;;) {
      const processId = (await this.pageProcesses()).find((id) => !before.has(id));
      if (processId !== undefined) return processId;
      await delay(PROCESS_PAUSE_MS);
    }
  }

  private async openWindow(bounds: Rectangle): Promise<BrowserWindowTarget> {
    const before = new Set(await this.pageProcesses());
    const { targetId } = await this.session.send('Target.createTarget', {
      url: 'about:blank',
      newWindow: true,
      // Never the active window for the browser, which could not make it inactive again.
      background: true,
      ...(this.toBrowserBounds(bounds) as { left: number; top: number; width: number; height: number }),
    });
    this.ownTargets.add(targetId);
    const [{ sessionId }, { windowId }, processId] = await Promise.all([
      this.session.send('Target.attachToTarget', { targetId, flatten: true }),
      this.session.send('Browser.getWindowForTarget', { targetId }),
      this.newPageProcess(before),
    ]);
    return { session: this.pipe.session(sessionId), targetId, windowId, processId };
  }

  private async createFirstWindow(): Promise<BrowserWindowTarget> {
    const window = await this.openWindow(FIRST_BOUNDS);
    const measure = async () => {
      const { result } = await window.session.send('Runtime.evaluate', {
        expression: '[outerWidth, outerHeight, innerHeight]',
        returnByValue: true,
      });
      return result.value as [number, number, number];
    };
    // The browser gives its first window a size of its own before it takes ours.
    let [outerWidth, outerHeight, innerHeight] = await measure();
    while (outerWidth !== FIRST_BOUNDS.width) [outerWidth, outerHeight, innerHeight] = await measure();
    this.toolBarHeight = Math.round(outerHeight - innerHeight * PAGE_ZOOM);
    return window;
  }
}
