import { logMainError } from './error-log';

/** Logs uncaught errors and keeps the main process running. */
export function installLastResortErrorHandlers(): void {
  // If the process that reads the console has ended, writing fails. Without a listener, that error would be logged to
  // the console, which fails again.
  for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {});

  process.on('uncaughtException', (error) => {
    console.error('[main] uncaughtException:', error);
    logMainError('main.uncaughtException', error);
  });
  process.on('unhandledRejection', (reason) => {
    console.error('[main] unhandledRejection:', reason);
    logMainError('main.unhandledRejection', reason);
  });
}
