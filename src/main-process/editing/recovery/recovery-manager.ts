import { randomUUID } from 'node:crypto';
import { rmSync } from 'node:fs';
import { mkdir, readdir, readFile, realpath, rm, stat } from 'node:fs/promises';
import path from 'node:path';
import type { EditorKind, RecoveryGeneration, RecoverySummary } from '#contracts/editing/editor-launch';
import { services } from '../../services';
import { getEditorRecoveryRoot } from '../../shell/files/managed-folders';
import { restoreSavedEdits, type SavedEdits } from '../capture-manifests';
import { isLumarekTemporaryPath, resolveEntry } from './owned-paths';
import { MANIFEST_FILE_NAME, RecoverySession } from './recovery-session';
import {
  describeCrash,
  estimateCrashTime,
  getOfferEnd,
  parseSessionManifest,
  RECOVERY_SCHEMA_VERSION,
  readOfferEnd,
  summarize,
  toIso,
} from './session-manifest';

const ACTIVE_LEASE_HEARTBEAT_MS = 5 * 60 * 1000;
const EVERYTHING = { recursive: true, force: true };

const DEFAULT_TITLES: Record<EditorKind, string> = { recording: 'Recording', capture: 'Capture' };

interface NewSession {
  kind: EditorKind;
  title: string;
  launchPayload: string;
  ownedPaths?: string[];
  borrowedPaths?: string[];
  ownEdits?: string[];
  isWaiting?: boolean;
}

async function findLastChange(files: readonly string[]): Promise<number> {
  const changesMs = files.map((file) =>
    stat(file).then(
      ({ mtimeMs }) => mtimeMs,
      () => 0,
    ),
  );
  return Math.max(0, ...(await Promise.all(changesMs)));
}

/** Data with which an editor continues unsaved work. */
export interface RecoveryLaunch {
  sessionId: string;
  kind: EditorKind;
  title: string;
  /** What to open, as JSON: the project that was last saved, or else the original recording. */
  launchPayload: string;
  originalLaunchPayload: string;
  checkpointJson: string | null;
  generation: RecoveryGeneration | null;
  fallback: 'checkpoint' | 'launch';
  ownEdits: string[] | null;
}

/** Only logs that unsaved work couldn't be written, since memory still has it and the user can go on on a full disk. */
const warnOfFailedWrite = (error: unknown) => console.warn('[editor-recovery] failed to write a session:', error);

/**
 * Returns the paths of all files that an editor plays, as text. Leaves out the original paths, whose files may be
 * replaced, renamed or deleted.
 */
function describePlayedMedia({ launchPayload, checkpointJson }: RecoveryLaunch): string {
  const { sourcePath: _source, ...launch } = JSON.parse(launchPayload);
  const checkpoint = JSON.parse(checkpointJson ?? '{}');
  return JSON.stringify([launch, { ...checkpoint, media: { ...checkpoint.media, originalPaths: null } }]);
}

const keepTemporaryPaths = (paths: string[]) => [...new Set(paths.filter(isLumarekTemporaryPath).map(resolveEntry))];

/** Stores the unsaved work of all open editors on disk. If an editor is lost, its work is offered for one day. */
export class EditorRecoveryManager {
  private readonly sessions = new Map<string, RecoverySession>();
  private readonly listeners = new Set<() => void>();
  /** Unsaved work that the user has chosen to continue. It isn't offered again while its editor opens. */
  private readonly suppressed = new Set<string>();
  /** Files that belonged to closed editors and are being deleted, or will be. */
  private readonly deletions = new Map<RecoverySession, readonly string[]>();
  /** Timers that end the offers of lost work after a day. They aren't affected by changes of the system clock. */
  private readonly expiryTimers = new Map<string, NodeJS.Timeout>();
  /** Lost work of an earlier run that the dock hasn't offered yet. */
  private readonly unseen = new Set<RecoverySession>();
  private heartbeat: NodeJS.Timeout | undefined;

  constructor(private readonly customRoot?: string) {}

  get rootPath(): string {
    return this.customRoot ?? getEditorRecoveryRoot();
  }

  async initialize(): Promise<void> {
    const nowMs = Date.now();
    await mkdir(this.rootPath, { recursive: true }).catch(warnOfFailedWrite);
    const entries = await readdir(this.rootPath, { withFileTypes: true }).catch(() => []);
    for (const entry of entries) if (entry.isDirectory()) await this.load(entry.name, nowMs);
    // Deletes discarded sessions only after all sessions have been read, since others may need the same files.
    await Promise.all(this.withStatus('discarded').map(({ manifest }) => this.discard(manifest.sessionId)));
    const lost = this.withStatus('recoverable');
    for (const session of lost) if (session.manifest.expiresAtIso === null) this.unseen.add(session);
    await Promise.all(lost.map((session) => this.limitOffer(session, nowMs)));
    this.heartbeat ??= setInterval(() => {
      for (const session of this.withStatus('active')) {
        session.update({ updatedAtIso: toIso(Date.now()) }).catch(warnOfFailedWrite);
      }
    }, ACTIVE_LEASE_HEARTBEAT_MS).unref();
  }

  subscribe(listener: () => void): () => void {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }

  /** Starts the one-day limit for the unsaved work that the dock offers now. */
  startOffer(): void {
    const session = this.sessions.get(this.getLatestSummary()?.sessionId ?? '');
    if (!session || !this.unseen.delete(session)) return;
    const nowMs = Date.now();
    session.update({ expiresAtIso: getOfferEnd(nowMs) }).catch(warnOfFailedWrite);
    void this.limitOffer(session, nowMs);
  }

  /**
   * Starts to keep the unsaved work of a new editor. If the disk is full, the work is only in memory until the next
   * attempt to store it.
   */
  async createSession(details: NewSession): Promise<string> {
    const session = this.makeSession(details);
    const { sessionId } = session.manifest;
    this.sessions.set(sessionId, session);
    await session.update().catch(warnOfFailedWrite);
    this.notify();
    return sessionId;
  }

  /** Offers unsaved work that no editor has open. Throws if the work can't be stored. */
  async offer(details: NewSession): Promise<void> {
    const session = this.makeSession(details);
    await session.update({ ...describeCrash(Date.now()), isWaiting: true });
    this.sessions.set(session.manifest.sessionId, session);
    this.notify();
  }

  untilStored = async (sessionId: string): Promise<void> => this.sessions.get(sessionId)?.stored;

  async activate(sessionId: string): Promise<boolean> {
    const session = this.sessions.get(sessionId);
    if (!session) return false;
    clearTimeout(this.expiryTimers.get(sessionId));
    await session
      .update({
        status: 'active',
        crashedAtIso: null,
        expiresAtIso: null,
        updatedAtIso: toIso(Date.now()),
      })
      .catch(warnOfFailedWrite);
    this.suppressed.delete(sessionId);
    this.notify();
    return true;
  }

  async writeCheckpoint(sessionId: string, checkpointJson: string): Promise<{ changed: boolean }> {
    return this.find(sessionId).writeCheckpoint(checkpointJson);
  }

  async writeSidecar(sessionId: string, data: Uint8Array, extension: string): Promise<{ filePath: string | null }> {
    return this.find(sessionId).writeSidecar(data, extension);
  }

  beginPage(sessionId: string): void {
    this.sessions.get(sessionId)?.beginPage();
  }

  /** Offers a recovery session to the user. Its status changes immediately, so that a following quit keeps it. */
  async markRecoverable(sessionId: string): Promise<RecoverySummary | null> {
    const session = this.sessions.get(sessionId);
    if (!session) return null;
    const nowMs = Date.now();
    this.unseen.delete(session);
    await session.update({ ...describeCrash(nowMs), updatedAtIso: toIso(nowMs) }).catch(warnOfFailedWrite);
    this.notify();
    return summarize(session.manifest, nowMs);
  }

  /** Offers the recording of an editor that the user had closed, but that a quit has ended before its export began. */
  markWaiting(sessionId: string): Promise<unknown> {
    this.sessions.get(sessionId)?.markWaitingSync();
    return this.markRecoverable(sessionId);
  }

  markAllActiveRecoverable(): void {
    for (const { manifest } of this.withStatus('active')) void this.markRecoverable(manifest.sessionId);
  }

  /** Changes what is opened when the unsaved work is continued, and the title under which the work is offered. */
  async rebase(sessionId: string, savedLaunchPayload: string, title?: string): Promise<void> {
    const changes = { savedLaunchPayload, updatedAtIso: toIso(Date.now()), ...(title && { title }) };
    await this.sessions.get(sessionId)?.update(changes);
  }

  async markGenerationFailed(sessionId: string, generation: RecoveryGeneration | null): Promise<void> {
    const session = this.sessions.get(sessionId);
    if (!session || !generation || session.manifest.failedGenerations.includes(generation)) return;
    const failedGenerations = [...session.manifest.failedGenerations, generation];
    await session.update({ failedGenerations }).catch(warnOfFailedWrite);
  }

  getLeasedPaths(): Set<string> {
    const sessions = [...this.withStatus('active'), ...this.withStatus('recoverable')];
    const leasedPaths = sessions.flatMap(({ manifest }) => [...manifest.ownedPaths, ...manifest.borrowedPaths]);
    return new Set([...leasedPaths, ...[...this.deletions.values()].flat()]);
  }

  /**
   * Returns whether an open or lost editor uses a file or folder. Searches everything that is stored about their work.
   */
  async findUseOfPath(entryPath: string, exceptSessionId?: string): Promise<'open' | 'recoverable' | null> {
    const spellings = [entryPath, await realpath(entryPath).catch(() => entryPath)];
    const mentions = spellings.flatMap((each) => [JSON.stringify(each), JSON.stringify(each + path.sep).slice(0, -1)]);
    for (const { manifest } of [...this.withStatus('active'), ...this.withStatus('recoverable')]) {
      if (manifest.sessionId === exceptSessionId) continue;
      const launch = await this.readLaunch(manifest.sessionId);
      const text = launch ? describePlayedMedia(launch) : '';
      if (mentions.some((mention) => text.includes(mention)))
        return manifest.status === 'active' ? 'open' : 'recoverable';
    }
    return null;
  }

  getLatestSummary(): RecoverySummary | null {
    return this.summarizeLost().find(({ sessionId }) => !this.suppressed.has(sessionId)) ?? null;
  }

  /** Lists unsaved work of lost editors, latest first, including work whose editor is just opening. */
  listRecoverable(kind: EditorKind): string[] {
    return this.summarizeLost().flatMap((summary) => (summary.kind === kind ? [summary.sessionId] : []));
  }

  suppress(sessionId: string): void {
    this.suppressed.add(sessionId);
    this.notify();
  }

  unsuppress(sessionId: string): void {
    if (this.suppressed.delete(sessionId)) this.notify();
  }

  /** Returns unsaved work of a lost editor, by default the latest, or null if it isn't offered to the user. */
  async openLatest(sessionId = this.getLatestSummary()?.sessionId): Promise<RecoveryLaunch | null> {
    const session = sessionId === undefined ? undefined : this.sessions.get(sessionId);
    return session?.manifest.status === 'recoverable' ? this.readLaunch(session.manifest.sessionId) : null;
  }

  /** Returns what would be opened now to continue this unsaved work, or null if the id is unknown. */
  getLaunchPayload(sessionId: string): string | null {
    const manifest = this.sessions.get(sessionId)?.manifest;
    return manifest?.savedLaunchPayload ?? manifest?.launchPayload ?? null;
  }

  /** Returns everything that is stored about this unsaved work, whether its editor is open or lost. */
  async readLaunch(sessionId: string): Promise<RecoveryLaunch | null> {
    const session = this.sessions.get(sessionId);
    if (!session) return null;
    const checkpoint = await session.readCheckpoint();
    const { kind, title, launchPayload, savedLaunchPayload, originalLaunchPayload, ownEdits } = session.manifest;
    return {
      sessionId,
      kind,
      title,
      launchPayload: savedLaunchPayload ?? launchPayload,
      originalLaunchPayload,
      ...(checkpoint ?? { checkpointJson: null, generation: null }),
      fallback: checkpoint ? 'checkpoint' : 'launch',
      ownEdits,
    };
  }

  /**
   * Stores the edits that are restored if the user discards this unsaved work. Deletes older ones, which would
   * otherwise undo newer work.
   */
  async keepSavedEdits(sessionId: string, edits: SavedEdits, areNew: boolean): Promise<void> {
    const session = this.sessions.get(sessionId);
    const others = [...this.sessions.values()].filter((other) => other !== session);
    await Promise.all([
      session?.keepSavedEdits(edits, areNew),
      ...others.map((other) => other.forgetSavedEdits(edits.manifestPath)),
    ]).catch(warnOfFailedWrite);
  }

  readSavedEdits = async (sessionId: string): Promise<SavedEdits[]> =>
    (await this.sessions.get(sessionId)?.readSavedEdits()) ?? [];

  getOwnEdits = (sessionId: string): readonly string[] | null =>
    this.sessions.get(sessionId)?.manifest.ownEdits ?? null;

  async keepOwnEdits(sessionId: string, ownEdits: string[]): Promise<void> {
    await this.sessions.get(sessionId)?.update({ ownEdits }).catch(warnOfFailedWrite);
  }

  /** Discards unsaved work, and restores the last saved edits, which the editor's autosave has overwritten. */
  async discardAndRestoreEdits(sessionId: string): Promise<void> {
    try {
      const ownEdits = this.getOwnEdits(sessionId);
      const savedEdits = await this.readSavedEdits(sessionId);
      await Promise.all(savedEdits.map((edits) => restoreSavedEdits(edits, ownEdits)));
    } catch (error) {
      console.warn('[editor-recovery] failed to bring the saved edits back:', error);
    }
    await this.discard(sessionId);
  }

  async discard(sessionId: string): Promise<void> {
    const session = this.sessions.get(sessionId);
    if (!session) return;
    const deleting = this.deletePaths(session, this.remove(session));
    this.notify();
    await deleting;
  }

  /**
   * Discards the unsaved work of a closed editor, unless the work was offered for recovery in the meantime, as by a
   * forced sign-out.
   */
  async closeClean(sessionId: string): Promise<void> {
    if (this.sessions.get(sessionId)?.manifest.status === 'active') await this.discard(sessionId);
  }

  /**
   * Deletes the files of closed editors now, because the application is ending. Keeps the work of an editor that was
   * still opening: nobody has agreed to lose it, so the next start offers it.
   */
  closeAllActiveCleanlySync(): void {
    // Deletes only files that nothing needs any more. The quit also ends exports and shares, whose recordings are
    // offered again at the next start.
    const unneeded = [...this.deletions].filter(([{ manifest }]) => manifest.status === 'discarded');
    for (const ownedPath of unneeded.flatMap(([, paths]) => paths)) {
      try {
        rmSync(ownedPath, EVERYTHING);
      } catch {
        // Ignores that a file couldn't be deleted, because a later clean-up deletes it.
      }
    }
  }

  private async load(sessionId: string, nowMs: number): Promise<void> {
    const folder = path.join(this.rootPath, sessionId);
    const manifest = parseSessionManifest(
      await readFile(path.join(folder, MANIFEST_FILE_NAME), 'utf8').catch(() => ''),
    );
    if (manifest?.sessionId !== sessionId) return rm(folder, EVERYTHING).catch(() => {});
    const session = new RecoverySession(folder, {
      ...manifest,
      ownedPaths: keepTemporaryPaths(manifest.ownedPaths),
      // Null, because a crash may have happened after the unsaved work was written but before its hash was.
      checkpointHash: null,
    });
    this.sessions.set(sessionId, session);
    if (manifest.status === 'active') {
      await session.update(describeCrash(estimateCrashTime(manifest, nowMs))).catch(warnOfFailedWrite);
    } else if (manifest.status === 'recoverable') {
      const expiresAtIso = readOfferEnd(manifest, await findLastChange(manifest.ownedPaths), nowMs);
      if (expiresAtIso !== manifest.expiresAtIso) await session.update({ expiresAtIso }).catch(warnOfFailedWrite);
    }
  }

  private makeSession({
    kind,
    title,
    launchPayload,
    ownedPaths = [],
    borrowedPaths = [],
    ownEdits = [],
    isWaiting = false,
  }: NewSession): RecoverySession {
    const sessionId = randomUUID();
    const nowIso = toIso(Date.now());
    return new RecoverySession(path.join(this.rootPath, sessionId), {
      schemaVersion: RECOVERY_SCHEMA_VERSION,
      sessionId,
      kind,
      title: title.trim() || DEFAULT_TITLES[kind],
      status: 'active',
      createdAtIso: nowIso,
      updatedAtIso: nowIso,
      crashedAtIso: null,
      expiresAtIso: null,
      launchPayload,
      originalLaunchPayload: launchPayload,
      savedLaunchPayload: null,
      checkpointHash: null,
      failedGenerations: [],
      ownedPaths: keepTemporaryPaths(ownedPaths),
      borrowedPaths: borrowedPaths.map(resolveEntry),
      ownEdits,
      isWaiting,
    });
  }

  private summarizeLost(): RecoverySummary[] {
    return this.withStatus('recoverable')
      .map(({ manifest }) => summarize(manifest, Date.now()))
      .sort((one, other) => Date.parse(other.crashedAtIso) - Date.parse(one.crashedAtIso));
  }

  private withStatus(status: RecoverySession['manifest']['status']): RecoverySession[] {
    return [...this.sessions.values()].filter(({ manifest }) => manifest.status === status);
  }

  /** Returns stored unsaved work by its id, whether its editor is open or lost. */
  private find(sessionId: string): RecoverySession {
    const session = this.sessions.get(sessionId);
    if (!session) throw new Error('Recovery session is not active.');
    return session;
  }

  /**
   * Deletes stored unsaved work, and returns its temporary files that nothing else needs. Keeps its folder while an
   * export is unfinished.
   */
  private remove(session: RecoverySession): string[] {
    const { sessionId, ownedPaths } = session.manifest;
    const launchPayload = this.getLaunchPayload(sessionId)!;
    clearTimeout(this.expiryTimers.get(sessionId));
    this.expiryTimers.delete(sessionId);
    this.sessions.delete(sessionId);
    this.suppressed.delete(sessionId);
    const leasedPaths = this.getLeasedPaths();
    const paths = keepTemporaryPaths(ownedPaths).filter((ownedPath) => !leasedPaths.has(ownedPath));
    const mayBeAllThereIs = paths.some(services.exports.isExportUnfinished) && !JSON.parse(launchPayload).projectDir;
    if (mayBeAllThereIs) session.markWaitingSync();
    else session.deleteFolder();
    return paths;
  }

  /**
   * Deletes a recording's files once no export needs them. If the export fails, the dock offers the recording again
   * with its edits.
   */
  private async deletePaths(session: RecoverySession, paths: readonly string[]): Promise<void> {
    const { manifest } = session;
    this.deletions.set(session, paths);
    const exports = await Promise.all(paths.map(services.exports.untilExported));
    if (manifest.status !== 'discarded' && exports.includes(false)) {
      this.deletions.delete(session);
      this.sessions.set(manifest.sessionId, session);
      await this.markRecoverable(manifest.sessionId);
      return;
    }
    if (manifest.status !== 'discarded') session.deleteFolder();
    await Promise.allSettled(paths.map((ownedPath) => rm(ownedPath, EVERYTHING)));
    this.deletions.delete(session);
  }

  private async limitOffer({ manifest }: RecoverySession, nowMs: number): Promise<void> {
    const { sessionId, expiresAtIso } = manifest;
    if (expiresAtIso === null) return;
    const leftMs = Date.parse(expiresAtIso) - nowMs;
    if (leftMs <= 0) return this.discard(sessionId);
    const expire = () => {
      // Keeps unsaved work that the user has chosen to continue, because its editor is still opening.
      if (!this.suppressed.has(sessionId)) void this.discard(sessionId);
    };
    this.expiryTimers.set(sessionId, setTimeout(expire, leftMs).unref());
  }

  private notify(): void {
    for (const listener of this.listeners) listener();
  }
}

export const editorRecoveryManager = new EditorRecoveryManager();
