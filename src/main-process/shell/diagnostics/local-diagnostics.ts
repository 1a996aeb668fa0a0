import { appendFile, mkdir, readFile, rename, rm, stat } from 'node:fs/promises';
import path from 'node:path';
import { app } from 'electron';
import type { DiagnosticEntry } from '#contracts/application/diagnostics';

const MAX_LOG_BYTES = 1024 * 1024;
const MAX_RECENT_EVENTS = 100;

/** The latest diagnostic entries of this run, in case their file can't be written. */
let recentEntries: DiagnosticEntry[] = [];

/** Makes all access to the diagnostics files run one after another. */
let fileWork: Promise<unknown> = Promise.resolve();

const journalPaths = () => {
  const folder = path.join(app.getPath('userData'), 'logs');
  return {
    folder,
    live: path.join(folder, 'media-diagnostics.jsonl'),
    previous: path.join(folder, 'media-diagnostics.previous.jsonl'),
  };
};

async function writeEntry(entry: DiagnosticEntry): Promise<void> {
  const { folder, live, previous } = journalPaths();
  await mkdir(folder, { recursive: true });
  const line = `${JSON.stringify(entry)}\n`;
  const liveBytes = await stat(live).then(
    ({ size }) => size,
    () => 0,
  );
  if (liveBytes + Buffer.byteLength(line) > MAX_LOG_BYTES) {
    await rm(previous, { force: true }).catch(() => {});
    await rename(live, previous).catch(() => {});
  }
  await appendFile(live, line);
}

/**
 * Records an event of the media services for crash reports and performance diagnoses. Returns at once and never throws.
 */
export function appendLocalDiagnostic(category: string, event: string, details: Record<string, unknown> = {}): void {
  const entry = { atIso: new Date().toISOString(), category, event, details: { ...details } };
  recentEntries = [...recentEntries, entry].slice(-MAX_RECENT_EVENTS);
  fileWork = fileWork
    .then(() => writeEntry(entry))
    .catch((error) => console.warn('[diagnostics] Failed to append local diagnostics:', error));
}

function parseEntry(line: string): DiagnosticEntry | null {
  try {
    const entry = JSON.parse(line);
    return typeof entry?.atIso === 'string' && typeof entry.event === 'string' ? entry : null;
  } catch {
    return null;
  }
}

/**
 * Cached entries of each diagnostics file, valid until the file changes. A performance measurement requests them every
 * second.
 */
const parsedJournals = new Map<string, { version: string; entries: DiagnosticEntry[] }>();

async function readJournal(filePath: string): Promise<DiagnosticEntry[]> {
  try {
    const { size, mtimeMs } = await stat(filePath);
    const version = `${size} ${mtimeMs}`;
    const parsed = parsedJournals.get(filePath);
    if (parsed?.version === version) return parsed.entries;
    const lines = (await readFile(filePath, 'utf8')).split('\n');
    const entries = lines.map(parseEntry).filter((entry) => entry !== null);
    const recent = entries.slice(-MAX_RECENT_EVENTS);
    parsedJournals.set(filePath, { version, entries: recent });
    return recent;
  } catch {
    return [];
  }
}

/** Returns the latest diagnostic entries, including those of earlier runs, the oldest first. */
export async function getRecentLocalDiagnostics(): Promise<DiagnosticEntry[]> {
  const reading = fileWork.then(async () => {
    const { previous, live } = journalPaths();
    return [...(await readJournal(previous)), ...(await readJournal(live))].slice(-MAX_RECENT_EVENTS);
  });
  fileWork = reading;
  const written = await reading;
  const entries = written.length > 0 ? written : recentEntries;
  return entries.map((entry) => ({ ...entry, details: { ...entry.details } }));
}
