import type { PresetKind } from '#contracts/application/presets';
import { readStoredText, writeStoredText } from '../page-storage';
import { AREA_PRESET_LIMIT } from './area-presets';
import { getPresetOwnerId, type RemotePreset } from './remote-presets';

/** How many a person can save. What several machines have stored apart can be more. */
export const PRESET_LIMITS: Readonly<Record<PresetKind, number>> = {
  area: AREA_PRESET_LIMIT,
  subtitle: 5,
  recording: Number.POSITIVE_INFINITY,
  capture: Number.POSITIVE_INFINITY,
};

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

/**
 * The presets here that the account may never have had. Before the first comparison, nothing tells them from those that
 * were deleted on another machine. The newest of them stay as far as there is room: a deleted one may come back once, so
 * that none is lost that was never sent.
 */
export function listUnsentPresets(
  kind: PresetKind,
  own: readonly RemotePreset[],
  remote: readonly RemotePreset[],
): RemotePreset[] {
  const isCommon = recallCommonPresets(kind);
  const unsent = own.filter((preset) => !isCommon?.(preset)).filter(isNotIn(remote));
  return isCommon ? unsent : unsent.slice(Math.max(0, unsent.length + remote.length - PRESET_LIMITS[kind]));
}
