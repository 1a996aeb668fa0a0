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

/** What an editor is opened with to go on with a session. */
export interface RecoveryLaunch {
  sessionId: string;
  kind: EditorKind;
  title: string;
  /** Opens the project that the editor saved last, or the recording that it began with. */
  launchPayload: string;
  originalLaunchPayload: string;
  checkpointJson: string | null;
  generation: RecoveryGeneration | null;
  fallback: 'checkpoint' | 'launch';
  ownEdits: string[] | null;
}

/** For writes that only record what memory already holds: a full disk must not keep anybody from their work. */
const warnOfFailedWrite = (error: unknown) => console.warn('[editor-recovery] failed to write a session:', error);

/**
 * The files that an editor plays, as text. It also names what it was opened from, and what stands in for its project when
 * that is gone: these may be replaced, renamed or deleted.
 */
function describePlayed({ launchPayload, checkpointJson }: RecoveryLaunch): string {
  const { sourcePath: _source, ...launch } = JSON.parse(launchPayload);
  const checkpoint = JSON.parse(checkpointJson ?? '{}');
  return JSON.stringify([launch, { ...checkpoint, media: { ...checkpoint.media, originalPaths: null } }]);
}

const keepTemporaryPaths = (paths: string[]) => [...new Set(paths.filter(isLumarekTemporaryPath).map(resolveEntry))];

/** Keeps a copy of each open editor's document on disk, and offers it for a day when the editor was lost. */
export class EditorRecoveryManager {
  private readonly sessions = new Map<string, RecoverySession>();
  private readonly listeners = new Set<() => void>();
  /** Sessions that the user has answered for, and that are not offered again meanwhile. */
  private readonly suppressed = new Set<string>();
  /** The files of each ended session that are being deleted, or wait for that. */
  private readonly deletions = new Map<RecoverySession, readonly string[]>();
  /** By session. They end on time also when the clock is put right meanwhile. */
  private readonly expiryTimers = new Map<string, NodeJS.Timeout>();
  /** Work that an earlier run has lost and no dock has offered yet. What this run loses is kept until the next start. */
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
    // Only after all sessions are read is it known which files the remaining ones need.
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

  /** Begins the day after which the work that the dock offers now is deleted. The work behind it has not been seen yet. */
  startOffer(): void {
    const session = this.sessions.get(this.getLatestSummary()?.sessionId ?? '');
    if (!session || !this.unseen.delete(session)) return;
    const nowMs = Date.now();
    session.update({ expiresAtIso: getOfferEnd(nowMs) }).catch(warnOfFailedWrite);
    void this.limitOffer(session, nowMs);
  }

  /** For an editor that opens. If the disk is full, memory holds the session, and the next checkpoint stores it. */
  async createSession(details: NewSession): Promise<string> {
    const session = this.makeSession(details);
    const { sessionId } = session.manifest;
    this.sessions.set(sessionId, session);
    await session.update().catch(warnOfFailedWrite);
    this.notify();
    return sessionId;
  }

  /** For work that no editor holds. Fails if it can't be stored. */
  async offer(details: NewSession): Promise<void> {
    const session = this.makeSession(details);
    await session.update(describeCrash(Date.now()));
    this.sessions.set(session.manifest.sessionId, session);
    this.notify();
  }

  untilStored = async (sessionId: string): Promise<void> => this.sessions.get(sessionId)?.stored;

  async activate(sessionId: string): Promise<boolean> {
    const session = this.sessions.get(sessionId);
    if (!session) return false;
    clearTimeout(this.expiryTimers.get(sessionId));
    await session
      .update({ status: 'active', crashedAtIso: null, expiresAtIso: null, updatedAtIso: toIso(Date.now()) })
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

  /** The session is recoverable as soon as this is called: a quit that follows leaves it alone. */
  async markRecoverable(sessionId: string): Promise<RecoverySummary | null> {
    const session = this.sessions.get(sessionId);
    if (!session) return null;
    const nowMs = Date.now();
    this.unseen.delete(session);
    await session.update({ ...describeCrash(nowMs), updatedAtIso: toIso(nowMs) }).catch(warnOfFailedWrite);
    this.notify();
    return summarize(session.manifest, nowMs);
  }

  markAllActiveRecoverable(): void {
    for (const { manifest } of this.withStatus('active')) void this.markRecoverable(manifest.sessionId);
  }

  /** From now on the session is reopened with this launch data, and offered under its title. */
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

  /** Goes by launch data and checkpoints, which name every file that their editor plays. */
  async findUseOfPath(entryPath: string, exceptSessionId?: string): Promise<'open' | 'recoverable' | null> {
    const spellings = [entryPath, await realpath(entryPath).catch(() => entryPath)];
    const mentions = spellings.flatMap((each) => [JSON.stringify(each), JSON.stringify(each + path.sep).slice(0, -1)]);
    for (const { manifest } of [...this.withStatus('active'), ...this.withStatus('recoverable')]) {
      if (manifest.sessionId === exceptSessionId) continue;
      const launch = await this.readLaunch(manifest.sessionId);
      const text = launch ? describePlayed(launch) : '';
      if (mentions.some((mention) => text.includes(mention)))
        return manifest.status === 'active' ? 'open' : 'recoverable';
    }
    return null;
  }

  getLatestSummary(): RecoverySummary | null {
    return this.summarizeLost().find(({ sessionId }) => !this.suppressed.has(sessionId)) ?? null;
  }

  /** Also names the sessions whose editor is being opened. The latest comes first. */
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

  /** Null unless the session is offered for recovery. */
  async openLatest(sessionId = this.getLatestSummary()?.sessionId): Promise<RecoveryLaunch | null> {
    const session = sessionId === undefined ? undefined : this.sessions.get(sessionId);
    return session?.manifest.status === 'recoverable' ? this.readLaunch(session.manifest.sessionId) : null;
  }

  /** With what the session would be reopened now. Null for an unknown one. */
  getLaunchPayload(sessionId: string): string | null {
    const manifest = this.sessions.get(sessionId)?.manifest;
    return manifest?.savedLaunchPayload ?? manifest?.launchPayload ?? null;
  }

  /** What the session holds now, whatever its status. */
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

  /** What a discard of the session brings back. An older session's discard must not take away what is done from now on. */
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

  /** The user gives up what the lost editor did: its autosave has stored that beside the picture, too. */
  async giveUp(sessionId: string): Promise<void> {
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

  /** A session that was made recoverable while its editor was open, as by a forced sign-out, stays. */
  async closeClean(sessionId: string): Promise<void> {
    if (this.sessions.get(sessionId)?.manifest.status === 'active') await this.discard(sessionId);
  }

  closeAllActiveCleanlySync(): void {
    for (const session of this.withStatus('active')) this.deletions.set(session, this.remove(session));
    // The quit ends an export too, and the next start may hear that a share is refused, so it offers their sessions again.
    const unneeded = [...this.deletions].filter(([{ manifest }]) => manifest.status === 'discarded');
    for (const ownedPath of unneeded.flatMap(([, paths]) => paths)) {
      try {
        rmSync(ownedPath, EVERYTHING);
      } catch {
        // The file is no longer leased, so a later sweep deletes it.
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
      // The run may have ended between a checkpoint and the manifest that names its hash.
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

  /** Also a recoverable one: a forced sign-out makes it so before its editor has written the last edits. */
  private find(sessionId: string): RecoverySession {
    const session = this.sessions.get(sessionId);
    if (!session) throw new Error('Recovery session is not active.');
    return session;
  }

  /**
   * Ends a session, and deletes its folder unless an export that may still fail leaves nothing else of the recording. Gives
   * those of its temporary files that no other session needs.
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
    if (!mayBeAllThereIs) session.deleteFolder();
    return paths;
  }

  /**
   * An export that began in the lost or closed editor still reads its recording. When it fails, that is all that is
   * left, and the dock offers it again, with its edits.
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
      // The user has just chosen to go on with it, and its editor is still opening.
      if (!this.suppressed.has(sessionId)) void this.discard(sessionId);
    };
    this.expiryTimers.set(sessionId, setTimeout(expire, leftMs).unref());
  }

  private notify(): void {
    for (const listener of this.listeners) listener();
  }
}

export const editorRecoveryManager = new EditorRecoveryManager();
