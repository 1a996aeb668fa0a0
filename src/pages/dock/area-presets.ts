import type { PresetCacheSnapshot } from '#contracts/application/presets';
import { followEvents } from '#page-services/follow-events';
import {
  AREA_PRESET_LEGACY_SOURCE,
  AREA_PRESET_LIMIT,
  decodeAreaPresets,
  fromRemoteAreaPresets,
  toRemoteAreaPreset,
} from '#page-services/presets/area-presets';
import { listUnsentPresets, rememberCommonPresets } from '#page-services/presets/common-presets';
import { loadPresetCache, replacePresetCache, subscribePresetCache } from '#page-services/presets/preset-cache';
import {
  decidePresetReconciliation,
  listUserPresets,
  maxRemoteUpdatedAtMs,
} from '#page-services/presets/remote-presets';
import type { Dock } from './dock-store';

/** Attempts to save the merged areas, which fail if another window changes them at the same time. */
const MAX_ATTEMPTS = 2;

/** Replaces the stored areas with newer ones from the user's other machines. Returns null if nothing has changed. */
async function applyRemoteAreas(stored: PresetCacheSnapshot): Promise<PresetCacheSnapshot | null> {
  const remote = await listUserPresets('area');
  if (!remote.ok) return null;
  const remoteUpdatedAtMs = maxRemoteUpdatedAtMs(remote.value);
  const remoteAreas = fromRemoteAreaPresets(remote.value);
  let newest: PresetCacheSnapshot | null = null;
  for (let attempt = 0; attempt < MAX_ATTEMPTS; attempt += 1) {
    const { records, localUpdatedAtMs } = newest ?? stored;
    const counts = { remoteCount: remote.value.length, localCount: records.length };
    const decision = decidePresetReconciliation({ ...counts, remoteUpdatedAtMs, localUpdatedAtMs });
    if (decision !== 'apply-remote') break;
    const unsent = listUnsentPresets('area', decodeAreaPresets(records).map(toRemoteAreaPreset), remote.value);
    const areas = [...remoteAreas, ...fromRemoteAreaPresets(unsent)];
    const replacement = await replacePresetCache(newest ?? stored, areas, remoteUpdatedAtMs);
    newest = replacement.snapshot;
    if (!replacement.ok) continue;
    rememberCommonPresets('area', remoteAreas.map(toRemoteAreaPreset));
    break;
  }
  return newest;
}

/** Keeps the stored areas in the dock's state, for their shortcuts. Returns a function that stops this. */
export function followAreaPresets(dock: Dock): () => void {
  const apply = ({ records }: PresetCacheSnapshot) =>
    dock.update({ areaPresets: decodeAreaPresets(records).slice(0, AREA_PRESET_LIMIT) });
  const tell = (error: unknown) => console.error('[dock] area preset load failed', error);
  const load = async () => {
    try {
      const stored = await loadPresetCache('area', AREA_PRESET_LEGACY_SOURCE);
      applyRemoteAreas(stored).then((newest) => newest && apply(newest), tell);
      return stored;
    } catch (error) {
      tell(error);
      throw error;
    }
  };
  return followEvents(load, (callback) => subscribePresetCache('area', callback), apply);
}
