import { type ChildProcess, type StdioOptions, spawn } from 'node:child_process';

interface ProgramOptions {
  env?: NodeJS.ProcessEnv;
  cwd?: string;
  stdio?: StdioOptions;
  /** Starts the program in a process group of its own, so that Ctrl-C in the terminal doesn't reach it. */
  detached?: boolean;
}

/** Wraps a command so that the system kills it when this process ends. Only possible on Linux. */
export const tiedToThisProcess = (command: string, args: readonly string[]): [string, readonly string[]] =>
  process.platform === 'linux' ? ['setpriv', ['--pdeathsig', 'KILL', command, ...args]] : [command, args];

/** Starts a program that ends with this process, even if this process is killed. */
export function startProgram(command: string, args: readonly string[], options: ProgramOptions = {}): ChildProcess {
  const child = spawn(...tiedToThisProcess(command, args), { stdio: 'ignore', ...options });
  child.on('error', () => {});
  // Ignores the error of a program that has ended before it has read its input.
  child.stdin?.on('error', () => {});
  return child;
}

export const hasEnded = (child: ChildProcess) => child.exitCode !== null || child.signalCode !== null;

export function exitOf(child: ChildProcess): Promise<void> {
  return new Promise((resolve) => {
    if (hasEnded(child) || child.pid === undefined) resolve();
    else child.once('exit', () => resolve());
  });
}

const GRACE_MS = 3000;

/** Asks the program to end, and kills it after the grace period. */
export async function endProgram(child: ChildProcess): Promise<void> {
  if (hasEnded(child) || child.pid === undefined) return;
  const exit = exitOf(child);
  child.kill('SIGTERM');
  const timer = setTimeout(() => child.kill('SIGKILL'), GRACE_MS);
  await exit;
  clearTimeout(timer);
}
