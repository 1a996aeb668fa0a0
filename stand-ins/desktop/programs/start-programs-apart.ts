/**
 * Starts short-lived programs from a small separate process. On Linux, starting a program first copies the calling
 * process. This would stall the large application for longer than a frame, whichever thread does it. A Mac has no such
 * delay.
 */
import childProcess, { type ChildProcess, type ExecFileOptions } from 'node:child_process';
import { syncBuiltinESMExports } from 'node:module';
import { Writable } from 'node:stream';
import { promisify } from 'node:util';
import type { Order, Outcome } from './starter';

class Starter {
  private process: ChildProcess | null = null;
  private readonly waiting = new Map<number, (outcome: Omit<Outcome, 'id'>) => void>();
  private lastId = 0;

  constructor(private readonly script: string) {}

  /**
   * Runs a program like the promise form of Node's `execFile`. Of the child process, only standard input is available.
   */
  execute = (file: string, args: readonly string[] = [], { signal, ...given }: ExecFileOptions = {}) => {
    const id = ++this.lastId;
    const abort = () => this.send({ id, kind: 'abort' });
    const ended = new Promise<Omit<Outcome, 'id' | 'failure'>>((resolve, reject) => {
      this.waiting.set(id, ({ failure, stdout, stderr }) => {
        this.waiting.delete(id);
        signal?.removeEventListener('abort', abort);
        if (failure) reject(Object.assign(new Error(failure.message), failure, { stdout, stderr }));
        else resolve({ stdout, stderr });
      });
    });
    this.process ??= this.open();
    this.send({ id, kind: 'run', file, args, options: { cwd: process.cwd(), env: { ...process.env }, ...given } });
    if (signal?.aborted) abort();
    signal?.addEventListener('abort', abort);
    const stdin = new Writable({
      write: (bytes, _encoding, done) => this.send({ id, kind: 'write', bytes }, done),
      final: (done) => this.send({ id, kind: 'end-input' }, done),
    });
    return Object.assign(ended, { child: { stdin } });
  };

  private send(order: Order, done: (error?: Error | null) => void = () => {}): void {
    if (this.process) this.process.send(order, done);
    else done();
  }

  private open(): ChildProcess {
    const lose = () => {
      if (this.process !== starter) return;
      this.process = null;
      const failure = { name: 'Error', message: 'The process that runs programs has ended.' };
      for (const settle of this.waiting.values()) settle({ failure, stdout: '', stderr: '' });
    };
    const starter = childProcess
      .fork(this.script, { execArgv: [], stdio: 'ignore', serialization: 'advanced' })
      .on('message', (outcome: Outcome) => this.waiting.get(outcome.id)?.(outcome))
      .on('disconnect', lose)
      .on('error', lose);
    return starter;
  }
}

export function startProgramsApart(starterScript: string): void {
  const { execFile } = childProcess;
  const withCallback = (...args: Parameters<typeof execFile>) => execFile(...args);
  const replacement = Object.assign(withCallback, { [promisify.custom]: new Starter(starterScript).execute });
  Object.assign(childProcess, { execFile: replacement });
  syncBuiltinESMExports();
}
