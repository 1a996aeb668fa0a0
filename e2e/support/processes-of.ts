import { readdirSync, readFileSync } from 'node:fs';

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

/** The running processes that were started with this folder in their environment or their arguments. */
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

/** Ends them as nothing can prevent. Those that have ended by themselves meanwhile are no fault. */
export function killAll(processes: FoundProcess[]): void {
  for (const { pid } of processes) {
    try {
      process.kill(pid, 'SIGKILL');
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'ESRCH') throw error;
    }
  }
}
