import { type ExecFileOptions, execFile } from 'node:child_process';
import { promisify } from 'node:util';

const execute = promisify(execFile);

/** A window list with icons has several MiB. */
const LONGEST_OUTPUT_BYTES = 256 * 1024 * 1024;

export interface RunOptions {
  /** Without it the program may take as long as it wants. */
  timeoutMs?: number;
  /** Ends the program early; the run then fails. */
  signal?: AbortSignal;
  /** What the program reads on its standard input. It starts before that is known. */
  input?: string | Promise<string>;
}

export interface ProgramOutput {
  stdout: string;
  stderr: string;
}

/**
 * Runs a program to its end. A status other than 0, a time-out, an abort and a failure to start all reject, with what
 * the program printed in the error's `stdout` and `stderr`.
 */
export async function runProgram(
  file: string,
  args: readonly string[],
  { timeoutMs = 0, signal, input }: RunOptions,
): Promise<ProgramOutput> {
  const options: ExecFileOptions = { timeout: timeoutMs, maxBuffer: LONGEST_OUTPUT_BYTES };
  const running = execute(file, args, { ...options, ...(signal && { signal }), encoding: 'utf8' });
  // A program that ends without reading its input closes the pipe; its exit status tells whether that is a fault.
  const stdin = running.child.stdin?.on('error', () => {});
  Promise.resolve(input).then(
    (text) => stdin?.end(text),
    () => stdin?.destroy(),
  );
  return running.catch((error) => {
    // Pages show the message: what the program said of its failure tells more than the command that was run.
    if (typeof error.code === 'number' && error.stderr.trim()) error.message = error.stderr.trim();
    throw error;
  });
}
