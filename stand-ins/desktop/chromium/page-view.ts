import { EventEmitter } from 'node:events';
import { setTimeout as delay } from 'node:timers/promises';
import type { Protocol } from 'devtools-protocol';
import type { KeyInput, Point, PointerInput, Rectangle } from '../desktop-records';
import type { Browser, BrowserWindowTarget } from './browser';
import { ClosedPageError, type DevToolsSession } from './devtools-pipe';
import { endTracing } from './end-tracing';
import { modifierBits, toKeyEvent } from './keyboard';
import { PAGE_ZOOM } from './profile-folder';
import { startScreencast } from './screencast';

interface PageViewOptions {
  bounds: Rectangle;
  scaleFactor: number;
  background: Protocol.DOM.RGBA;
  /** Script that runs in every document before the document's own scripts. */
  documentScript: string;
  workerScript: string;
  identity: Promise<Protocol.Emulation.SetUserAgentOverrideRequest | null>;
  ownOrigin: string;
  /** Added to a page's Content-Security-Policy, so that the page can connect to the stand-in for Electron. */
  socketOrigin: string;
}

interface LoadFailure {
  url: string;
  description: string;
}

interface PageViewEvents {
  loadingStarted: [];
  loadingStopped: [];
  navigationStarted: [url: string, isSameDocument: boolean];
  navigated: [url: string];
  navigatedInPage: [url: string];
  domReady: [];
  loaded: [];
  painted: [];
  loadFailed: [failure: LoadFailure];
  dialogOpened: [dialog: Protocol.Page.JavascriptDialogOpeningEvent];
  filesAsked: [chooser: Protocol.Page.FileChooserOpenedEvent];
  picture: [file: Buffer];
}

/** The button held during a pointer move. Without it, an element loses its pointer capture. */
function heldButton(buttons = 0): Protocol.Input.MouseButton {
  if (buttons & 1) return 'left';
  if (buttons & 2) return 'right';
  return buttons & 4 ? 'middle' : 'none';
}

const CHANGE_TRIES = 20;
const CHANGE_PAUSE_MS = 5;

/**
 * Waits until the page has noticed a change of its window, which it learns later than messages. Gives up after a newer
 * change.
 */
async function untilPageKnows(knows: () => Promise<boolean>): Promise<void> {
  for (let tries = 0; tries < CHANGE_TRIES && !(await knows()); tries += 1) await delay(CHANGE_PAUSE_MS);
}

const MOUSE_EVENTS = { move: 'mouseMoved', down: 'mousePressed', up: 'mouseReleased', wheel: 'mouseWheel' } as const;

function admitOrigin(policy: string, origin: string): string {
  if (policy.includes('connect-src')) return policy.replaceAll('connect-src', `connect-src ${origin}`);
  const general = policy.match(/default-src ([^;]*)/)?.[1];
  return general === undefined ? policy : `${policy}; connect-src ${origin} ${general}`;
}

/** A browser window and its page. Calls are carried out in order, even if made before the window exists. */
export class PageView extends EventEmitter<PageViewEvents> {
  targetId: string | null = null;
  processId = 0;
  /** Decides whether a navigation that the page itself starts may go on. */
  allowsNavigation: (url: string, isMainFrame: boolean) => boolean = () => true;

  private readonly target: Promise<BrowserWindowTarget>;
  private isVisible = true;
  private bounds: Rectangle;
  private stopScreencast: (() => void) | null = null;
  /**
   * The last picture of a page on a display with a high pixel density. Pictures must not overlap: the browser resizes
   * the page for each and restores the size afterwards.
   */
  private sharpPicture: Promise<unknown> = Promise.resolve();
  private processesWithoutOurs: Promise<number[]> | null = null;
  private newProcess: Promise<void> | null = null;
  /** True from a load by the application until the browser requests the document. */
  private isOwnLoad = false;

  constructor(
    private readonly browser: Browser,
    private readonly options: PageViewOptions,
  ) {
    super();
    this.bounds = options.bounds;
    this.target = browser.createWindow(options.bounds).then((target) => this.setUp(target));
    // Prevents an unhandled rejection while nobody uses the window. Callers that use it still get the error.
    this.target.catch(() => {});
  }

  private async session(): Promise<DevToolsSession> {
    return (await this.target).session;
  }

  private async setUp(target: BrowserWindowTarget): Promise<BrowserWindowTarget> {
    const { session, targetId, processId } = target;
    this.targetId = targetId;
    this.processId = processId;
    this.followLoads(session);
    this.followPage(session);
    const identity = await this.options.identity;
    // Sends the settings of the new page without waiting for each answer. The browser handles commands in order, so the
    // answer to the last one is enough.
    this.browser.placeWindow(target, this.options.bounds).catch(() => {});
    session.attempt('Emulation.setDefaultBackgroundColorOverride', { color: this.options.background });
    this.applyScaleFactor(session, this.options.scaleFactor).catch(() => {});
    if (identity) session.attempt('Emulation.setUserAgentOverride', identity);
    await session.send('Page.addScriptToEvaluateOnNewDocument', { source: this.options.documentScript });
    return target;
  }

  private followLoads(session: DevToolsSession): void {
    const isMainFrame = (frameId: string) => frameId === this.targetId;
    // Ignores events until a navigation has started, because the empty page of a new window may still send its last
    // ones.
    let isLoading = false;
    const startLoading = () => {
      isLoading = true;
      this.emit('loadingStarted');
    };
    session.on('Page.frameStartedLoading', ({ frameId }) => {
      if (isMainFrame(frameId)) startLoading();
    });
    session.on('Page.frameStoppedLoading', ({ frameId }) => {
      if (!isMainFrame(frameId) || !isLoading) return;
      isLoading = false;
      this.tellProgress('loadingStopped');
    });
    session.on('Page.frameStartedNavigating', ({ frameId, url, navigationType }) => {
      if (isMainFrame(frameId)) this.emit('navigationStarted', url, navigationType === 'sameDocument');
    });
    session.on('Page.frameNavigated', ({ frame }) => {
      if (!isMainFrame(frame.id)) return;
      // Reports the start of loading here if the browser hasn't, because the empty page was still loading.
      if (!isLoading) startLoading();
      this.findLostProcess();
      this.emit('navigated', frame.url + (frame.urlFragment ?? ''));
    });
    session.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
      if (isMainFrame(frameId)) this.emit('navigatedInPage', url);
    });
    session.on('Page.domContentEventFired', () => isLoading && this.tellProgress('domReady'));
    session.on('Page.loadEventFired', () => isLoading && this.tellProgress('loaded'));
    session.on('Page.lifecycleEvent', ({ frameId, name }) => {
      if (name === 'firstPaint' && isMainFrame(frameId)) this.emit('painted');
    });
  }

  /** Called when the renderer process has ended. The next document gets a new process. */
  processGone(): void {
    this.processId = 0;
    this.processesWithoutOurs = this.browser.pageProcesses();
    this.processesWithoutOurs.catch(() => {});
  }

  private findLostProcess(): void {
    const { processesWithoutOurs } = this;
    if (!processesWithoutOurs) return;
    this.processesWithoutOurs = null;
    this.newProcess = processesWithoutOurs
      .then((others) => this.browser.newPageProcess(others))
      .then((processId) => {
        this.processId = processId;
        this.newProcess = null;
      });
    this.newProcess.catch(() => {});
  }

  /** Emits the event once the page's process is known, because listeners may ask for it at once. */
  private tellProgress(event: 'domReady' | 'loaded' | 'loadingStopped'): void {
    if (this.newProcess) this.newProcess.finally(() => this.emit(event)).catch(() => {});
    else this.emit(event);
  }

  private followPage(session: DevToolsSession): void {
    session.on('Page.javascriptDialogOpening', (dialog) => this.emit('dialogOpened', dialog));
    session.on('Page.fileChooserOpened', (chooser) => this.emit('filesAsked', chooser));
    session.on('Fetch.requestPaused', (request) => this.decide(session, request));
    session.on('Target.attachedToTarget', (attached) => this.startWorker(attached));
  }

  /** Starts a worker, or a frame of another origin, after it was prepared to load the application's URL schemes. */
  private startWorker({ sessionId, targetInfo }: Protocol.Target.AttachedToTargetEvent): void {
    const worker = this.browser.workerSession(sessionId);
    if (targetInfo.type === 'worker') {
      worker.on('Target.attachedToTarget', (attached) => this.startWorker(attached));
      worker.attempt('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: true, flatten: true });
      worker.attempt('Runtime.evaluate', { expression: this.options.workerScript });
    }
    worker.attempt('Runtime.runIfWaitingForDebugger');
  }

  private decide(session: DevToolsSession, paused: Protocol.Fetch.RequestPausedEvent): void {
    const { requestId, request, frameId, responseStatusCode, responseHeaders, redirectedRequestId } = paused;
    if (responseStatusCode !== undefined) {
      void this.answerForeign(session, requestId, responseStatusCode, responseHeaders ?? []);
      return;
    }
    const isMainFrame = frameId === this.targetId;
    const isOwn = (isMainFrame && this.isOwnLoad) || redirectedRequestId !== undefined;
    if (isMainFrame) this.isOwnLoad = false;
    if (!isOwn && !this.allowsNavigation(request.url, isMainFrame)) {
      session.attempt('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
      return;
    }
    const isForeign = !request.url.startsWith(`${this.options.ownOrigin}/`);
    session.attempt('Fetch.continueRequest', { requestId, interceptResponse: isMainFrame && isForeign });
  }

  /**
   * Allows the connection to the stand-in for Electron in the Content-Security-Policy of a page from another server.
   */
  private async answerForeign(
    session: DevToolsSession,
    requestId: string,
    responseCode: number,
    headers: Protocol.Fetch.HeaderEntry[],
  ): Promise<void> {
    const isPolicy = ({ name }: Protocol.Fetch.HeaderEntry) => name.toLowerCase() === 'content-security-policy';
    if (!headers.some(isPolicy)) return session.attempt('Fetch.continueRequest', { requestId });
    // Replaces the whole response, because the browser has already parsed its policy and wouldn't parse a changed one
    // otherwise.
    const { body, base64Encoded } = await session.send('Fetch.getResponseBody', { requestId });
    const responseHeaders = headers.map((header) =>
      isPolicy(header) ? { ...header, value: admitOrigin(header.value, this.options.socketOrigin) } : header,
    );
    const encodedBody = base64Encoded ? body : Buffer.from(body).toString('base64');
    session.attempt('Fetch.fulfillRequest', { requestId, responseCode, responseHeaders, body: encodedBody });
  }

  async load(url: string): Promise<void> {
    const session = await this.session();
    this.isOwnLoad = !url.startsWith('data:') && !url.startsWith('about:');
    const { errorText } = await session.send('Page.navigate', { url });
    if (errorText) {
      this.isOwnLoad = false;
      this.emit('loadFailed', { url, description: errorText.replace('net::', '') });
    }
  }

  async reload(ignoreCache: boolean): Promise<void> {
    const session = await this.session();
    this.isOwnLoad = true;
    session.attempt('Page.reload', { ignoreCache });
  }

  /**
   * Reports what the page logs to its console. Not on by default, since the browser then keeps everything that pages
   * log.
   */
  async followConsole(listener: (call: Protocol.Runtime.ConsoleAPICalledEvent) => void): Promise<void> {
    const session = await this.session();
    session.on('Runtime.consoleAPICalled', listener);
    session.attempt('Runtime.enable');
  }

  async evaluate(expression: string, hasUserGesture = false): Promise<unknown> {
    const session = await this.session();
    const { result, exceptionDetails } = await session.send('Runtime.evaluate', {
      expression,
      awaitPromise: true,
      returnByValue: true,
      userGesture: hasUserGesture,
    });
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
    return result.value;
  }

  /**
   * Moves and resizes the window, or a hidden one when it is shown. Resolves once the page knows its new place and
   * size.
   */
  async setBounds(bounds: Rectangle, scaleFactor: number): Promise<void> {
    this.bounds = bounds;
    const target = await this.target;
    // Waits until a running picture of the page is finished, but not on a hidden page, where that would happen only
    // when the page is shown again.
    if (this.isVisible) await this.sharpPicture;
    if (!this.isVisible) return;
    await Promise.all([this.browser.placeWindow(target, bounds), this.applyScaleFactor(target.session, scaleFactor)]);
    await untilPageKnows(() => this.hasSize(bounds));
  }

  private async hasSize({ width, height }: Rectangle): Promise<boolean> {
    const [innerWidth = 0, innerHeight = 0] = (await this.evaluate('[innerWidth, innerHeight]')) as number[];
    const isNear = (inner: number, outer: number) => Math.abs(inner * PAGE_ZOOM - outer) <= 1;
    return isNear(innerWidth, width) && isNear(innerHeight, height);
  }

  private async applyScaleFactor(session: DevToolsSession, scaleFactor: number): Promise<void> {
    if (scaleFactor === this.appliedScaleFactor) return;
    this.appliedScaleFactor = scaleFactor;
    await session.send('Emulation.setDeviceMetricsOverride', {
      width: 0,
      height: 0,
      deviceScaleFactor: scaleFactor,
      mobile: false,
    });
  }
  private appliedScaleFactor = 1;

  /** Shows or hides the page. A hidden page knows that it is hidden, and isn't drawn. */
  async setVisible(isVisible: boolean, scaleFactor: number): Promise<void> {
    if (this.isVisible === isVisible) return;
    this.isVisible = isVisible;
    const { windowId } = await this.target;
    const windowState = isVisible ? 'normal' : 'minimized';
    const change = this.browser.session.send('Browser.setWindowBounds', { windowId, bounds: { windowState } });
    await Promise.all([change, isVisible && this.setBounds(this.bounds, scaleFactor)]);
    await untilPageKnows(async () => (await this.evaluate('document.hidden')) !== this.isVisible);
  }

  async pointer({ type, x, y, button, buttons, clickCount, deltaX, deltaY, modifiers }: PointerInput): Promise<void> {
    const session = await this.session();
    const sending = session.send('Input.dispatchMouseEvent', {
      type: MOUSE_EVENTS[type],
      x: x / PAGE_ZOOM,
      y: y / PAGE_ZOOM,
      button: button ?? heldButton(buttons),
      buttons: buttons ?? 0,
      modifiers: modifierBits(modifiers),
      ...(type === 'wheel'
        ? { deltaX: deltaX ?? 0, deltaY: deltaY ?? 0 }
        : { clickCount: clickCount ?? (button ? 1 : 0) }),
    });
    await sending.catch((error) => {
      // Ignores the error if the click has closed its own window before the browser confirmed the release.
      if (type !== 'up' || !(error instanceof ClosedPageError)) throw error;
    });
  }

  async key(input: KeyInput): Promise<void> {
    await (await this.session()).send('Input.dispatchKeyEvent', toKeyEvent(input));
  }

  /** Runs one of the browser's editing commands, such as "Copy" or "Select All". */
  async edit(name: string): Promise<void> {
    const command = name[0]!.toLowerCase() + name.slice(1).replaceAll(' ', '');
    const session = await this.session();
    await session.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', commands: [command] });
  }

  /** Sends any command of the debugging protocol, so that tests can inspect the page. */
  async inspect(command: string, params?: object): Promise<unknown> {
    const session = await this.session();
    if (command === 'Tracing.end') return endTracing(session);
    return session.send(command as 'DOM.getDocument', params as never);
  }

  async dropFiles(files: string[], { x, y }: Point): Promise<void> {
    const session = await this.session();
    const data = { items: [], files, dragOperationsMask: 1 };
    for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
      await session.send('Input.dispatchDragEvent', { type, x: x / PAGE_ZOOM, y: y / PAGE_ZOOM, data });
    }
  }

  async setInputFiles(files: string[], backendNodeId: number): Promise<void> {
    await (await this.session()).send('DOM.setFileInputFiles', { files, backendNodeId });
  }

  async answerDialog(accept: boolean, promptText?: string): Promise<void> {
    const answer = { accept, ...(promptText !== undefined && { promptText }) };
    (await this.session()).attempt('Page.handleJavaScriptDialog', answer);
  }

  async takePicture(): Promise<Buffer> {
    if (!this.isVisible) throw new Error('A hidden window has no picture.');
    const session = await this.session();
    const capture = async (clip?: Protocol.Page.Viewport) => {
      const { data } = await session.send('Page.captureScreenshot', { format: 'png', ...(clip && { clip }) });
      return Buffer.from(data, 'base64');
    };
    if (this.appliedScaleFactor === 1) return capture();
    // Takes the picture of a part of the page. Without a given part, the browser enlarges the page for the picture, and
    // mouse events hit the wrong places until it is done.
    const picture = this.sharpPicture.then(async () => capture(await this.partInView(session)));
    this.sharpPicture = picture.catch(() => {});
    return picture;
  }

  private async partInView(session: DevToolsSession): Promise<Protocol.Page.Viewport> {
    const { pageX, pageY } = (await session.send('Page.getLayoutMetrics')).cssLayoutViewport;
    return { ...this.bounds, x: pageX * PAGE_ZOOM, y: pageY * PAGE_ZOOM, scale: 1 };
  }

  async setStreaming(isStreaming: boolean): Promise<void> {
    const session = await this.session();
    if (isStreaming) {
      this.stopScreencast ??= startScreencast(session, {
        isOpaque: (this.options.background.a ?? 1) === 1,
        takeLosslessPicture: () => this.takePicture(),
        onPicture: (file) => this.emit('picture', file),
      });
    } else {
      this.stopScreencast?.();
      this.stopScreencast = null;
    }
  }

  async crash(): Promise<void> {
    (await this.session()).attempt('Page.crash');
  }

  close(): void {
    this.stopScreencast?.();
    this.target.then((target) => this.browser.closeWindow(target)).catch(() => {});
  }
}
