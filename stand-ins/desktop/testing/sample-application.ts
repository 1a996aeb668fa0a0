/** Starts a small application on the built stand-in for Electron, and runs a test's functions in its main process. */
import { type ChildProcess, spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import type { Writable } from 'node:stream';
import type * as Electron from 'electron';
import { deleteWithProcesses } from '../../processes-of';
import { projectFolder } from '../../project-folder';
import type { Desktop } from '../desktop-state';

interface MainProcess {
  electron: typeof Electron;
  desktop: Desktop;
  folder: string;
  /** Opens a window with the sample's page and bridge. */
  openWindow(options?: Electron.BrowserWindowConstructorOptions): Promise<Electron.BrowserWindow>;
  /** Runs a function in the window's page. */
  inPage<Arguments extends unknown[], Result>(
    window: Electron.BrowserWindow,
    code: (...args: Arguments) => Result | Promise<Result>,
    ...args: Arguments
  ): Promise<Awaited<Result>>;
}

/** The global that the sample's bridge script exposes to pages. */
declare global {
  const pageBridge: {
    request(channel: string, ...args: unknown[]): Promise<unknown>;
    post(channel: string, ...args: unknown[]): void;
    listen(channel: string, callback: (...args: unknown[]) => void): () => void;
    pathOf(file: File): string;
    echo<const Value>(value: Value): Value;
  };
}

type MainFunction<Arguments extends unknown[], Result> = (
  main: MainProcess,
  ...args: Arguments
) => Result | Promise<Result>;

const MAIN = `
import * as electron from 'electron';
import path from 'node:path';
import { readFileSync } from 'node:fs';
const { desktop } = await import(process.env.SAMPLE_DESKTOP);
const folder = import.meta.dirname;
// Defines a helper that some TypeScript loaders call around named functions.
const keepNames = 'globalThis.__name = (named) => named;';
(0, eval)(keepNames);
const main = {
  electron,
  desktop,
  folder,
  async openWindow(options) {
    const window = new electron.BrowserWindow({ ...options, webPreferences: { preload: path.join(folder, 'bridge.cjs') } });
    await window.loadURL('http://localhost:' + process.env.PORT + '/page.html');
    return window;
  },
  inPage: (window, code, ...args) =>
    window.webContents.executeJavaScript(keepNames + '(' + code + ')(...' + JSON.stringify(args) + ')'),
};
const serveFile = ({ headers }, file) => {
  const bytes = readFileSync(file);
  const type = { 'access-control-allow-origin': '*', 'access-control-expose-headers': 'content-range', 'content-type': file.endsWith('.html') ? 'text/html' : 'application/octet-stream' };
  const range = headers.get('range')?.match(/\\d+/g)?.map(Number);
  if (!range) return new Response(bytes, { headers: type });
  const [start, end] = range;
  const place = { ...type, 'content-range': 'bytes ' + start + '-' + end + '/' + bytes.length };
  return new Response(bytes.subarray(start, end + 1), { status: 206, headers: place });
};
void electron.app.whenReady().then(() => {
  console.log('ready');
  electron.protocol.handle('sample', (request) => serveFile(request, folder + new URL(request.url).pathname));
  electron.protocol.handle('sample-file', (request) => serveFile(request, decodeURIComponent(new URL(request.url).pathname)));
});
electron.protocol.registerSchemesAsPrivileged([
  { scheme: 'sample', privileges: { standard: true, secure: true, supportFetchAPI: true } },
  { scheme: 'sample-file', privileges: { supportFetchAPI: true, stream: true, corsEnabled: true } },
]);
electron.app.on('window-all-closed', () => {});
process.on('message', async ({ id, code, args }) => {
  try {
    process.send({ id, value: await (0, eval)('(' + code + ')')(main, ...args) });
  } catch (error) {
    process.send({ id, error: String(error) });
  }
});
electron.app.on('open-file', (_event, file) => console.log('open-file', file, 'ready=' + electron.app.isReady()));
if (process.env.SAMPLE_RELAUNCHED) console.log('relaunched');
process.send?.({ id: 0 });
process.once('disconnect', () => electron.app.exit());
`;

const BRIDGE = `
const { contextBridge, ipcRenderer, webUtils } = require('electron');
contextBridge.exposeInMainWorld('pageBridge', {
  request: (channel, ...args) => ipcRenderer.invoke(channel, ...args),
  post: (channel, ...args) => ipcRenderer.send(channel, ...args),
  listen: (channel, callback) => {
    const listener = (_event, ...args) => callback(...args);
    ipcRenderer.on(channel, listener);
    return () => ipcRenderer.removeListener(channel, listener);
  },
  echo: (value) => value,
  pathOf: (file) => webUtils.getPathForFile(file),
});
`;

/** The sample's page, with the same Content-Security-Policy as the application's own pages. */
const PAGE = `<!doctype html>
<meta http-equiv="content-security-policy" content="default-src 'self' blob: data: sample-file:; script-src 'self' 'unsafe-inline'; style-src 'self' 'unsafe-inline'; worker-src 'self' blob:">
<title>Sample</title>
<body style="margin: 0"></body>`;

let runtimeFolder: string | null = null;

/**
 * Builds the stand-in for Electron once for all tests of a file. The output is inside the project, where it finds its
 * packages.
 */
function builtRuntime(): string {
  if (runtimeFolder) return runtimeFolder;
  const cache = path.join(projectFolder(), '.cache');
  mkdirSync(cache, { recursive: true });
  const folder = mkdtempSync(path.join(cache, 'runtime-'));
  runtimeFolder = folder;
  const { status } = spawnSync(process.execPath, [path.join(projectFolder(), 'scripts/build-runtime.mjs'), folder], {
    stdio: 'inherit',
  });
  if (status !== 0) throw new Error('The runtime could not be built.');
  return folder;
}

interface SampleOptions {
  runtimeOptions?: string[];
  arguments?: string[];
  environment?: NodeJS.ProcessEnv;
  /** Home folder of an earlier run, whose files this run finds again. */
  home?: string;
}

interface Answer {
  id: number;
  value?: unknown;
  error?: string;
}

export class SampleApplication {
  readonly exit: Promise<{ code: number | null; signal: NodeJS.Signals | null }>;
  output = '';
  private readonly calls = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>();
  private lastCallId = 0;

  constructor(
    readonly process: ChildProcess,
    readonly home: string,
  ) {
    for (const stream of [process.stdout!, process.stderr!]) {
      stream.setEncoding('utf8').on('data', (text: string) => {
        this.output += text;
      });
    }
    this.exit = new Promise((resolve) => process.once('close', (code, signal) => resolve({ code, signal })));
    process.on('message', ({ id, value, error }: Answer) => {
      const call = this.calls.get(id);
      this.calls.delete(id);
      if (error === undefined) call?.resolve(value);
      else call?.reject(new Error(error));
    });
    const rejectCalls = () => {
      for (const { reject } of this.calls.values()) reject(new Error(`The application has ended:\n${this.output}`));
    };
    void this.exit.then(rejectCalls);
    // A message to an application that has ended causes this event.
    process.on('error', rejectCalls);
  }

  /** Waits for the application's answer to the request with this id. */
  answerTo(id: number): Promise<unknown> {
    const answer = new Promise((resolve, reject) => this.calls.set(id, { resolve, reject }));
    // A test that has failed no longer waits for its answers, which are rejected when its application is ended.
    answer.catch(() => {});
    return answer;
  }

  /** Waits until the application's main module is running. */
  started(): Promise<unknown> {
    return this.answerTo(0);
  }

  /** Ends the application and all its relaunches. */
  cutLifeline(): void {
    (this.process.stdio[4] as Writable).destroy();
  }

  /** Waits until the application has written this text to its console. */
  async outputWith(text: string): Promise<void> {
    while (!this.output.includes(text)) await once(this.process.stdout!, 'data');
  }

  /** Runs a function in the application's main process. It can use its arguments, but no variables of the test. */
  run<Arguments extends unknown[], Result>(
    code: MainFunction<Arguments, Result>,
    ...args: Arguments
  ): Promise<Awaited<Result>> {
    this.lastCallId += 1;
    const id = this.lastCallId;
    this.process.send({ id, code: code.toString(), args });
    return this.answerTo(id) as Promise<Awaited<Result>>;
  }

  /** Runs a function that ends the application in its main process. Resolves with the exit code. */
  async finish(code: MainFunction<[], unknown>): Promise<number | null> {
    this.process.send({ id: -1, code: code.toString(), args: [] });
    return (await this.exit).code;
  }
}

const started: SampleApplication[] = [];

export function launchSample(options: SampleOptions = {}): SampleApplication {
  const runtime = builtRuntime();
  const home = options.home ?? mkdtempSync(path.join(os.tmpdir(), 'sample-'));
  const folder = path.join(home, 'application');
  mkdirSync(folder, { recursive: true });
  const files = { 'main.mjs': MAIN, 'bridge.cjs': BRIDGE, 'page.html': PAGE };
  for (const [name, text] of Object.entries(files)) writeFileSync(path.join(folder, name), text);
  const manifest = { name: 'sample', productName: 'Sample', version: '3.2.1', main: 'main.mjs' };
  writeFileSync(path.join(folder, 'package.json'), JSON.stringify(manifest));

  const child = spawn(
    process.execPath,
    [
      path.join(runtime, 'run.js'),
      '--lifeline=4',
      ...(options.runtimeOptions ?? []),
      folder,
      ...(options.arguments ?? []),
    ],
    {
      env: {
        ...process.env,
        HOME: home,
        XDG_CONFIG_HOME: '',
        SAMPLE_DESKTOP: path.join(runtime, 'desktop-state.js'),
        ...options.environment,
      },
      stdio: ['ignore', 'pipe', 'pipe', 'ipc', 'pipe'],
      serialization: 'advanced',
    },
  );
  const sample = new SampleApplication(child, home);
  started.push(sample);
  return sample;
}

export async function startSample(options?: SampleOptions): Promise<SampleApplication> {
  const sample = launchSample(options);
  await sample.started();
  return sample;
}

/** Ends all running samples and deletes their files. Call it in `afterAll`. */
export async function endSamples(): Promise<void> {
  for (const { process, exit, home } of started.splice(0)) {
    process.kill('SIGKILL');
    await exit;
    // Ends the browser, too, which outlives a killed application for a moment and writes into its home.
    await deleteWithProcesses(home);
  }
  if (runtimeFolder) rmSync(runtimeFolder, { recursive: true, force: true });
  runtimeFolder = null;
}
