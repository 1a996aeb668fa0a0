/**
 * `PresetKind` is derived from this array, so a kind added here extends both.
 */
export const PRESET_KINDS = ['area', 'recording', 'capture', 'subtitle'] as const;
export type PresetKind = (typeof PRESET_KINDS)[number];
