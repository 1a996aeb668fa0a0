import { EventEmitter } from 'node:events';
import path from 'node:path';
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
  /** Process id of the page's renderer. */
  processId: number;
}

interface BrowserEvents {
  crashed: [targetId: string, status: string, errorCode: number];
  closed: [targetId: string];
  /** A page opened a window by itself, for instance by a link. */
  opened: [openerId: string, url: string];
  /** A page has downloaded a file, which is now in a temporary folder. */
  downloaded: [targetId: string, suggestedName: string, temporaryPath: string];
  /** The browser process has ended. */
  ended: [];
}

const PROCESS_PAUSE_MS = 5;
const PROCESS_TRIES = 2000;
const FIRST_PAGE_LIMIT_MS = 1000;
const FIRST_BOUNDS = { x: 0, y: 0, width: 800, height: 600 };
/** Height of the tool bar in every Chromium so far. Another height is measured while the first page loads. */
const USUAL_TOOL_BAR_HEIGHT = 87;
const MEASUREMENT_TRIES = 10;
const MEASUREMENT_PAUSE_MS = 50;
const ANSWER_LIMIT_MS = 500;

function firstPageDrawn({ session }: BrowserWindowTarget): Promise<unknown> {
  const drawn = new Promise<void>((resolve) =>
    session.on('Page.lifecycleEvent', ({ name }) => name === 'firstPaint' && resolve()),
  );
  return Promise.race([drawn, delay(FIRST_PAGE_LIMIT_MS)]);
}

/**
 * The one Chromium process behind all windows. Its windows have a tool bar above the bounds that the application asks
 * for.
 */
export class Browser extends EventEmitter<BrowserEvents> {
  readonly version: Promise<Protocol.Browser.GetVersionResponse>;
  private readonly chromium: Chromium;
  private readonly pipe: DevToolsPipe;
  private readonly ownTargets = new Set<string>();
  /** Renderer processes that are already assigned to a window. */
  private readonly assigned = new Set<number>();
  private toolBarHeight = USUAL_TOOL_BAR_HEIGHT;
  private readonly toolBarMeasurement: Promise<void>;
  /**
   * Settles when the first window that a person sees is created. Other windows wait for this, since the browser does
   * nothing else in the meantime.
   */
  private readonly firstPage: Promise<unknown>;
  /** Windows are created one after another, so that a new renderer process can be assigned to its window. */
  private lastCreation: Promise<unknown>;
  /** A window that is created in advance, while the application still starts. */
  private spare: Promise<BrowserWindowTarget> | null;

  constructor(displays: readonly DesktopDisplay[]) {
    super();
    this.chromium = launchChromium(displays);
    this.pipe = this.chromium.pipe;
    this.chromium.process.on('exit', () => this.emit('ended'));
    this.version = this.session.send('Browser.getVersion');
    this.version.catch(() => {});
    this.watchTargets();
    this.watchDownloads();
    // Creates the first window without asking for the existing page processes. The application is still loading and
    // would read the answer late.
    this.spare = this.openWindow(FIRST_BOUNDS, []);
    this.firstPage = this.spare.then(firstPageDrawn);
    this.firstPage.catch(() => {});
    this.toolBarMeasurement = this.spare.then((window) => this.measureToolBar(window));
    this.lastCreation = this.toolBarMeasurement;
    this.toolBarMeasurement.catch(() => {});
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

  /** Creates a window with an empty page. Its position isn't final yet. */
  async createWindow(bounds: Rectangle): Promise<BrowserWindowTarget> {
    const { spare } = this;
    if (spare) {
      this.spare = null;
      return spare;
    }
    const creation = Promise.allSettled([this.lastCreation, this.firstPage]).then(async () =>
      this.openWindow(bounds, await this.pageProcesses()),
    );
    this.lastCreation = creation;
    return creation;
  }

  async placeWindow({ windowId }: BrowserWindowTarget, bounds: Rectangle): Promise<void> {
    const place = () =>
      this.session.send('Browser.setWindowBounds', { windowId, bounds: this.toBrowserBounds(bounds) });
    const assumedHeight = this.toolBarHeight;
    this.toolBarMeasurement
      .then(async () => {
        if (this.toolBarHeight !== assumedHeight) await place();
      })
      .catch(() => {});
    await place();
  }

  closeWindow(target: BrowserWindowTarget): void {
    this.session.attempt('Target.closeTarget', { targetId: target.targetId });
    this.pipe.forget(target.session);
  }

  workerSession(sessionId: string): DevToolsSession {
    return this.pipe.session(sessionId);
  }

  private toBrowserBounds({ x, y, width, height }: Rectangle): Protocol.Browser.Bounds {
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
    // Allows every feature in the browser, because the application's permission handlers decide before.
    this.session.attempt('Browser.grantPermissions', { permissions: ['audioCapture', 'videoCapture'] });
  }

  private watchDownloads(): void {
    const downloadPath = this.chromium.downloadsFolder;
    const running = new Map<string, Protocol.Browser.DownloadWillBeginEvent>();
    this.session.on('Browser.downloadWillBegin', (download) => running.set(download.guid, download));
    this.session.on('Browser.downloadProgress', ({ guid, state }) => {
      const download = running.get(guid);
      if (!download || state === 'inProgress') return;
      running.delete(guid);
      if (state === 'completed') {
        this.emit('downloaded', download.frameId, download.suggestedFilename, path.join(downloadPath, guid));
      }
    });
    this.session.attempt('Browser.setDownloadBehavior', {
      behavior: 'allowAndName',
      downloadPath,
      eventsEnabled: true,
    });
  }

  async pageProcesses(): Promise<number[]> {
    const { processInfo } = await this.session.send('SystemInfo.getProcessInfo');
    return processInfo.filter(({ type }) => type === 'renderer').map(({ id }) => id);
  }

  /**
   * Finds the renderer process that isn't in `before`. On a busy machine, it is listed a moment after the page exists.
   */
  async newPageProcess(before: number[]): Promise<number> {
    for (let tries = 0; tries < PROCESS_TRIES; tries += 1) {
      const processId = (await this.pageProcesses()).find((id) => !before.includes(id) && !this.assigned.has(id));
      if (processId !== undefined) {
        this.assigned.add(processId);
        return processId;
      }
      await delay(PROCESS_PAUSE_MS);
    }
    throw new Error('The browser made a page without a process.');
  }

  private async openWindow(bounds: Rectangle, before: number[]): Promise<BrowserWindowTarget> {
    const { targetId } = await this.session.send('Target.createTarget', {
      url: 'about:blank',
      newWindow: true,
      // Opens the window inactive, because the browser couldn't deactivate it later.
      background: true,
      ...(this.toBrowserBounds(bounds) as { left: number; top: number; width: number; height: number }),
    });
    this.ownTargets.add(targetId);
    const [{ sessionId }, { windowId }, processId] = await Promise.all([
      this.session.send('Target.attachToTarget', { targetId, flatten: true }),
      this.session.send('Browser.getWindowForTarget', { targetId }),
      this.newPageProcess(before),
    ]);
    const session = this.pipe.session(sessionId);
    // Prepares the page now, so that a window that was created in advance is ready for use.
    session.attempt('Page.enable');
    session.attempt('Page.setLifecycleEventsEnabled', { enabled: true });
    session.attempt('Page.setInterceptFileChooserDialog', { enabled: true });
    session.attempt('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: true, flatten: true });
    session.attempt('Fetch.enable', { patterns: [{ urlPattern: '*', resourceType: 'Document' }] });
    return { session, targetId, windowId, processId };
  }

  /** Measures the tool bar in whatever page the window shows. Null while the page changes. */
  private async readToolBarHeight(session: DevToolsSession): Promise<number | null> {
    const sizes = { expression: '[outerHeight, innerHeight]', returnByValue: true };
    // Limits the wait, because a window that closes during the call never answers.
    const limit = delay(ANSWER_LIMIT_MS, null, { ref: false });
    const answer = await Promise.race([session.send('Runtime.evaluate', sizes).catch(() => null), limit]);
    const [outerHeight = 0, innerHeight = 0] = (answer?.result.value as number[] | undefined) ?? [];
    return outerHeight > 0 ? Math.round(outerHeight - innerHeight * PAGE_ZOOM) : null;
  }

  /** Measures the tool bar until two results agree. While a window is resized, it reports a mixture of both sizes. */
  private async measureToolBar({ session }: BrowserWindowTarget): Promise<void> {
    let last: number | null = this.toolBarHeight;
    for (let tries = 0; tries < MEASUREMENT_TRIES; tries += 1) {
      const height = await this.readToolBarHeight(session);
      if (height !== null && height === last) {
        this.toolBarHeight = height;
        return;
      }
      last = height;
      await delay(MEASUREMENT_PAUSE_MS);
    }
  }
}
