import os from 'node:os';
import { promisify } from 'node:util';
import { gzip } from 'node:zlib';
import { app } from 'electron';
import { isJsonObject } from '#contracts/base/json';
import type { EditorKind } from '#contracts/editing/editor-launch';
import { platform } from '../../platform';
import type { CrashDump } from './crash-dump';
import { replaceEmailAddresses } from './email-addresses';
import { replaceQuotedPaths } from './quoted-paths';

export const MAX_CRASH_REPORT_BYTES = 8 * 1024 * 1024;

const MAX_REASON_LENGTH = 120;
const MAX_TEXT_LENGTH = 240;
const MAX_RECORD_ENTRIES = 24;
const MAX_LIST_ITEMS = 100;
const MAX_DEPTH = 3;

export interface CrashContext {
  crashKind: 'main' | 'renderer';
  editorKind?: EditorKind;
  reason?: string;
  exitCode?: number;
  /** Memory figures in bytes. */
  memory?: Record<string, number>;
  gpu?: Record<string, string | number | boolean>;
  diagnostics?: unknown[];
}

const localPath = /(?:\/Users|\/home|\/Volumes|[A-Za-z]:\\)[^\s"']+/g;

/** Removes everything from a text that could identify the user. */
function clearedText(text: string, maxLength: number): string {
  const withoutPaths = replaceQuotedPaths(text, '<redacted-path>').replace(localPath, '<redacted-path>');
  return replaceEmailAddresses(withoutPaths, '<redacted-email>').slice(0, maxLength);
}

const finiteNumber = (value: unknown) => (Number.isFinite(value) ? (value as number) : null);

function clearedRecord(record: unknown, clear: (value: unknown) => unknown): Record<string, unknown> {
  if (!isJsonObject(record)) return {};
  const entries = Object.entries(record).slice(0, MAX_RECORD_ENTRIES);
  return Object.fromEntries(entries.map(([name, value]) => [name, clear(value)]));
}

function clearedValue(value: unknown, depth: number): unknown {
  if (depth > MAX_DEPTH) return null;
  if (typeof value === 'string') return clearedText(value, MAX_TEXT_LENGTH);
  if (typeof value === 'number') return finiteNumber(value);
  if (typeof value === 'boolean') return value;
  if (Array.isArray(value)) return value.slice(-MAX_LIST_ITEMS).map((item) => clearedValue(item, depth + 1));
  return isJsonObject(value) ? clearedRecord(value, (entry) => clearedValue(entry, depth + 1)) : null;
}

const clearedContext = ({ crashKind, editorKind, reason, exitCode, memory, gpu, diagnostics }: CrashContext) => ({
  crashKind,
  editorKind,
  reason: reason === undefined ? undefined : clearedText(reason, MAX_REASON_LENGTH),
  exitCode: finiteNumber(exitCode) ?? undefined,
  memory: clearedRecord(memory, finiteNumber),
  gpu: clearedRecord(gpu, (value) => (['string', 'number', 'boolean'].includes(typeof value) ? value : null)),
  diagnostics: diagnostics?.slice(-MAX_LIST_ITEMS).map((entry) => clearedValue(entry, 0)),
});

const compress = promisify(gzip);

/** Builds the report that the user can send: compressed JSON with as many details as the size limit allows. */
export async function buildCrashReportPackage(
  reportId: string,
  createdAtIso: string,
  context: CrashContext,
  minidump: CrashDump,
): Promise<Buffer> {
  const crash = clearedContext(context);
  const { crashKind, editorKind, reason, exitCode } = crash;
  const noDump: CrashDump = { included: false, omittedReason: 'package-budget' };
  const contents = [
    { crash, minidump },
    ...(minidump.included ? [{ crash, minidump: noDump }] : []),
    { crash: { crashKind, editorKind, reason, exitCode }, minidump: noDump },
  ];
  for (const content of contents) {
    const envelope = {
      schemaVersion: 1,
      reportId,
      createdAtIso,
      app: { version: app.getVersion() || 'unknown', runtimeVersion: process.versions.electron ?? 'unknown' },
      platform: { platform: platform(), release: os.release(), arch: process.arch },
      ...content,
    };
    const data = await compress(JSON.stringify(envelope), { level: 9 });
    if (data.length <= MAX_CRASH_REPORT_BYTES) return data;
  }
  throw new Error('Crash report exceeds the local package budget.');
}
