import { type SpawnSyncOptions, spawnSync } from 'node:child_process';
import { tiedToThisProcess } from '../start-program';

/** Largest output of a program: enough for a picture of the largest screens. */
const LONGEST_OUTPUT_BYTES = 1024 ** 3;

/**
 * Runs a program to its end and returns its output. The program ends with this process, even if this process is killed.
 */
export function runProgram(command: string, args: readonly string[], options: SpawnSyncOptions = {}): Buffer {
  const { status, signal, error, stdout, stderr } = spawnSync(...tiedToThisProcess(command, args), {
    maxBuffer: LONGEST_OUTPUT_BYTES,
    ...options,
    encoding: 'buffer',
  });
  if (error) throw error;
  if (status !== 0) throw new Error(String(stderr).trim() || `${command} ended with ${signal ?? `status ${status}`}.`);
  return stdout;
}

/** Runs a command-line tool. Its result is printed; an error is printed as its message, with exit status 1. */
export async function runCommand(command: (args: string[]) => unknown): Promise<void> {
  try {
    const output = await command(process.argv.slice(2));
    if (output !== undefined) process.stdout.write(typeof output === 'string' ? output : `${JSON.stringify(output)}\n`);
  } catch (error) {
    process.stderr.write(`${(error as Error).message}\n`);
    process.exitCode = 1;
  }
}
