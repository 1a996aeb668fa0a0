import { type ChildProcess, spawn } from 'node:child_process';
import path from 'node:path';
import type { Writable } from 'node:stream';
import { projectFolder } from '../project-folder';

interface ApplicationOptions {
  /** The home folder of the person, with everything that the application keeps. */
  home: string;
  temporaryFolder: string;
  /** Such as "1600x1000", or "1280x800@2" for twice the pixels; once for each display, from left to right. */
  displays: string[];
  /** Serves the page that shows the desktop; port 0 lets the system choose. Null for a launch that only hands over. */
  page: { port: number; token: string } | null;
  /** The files of a packaged application, in place of this project's build. */
  applicationFolder?: string;
  runtimeOptions?: string[];
  arguments?: string[];
  environment?: NodeJS.ProcessEnv;
}

export interface RunningApplication {
  readonly process: ChildProcess;
  /** Of the page that shows the desktop. Rejects with what the application wrote when it ends before. */
  readonly address: Promise<string>;
  /** Once it has ended, and every launch that it has asked for. */
  readonly ended: Promise<void>;
  /** What it wrote to its console so far. */
  output(): string;
  /** Ends it at once, as when its window system goes away. */
  end(): Promise<void>;
}

const MAX_OUTPUT = 200_000;

/** Starts the built application on the desktop runtime. It ends when this process does. */
export function startApplication(options: ApplicationOptions): RunningApplication {
  const dist = path.join(projectFolder(), 'dist');
  const child = spawn(
    process.execPath,
    [
      path.join(dist, 'stand-ins/desktop/run.js'),
      ...options.displays.map((display) => `--display=${display}`),
      '--lifeline=4',
      `--require=${path.join(dist, 'e2e/sign-in.cjs')}`,
      ...(options.runtimeOptions ?? []),
      options.applicationFolder ?? projectFolder(),
      ...(options.arguments ?? []),
    ],
    {
      cwd: options.home,
      env: {
        ...process.env,
        HOME: options.home,
        TMPDIR: options.temporaryFolder,
        // Captures must not see the display that a person sits at, unless they ask for it.
        DISPLAY: undefined,
        // Node.js reads them whenever it starts, which takes as long as all else in its start. The local services use
        // plain HTTP.
        NODE_EXTRA_CA_CERTS: undefined,
        ...(options.page && {
          LUMAREK_DESKTOP_PORT: String(options.page.port),
          LUMAREK_DESKTOP_TOKEN: options.page.token,
        }),
        ...options.environment,
      },
      stdio: ['ignore', 'pipe', 'pipe', 'ipc', 'pipe'],
    },
  );

  let output = '';
  for (const stream of [child.stdout!, child.stderr!]) {
    stream.setEncoding('utf8').on('data', (text: string) => {
      output = (output + text).slice(-MAX_OUTPUT);
    });
  }
  // A relaunch inherits the streams, so they close with the last launch.
  const ended = new Promise<void>((resolve) => child.once('close', () => resolve()));
  const address = new Promise<string>((resolve, reject) => {
    child.once('message', (message) => resolve(String(message)));
    void ended.then(() => reject(new Error(output.trim() || 'The application ended without a word.')));
  });
  address.catch(() => {});
  return {
    process: child,
    address,
    ended,
    output: () => output,
    end: async () => {
      (child.stdio[4] as Writable).destroy();
      await ended;
    },
  };
}
