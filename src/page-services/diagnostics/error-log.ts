/*
 * Turns whatever was thrown into a record for the main process, and prints the original value to
 * the console first, so it shows even if the bridge offers no reportError.
 */
import type { ErrorLogRecord } from '#contracts/application/diagnostics';
import { offeredBridge } from '../page-bridge';

/** Writes an error to the console and to the application's error log. */
export function logError(scope: string, failure: unknown, extra?: string): void {
  const error = failure instanceof Error ? failure : undefined;
  const record: ErrorLogRecord = {
    scope,
    message: error ? error.message : String(failure),
    ...(error?.stack && { stack: error.stack }),
    ...(extra !== undefined && { extra }),
    at: Date.now(),
  };
  console.error(`[${scope}]`, failure, extra ?? '');
  // Swallows a failed report, since an unhandled rejection would come back here through the
  // window's listener.
  offeredBridge()
    .reportError?.(record)
    .catch(() => {});
}
