/*
 * Loads, replaces and watches the presets of one kind. Each operation uses the page bridge if it
 * offers the matching method, and otherwise the page's own store. Loading first moves old entries
 * over: they are collected, imported and then removed, in this order. Replacing is based on the
 * revision of the snapshot that the caller holds, which is how a change made in between is
 * noticed.
 */
import type { PresetCacheReplacement, PresetCacheSnapshot, PresetKind } from '#contracts/application/presets';
import { offeredBridge } from '../page-bridge';
import { removeStoredTexts } from '../page-storage';
import { collectLegacyPresets, type LegacyPresetSource, type LegacyPresetsToImport } from './legacy-presets';
import { readStoredPresets, replaceStoredPresets, subscribeStoredPresets } from './stored-preset-cache';

async function importIntoStoredPresets(
  kind: PresetKind,
  { entry }: LegacyPresetsToImport,
): Promise<PresetCacheSnapshot> {
  // Supplies the revision to build on, and the values for whatever the old entries lack.
  const current = await readStoredPresets(kind);
  // Without old records, the stored ones and their time stay as they are. An entry with `records:
  // []` and `startupPresetId: 's2'` therefore changes just the start-up preset.
  const { records = [], localUpdatedAtMs, startupPresetId } = entry;
  const { snapshot } = await replaceStoredPresets({
    ...current,
    ...(records.length > 0 && { records, localUpdatedAtMs: localUpdatedAtMs ?? current.localUpdatedAtMs }),
    startupPresetId: startupPresetId ?? current.startupPresetId,
  });
  return snapshot;
}

async function importLegacyPresets(kind: PresetKind, legacy: LegacyPresetsToImport): Promise<PresetCacheSnapshot> {
  const { importLegacyPresetCache } = offeredBridge();
  if (!importLegacyPresetCache) return importIntoStoredPresets(kind, legacy);
  return (await importLegacyPresetCache(legacy.entry)).snapshot;
}

/** Loads the presets of one kind. Presets that an older version stored in the page are imported first. */
export async function loadPresetCache(kind: PresetKind, source: LegacyPresetSource): Promise<PresetCacheSnapshot> {
  const legacy = collectLegacyPresets(kind, source);
  // The page's store steps in if the method is absent, not if it fails: a rejected promise is
  // passed on to the caller.
  if (!legacy) return offeredBridge().getPresetCache?.(kind) ?? readStoredPresets(kind);
  const snapshot = await importLegacyPresets(kind, legacy);
  // Must come after the import. If that rejects, this line isn't reached and the old entries stay
  // for the next load.
  removeStoredTexts(legacy.storedUnder);
  return snapshot;
}

/** Replaces the stored presets. Returns a conflict if another window has changed them first. */
export async function replacePresetCache(
  held: PresetCacheSnapshot,
  records: unknown[],
  localUpdatedAtMs: number | null,
  startupPresetId: string = held.startupPresetId,
): Promise<PresetCacheReplacement> {
  const bridge = offeredBridge();
  if (!bridge.replacePresetCache) return replaceStoredPresets({ ...held, records, localUpdatedAtMs, startupPresetId });
  return bridge.replacePresetCache(held.kind, held.revision, records, localUpdatedAtMs, startupPresetId);
}

/** Calls the listener when another window has changed the presets of this kind. */
export function subscribePresetCache(kind: PresetKind, listener: (snapshot: PresetCacheSnapshot) => void): () => void {
  const { onPresetCacheChanged } = offeredBridge();
  if (!onPresetCacheChanged) return subscribeStoredPresets(kind, listener);
  return onPresetCacheChanged((snapshot) => {
    // The subscription isn't bound to a kind, so updates of other kinds are dropped here.
    if (snapshot.kind === kind) listener(snapshot);
  });
}
