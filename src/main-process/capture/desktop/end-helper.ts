import type { ChildProcessWithoutNullStreams } from 'node:child_process';

const GRACE_MS = 500;

/** Asks a helper to end by its own command, and ends it when it takes too long. */
export function endHelper(helper: ChildProcessWithoutNullStreams, stopCommand: string): void {
  helper.stdin.write(`${stopCommand}\n`);
  setTimeout(() => helper.kill('SIGTERM'), GRACE_MS).unref();
}
