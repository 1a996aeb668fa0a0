import { type ChildProcess, execFile } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { mkdtempSync, readFileSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { promisify } from 'node:util';
import { Transformer } from '@napi-rs/image';
import { afterAll, beforeAll, beforeEach, onTestFinished } from 'vitest';
import { type CapturedScreen, openCapturedScreen } from '../../desktop/captured-screen/captured-screen';
import type { Rectangle } from '../../desktop/desktop-records';
import { deleteWithProcesses } from '../../processes-of';
import { projectFolder } from '../../project-folder';
import { endProgram, startProgram } from '../../start-program';
import { prepareSystem, readSystemState, type SystemState, updateSystemState } from '../system-state';

const execute = promisify(execFile);
const POLL_MS = 20;

/** Waits until the probe returns something. */
export async function until<Value>(what: string, probe: () => Promise<Value> | Value, limitMs = 60_000) {
  for (const end = Date.now() + limitMs; Date.now() < end; await new Promise((next) => setTimeout(next, POLL_MS))) {
    const value = await probe();
    if (value) return value;
  }
  throw new Error(`Waited too long for ${what}.`);
}

interface ListedWindow extends Rectangle {
  id: number;
  name: string;
  owner: string;
  bundlePath?: string;
  appIcon?: string;
}

/** An X screen and the tools that capture it, for the tests of one file. */
export class ToolBench {
  private readonly wholeFolder = mkdtempSync(path.join(os.tmpdir(), 'lumarek-tools-'));
  readonly systemFolder = path.join(this.wholeFolder, 'system');
  /** Folder for the files of the present test. A second try gets a new one, without the files of the first. */
  folder = this.wholeFolder;
  environment: NodeJS.ProcessEnv = {};
  private screen!: CapturedScreen;
  private firstState!: SystemState;
  private readonly programs: ChildProcess[] = [];

  constructor(size: { width: number; height: number }, state: Partial<SystemState> = {}) {
    beforeAll(async () => {
      await execute(process.execPath, [path.join(projectFolder(), 'scripts/build.mjs'), 'tools']);
      this.screen = await openCapturedScreen(size);
      this.environment = { ...process.env, ...prepareSystem(this.systemFolder, this.screen) };
      this.change({ displays: [{ id: 1, bounds: { x: 0, y: 0, ...size }, scaleFactor: 1 }], ...state });
      this.firstState = readSystemState(this.systemFolder);
      // Waits for the window manager and the wallpaper, which would otherwise move the tests' windows and cover their
      // colours.
      await until('the desktop', async () => {
        const properties = await this.execute('xprop', '-root', '_NET_CLIENT_LIST_STACKING', '_XROOTPMAP_ID');
        return properties.match(/#/g)?.length === 2;
      });
    });
    beforeEach(() => {
      this.folder = mkdtempSync(path.join(this.wholeFolder, 'test-'));
      // Takes back the changes of a test that has failed.
      this.change(this.firstState);
    });
    afterAll(async () => {
      await Promise.all(this.programs.map((program) => endProgram(program)));
      await this.screen.close();
      await deleteWithProcesses(this.wholeFolder);
    });
  }

  change = (state: Partial<SystemState>) => updateSystemState(this.systemFolder, state);

  /** Path of a built tool or helper. */
  programPath(name: string): string {
    const part = name.startsWith('lumarek-') ? 'application/main-process/native/.generated' : 'stand-ins/tools/system';
    return path.join(projectFolder(), 'dist', part, name);
  }

  private async execute(command: string, ...args: string[]): Promise<string> {
    const { stdout } = await execute(command, args, { env: this.environment, maxBuffer: 2 ** 26 });
    return stdout;
  }

  /** Runs a tool or helper to its end. */
  run = (name: string, ...args: string[]) => this.execute(this.programPath(name), ...args);

  /** Starts a tool or helper that keeps running. It ends with the tests of this file at the latest. */
  start(name: string, ...args: string[]): ChildProcess {
    const program = startProgram(this.programPath(name), args, {
      env: this.environment,
      stdio: ['pipe', 'pipe', 'pipe'],
    });
    this.programs.push(program);
    return program;
  }

  pointer = (...commands: (string | number)[]) => this.execute('xdotool', ...commands.map(String));

  /** Fills the whole desktop with one colour. */
  paint = (colour: string) => this.execute('hsetroot', '-solid', colour);

  listWindows = async (...options: string[]): Promise<ListedWindow[]> =>
    JSON.parse(await this.run('lumarek-window-bounds-helper', ...options));

  /** Opens a terminal that closes at the end of the test. */
  openTerminal(args: string[]): void {
    const terminal = startProgram('xterm', args, { env: this.environment });
    onTestFinished(() => endProgram(terminal));
  }

  /** Opens a window of one colour. Returns its entry in the list of windows. */
  async openWindow(name: string, colour: string, place: string): Promise<ListedWindow> {
    const options = ['-title', name, '-bg', colour, '-cr', colour, '-b', '0', '+sb', '-geometry', place];
    this.openTerminal([...options, '-e', 'sleep', '600']);
    return until(`the window "${name}"`, async () => (await this.listWindows()).find((window) => window.name === name));
  }

  /** Shows black text on white in a new window. */
  async showText(content: string): Promise<void> {
    const style = ['-fa', 'DejaVu Sans Mono', '-fs', '14', '-fg', 'black', '-bg', 'white', '-b', '20', '+sb'];
    const command = ['-e', 'sh', '-c', 'printf "%s\n" "$1"; exec sleep 600', 'sh', content];
    this.openTerminal([...style, '-title', 'Text', ...command]);
    await until('the text', async () => (await this.listWindows()).some(({ name }) => name === 'Text'));
  }

  /** Takes a picture with `screencapture`. */
  async capture(...args: string[]): Promise<TestPicture> {
    const file = path.join(this.folder, `${randomUUID()}.png`);
    await this.run('screencapture', '-x', '-t', 'png', ...args, file);
    return readPicture(file);
  }
}

interface TestPicture {
  size: string;
  /** Returns the colour of a pixel, such as "#ff8800". */
  at(x: number, y: number): string;
}

function readPicture(file: string): TestPicture {
  const image = new Transformer(readFileSync(file));
  const { width, height } = image.metadataSync();
  const pixels = image.rawPixelsSync();
  const bytesPerPixel = pixels.length / width / height;
  return {
    size: `${width}x${height}`,
    at(x, y) {
      const start = (Math.floor(y) * width + Math.floor(x)) * bytesPerPixel;
      return `#${pixels.subarray(start, start + 3).toString('hex')}`;
    },
  };
}
