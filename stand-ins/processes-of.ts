import { readdirSync, readFileSync, rmSync } from 'node:fs';
import { until } from './desktop/remote/deadline';

export interface FoundProcess {
  pid: number;
  command: string;
}

const readText = (file: string) => {
  try {
    return readFileSync(file, 'utf8').replaceAll('\0', ' ').trim();
  } catch {
    return '';
  }
};

/** Finds running processes with this folder in their environment or arguments. */
export function processesOf(folder: string): FoundProcess[] {
  return readdirSync('/proc')
    .filter((name) => /^\d+$/.test(name) && Number(name) !== process.pid)
    .map((pid) => ({
      pid: Number(pid),
      command: readText(`/proc/${pid}/cmdline`),
      environ: readText(`/proc/${pid}/environ`),
    }))
    .filter(({ command, environ }) => command.includes(folder) || environ.includes(folder))
    .map(({ pid, command }) => ({ pid, command: command.slice(0, 200) }));
}

/** Kills the processes. Those that have already ended are ignored. */
export function killAll(processes: FoundProcess[]): void {
  for (const { pid } of processes) {
    try {
      process.kill(pid, 'SIGKILL');
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'ESRCH') throw error;
    }
  }
}

/**
 * Deletes a folder together with the processes that have it in their environment or arguments. They are killed before
 * each try, because one that was just starting may have been missed and would continue to write files.
 */
export async function deleteWithProcesses(folder: string): Promise<void> {
  await until('the folder to be deleted', () => {
    killAll(processesOf(folder));
    rmSync(folder, { recursive: true, force: true });
    return true;
  });
}
