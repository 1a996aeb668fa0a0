/** A small process that only runs programs for the application. It ends with the application. */
import { type ExecFileException, type ExecFileOptions, execFile } from 'node:child_process';

export type Order = { id: number } & (
  | { kind: 'run'; file: string; args: readonly string[]; options: ExecFileOptions }
  | { kind: 'write'; bytes: Uint8Array }
  | { kind: 'end-input' | 'abort' }
);

export interface Outcome {
  id: number;
  stdout: string | Buffer;
  stderr: string | Buffer;
  /** A plain record, because an error loses its code when it is sent. */
  failure: Pick<ExecFileException, 'name' | 'message' | 'code' | 'killed' | 'signal'> | null;
}

const running = new Map<number, { input: NodeJS.WritableStream | null; abort: AbortController }>();

function run({ id, file, args, options }: Order & { kind: 'run' }): void {
  const report = (error: ExecFileException | null, stdout: string | Buffer = '', stderr: string | Buffer = '') => {
    running.delete(id);
    const failure = error && { ...error, name: error.name, message: error.message };
    process.send!({ id, stdout, stderr, failure } satisfies Outcome);
  };
  const abort = new AbortController();
  try {
    const { stdin } = execFile(file, args, { ...options, signal: abort.signal }, report);
    running.set(id, { input: stdin?.on('error', () => {}) ?? null, abort });
  } catch (error) {
    report(error as ExecFileException);
  }
}

process.on('message', (order: Order) => {
  const program = running.get(order.id);
  if (order.kind === 'run') run(order);
  else if (order.kind === 'write') program?.input?.write(order.bytes);
  else if (order.kind === 'end-input') program?.input?.end();
  else program?.abort.abort();
});
process.on('disconnect', () => process.exit());
// Ignores Ctrl-C, which reaches every process in the terminal, because the application decides whether it quits.
process.on('SIGINT', () => {});
