import { logMainError } from './error-log';

/** Keeps the main process alive after an error that nothing else caught, and leaves a trace of it. */
export function installLastResortErrorHandlers(): void {
  // Once the launching process has closed its pipe, every console line fails. Unheard, that failure is one more
  // uncaught error, which writes a line, which fails.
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
