import type { PresetKind } from '#contracts/application/presets';
import { readStoredText, writeStoredText } from '../page-storage';
import { AREA_PRESET_LIMIT } from './area-presets';
import { getPresetOwnerId, type RemotePreset } from './remote-presets';

/** Number of presets that a person can save. Presets stored on several machines can exceed it. */
export const PRESET_LIMITS: Readonly<Record<PresetKind, number>> = {
  area: AREA_PRESET_LIMIT,
  subtitle: 5,
  recording: Number.POSITIVE_INFINITY,
  capture: Number.POSITIVE_INFINITY,
};

const keyOf = (kind: PresetKind) => `lumarek.common-presets.${kind}.${getPresetOwnerId()}`;

/**
 * Stores the list of presets that this machine and the account both have. Call it only after the account has answered.
 */
export const rememberCommonPresets = (kind: PresetKind, presets: readonly RemotePreset[]): void =>
  writeStoredText(keyOf(kind), JSON.stringify(presets.map(({ clientId }) => clientId)));

/**
 * Returns a function that tells whether this machine and the account both had a preset at their last comparison, or
 * null before the first one. If only one of them has a preset that they didn't share, it was added there, and not
 * deleted from the other.
 */
export function recallCommonPresets(kind: PresetKind): ((preset: RemotePreset) => boolean) | null {
  const stored = readStoredText(keyOf(kind));
  return stored === null ? null : ({ clientId }) => stored.includes(JSON.stringify(clientId));
}

export const isMissingFrom = (presets: readonly RemotePreset[]) => {
  const ids = new Set(presets.map(({ clientId }) => clientId));
  return ({ clientId }: RemotePreset) => !ids.has(clientId);
};

/**
 * Returns the local presets that the account may never have had. Before the first comparison, they can't be told from
 * presets deleted on another machine. The newest are kept as far as there is room: a deleted preset may return once,
 * but an unsent one isn't lost.
 */
export function listUnsentPresets(
  kind: PresetKind,
  own: readonly RemotePreset[],
  remote: readonly RemotePreset[],
): RemotePreset[] {
  const isCommon = recallCommonPresets(kind);
  const unsent = own.filter((preset) => !isCommon?.(preset)).filter(isMissingFrom(remote));
  return isCommon ? unsent : unsent.slice(Math.max(0, unsent.length + remote.length - PRESET_LIMITS[kind]));
}
