import type { Rectangle } from '#contracts/base/geometry';
import { isJsonObject } from '#contracts/base/json';
import { AREA_PRESET_NUMBERS } from '#contracts/capture/dock';
import type { LegacyPresetSource } from './legacy-presets';
import type { RemotePreset } from './remote-presets';

/** Limit for new presets: each needs a shortcut. Presets from other machines may exceed it. */
export const AREA_PRESET_LIMIT = AREA_PRESET_NUMBERS.length;

/** An area of the screen that the person has saved, in pixels of the area overlay's page. */
export interface AreaPresetRecord extends Rectangle {
  id: string;
  name: string;
}

const isAreaPresetRecord = (value: unknown): value is AreaPresetRecord =>
  isJsonObject(value) &&
  typeof value.id === 'string' &&
  typeof value.name === 'string' &&
  [value.x, value.y, value.width, value.height].every((number) => typeof number === 'number');

/** Reads the area presets in the order of their shortcuts. */
export const decodeAreaPresets = (records: readonly unknown[]): AreaPresetRecord[] =>
  records.filter(isAreaPresetRecord);

export const toRemoteAreaPreset = ({ id, name, x, y, width, height }: AreaPresetRecord): RemotePreset => ({
  clientId: id,
  name,
  payload: { x, y, width, height },
});

/** Returns the area presets among the backend's presets. */
export const fromRemoteAreaPresets = (presets: readonly RemotePreset[]): AreaPresetRecord[] =>
  decodeAreaPresets(
    presets.map(({ clientId, name, payload }) => {
      const { x, y, width, height } = isJsonObject(payload) ? payload : {};
      return { id: clientId, name, x, y, width, height };
    }),
  );

const withId = (record: unknown) =>
  isJsonObject(record) ? { ...record, id: record.id ?? crypto.randomUUID() } : record;

export const AREA_PRESET_LEGACY_SOURCE: LegacyPresetSource<AreaPresetRecord> = {
  storageKey: 'area-presets',
  decodeRecords(text) {
    const stored: unknown = JSON.parse(text);
    return Array.isArray(stored) ? stored.map(withId).filter(isAreaPresetRecord) : [];
  },
};
