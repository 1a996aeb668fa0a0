/*
 * Keeps one account's presets in memory and in a JSON file, with one collection for each preset
 * kind. The constructor loads the file and fills gaps with defaults; after that, reads are
 * answered from memory. Both ways of changing presets build a new collection and pass it to
 * persist, which writes the whole document and then swaps it in. Each save raises the revision of
 * its collection by one, which is how a change based on an outdated list is noticed. The work is
 * synchronous, so no other request can slip in between the revision check and the save.
 */
import { createHash } from 'node:crypto';
import { readFileSync, rmSync } from 'node:fs';
import path from 'node:path';
import {
  type LegacyPresets,
  type LegacyPresetsImport,
  PRESET_KINDS,
  type PresetCacheReplacement,
  type PresetCacheSnapshot,
  type PresetKind,
} from '#contracts/application/presets';
import { isJsonObject } from '#contracts/base/json';
import { setAsideCorruptFile } from '../files/set-aside-corrupt-file';
import { writeFileAtomicSync } from '../files/write-file-atomic';
import { mergeRecords } from './merge-preset-records';
import { type LegacyImports, readLegacyImports } from './preferences-store';

/**
 * A file with a higher number is refused. One with a lower number or none is read, and gets this
 * number at the next save.
 */
const PRESET_CACHE_VERSION = 1;

interface PresetCacheCollection {
  revision: number;
  records: unknown[];
  /**
   * Null means that the age of the list is unknown, which matters when a legacy list is compared
   * with it.
   */
  localUpdatedAtMs: number | null;
  startupPresetId: string;
  /**
   * The ids of imports already handled. Every new collection must carry them over, or the same
   * import would be applied again.
   */
  legacyImports: LegacyImports;
}

interface PresetCacheDocument {
  version: number;
  userId: string;
  collections: Record<PresetKind, PresetCacheCollection>;
}

/** A changed list of presets from a page, with the revision that it is based on. */
interface PresetChange {
  kind: PresetKind;
  baseRevision: number;
  records: unknown[];
  localUpdatedAtMs: number | null;
  /**
   * Undefined or blank text keeps the current startup preset.
   */
  startupPresetId: string | undefined;
}

/**
 * Above the safe range, adding 1 can give the same number again, and the comparison of revisions
 * would miss a change.
 */
export const isRevision = (value: unknown): value is number => Number.isSafeInteger(value) && (value as number) >= 0;

/**
 * Converts nothing: the text "5" gives null, as do NaN and Infinity, which JSON cannot hold.
 */
const finiteOrNull = (value: unknown) => (Number.isFinite(value) ? (value as number) : null);
const filledText = (value: unknown) => (typeof value === 'string' && value.trim() ? value : null);

/** Copies preset records, so that changes by callers don't affect the stored ones. */
const copyRecords = (records: unknown[]): unknown[] => JSON.parse(JSON.stringify(records));

/**
 * Each field falls back by itself, so one bad value doesn't cost the rest: a revision of -1
 * becomes 0 while the records beside it are kept.
 */
function readCollection(value: unknown): PresetCacheCollection {
  const stored = isJsonObject(value) ? value : {};
  return {
    revision: isRevision(stored.revision) ? stored.revision : 0,
    records: Array.isArray(stored.records) ? stored.records : [],
    localUpdatedAtMs: finiteOrNull(stored.localUpdatedAtMs),
    startupPresetId: filledText(stored.startupPresetId) ?? 'default',
    legacyImports: readLegacyImports(stored.legacyImports),
  };
}

function readDocument(value: unknown, userId: string): PresetCacheDocument {
  const stored = isJsonObject(value) ? value : {};
  if (typeof stored.version === 'number' && stored.version > PRESET_CACHE_VERSION) {
    throw new Error(`Preset cache version ${stored.version} is newer than supported version ${PRESET_CACHE_VERSION}.`);
  }
  if (typeof stored.userId === 'string' && stored.userId !== userId) throw new Error('Preset cache account mismatch.');
  const collections = isJsonObject(stored.collections) ? stored.collections : {};
  // Goes by the known kinds, so a lookup by kind finds a collection even if the file lacks it.
  // Other kinds in the file are dropped at the next save.
  return {
    version: PRESET_CACHE_VERSION,
    userId,
    collections: Object.fromEntries(
      PRESET_KINDS.map((kind) => [kind, readCollection(collections[kind])]),
    ) as PresetCacheDocument['collections'],
  };
}

/**
 * The hash gives a name of fixed length in hex digits, so characters such as a slash in the user
 * id cannot change the folder.
 */
function filePathOf(rootFolder: string, userId: string): string {
  return path.join(rootFolder, 'preset-cache', `${createHash('sha256').update(userId).digest('hex')}.json`);
}

export function deletePresetCacheForUser(rootFolder: string, userId: string): void {
  // A blank id would still hash to a file name, and force would hide that no such file exists.
  if (!userId.trim()) throw new Error('Preset cache deletion requires a verified user id.');
  rmSync(filePathOf(rootFolder, userId), { force: true });
}

/** The presets of one account on this machine, shared by all windows. */
export class PresetCacheStore {
  readonly filePath: string;
  private document: PresetCacheDocument;

  constructor(
    rootFolder: string,
    readonly userId: string,
  ) {
    if (!userId.trim()) throw new Error('Preset cache requires a verified user id.');
    this.filePath = filePathOf(rootFolder, userId);
    this.document = this.load();
  }

  private load(): PresetCacheDocument {
    let stored: unknown;
    try {
      stored = JSON.parse(readFileSync(this.filePath, 'utf8'));
      // Valid JSON such as a bare number must fail here too. Otherwise it would count as an empty
      // document, and the next save would overwrite it.
      if (!isJsonObject(stored)) throw new Error('The file holds no record of presets.');
    } catch (error) {
      // A missing file is normal for an account without saved presets. Parse errors have no code,
      // so they take this branch.
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') {
        console.error(`[preset-cache] Setting aside "${this.filePath}", which cannot be read:`, error);
        setAsideCorruptFile(this.filePath);
      }
    }
    // Stays outside the try block: a newer version or another account's file makes the constructor
    // throw, and the file remains where it is.
    return readDocument(stored, this.userId);
  }

  /** Saves presets. Writes the file before changing the memory, so that both stay the same if writing fails. */
  private persist(kind: PresetKind, collection: PresetCacheCollection): PresetCacheSnapshot {
    const next = { ...this.document, collections: { ...this.document.collections, [kind]: collection } };
    writeFileAtomicSync(this.filePath, `${JSON.stringify(next, null, 2)}\n`);
    this.document = next;
    return this.get(kind);
  }

  get(kind: PresetKind): PresetCacheSnapshot {
    const { revision, records, localUpdatedAtMs, startupPresetId } = this.document.collections[kind];
    return { kind, revision, records: copyRecords(records), localUpdatedAtMs, startupPresetId };
  }

  /**
   * Replaces the presets with the page's list. Returns a conflict if another window has changed them since the given
   * revision.
   */
  replace({ kind, baseRevision, records, localUpdatedAtMs, startupPresetId }: PresetChange): PresetCacheReplacement {
    const current = this.document.collections[kind];
    // If two windows hold revision 4 and one saves, the store moves to 5. The other still sends 4
    // and gets the snapshot of revision 5 back, with nothing written.
    if (current.revision !== baseRevision) return { ok: false, reason: 'conflict', snapshot: this.get(kind) };
    const snapshot = this.persist(kind, {
      revision: current.revision + 1,
      records: copyRecords(records),
      localUpdatedAtMs: finiteOrNull(localUpdatedAtMs),
      startupPresetId: filledText(startupPresetId) ?? current.startupPresetId,
      legacyImports: current.legacyImports,
    });
    return { ok: true, snapshot };
  }

  /**
   * Imports presets that an older version stored in a page. The newer list is kept; lists of unknown age are merged.
   */
  importLegacy({ importId, kind, startupPresetId, ...legacy }: LegacyPresets): LegacyPresetsImport {
    const current = this.document.collections[kind];
    // A repeated import changes nothing and writes nothing. An own-property check keeps inherited
    // names such as "constructor" from passing for a known id.
    if (Object.hasOwn(current.legacyImports, importId)) return { imported: true, snapshot: this.get(kind) };

    const incoming = copyRecords(legacy.records ?? []);
    const incomingAtMs = finiteOrNull(legacy.localUpdatedAtMs);
    const currentAtMs = current.localUpdatedAtMs;
    let { records, localUpdatedAtMs } = current;
    if (incoming.length > 0) {
      // With a current time of 100, an incoming 200 replaces the list, 50 leaves it alone, and 100
      // or null merges the two. A current list without a time gives way to one that has a time.
      if (incomingAtMs !== null && (currentAtMs === null || incomingAtMs > currentAtMs)) {
        records = incoming;
        localUpdatedAtMs = incomingAtMs;
      } else if (incomingAtMs === null || incomingAtMs === currentAtMs) {
        records = mergeRecords(records, incoming);
      }
    }

    // Saves even if no record was taken, because the import id must be remembered. The revision
    // rises as well, so pages need the new snapshot before their next replacement.
    const snapshot = this.persist(kind, {
      revision: current.revision + 1,
      records,
      localUpdatedAtMs,
      startupPresetId: filledText(startupPresetId) ?? current.startupPresetId,
      legacyImports: { ...current.legacyImports, [importId]: true },
    });
    return { imported: true, snapshot };
  }
}
