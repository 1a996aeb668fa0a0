import { execFileSync } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { type Cloud, startCloud } from '../../stand-ins/cloud/cloud';
import { type CapturedScreen, openCapturedScreen } from '../../stand-ins/desktop/captured-screen/captured-screen';
import { pictureOfDesktop } from '../../stand-ins/desktop/captured-screen/picture-of-desktop';
import { sizeOfScreen } from '../../stand-ins/desktop/captured-screen/screen-size';
import { type Loudspeaker, openLoudspeaker } from '../../stand-ins/desktop/loudspeaker';
import { until } from '../../stand-ins/desktop/remote/deadline';
import { RemoteDesktop } from '../../stand-ins/desktop/remote/remote-desktop';
import { arrangeDisplays } from '../../stand-ins/desktop/run-options';
import { prepareSignIn } from '../../stand-ins/machine/prepare-sign-in';
import { type RunningApplication, startApplication } from '../../stand-ins/machine/start-application';
import { deleteWithProcesses, killAll, processesOf } from '../../stand-ins/processes-of';
import { projectFolder } from '../../stand-ins/project-folder';
import { prepareSystem, updateSystemState } from '../../stand-ins/tools/system-state';
import { Listener } from './listener';

export interface MachineOptions {
  /** Sizes of the displays from left to right, such as "1600x1000" or "1280x800@2". */
  displays?: string[];
  /** Opens a terminal and a document on the screen. */
  withWindows?: boolean;
}

interface LaunchOptions {
  /** Files and links to open at the start. */
  arguments?: string[];
  /** True to start without an account. Otherwise, the first start signs in. */
  isSignedOut?: boolean;
  /** Options of the program that replaces Electron in scenarios, such as "--packaged". */
  runtimeOptions?: string[];
  /** Folder of a packaged application, to run instead of this project's build. */
  applicationFolder?: string;
  /** A WAV file that the microphone plays from the moment it is opened. Without a file, it beeps. */
  microphoneFile?: string;
  environment?: NodeJS.ProcessEnv;
}

/** A running application and the desktop that shows it. */
export class Lumarek {
  constructor(
    private readonly machine: Machine,
    private readonly application: RunningApplication,
    readonly desktop: RemoteDesktop,
  ) {}

  get processId(): number {
    return this.application.process.pid!;
  }
  /** The exit code; null while the application runs and after a signal. */
  get exitCode(): number | null {
    return this.application.process.exitCode;
  }
  get ended(): Promise<void> {
    return this.application.ended;
  }
  get output(): string {
    return this.application.output();
  }
  /** Address at which a browser can open the desktop page. */
  get address(): Promise<string> {
    return this.application.address;
  }

  window = (route: string, limitMs?: number) => this.desktop.window(route, limitMs);

  /** Waits for the relaunch that the application has requested. */
  async restarted(): Promise<Lumarek> {
    if (this.exitCode === null) await once(this.application.process, 'exit');
    const desktop = await until('the application to start anew', async () =>
      RemoteDesktop.connect(await this.application.address),
    );
    return new Lumarek(this.machine, this.application, desktop);
  }

  /** Quits like a person. Resolves once the application has ended. */
  async quit(): Promise<void> {
    this.desktop.call('quit').catch(() => {});
    await this.ended;
  }

  /** Kills the application without a warning. */
  async kill(): Promise<void> {
    this.application.process.kill('SIGKILL');
    await this.ended;
  }

  /** Returns a PNG of the screen with all visible windows. */
  async picture(): Promise<Buffer> {
    return pictureOfDesktop(this.machine.screen, this.desktop);
  }
}

/** An isolated machine for a scenario, with its own folders, accounts, network services and displays. */
export class Machine {
  readonly folder = mkdtempSync(path.join(os.tmpdir(), 'lumarek-scenario-'));
  readonly home = path.join(this.folder, 'home');
  readonly temporaryFolder = path.join(this.folder, 'tmp');
  /** Folder of the application's own files. With "--packaged", it is called "Lumarek". */
  readonly userData = path.join(this.home, '.config', 'Lumarek Dev');
  /** Folder of unsaved recordings and of videos that are being uploaded. */
  readonly unsavedWork = path.join(this.userData, 'unsaved-work');
  /** Folder of the system tools and native helpers. */
  readonly system = path.join(this.folder, 'system');
  readonly files: string[] = [];
  readonly launches: Lumarek[] = [];
  private hasSignedIn = false;

  private constructor(
    private readonly scenarioName: string,
    private readonly displays: string[],
    readonly cloud: Cloud,
    readonly screen: CapturedScreen,
    private readonly loudspeaker: Loudspeaker,
  ) {
    mkdirSync(this.home);
    mkdirSync(this.temporaryFolder);
  }

  static async open(scenarioName: string, options: MachineOptions = {}): Promise<Machine> {
    const { displays = ['1600x1000'], withWindows = false } = options;
    const size = sizeOfScreen(arrangeDisplays(displays));
    const [cloud, screen, loudspeaker] = await Promise.all([
      startCloud(),
      openCapturedScreen({ ...size, withWindows }),
      openLoudspeaker(),
    ]);
    return new Machine(scenarioName, displays, cloud, screen, loudspeaker);
  }

  /**
   * Draws the desktop icons now. Otherwise, they appear some time after the start, while a scenario compares pixels.
   */
  paintDesktop(): void {
    const environment = prepareSystem(this.system, this.screen);
    updateSystemState(this.system, { displays: arrangeDisplays(this.displays) });
    execFileSync(path.join(environment.LUMAREK_SYSTEM_TOOLS!, 'killall'), ['Finder'], {
      env: { ...process.env, ...environment },
    });
  }

  /** Starts the application and connects to its desktop. Files of earlier starts are still there. */
  async start(options: LaunchOptions = {}): Promise<Lumarek> {
    const signsIn = !this.hasSignedIn && !options.isSignedOut;
    const application = this.launch(options, signsIn);
    const lumarek = new Lumarek(this, application, await RemoteDesktop.connect(await application.address));
    this.hasSignedIn ||= signsIn;
    this.launches.push(lumarek);
    return lumarek;
  }

  /** Simulates a restart of the computer, which deletes temporary files. */
  restart(): void {
    for (const name of readdirSync(this.temporaryFolder)) {
      rmSync(path.join(this.temporaryFolder, name), { recursive: true });
    }
  }

  /** Starts the program again, which notifies the running application. Resolves with the exit code. */
  async startAgain(...args: string[]): Promise<number | null> {
    const application = this.launch({ arguments: args }, false, false);
    await application.ended;
    return application.process.exitCode;
  }

  private launch(
    { environment, isSignedOut, microphoneFile, ...options }: LaunchOptions,
    signsIn: boolean,
    hasPage = true,
  ) {
    return startApplication({
      ...options,
      home: this.home,
      temporaryFolder: this.temporaryFolder,
      displays: this.displays,
      page: hasPage ? { port: 0, token: 'scenario' } : null,
      environment: {
        XDG_CONFIG_HOME: undefined,
        PULSE_SERVER: this.loudspeaker.server,
        LUMAREK_MICROPHONE_FILE: microphoneFile,
        ...this.cloud.environment,
        ...prepareSystem(this.system, this.screen),
        ...(signsIn && prepareSignIn(this.cloud, this.folder)),
        ...environment,
      },
    });
  }

  /** Returns the running processes of the application, including itself. */
  processes = () => processesOf(this.folder);

  /** Starts recording the application's sound. */
  listen = () => Listener.start(this.loudspeaker.server);

  /** Saves a file, such as a screenshot, for inspection after the scenario. */
  keep(name: string, content: Buffer | string): void {
    const folder = path.join(projectFolder(), '.output/e2e', this.scenarioName);
    mkdirSync(folder, { recursive: true });
    writeFileSync(path.join(folder, name), content);
    this.files.push(path.relative(projectFolder(), path.join(folder, name)));
  }

  async close(): Promise<void> {
    killAll(this.processes());
    await Promise.all([
      ...this.launches.map(({ ended }) => ended),
      this.cloud.close(),
      this.screen.close(),
      this.loudspeaker.close(),
    ]);
    await deleteWithProcesses(this.folder);
  }
}
