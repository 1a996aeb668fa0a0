import type { LegacyPresets, PresetKind } from '#contracts/application/presets';
import { importIdOf, readStoredText } from '../page-storage';

/** Id of the built-in preset that a new project starts with by default. */
export const DEFAULT_STARTUP_PRESET_ID = 'default';

/** Storage keys and decoder for one kind of presets that older versions stored in the page. */
export interface LegacyPresetSource<Preset = unknown> {
  storageKey: string;
  startupStorageKey?: string;
  /** Parses the stored presets. May throw if the text can't be read. */
  decodeRecords: (text: string) => Preset[];
}

const changedAtKeyOf = ({ storageKey }: LegacyPresetSource) => `${storageKey}-updated-at`;

function decode<Preset>({ decodeRecords }: LegacyPresetSource<Preset>, text: string | null): Preset[] {
  if (text === null) return [];
  try {
    return decodeRecords(text);
  } catch {
    return [];
  }
}

const readStartupId = ({ startupStorageKey }: LegacyPresetSource) =>
  startupStorageKey === undefined ? null : readStoredText(startupStorageKey);

/** Reads the presets that an editor shows until the preset cache has answered. */
export const readLegacyPresetRecords = <Preset>(source: LegacyPresetSource<Preset>): Preset[] =>
  decode(source, readStoredText(source.storageKey));

export const readLegacyStartupPresetId = (source: LegacyPresetSource): string =>
  readStartupId(source) || DEFAULT_STARTUP_PRESET_ID;

export interface LegacyPresetsToImport {
  entry: LegacyPresets;
  /** Storage keys to remove after the presets have been imported. */
  storedUnder: string[];
}

/** Returns presets in the page's storage that still have to be imported into the preset cache, or null. */
export function collectLegacyPresets(kind: PresetKind, source: LegacyPresetSource): LegacyPresetsToImport | null {
  const { storageKey, startupStorageKey } = source;
  const text = readStoredText(storageKey);
  const startupPresetId = readStartupId(source);
  if (text === null && startupPresetId === null) return null;
  const changedAtMs = Number.parseFloat(readStoredText(changedAtKeyOf(source)) ?? '');
  return {
    entry: {
      importId: importIdOf(storageKey, ...(startupStorageKey ? [startupStorageKey] : [])),
      kind,
      records: decode(source, text),
      localUpdatedAtMs: Number.isFinite(changedAtMs) ? changedAtMs : null,
      ...(startupPresetId !== null && { startupPresetId }),
    },
    storedUnder: [
      ...(text === null ? [] : [storageKey, changedAtKeyOf(source)]),
      ...(startupStorageKey && startupPresetId !== null ? [startupStorageKey] : []),
    ],
  };
}
