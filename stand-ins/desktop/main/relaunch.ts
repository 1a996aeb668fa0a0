import { spawn } from 'node:child_process';
import { runtime } from '../runtime';

let isAsked = false;

/** Starts the application anew once this process ends. */
export function relaunch({ args }: { args?: string[] } = {}): void {
  if (isAsked) return;
  isAsked = true;
  const { runtimeArguments, applicationFolder } = runtime();
  const applicationArguments = args ?? process.argv.slice(runtime().isPackaged ? 1 : 2);
  process.on('exit', () => {
    spawn(process.execPath, [...runtimeArguments, applicationFolder, ...applicationArguments], {
      stdio: 'inherit',
      detached: true,
    }).unref();
  });
}
