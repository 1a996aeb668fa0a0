import type { ChildProcessWithoutNullStreams } from 'node:child_process';

const GRACE_MS = 500;

/** Asks a helper process to exit, and kills it if it is still running after a short time. */
export function endHelper(helper: ChildProcessWithoutNullStreams, stopCommand: string): void {
  helper.stdin.write(`${stopCommand}\n`);
  setTimeout(() => helper.kill('SIGTERM'), GRACE_MS).unref();
}
