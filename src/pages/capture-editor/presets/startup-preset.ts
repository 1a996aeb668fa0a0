import type { CapturePreset } from './capture-presets';

/**
 * State of the start-up preset, which new screenshots get. It can arrive from the old storage, the cache, the account
 * and other windows, in any order. Each arrival may replace the one before, until the user changes the look.
 */
export type StartupPhase = { name: 'waiting' } | { name: 'applied'; look: string } | { name: 'over' };

/** Returns the next state after presets have arrived, and the start-up preset if it must be applied now. */
export function advanceStartupPhase(
  phase: StartupPhase,
  preset: CapturePreset | undefined,
  isFramedByUser: boolean,
): { phase: StartupPhase; apply?: CapturePreset } {
  if (phase.name === 'over' || isFramedByUser) return { phase: { name: 'over' } };
  if (!preset) return { phase };
  // Sorts the fields, because the account's database doesn't keep their order.
  const look = JSON.stringify([preset.id, preset.settings, preset.globalColor], (_field, value) =>
    value?.constructor === Object ? Object.entries(value).sort(([a], [b]) => a.localeCompare(b)) : value,
  );
  if (phase.name === 'applied' && phase.look === look) return { phase };
  return { phase: { name: 'applied', look }, apply: preset };
}
