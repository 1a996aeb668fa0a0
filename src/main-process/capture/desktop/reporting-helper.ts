import type { ChildProcessWithoutNullStreams } from 'node:child_process';
import { isJsonObject } from '#contracts/base/json';
import { isMac } from '../../platform';
import { type HelperName, hasHelper, spawnHelper } from '../../programs/helper-programs';
import { readJsonLines } from '../../programs/json-lines';
import { endHelper } from './end-helper';

/** Runs a native helper that prints JSON reports, at most one process at a time. */
export class ReportingHelper {
  readonly #name: HelperName;
  readonly #logLabel: string;
  #program: ChildProcessWithoutNullStreams | null = null;

  constructor(name: HelperName, logLabel: string) {
    this.#name = name;
    this.#logLabel = logLabel;
  }

  /** Starts the native helper. Does nothing if the helper isn't available on this machine. */
  start(receive: (report: Record<string, unknown>) => void): void {
    if (this.#program || !isMac() || !hasHelper(this.#name)) return;
    const program = spawnHelper(this.#name, [], this.#logLabel);
    this.#program = program;
    readJsonLines(program.stdout, (report) => {
      // Ignores reports of a native helper that was stopped, which may still have output in its pipe.
      if (this.#program === program && isJsonObject(report)) receive(report);
    });
    program.once('close', () => {
      if (this.#program === program) this.#program = null;
    });
  }

  stop(): void {
    if (this.#program) endHelper(this.#program, 'stop');
    this.#program = null;
  }
}
