export const PRESET_KINDS = ['area', 'recording', 'capture', 'subtitle'] as const;
export type PresetKind = (typeof PRESET_KINDS)[number];

/** What a page sees of one kind's presets. */
export interface PresetCacheSnapshot {
  kind: PresetKind;
  /** Grows by one with every change; a page names the one that its change builds on. */
  revision: number;
  /** The pages alone know what a record means. */
  records: unknown[];
  localUpdatedAtMs: number | null;
  startupPresetId: string;
}

/** A conflict carries the presets as they are now: the page repeats its change on them. */
export type PresetCacheReplacement =
  { ok: true; snapshot: PresetCacheSnapshot } | { ok: false; reason: 'conflict'; snapshot: PresetCacheSnapshot };

/** Presets that a page kept for itself before the main process owned them. */
export interface LegacyPresets {
  importId: string;
  kind: PresetKind;
  records?: unknown[] | undefined;
  localUpdatedAtMs?: number | null | undefined;
  startupPresetId?: string | undefined;
}

export interface LegacyPresetsImport {
  imported: true;
  snapshot: PresetCacheSnapshot;
}
