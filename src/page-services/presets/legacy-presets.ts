import type { LegacyPresets, PresetKind } from '#contracts/application/presets';
import { importIdOf, readStoredText } from '../page-storage';

/** The preset that an editor opens with as long as nobody has chosen another. */
export const DEFAULT_STARTUP_PRESET_ID = 'default';

/** Where an older version kept one kind of presets in the page's own storage. */
export interface LegacyPresetSource<Preset = unknown> {
  storageKey: string;
  startupStorageKey?: string;
  /** May throw on a text that it can't read. */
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

/** An editor shows these until the preset cache has answered. */
export const readLegacyPresetRecords = <Preset>(source: LegacyPresetSource<Preset>): Preset[] =>
  decode(source, readStoredText(source.storageKey));

export const readLegacyStartupPresetId = (source: LegacyPresetSource): string =>
  readStartupId(source) || DEFAULT_STARTUP_PRESET_ID;

export interface LegacyPresetsToImport {
  entry: LegacyPresets;
  /** To be removed once the entry has been imported. */
  storedUnder: string[];
}

/** What is left in the page's storage for the preset cache to take over; null if there is nothing. */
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
