import { type StdioOptions, spawn } from 'node:child_process';
import { runtime } from '../runtime';

/**
 * Passes the lifeline on to the new launch: a pipe whose end tells the application that its starter has ended. Standard
 * input can't serve as the lifeline, because the starter closes it with the first launch.
 */
const inheritedFiles = (lifeline: number | null): StdioOptions => [
  'inherit',
  'inherit',
  'inherit',
  ...Array.from({ length: Math.max(0, (lifeline ?? 0) - 2) }, (_none, index) =>
    index + 3 === lifeline ? lifeline : ('ignore' as const),
  ),
];

let isAsked = false;

/** Starts the application again when this process ends. */
export function relaunch({ args }: { args?: string[] } = {}): void {
  if (isAsked) return;
  isAsked = true;
  const { runtimeArguments, applicationFolder, lifeline } = runtime();
  const applicationArguments = args ?? process.argv.slice(runtime().isPackaged ? 1 : 2);
  process.on('exit', () => {
    spawn(process.execPath, [...runtimeArguments, applicationFolder, ...applicationArguments], {
      stdio: inheritedFiles(lifeline),
      detached: true,
    }).unref();
  });
}
