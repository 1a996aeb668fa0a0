import type { PresetCacheReplacement, PresetCacheSnapshot, PresetKind } from '#contracts/application/presets';
import { onStoredByOtherPage, readStoredDocument, writeStoredDocument } from '../page-storage';
import { DEFAULT_STARTUP_PRESET_ID } from './legacy-presets';

/** Storage key of the presets if the page is open outside the application. Each account has its own document. */

const DOCUMENT_KEY = 'lumarek.preset-cache.document';

async function documentKey(): Promise<string> {
  // Imports the large client only here, because pages of the application don't need it to store presets.
  const { getCurrentUserId } = await import('../account/supabase-client');
  return `${DOCUMENT_KEY}:${(await getCurrentUserId()) ?? 'anonymous'}`;
}

const readCollections = (key: string) =>
  (readStoredDocument(key, 'collections') ?? {}) as Partial<Record<PresetKind, PresetCacheSnapshot>>;

const emptyCollection = (kind: PresetKind): PresetCacheSnapshot => ({
  kind,
  revision: 0,
  records: [],
  localUpdatedAtMs: null,
  startupPresetId: DEFAULT_STARTUP_PRESET_ID,
});

export async function readStoredPresets(kind: PresetKind): Promise<PresetCacheSnapshot> {
  return readCollections(await documentKey())[kind] ?? emptyCollection(kind);
}

/** Saves the presets as the next revision, unless another page has already done so. */
export async function replaceStoredPresets(collection: PresetCacheSnapshot): Promise<PresetCacheReplacement> {
  const key = await documentKey();
  const { kind, revision } = collection;
  const collections = readCollections(key);
  const current = collections[kind] ?? emptyCollection(kind);
  if (current.revision !== revision) return { ok: false, reason: 'conflict', snapshot: current };
  const snapshot = { ...collection, revision: revision + 1 };
  writeStoredDocument(key, 'collections', { ...collections, [kind]: snapshot });
  return { ok: true, snapshot };
}

export const subscribeStoredPresets = (
  kind: PresetKind,
  listener: (snapshot: PresetCacheSnapshot) => void,
): (() => void) => onStoredByOtherPage(DOCUMENT_KEY, () => readStoredPresets(kind).then(listener));
