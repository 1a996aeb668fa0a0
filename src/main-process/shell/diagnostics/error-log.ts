import { appendFileSync, mkdirSync, renameSync, statSync } from 'node:fs';
import path from 'node:path';
import { inspect } from 'node:util';
import { app } from 'electron';
import type { ErrorLogRecord } from '#contracts/application/diagnostics';
import { registerIpc } from '../ipc/register-ipc';

const MAX_LOG_BYTES = 5 * 1024 * 1024;
const MAX_FIELD_LENGTH = 8000;

/**
 * Writes to the error log. Never throws, because the handlers of uncaught errors call it, and an error here would call
 * them again.
 */
function appendErrorLog(record: ErrorLogRecord): void {
  try {
    const logPath = path.join(app.getPath('logs'), 'app-errors.log');
    mkdirSync(path.dirname(logPath), { recursive: true });
    const size = statSync(logPath, { throwIfNoEntry: false })?.size ?? 0;
    if (size > MAX_LOG_BYTES) renameSync(logPath, `${logPath}.old`);
    const { scope, message, stack, extra, at } = record;
    appendFileSync(logPath, `${JSON.stringify({ scope, message, stack, extra, at })}\n`);
  } catch {
    // Ignores that the error log can't be written, because there is no other place to report that.
  }
}

const clippedText = (value: unknown): string | undefined => {
  if (typeof value !== 'string') return undefined;
  return value.length > MAX_FIELD_LENGTH ? `${value.slice(0, MAX_FIELD_LENGTH)}…` : value;
};

/** Reads an error record from a page, or returns null if it lacks a scope or message. */
export function normalizeErrorLogRecord(payload: unknown): ErrorLogRecord | null {
  if (typeof payload !== 'object' || payload === null) return null;
  const reported = payload as Record<string, unknown>;
  const scope = clippedText(reported.scope);
  const message = clippedText(reported.message);
  if (!scope || message === undefined) return null;
  const stack = clippedText(reported.stack);
  const extra = clippedText(reported.extra);
  return {
    scope,
    message,
    ...(stack !== undefined && { stack }),
    ...(extra !== undefined && { extra }),
    at: Number.isFinite(reported.at) ? (reported.at as number) : Date.now(),
  };
}

/** Converts any thrown value into text, even an object without `toString`. */
const textOf = (value: unknown): string => {
  try {
    return String(value);
  } catch {
    return inspect(value);
  }
};

export function logMainError(scope: string, error: unknown): void {
  if (error instanceof Error) {
    appendErrorLog({ scope, message: error.message, ...(error.stack && { stack: error.stack }), at: Date.now() });
  } else {
    appendErrorLog({ scope, message: textOf(error), at: Date.now() });
  }
}

/** Receives errors that pages report. */
export function registerErrorLogChannel(): void {
  registerIpc('log:report', (_event, payload) => {
    const record = normalizeErrorLogRecord(payload);
    if (record) appendErrorLog(record);
  });
}
