import type { CapturePreset } from './capture-presets';

/**
 * The start-up preset is named by the old storage, the cache, the account and other windows, in any order. Each may
 * replace what the one before it has applied, until the user frames the screenshot.
 */
export type StartupPhase = { name: 'waiting' } | { name: 'applied'; look: string } | { name: 'over' };

/** What follows when presets have arrived, and whether their start-up preset is to be applied now. */
export function hearStartupPreset(
  phase: StartupPhase,
  preset: CapturePreset | undefined,
  isFramedByUser: boolean,
): { phase: StartupPhase; apply?: CapturePreset } {
  if (phase.name === 'over' || isFramedByUser) return { phase: { name: 'over' } };
  if (!preset) return { phase };
  // The account's database doesn't keep the order of a record's fields.
  const look = JSON.stringify([preset.id, preset.settings, preset.globalColor], (_field, value) =>
    value?.constructor === Object ? Object.entries(value).sort(([a], [b]) => a.localeCompare(b)) : value,
  );
  if (phase.name === 'applied' && phase.look === look) return { phase };
  return { phase: { name: 'applied', look }, apply: preset };
}
