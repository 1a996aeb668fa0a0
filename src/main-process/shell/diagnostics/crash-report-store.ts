/*
 * Keeps at most one crash report on disk, as a gzip package with a metadata file beside it, for 24
 * hours or until it is saved or dismissed. A third file marks whether the run ended cleanly:
 * `initialize` reads the marker of the previous run, creates a report if needed, and then writes
 * its own. Changes of the report files wait in one queue, while `getStatus` answers at once from
 * memory. Each change of the pending report goes through `setPending`, which also renews the
 * expiry timer and calls the listeners.
 */
import { randomUUID } from 'node:crypto';
import { lstat, mkdir, readFile, rm } from 'node:fs/promises';
import path from 'node:path';
import { app } from 'electron';
import type { CrashReportStatus } from '#contracts/application/diagnostics';
import { isJsonObject } from '#contracts/base/json';
import { writeFileAtomic, writeFileAtomicSync } from '../files/write-file-atomic';
import { readCrashDump } from './crash-dump';
import { buildCrashReportPackage, type CrashContext, MAX_CRASH_REPORT_BYTES } from './crash-report-package';

const CRASH_REPORT_RETENTION_MS = 24 * 60 * 60 * 1000;
/**
 * Node.js runs a timer with a longer delay after 1 ms. A report with an expiry date more than
 * about 24.8 days ahead would then be deleted at once.
 */
const MAX_TIMER_DELAY_MS = 2 ** 31 - 1;
/** Longest time between a page's crash dump and its report. */
const DUMP_TIME_TOLERANCE_MS = 5 * 60 * 1000;

interface CrashReportMetadata {
  id: string;
  createdAtIso: string;
  expiresAtIso: string;
  crashKind: CrashContext['crashKind'];
  /** Size of the crash report in bytes. */
  bytes: number;
}

/**
 * Looks up the folder on each call, so the paths follow a userData path that is set after this
 * module has loaded.
 */
const inFolder = (name: string) => path.join(app.getPath('userData'), 'crash-reports', 'v1', name);
const runMarkerPath = () => inFolder('run.json');
const packagePath = () => inFolder('pending.json.gz');
const metadataPath = () => inFolder('pending.json');

const runMarker = (cleanExit: boolean) =>
  `${JSON.stringify({ startedAtIso: new Date().toISOString(), cleanExit, appVersion: app.getVersion() || 'unknown' })}\n`;

/**
 * Returns null for a file that is missing, unreadable, no valid JSON or no JSON object, so callers
 * handle all of these as no record.
 */
async function readRecord(filePath: string): Promise<Record<string, unknown> | null> {
  try {
    const record = JSON.parse(await readFile(filePath, 'utf8'));
    return isJsonObject(record) ? record : null;
  } catch {
    return null;
  }
}

function isMetadata(record: Record<string, unknown> | null): record is CrashReportMetadata & Record<string, unknown> {
  if (!record) return false;
  const { id, createdAtIso, expiresAtIso, crashKind, bytes } = record;
  return (
    [id, createdAtIso, expiresAtIso].every((text) => typeof text === 'string') &&
    (crashKind === 'main' || crashKind === 'renderer') &&
    typeof bytes === 'number' &&
    bytes > 0 &&
    bytes <= MAX_CRASH_REPORT_BYTES
  );
}

/**
 * The comparison is negated so that an invalid date, which parses to NaN, counts as expired. A
 * report also expires at the exact moment of its date.
 */
const hasExpired = ({ expiresAtIso }: CrashReportMetadata, now: number) => !(Date.parse(expiresAtIso) > now);

/** Stores the pending crash report, and whether the previous run ended cleanly. */
export class CrashReportStore {
  private pending: CrashReportMetadata | null = null;
  private expiryTimer: NodeJS.Timeout | undefined;
  private readonly listeners = new Set<() => void>();
  /** Changes the files of crash reports one after another, since two editors can crash at the same moment. */
  private lastChange: Promise<unknown> = Promise.resolve();

  /** Creates a report if the previous run didn't end cleanly, and marks this run as active. */
  initialize(buildMainCrashContext: () => Promise<Omit<CrashContext, 'crashKind'>>): Promise<void> {
    return this.inTurn(async () => {
      await mkdir(path.dirname(runMarkerPath()), { recursive: true });
      const previousRun = await readRecord(runMarkerPath());
      // Restores the waiting report before a new one is built. If building fails, the earlier
      // report is still offered.
      await this.restorePending();
      try {
        // Only an explicit `false` counts as a crash. On the first start, or with a damaged
        // marker, no report is created.
        if (previousRun?.cleanExit === false) {
          const context: CrashContext = { ...(await buildMainCrashContext()), crashKind: 'main' };
          await this.replacePending(context, Date.parse(String(previousRun.startedAtIso)));
        }
      } finally {
        // Runs even if the report fails, so that a crash of this run is still noticed at the next
        // start. The failure itself still reaches the caller.
        await writeFileAtomic(runMarkerPath(), runMarker(false));
      }
    });
  }

  /** Marks this run as ended. Called last in a clean quit. */
  markCleanExitSync(): void {
    // Must finish before the process ends, hence synchronous. This also overwrites the start time,
    // which is only read after an unclean end.
    writeFileAtomicSync(runMarkerPath(), runMarker(true));
  }

  getStatus(now = Date.now()): CrashReportStatus {
    if (!this.pending || hasExpired(this.pending, now)) return { available: false };
    const { createdAtIso, expiresAtIso } = this.pending;
    return { available: true, createdAtIso, expiresAtIso };
  }

  /** Creates a crash report, which replaces the pending one. */
  create(context: CrashContext): Promise<void> {
    // Taken before the call joins the queue, so that waiting doesn't move the limit. A call at
    // 12:00 accepts dumps from 11:55 on, even if its turn comes later.
    const crashedSinceMs = Date.now() - DUMP_TIME_TOLERANCE_MS;
    return this.inTurn(() => this.replacePending(context, crashedSinceMs));
  }

  /** Saves the crash report to a file that the user has chosen. The report is then no longer pending. */
  saveCopy(destination: string): Promise<void> {
    return this.inTurn(async () => {
      const report = await this.readPendingPackage();
      if (!report) throw new Error('No crash report is available.');
      // Writes the copy before deleting the report, so a failed write leaves the report pending.
      await writeFileAtomic(destination, report.data);
      await this.remove(report.metadata.id);
    });
  }

  /** Deletes the pending crash report, but not one that is still being created. */
  async dismiss(): Promise<void> {
    // Notes the id before waiting. If another report has replaced this one by then, `remove` finds
    // a different id and does nothing.
    const id = this.pending?.id;
    if (id) await this.inTurn(() => this.remove(id));
  }

  /** Calls the listener after every change of the crash report. Returns a function that stops this. */
  subscribe(listener: () => void): () => void {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }

  /**
   * A change must not wait for another call of `inTurn`, because that call would wait for the
   * change itself to end. This is why `saveCopy` calls `remove` and not `dismiss`.
   */
  private inTurn<Result>(change: () => Promise<Result>): Promise<Result> {
    const result = this.lastChange.then(change);
    // The caller gets the failure through `result`, but the queue drops it. Otherwise one failed
    // change would keep all later ones from running.
    this.lastChange = result.catch(() => {});
    return result;
  }

  private async restorePending(): Promise<void> {
    const metadata = await readRecord(metadataPath());
    const packageFile = await lstat(packagePath()).catch(() => null);
    const hasPackage = packageFile?.isFile() && packageFile.size > 0;
    if (isMetadata(metadata) && hasPackage && !hasExpired(metadata, Date.now())) {
      this.setPending(metadata);
    } else {
      await this.deletePendingFiles();
    }
  }

  private async replacePending(context: CrashContext, crashedSinceMs: number): Promise<void> {
    const id = randomUUID();
    const createdAtIso = new Date().toISOString();
    const data = await buildCrashReportPackage(id, createdAtIso, context, await readCrashDump(crashedSinceMs));
    const metadata: CrashReportMetadata = {
      id,
      createdAtIso,
      expiresAtIso: new Date(Date.now() + CRASH_REPORT_RETENTION_MS).toISOString(),
      crashKind: context.crashKind,
      bytes: data.length,
    };
    await writeFileAtomic(packagePath(), data);
    await writeFileAtomic(metadataPath(), `${JSON.stringify(metadata)}\n`);
    // Comes after both writes, so listeners never hear of a report whose files aren't written yet.
    this.setPending(metadata);
  }

  private async readPendingPackage(): Promise<{ data: Buffer; metadata: CrashReportMetadata } | null> {
    const metadata = this.pending;
    if (!metadata || !this.getStatus().available) return null;
    const data = await readFile(packagePath()).catch(() => null);
    if (data && data.length <= MAX_CRASH_REPORT_BYTES) return { data, metadata };
    // A package that can't be read or is too large is given up, and `saveCopy` then reports that
    // there is none.
    await this.remove(metadata.id);
    return null;
  }

  private async remove(id: string): Promise<void> {
    if (this.pending?.id !== id) return;
    await this.deletePendingFiles();
    this.setPending(null);
  }

  private async deletePendingFiles(): Promise<void> {
    for (const filePath of [packagePath(), metadataPath()]) await rm(filePath, { force: true }).catch(() => {});
  }

  private setPending(metadata: CrashReportMetadata | null): void {
    this.pending = metadata;
    clearTimeout(this.expiryTimer);
    if (metadata) {
      const delayMs = Date.parse(metadata.expiresAtIso) - Date.now();
      // Expiry goes through `dismiss` and so through the queue. The timer doesn't keep the process
      // alive.
      this.expiryTimer = setTimeout(() => this.dismiss(), Math.min(Math.max(delayMs, 1), MAX_TIMER_DELAY_MS)).unref();
    }
    for (const listener of this.listeners) listener();
  }
}
