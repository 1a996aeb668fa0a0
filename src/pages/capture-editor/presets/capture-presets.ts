import { isJsonObject } from '#contracts/base/json';
import type { CaptureManifest } from '#contracts/project/capture-manifest';
import type { ProjectSettings } from '#contracts/project/project-settings';
import { DEFAULT_STARTUP_PRESET_ID } from '#page-services/presets/legacy-presets';
import type { SyncedPresetsOptions } from '#page-services/presets/use-synced-presets';
import { forgetDesktopPicture } from '#render-model/wallpaper/wallpapers';
import { readStoredManifest } from '../document/stored-manifest';

export type CaptureLook = Pick<CaptureManifest, 'settings' | 'globalColor'>;

/** Part of a preset that can be applied on its own. */
export type CaptureLookPart = keyof ProjectSettings | 'globalColor';

/** Named copy of a screenshot's look. */
export interface CapturePreset extends CaptureLook {
  id: string;
  name: string;
  isDefault: boolean;
}

/** Returns the preset without the present desktop wallpaper, which is another one on other days and machines. */
export const toStoredPreset = (preset: CapturePreset): CapturePreset => ({
  ...preset,
  settings: forgetDesktopPicture(preset.settings),
});

/** Validates and completes a stored preset, which may come from another version. Invalid ones are left out. */
function readPreset(record: unknown): CapturePreset[] {
  if (!isJsonObject(record)) return [];
  const { id, name, settings, globalColor } = record;
  if (typeof id !== 'string' || id === DEFAULT_STARTUP_PRESET_ID || typeof name !== 'string') return [];
  if (!isJsonObject(settings) || typeof globalColor !== 'string') return [];
  try {
    const { settings: completed } = readStoredManifest({ pngPath: '', settings }, 0);
    return [toStoredPreset({ id, name, isDefault: false, settings: completed, globalColor })];
  } catch {
    return [];
  }
}

const decodeRecords = (records: unknown): CapturePreset[] =>
  Array.isArray(records) ? records.flatMap(readPreset) : [];

export const CAPTURE_PRESET_STORAGE: SyncedPresetsOptions<CapturePreset> = {
  kind: 'capture',
  legacy: {
    storageKey: 'orvelle.capturePresets',
    startupStorageKey: 'orvelle.captureStartupPresetId',
    decodeRecords: (text) => decodeRecords(JSON.parse(text)),
  },
  decodeRecords,
  toRemote: ({ id, name, isDefault: _, ...payload }) => ({ clientId: id, name, payload }),
  fromRemote: (rows) =>
    decodeRecords(rows.map(({ clientId, name, payload }) => ({ ...(payload as object), id: clientId, name }))),
};
