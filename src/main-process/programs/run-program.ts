import { type ExecFileOptions, execFile } from 'node:child_process';
import { promisify } from 'node:util';

const execute = promisify(execFile);

/** Longest output of a program. A window list with icons takes several MiB. */
const LONGEST_OUTPUT_BYTES = 256 * 1024 * 1024;

export interface RunOptions {
  /** Time limit for the program; by default none. */
  timeoutMs?: number;
  /** Signal that kills the program, whose run then fails. */
  signal?: AbortSignal;
  /** Text for the program's standard input. The program starts before a promise resolves. */
  input?: string | Promise<string>;
}

export interface ProgramOutput {
  stdout: string;
  stderr: string;
}

/**
 * Runs a program until it exits. Rejects after an exit code other than 0, a timeout, an abort or a failed start. The
 * error contains the output in `stdout` and `stderr`.
 */
export async function runProgram(
  file: string,
  args: readonly string[],
  { timeoutMs = 0, signal, input }: RunOptions,
): Promise<ProgramOutput> {
  const options: ExecFileOptions = { timeout: timeoutMs, maxBuffer: LONGEST_OUTPUT_BYTES };
  const running = execute(file, args, { ...options, ...(signal && { signal }), encoding: 'utf8' });
  // Ignores the error of a program that exits without reading its input. The exit code tells whether it has failed.
  const stdin = running.child.stdin?.on('error', () => {});
  Promise.resolve(input).then(
    (text) => stdin?.end(text),
    () => stdin?.destroy(),
  );
  return running.catch((error) => {
    // Replaces the command line in the error's message by the program's own explanation, because pages show this
    // message.
    if (typeof error.code === 'number' && error.stderr.trim()) error.message = error.stderr.trim();
    throw error;
  });
}
