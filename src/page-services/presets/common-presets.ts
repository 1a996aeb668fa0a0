import type { PresetKind } from '#contracts/application/presets';
import { readStoredText, writeStoredText } from '../page-storage';
import { getPresetOwnerId, type RemotePreset } from './remote-presets';

const keyOf = (kind: PresetKind) => `lumarek.common-presets.${kind}.${getPresetOwnerId()}`;

/** Stores which presets this machine and the account have in common now. The account must have answered before. */
export const rememberCommonPresets = (kind: PresetKind, presets: readonly RemotePreset[]): void =>
  writeStoredText(keyOf(kind), JSON.stringify(presets.map(({ clientId }) => clientId)));

/**
 * Tells whether a preset was common to both last; null before the first time. Another one in the account comes from
 * another machine, and another one here has never been sent: neither was deleted on the other side.
 */
export function recallCommonPresets(kind: PresetKind): ((preset: RemotePreset) => boolean) | null {
  const stored = readStoredText(keyOf(kind));
  return stored === null ? null : ({ clientId }) => stored.includes(JSON.stringify(clientId));
}

export const isNotIn = (presets: readonly RemotePreset[]) => {
  const ids = new Set(presets.map(({ clientId }) => clientId));
  return ({ clientId }: RemotePreset) => !ids.has(clientId);
};

/** The presets here that the account has never had. */
export function listUnsentPresets(
  kind: PresetKind,
  own: readonly RemotePreset[],
  remote: readonly RemotePreset[],
): RemotePreset[] {
  const isCommon = recallCommonPresets(kind);
  return isCommon ? own.filter((preset) => !isCommon(preset)).filter(isNotIn(remote)) : [];
}
