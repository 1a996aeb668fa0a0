/*
 * Starts a Node.js child process through a host script, which gets the module's path and
 * arguments, and passes its start, messages and end on as events. The process id is set on "spawn"
 * and cleared on "close", and without it kill returns false and sends no signal.
 */
import { type ChildProcess, fork } from 'node:child_process';
import { EventEmitter } from 'node:events';
import os from 'node:os';
import path from 'node:path';
import type { UtilityProcess as ElectronUtilityProcess } from 'electron';
import { tiedToThisProcess } from '../../start-program';
import { runtime } from '../runtime';
import { app } from './app';

/** A Node.js child process that ends with the application. */
class UtilityProcess extends EventEmitter implements Pick<ElectronUtilityProcess, 'pid' | 'kill'> {
  /** Process id, set between "spawn" and "exit". */
  pid: number | undefined;
  private readonly child: ChildProcess;

  constructor(modulePath: string, args: readonly string[]) {
    super();
    const host = path.join(path.dirname(runtime().runtimeArguments[0]!), 'programs/utility-host.js');
    const [execPath, execArgv] = tiedToThisProcess(process.execPath, []);
    this.child = fork(host, [modulePath, ...args], { execPath, execArgv: [...execArgv], serialization: 'advanced' })
      .on('spawn', () => {
        this.pid = this.child.pid;
        this.emit('spawn');
      })
      .on('message', (message) => this.emit('message', message))
      // Ignores the error, because "close" follows each error and is handled.
      .on('error', () => {})
      .on('close', (code, signal) => {
        // Cleared before "exit" is emitted, so that its listeners already see no id. If a signal
        // ended the child, code is null and the signal's number is told instead, such as 9 for
        // SIGKILL.
        this.pid = undefined;
        this.emit('exit', code ?? os.constants.signals[signal!]);
      });
  }

  postMessage(message: object): void {
    // Drops the message once the channel is closed, since sending would then fail.
    if (this.child.connected) this.child.send(message);
  }

  kill(): boolean {
    return this.pid !== undefined && this.child.kill();
  }
}

export const utilityProcess = {
  fork(modulePath: string, args: readonly string[] = []): UtilityProcess {
    if (!app.isReady()) throw new Error('utilityProcess cannot be created before app is ready.');
    return new UtilityProcess(modulePath, args);
  },
};
