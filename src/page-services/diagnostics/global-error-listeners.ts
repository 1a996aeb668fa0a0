/*
 * Passes uncaught errors and unhandled rejections of the window to the error log and then to
 * analytics, which drops quick repeats that the log still gets.
 */
import { useEffect } from 'react';
import { trackErrorEvent } from './analytics';
import { logError } from './error-log';

function reportError({ error, message }: ErrorEvent): void {
  // Some error events carry no error object, so their message is reported as a string.
  const failure = error ?? message;
  logError('window.error', failure);
  trackErrorEvent('js_error', failure);
}

function reportRejection({ reason }: PromiseRejectionEvent): void {
  logError('window.unhandledrejection', reason);
  trackErrorEvent('unhandled_rejection', reason);
}

/** Logs and reports unhandled errors while it is mounted. Renders nothing. */
export function GlobalErrorListeners(): null {
  useEffect(() => {
    addEventListener('error', reportError);
    addEventListener('unhandledrejection', reportRejection);
    return () => {
      removeEventListener('error', reportError);
      removeEventListener('unhandledrejection', reportRejection);
    };
  }, []);
  return null;
}
