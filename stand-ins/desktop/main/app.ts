/*
 * Plays the part of Electron's `app` on the simulated desktop. Events of windows and of the
 * desktop come in through `lifecycle` and `desktop` and go out again under Electron's names, while
 * changes such as a new name or a hidden Dock icon are written to the desktop's `application`
 * section. `start` has to run once before the application counts as ready. An ordinary quit may be
 * stopped by listeners or by a window and usually finishes in the handler of the last closed
 * window; `exit` skips those questions.
 */
import { EventEmitter } from 'node:events';
import { mkdirSync } from 'node:fs';
import type { Server } from 'node:net';
import type { App, LoginItemSettings, Settings } from 'electron';
import { desktop } from '../desktop-state';
import { runtime } from '../runtime';
import { ApplicationPaths } from './application-paths';
import { openErrorBoxes } from './error-boxes';
import { lifecycle } from './lifecycle';
import { preventable } from './preventable-event';
import { appMetrics } from './process-metrics';
import { lockSchemes } from './protocol';
import { relaunch } from './relaunch';
import { holdSingleInstance } from './single-instance';
import { followBrowser } from './windows/browser-events';
import { BrowserWindow } from './windows/browser-window';
import { hideApplication, isApplicationHidden } from './windows/hidden-application';
import { tellSight } from './windows/tell-sight';
import { activateApplication, blurApplication, focusedWindow } from './windows/window-focus';

/**
 * Picking from Electron's own type lets the compiler check these members against the real
 * signatures. Others, such as `dock` and `commandLine`, are not checked.
 */
type AppPart = Pick<
  App,
  | 'name'
  | 'isPackaged'
  | 'getName'
  | 'setName'
  | 'getVersion'
  | 'getAppPath'
  | 'getPath'
  | 'setPath'
  | 'isReady'
  | 'whenReady'
  | 'requestSingleInstanceLock'
  | 'setAsDefaultProtocolClient'
  | 'quit'
  | 'exit'
  | 'relaunch'
  | 'focus'
  | 'hide'
  | 'show'
  | 'isHidden'
  | 'setActivationPolicy'
  | 'setLoginItemSettings'
  | 'getLoginItemSettings'
  | 'getAppMetrics'
  | 'getGPUFeatureStatus'
  | 'isHardwareAccelerationEnabled'
>;

const isMac = () => process.env.LUMAREK_PLATFORM === 'darwin';

class Application extends EventEmitter implements AppPart {
  readonly isPackaged = runtime().isPackaged;
  /**
   * The constant `dock` is declared below the class. This works because the initialiser runs only
   * when `app` is constructed at the end of the module; constructing it earlier would throw on
   * macOS.
   */
  readonly dock = isMac() ? dock : undefined;
  /** Has no effect: the browser is already running with switches of its own. */
  readonly commandLine = { appendSwitch() {}, removeSwitch() {} };

  private readonly paths: ApplicationPaths;
  private applicationName: string;
  private instance: Server | null = null;
  private hasStarted = false;
  /**
   * Must stay above `readiness`: the promise's executor runs at once and stores its resolver here,
   * which a later initialiser would overwrite with the empty function.
   */
  private tellReady = () => {};
  private readonly readiness = new Promise<void>((resolve) => {
    this.tellReady = resolve;
  });
  /**
   * True from the start of a quit until a listener or a window refuses it. Further calls of `quit`
   * return at once meanwhile.
   */
  private isQuitting = false;
  /**
   * Set by `exit` and never reset, so that the windows it destroys trigger neither
   * "window-all-closed" nor "will-quit".
   */
  private isExiting = false;
  private gpuFeatures: Record<string, string> = {};

  constructor() {
    super();
    const { productName, name } = runtime().applicationPackage;
    this.applicationName = productName ?? name ?? 'Electron';
    this.paths = new ApplicationPaths(this.applicationName);
    desktop.patch('application', { name: this.applicationName, hasDockIcon: isMac() ? true : null });
    followBrowser(runtime().browser);
    this.followWindows();
    this.followDesktop();
  }

  /**
   * Relays window events to the application's listeners. The empty object stands in the place of
   * Electron's event and has no `preventDefault`, since none of these events can be prevented
   * here.
   */
  private followWindows(): void {
    lifecycle.on('pageCreated', (page) => this.emit('web-contents-created', {}, page));
    lifecycle.on('pageGone', (page, details) => this.emit('render-process-gone', {}, page, details));
    lifecycle.on('windowCreated', (window) => this.emit('browser-window-created', {}, window));
    lifecycle.on('windowFocused', (window) => this.emit('browser-window-focus', {}, window));
    lifecycle.on('windowBlurred', (window) => this.emit('browser-window-blur', {}, window));
    // One refusal calls off the whole quit. Without this reset, every later `quit` would return at
    // its first line.
    lifecycle.on('closeRefused', () => {
      this.isQuitting = false;
    });
    // Acts only on the last window. `emit` returns false if nobody listens, and then the
    // application quits by itself; a listener for "window-all-closed" thus keeps it running.
    lifecycle.on('windowClosed', () => {
      if (this.isExiting || BrowserWindow.getAllWindows().length > 0) return;
      if (this.isQuitting) this.finishQuit();
      else if (!this.emit('window-all-closed')) this.quit();
    });
  }

  private followDesktop(): void {
    tellSight();
    desktop.on('activated', () => {
      activateApplication();
      this.emit(
        'activate',
        {},
        BrowserWindow.getAllWindows().some((window) => window.isVisible()),
      );
    });
    desktop.on('screenPressed', blurApplication);
    desktop.on('urlOpened', (url) => this.emit('open-url', preventable(), url));
    desktop.on('fileOpened', (file) => this.emit('open-file', preventable(), file));
    desktop.on('quitAsked', () => this.quit());
    // The section also changes for a new name or Dock icon. Comparing with the previous value
    // limits the events to real switches between active and inactive.
    let wasActive = false;
    desktop.on('changed', (section) => {
      const { isActive } = desktop.state.application;
      if (section !== 'application' || isActive === wasActive) return;
      wasActive = isActive;
      this.emit(isActive ? 'did-become-active' : 'did-resign-active', {});
    });
  }

  /** Emits the events of the application's start. Called once its main module has been evaluated. */
  start(): void {
    if (this.hasStarted) return;
    // The folder is looked up only now, after the main module has had its chance to call
    // `setPath`.
    mkdirSync(this.getPath('userData'), { recursive: true });
    lockSchemes();
    this.emit('will-finish-launching');
    // Set between the two events: `isReady` is still false for listeners of
    // "will-finish-launching" but true for those of "ready".
    this.hasStarted = true;
    desktop.patch('application', { isActive: true });
    this.emit('ready', {}, {});
    // Resolved after the event, so code waiting on `whenReady` continues once the "ready"
    // listeners have returned.
    this.tellReady();
    void this.readGpuFeatures();
  }

  /**
   * Runs beside the start without delaying it. Until the browser answers, the feature status is an
   * empty object and hardware acceleration counts as disabled.
   */
  private async readGpuFeatures(): Promise<void> {
    const { gpu } = await runtime().browser.session.send('SystemInfo.getInfo');
    this.gpuFeatures = (gpu.featureStatus ?? {}) as Record<string, string>;
    this.emit('gpu-info-update');
  }

  get name(): string {
    return this.applicationName;
  }
  set name(name: string) {
    this.applicationName = name;
    desktop.patch('application', { name });
  }
  getName = () => this.name;
  setName(name: string): void {
    this.name = name;
  }
  getVersion = () => runtime().applicationPackage.version ?? '0.0.0';
  getAppPath = () => runtime().applicationFolder;
  getPath = (kind: string) => this.paths.get(kind);
  setPath(kind: string, folder: string): void {
    this.paths.set(kind, folder);
  }

  isReady = () => this.hasStarted;
  /**
   * Hands out the same promise on each call, so a caller that comes after the start continues
   * without waiting for another event.
   */
  whenReady(): Promise<void> {
    this.emit('-ready-awaited');
    return this.readiness;
  }

  requestSingleInstanceLock(additionalData: Record<string, unknown> = {}): boolean {
    // A lock once obtained is kept, and later calls return true without asking again. After a
    // refusal `instance` is still null, so the next call tries anew.
    this.instance ??= holdSingleInstance(this.getPath('userData'), additionalData, (launch) => {
      const { argv, workingDirectory } = launch;
      // Delays the event until the application is ready, as in the real Electron.
      void this.readiness.then(() => this.emit('second-instance', {}, argv, workingDirectory, launch.additionalData));
    });
    return this.instance !== null;
  }

  /** Has no effect, because the simulated desktop passes links of every scheme to the application. */
  setAsDefaultProtocolClient = (_scheme: string) => true;

  quit(): void {
    if (this.isQuitting) return;
    // Set before the event, so that a listener calling `quit` again does not start a second round.
    this.isQuitting = true;
    const event = preventable();
    this.emit('before-quit', event);
    if (event.defaultPrevented) {
      this.isQuitting = false;
      return;
    }
    const windows = BrowserWindow.getAllWindows();
    // Closing one window may already have destroyed another of the list.
    for (const window of windows) if (!window.isDestroyed()) window.close();
    // With windows open, the handler of "windowClosed" finishes the quit after the last one.
    // Without any, no such event would come.
    if (windows.length === 0) this.finishQuit();
  }

  /**
   * The last chance to stop a quit. If a listener prevents it, the application runs on, by now
   * without windows, and can be asked to quit again.
   */
  private finishQuit(): void {
    const event = preventable();
    this.emit('will-quit', event);
    if (event.defaultPrevented) {
      this.isQuitting = false;
      return;
    }
    this.end(0);
  }

  /** Ends the application without asking anybody. */
  exit(exitCode = 0): void {
    // Makes a `quit` called by a listener during the destruction return at once.
    this.isQuitting = true;
    this.isExiting = true;
    for (const window of BrowserWindow.getAllWindows()) if (!window.isDestroyed()) window.destroy();
    this.end(exitCode);
  }

  /**
   * Exits immediately unless error boxes are open. In that case the process lives on until all of
   * them have been closed, so that the person can read them.
   */
  private end(exitCode: number): void {
    this.emit('quit', {}, exitCode);
    const boxes = openErrorBoxes();
    if (boxes.length === 0) process.exit(exitCode);
    void Promise.all(boxes).then(() => process.exit(exitCode));
  }

  relaunch = relaunch;

  focus({ steal = false } = {}): void {
    // Without `steal`, the call only works within an application that is already active.
    if (!steal && !this.isActive()) return;
    activateApplication();
    const front =
      focusedWindow() ?? BrowserWindow.getAllWindows().findLast((each) => each.isVisible() && each.isFocusable());
    front?.focus();
  }
  private isActive = () => desktop.state.application.isActive;

  hide(): void {
    hideApplication();
    blurApplication();
  }
  show = activateApplication;
  isHidden = isApplicationHidden;

  setActivationPolicy(policy: 'regular' | 'accessory' | 'prohibited'): void {
    if (policy !== 'regular') desktop.patch('application', { hasDockIcon: false });
  }

  /**
   * Leaving out `openAtLogin` counts as false and so turns the setting off.
   */
  setLoginItemSettings({ openAtLogin = false }: Settings): void {
    desktop.patch('application', { opensAtLogin: openAtLogin });
  }
  getLoginItemSettings(): LoginItemSettings {
    const { opensAtLogin } = desktop.state.application;
    return {
      openAtLogin: opensAtLogin,
      openAsHidden: false,
      wasOpenedAtLogin: runtime().isOpenedAtLogin,
      wasOpenedAsHidden: false,
      restoreState: false,
      status: opensAtLogin ? 'enabled' : 'not-registered',
      executableWillLaunchAtLogin: opensAtLogin,
      launchItems: [],
    };
  }

  getAppMetrics = appMetrics;
  getGPUFeatureStatus = () => this.gpuFeatures as unknown as Electron.GPUFeatureStatus;
  /**
   * Needs exactly "enabled"; any other status, or none yet, gives false.
   */
  isHardwareAccelerationEnabled = () => this.gpuFeatures.gpu_compositing === 'enabled';
}

const dock = {
  show: async () => desktop.patch('application', { hasDockIcon: true }),
  hide: () => desktop.patch('application', { hasDockIcon: false }),
  // Compares with true because the field is null where the platform has no Dock.
  isVisible: () => desktop.state.application.hasDockIcon === true,
};

/**
 * Constructing the application registers its listeners, so importing this module already connects
 * it to the desktop and needs a working `runtime()`. The limit of 0 turns off Node's warning about
 * many listeners for one event.
 */
export const app = new Application().setMaxListeners(0);
