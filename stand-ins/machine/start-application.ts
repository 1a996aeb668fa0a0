import { type ChildProcess, spawn } from 'node:child_process';
import path from 'node:path';
import type { Writable } from 'node:stream';
import { projectFolder } from '../project-folder';

interface ApplicationOptions {
  /** The person's home folder, with all files that the application keeps. */
  home: string;
  temporaryFolder: string;
  /** One display each, from left to right, such as "1600x1000", or "1280x800@2" for twice the pixel density. */
  displays: string[];
  /**
   * Where to serve the page that shows the desktop; with port 0, the system chooses. Null for a launch that only passes
   * its arguments to a running application.
   */
  page: { port: number; token: string } | null;
  /** Folder of a packaged application, to run instead of this project's build. */
  applicationFolder?: string;
  runtimeOptions?: string[];
  arguments?: string[];
  environment?: NodeJS.ProcessEnv;
}

export interface RunningApplication {
  readonly process: ChildProcess;
  /** Resolves with the desktop page's address. If the application ends before, it rejects with the console's output. */
  readonly address: Promise<string>;
  /** Resolves once the application and all its relaunches have ended. */
  readonly ended: Promise<void>;
  /** Returns what the application has written to its console. */
  output(): string;
  /** Kills the application, as when the window system under it ends. */
  end(): Promise<void>;
}

const MAX_OUTPUT = 200_000;

/** Starts the built application on the stand-in for Electron. It ends with this process. */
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
        // Removes the variable, because captures must not see the person's own display by default.
        DISPLAY: undefined,
        // Removes the variable, because Node.js would read these certificates at every start, which doubles its time.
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
  // Resolves when the application and all its relaunches have ended: each relaunch inherits the streams, so they close
  // only then.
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
