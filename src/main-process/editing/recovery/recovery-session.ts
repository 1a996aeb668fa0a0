import { createHash, randomUUID } from 'node:crypto';
import { mkdirSync, rmSync } from 'node:fs';
import { mkdir, readdir, readFile, rename, rm, stat, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { isJsonObject } from '#contracts/base/json';
import { createSerialQueue } from '#contracts/base/serial-queue';
import type { RecoveryGeneration } from '#contracts/editing/editor-launch';
import { services } from '../../services';
import { writeFileAtomicSync } from '../../shell/files/write-file-atomic';
import { openStoredWallpaper, storeWallpaper } from '../capture-files/stored-wallpaper';
import type { SavedEdits } from '../capture-manifests';
import { isFile } from '../project-paths';
import { listTemporaryPictures, recoveryOwnedPathsFromPayload } from './owned-paths';
import { RECOVERY_SCHEMA_VERSION, type RecoverySessionManifest, toIso } from './session-manifest';

const MIB = 1024 * 1024;
const MAX_RECOVERY_CHECKPOINT_BYTES = 16 * MIB;
const MAX_RECOVERY_SIDECAR_BYTES = 64 * MIB;
const MAX_RECOVERY_PICTURES_BYTES = 256 * MIB;
/**
 * Limit for all files that belong to an editor's unsaved work. Leaves room for transcripts and cursor data besides the
 * pictures.
 */
const MAX_RECOVERY_SIDECARS_BYTES = 2 * MAX_RECOVERY_PICTURES_BYTES;
export const MANIFEST_FILE_NAME = 'session.json';
/** Prefix of the folders with the edits that are restored if the user discards unsaved work. */
const SAVED_EDITS_PREFIX = 'saved-edits-';
const EDITS_FILE_NAME = 'edits.json';

const sha256 = (content: string | Uint8Array) => createHash('sha256').update(content).digest('hex');
const temporarySuffix = () => `${process.pid}-${randomUUID()}.tmp`;

async function makeFolder(folder: string): Promise<void> {
  await mkdir(folder).catch((error) => {
    if (error.code !== 'EEXIST') throw error;
  });
}

async function writeThrough(temporaryPath: string, content: string | Uint8Array, place: () => Promise<void>) {
  try {
    await writeFile(temporaryPath, content, { flag: 'wx', flush: true });
    await place();
  } finally {
    await rm(temporaryPath, { force: true }).catch(() => {});
  }
}

function replaceFile(filePath: string, content: string | Uint8Array): Promise<void> {
  const temporaryPath = `${filePath}.${temporarySuffix()}`;
  return writeThrough(temporaryPath, content, () => rename(temporaryPath, filePath));
}

async function readEditsIn(folder: string): Promise<SavedEdits> {
  const edits: SavedEdits = JSON.parse(await readFile(path.join(folder, EDITS_FILE_NAME), 'utf8'));
  const { storedManifest } = edits;
  return { ...edits, storedManifest: storedManifest && (await openStoredWallpaper(storedManifest, folder)) };
}

/**
 * Deletes a file or folder synchronously. Tries again, because a write that is still running may create a file during
 * the deletion. The option `maxRetries` wouldn't delete that file.
 */
function deleteNow(fileOrFolder: string): void {
  for (let triesLeft = 3; ; triesLeft -= 1) {
    try {
      rmSync(fileOrFolder, { recursive: true, force: true });
      return;
    } catch (error) {
      if (triesLeft === 0) throw error;
    }
  }
}

interface StoredCheckpoint {
  checkpointJson: string;
  generation: RecoveryGeneration;
}

/**
 * Manages the folder with the unsaved work of one editor. Writes run one after another, and stop once the folder is
 * deleted.
 */
export class RecoverySession {
  private readonly enqueue = createSerialQueue();
  /** Names of the files that the present page has stored with its unsaved work. Only these count towards the limit. */
  private readonly pageSidecars = new Set<string>();
  private markStored = () => {};
  /** Resolves once the recovery session is on disk, which can take until a full disk has space again. */
  readonly stored = new Promise<void>((resolve) => {
    this.markStored = resolve;
  });

  constructor(
    private readonly folder: string,
    readonly manifest: RecoverySessionManifest,
  ) {}

  /** Changes the recovery session in memory immediately, then writes it to disk. */
  update(changes: Partial<RecoverySessionManifest> = {}): Promise<void> {
    Object.assign(this.manifest, changes);
    return this.write(() => this.writeManifest());
  }

  /** Marks the recording as one that no editor has lost. Writes synchronously, because the application may be ending. */
  markWaitingSync(): void {
    this.manifest.isWaiting = true;
    try {
      writeFileAtomicSync(this.manifestPath, this.describe());
    } catch (error) {
      console.warn('[editor-recovery] failed to write a session:', error);
    }
  }

  async writeCheckpoint(checkpointJson: string): Promise<{ changed: boolean }> {
    const byteCount = Buffer.byteLength(checkpointJson);
    if (byteCount === 0 || byteCount > MAX_RECOVERY_CHECKPOINT_BYTES) {
      throw new Error(`Recovery checkpoint exceeds ${MAX_RECOVERY_CHECKPOINT_BYTES} bytes.`);
    }
    const { manifest } = this;
    const wasWaiting = manifest.isWaiting;
    // Clears the mark before the write starts. A late write would undo a newer mark by `markWaitingSync`.
    manifest.isWaiting = false;
    return this.write(async () => {
      // Stores this first, because an unchanged checkpoint isn't written, and a kill may follow a new one at once.
      if (wasWaiting) await this.writeManifest();
      const hash = sha256(checkpointJson);
      if (hash === manifest.checkpointHash && manifest.failedGenerations.length === 0) return { changed: false };
      const checkpoint: unknown = JSON.parse(checkpointJson);
      const { schemaVersion, kind, mediaPaths } = isJsonObject(checkpoint) ? checkpoint : {};
      if (schemaVersion !== RECOVERY_SCHEMA_VERSION || kind !== manifest.kind) {
        throw new Error('Recovery checkpoint schema does not match the session.');
      }
      await this.rotateCheckpoints(checkpointJson);
      Object.assign(manifest, {
        checkpointHash: hash,
        failedGenerations: [],
        updatedAtIso: toIso(Date.now()),
        // Includes media that the user has added later, since they are part of the unsaved work.
        ownedPaths: [...new Set([...manifest.ownedPaths, ...recoveryOwnedPathsFromPayload(mediaPaths)])],
        borrowedPaths: [...new Set([...manifest.borrowedPaths, ...listTemporaryPictures(checkpoint)])],
      });
      await this.writeManifest().catch((error) => {
        // Resets the hash, so that the next attempt to store the unsaved work isn't skipped.
        manifest.checkpointHash = null;
        throw error;
      });
      await this.deleteUnnamedSidecars(checkpointJson);
      return { changed: true };
    });
  }

  /**
   * Prepares the recovery session for a new page. Files of earlier pages are kept, because the new page's Undo may need
   * them.
   */
  beginPage(): void {
    this.pageSidecars.clear();
  }

  /** Stores a file that belongs to an editor's unsaved work. Returns null as its path if the size limit is reached. */
  async writeSidecar(data: Uint8Array, extension: string): Promise<{ filePath: string | null }> {
    if (data.byteLength === 0 || data.byteLength > MAX_RECOVERY_SIDECAR_BYTES) {
      throw new Error(`Recovery sidecar exceeds ${MAX_RECOVERY_SIDECAR_BYTES} bytes.`);
    }
    const suffix = extension.toLowerCase().replace(/[^a-z0-9]/g, '');
    const sidecars = path.join(this.folder, 'sidecars');
    const name = `${sha256(data)}.${suffix.slice(0, 8) || 'bin'}`;
    const filePath = path.join(sidecars, name);
    const maxTotalBytes = /^(json|gz)$/.test(suffix) ? MAX_RECOVERY_SIDECARS_BYTES : MAX_RECOVERY_PICTURES_BYTES;
    return this.write(async () => {
      if (await isFile(filePath)) return { filePath };
      await makeFolder(sidecars);
      const sizes = [...this.pageSidecars].map((each) =>
        stat(path.join(sidecars, each)).then(
          ({ size }) => size,
          () => 0,
        ),
      );
      const totalBytes = (await Promise.all(sizes)).reduce((sum, size) => sum + size, data.byteLength);
      if (totalBytes > maxTotalBytes) return { filePath: null };
      await replaceFile(filePath, data);
      this.pageSidecars.add(name);
      return { filePath };
    });
  }

  /**
   * Stores the edits that are restored if the user discards the unsaved work. Only edits that the user has saved since
   * (`areNew`) replace existing ones.
   */
  keepSavedEdits({ manifestPath, storedManifest }: SavedEdits, areNew: boolean): Promise<void> {
    const folder = this.savedEditsFolder(manifestPath);
    const filePath = path.join(folder, EDITS_FILE_NAME);
    return this.write(async () => {
      if (!areNew && (await isFile(filePath))) return;
      await makeFolder(folder);
      const edits = { manifestPath, storedManifest: storedManifest && (await storeWallpaper(storedManifest, folder)) };
      await replaceFile(filePath, JSON.stringify(edits));
    });
  }

  forgetSavedEdits(manifestPath: string): Promise<void> {
    return this.enqueue(() => rm(this.savedEditsFolder(manifestPath), { recursive: true, force: true }));
  }

  readSavedEdits(): Promise<SavedEdits[]> {
    return this.enqueue(async () => {
      const names = await readdir(this.folder).catch((error) => {
        // Returns nothing if the recovery session's folder is missing, because the disk has been full from the start.
        if (error.code === 'ENOENT') return [];
        throw error;
      });
      const folders = names.filter((name) => name.startsWith(SAVED_EDITS_PREFIX));
      return Promise.all(folders.map((name) => readEditsIn(path.join(this.folder, name))));
    });
  }

  /**
   * Returns the newest stored copy of the unsaved work that is complete and hasn't crashed an editor. Waits for running
   * writes.
   */
  readCheckpoint(): Promise<StoredCheckpoint | null> {
    return this.enqueue(async () => {
      for (const generation of ['current', 'previous'] as const) {
        if (this.manifest.failedGenerations.includes(generation)) continue;
        try {
          const filePath = this.checkpointPath(generation);
          if ((await stat(filePath)).size > MAX_RECOVERY_CHECKPOINT_BYTES) continue;
          const checkpointJson = await readFile(filePath, 'utf8');
          JSON.parse(checkpointJson);
          return { checkpointJson, generation };
        } catch {
          // Tries the previous stored copy, because this one is missing or damaged.
        }
      }
      return null;
    });
  }

  /**
   * Deletes the unsaved work's folder synchronously. Otherwise, an application that ends early would offer the work as
   * lost at its next start.
   */
  deleteFolder(): void {
    this.manifest.status = 'discarded';
    // Keeps the folder of unsaved work during an export, which may read pictures from it.
    const isBeingExported = services.exports.isBeingExported(this.folder);
    try {
      deleteNow(isBeingExported ? this.manifestPath : this.folder);
    } catch (error) {
      console.warn('[editor-recovery] failed to delete a session:', error);
    }
    if (isBeingExported) void this.deleteFolderAfterExport();
  }

  private async deleteFolderAfterExport(): Promise<void> {
    // Deletes the description of the unsaved work again, because a write that was still running may have restored it.
    await this.enqueue(() => rm(this.manifestPath, { force: true })).catch(() => {});
    await services.exports.untilExported(this.folder);
    this.deleteFolder();
  }

  /** Writes to the unsaved work's folder after all earlier writes, and creates the folder if it is missing. */
  private write<Result>(work: () => Promise<Result>): Promise<Result> {
    return this.enqueue(async () => {
      // Creates the folder synchronously, so that the session can't be deleted after this check.
      if (this.manifest.status !== 'discarded') mkdirSync(this.folder, { recursive: true });
      return work();
    });
  }

  private describe = () => `${JSON.stringify(this.manifest)}\n`;

  private get manifestPath(): string {
    return path.join(this.folder, MANIFEST_FILE_NAME);
  }

  private savedEditsFolder = (manifestPath: string) =>
    path.join(this.folder, SAVED_EDITS_PREFIX + sha256(manifestPath));

  private checkpointPath = (generation: RecoveryGeneration) => path.join(this.folder, `${generation}.json`);

  private async writeManifest(): Promise<void> {
    if (this.manifest.status === 'discarded') return;
    await replaceFile(this.manifestPath, this.describe());
    this.markStored();
  }

  private async deleteUnnamedSidecars(checkpointJson: string): Promise<void> {
    const unnamed = [...this.pageSidecars].filter((name) => !checkpointJson.includes(name));
    if (unnamed.length === 0) return;
    const previousJson = await readFile(this.checkpointPath('previous'), 'utf8').catch(() => '');
    for (const name of unnamed.filter((each) => !previousJson.includes(each))) {
      const isDeleted = rm(path.join(this.folder, 'sidecars', name), { force: true }).then(
        () => true,
        () => false,
      );
      if (await isDeleted) this.pageSidecars.delete(name);
    }
  }

  private rotateCheckpoints(checkpointJson: string): Promise<void> {
    const nextPath = path.join(this.folder, `next-${temporarySuffix()}`);
    return writeThrough(nextPath, checkpointJson, async () => {
      await rename(this.checkpointPath('current'), this.checkpointPath('previous')).catch((error) => {
        if (error.code !== 'ENOENT') throw error;
      });
      await rename(nextPath, this.checkpointPath('current'));
    });
  }
}
