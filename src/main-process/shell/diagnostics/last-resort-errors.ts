import { logMainError } from './error-log';

/** Logs uncaught errors and keeps the main process running. */
export function installLastResortErrorHandlers(): void {
  // Ignores errors of the console. If the process that reads it has ended, writing fails, and without a listener, that
  // error would be logged to the console again.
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
