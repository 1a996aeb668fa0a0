/*
 * Keeps the user's caption styles in a synced list and hands components a small interface to it.
 * Records from the older local storage entry and from remote rows pass the same schema check
 * before they enter the list. Saving touches two places, the list and the open document, while
 * removing touches only the list.
 */
import { useMemo } from 'react';
import * as v from 'valibot';
import type { SubtitlePreset } from '#contracts/project/subtitles';
import { PRESET_LIMITS } from '#page-services/presets/common-presets';
import { type SyncedPresetsOptions, useSyncedPresets } from '#page-services/presets/use-synced-presets';
import { normalizeFontFamily } from '#render-model/text/text-fonts';
import { merge } from '../document/pieces';
import type { Editor } from '../editor/editor';

/** Limit for saving on this machine. Presets from other machines may exceed it. */
export const MAX_SAVED_SUBTITLE_PRESETS = PRESET_LIMITS.subtitle;

export interface SubtitlePresets {
  presets: readonly SubtitlePreset[];
  /** Saves a preset and applies it to the captions, even if the list is full. */
  save(preset: SubtitlePreset): void;
  remove(id: string): void;
}

/**
 * Used only as a test: the filter passes on the original objects, so fields that aren't listed
 * here, such as fontFamily, are kept.
 */
const presetSchema = v.looseObject({
  ...v.entriesFromList(['id', 'name', 'color', 'highlightColor', 'strokeColor'], v.string()),
  ...v.entriesFromList(
    ['fontSize', 'strokeWidth', 'bottomMargin', 'maxWidth', 'letterSpacing', 'lineHeight'],
    v.number(),
  ),
  ...v.entriesFromList(['maxWordsPerCaption', 'pauseBreakGap', 'lingerSeconds', 'pauseHoldSeconds'], v.number()),
});

const isSavedSubtitlePreset = (record: unknown): record is SubtitlePreset => v.is(presetSchema, record);
/**
 * Drops an invalid record by itself, so that one bad entry doesn't cost the user the others.
 */
const decodeRecords = (records: unknown[]) => records.filter(isSavedSubtitlePreset);

function decodeLegacyPresets(text: string): SubtitlePreset[] {
  // Throws if the text isn't JSON or its version isn't 1. Single presets are left unknown here,
  // because decodeRecords judges them one by one.
  const { presets } = v.parse(v.object({ version: v.literal(1), presets: v.array(v.unknown()) }), JSON.parse(text));
  return decodeRecords(presets)
    .slice(0, MAX_SAVED_SUBTITLE_PRESETS)
    .map((preset) => (preset.fontFamily ? { ...preset, fontFamily: normalizeFontFamily(preset.fontFamily) } : preset));
}

const STORAGE: SyncedPresetsOptions<SubtitlePreset> = {
  kind: 'subtitle',
  legacy: { storageKey: 'orvelle.savedSubtitlePresets', decodeRecords: decodeLegacyPresets },
  decodeRecords,
  toRemote: (preset) => ({ clientId: preset.id, name: preset.name, payload: preset }),
  // The row's id and name come last and so win over those in the payload. A null payload leaves
  // just these two fields, which fails the schema, and the row is dropped.
  fromRemote: (rows) =>
    decodeRecords(rows.map(({ clientId, name, payload }) => ({ ...Object(payload), id: clientId, name }))),
};

/** Returns the user's saved caption styles. Call it once, in a component that stays mounted. */
export function useSubtitlePresets(editor: Editor): SubtitlePresets {
  const { presets, setPresets } = useSyncedPresets(STORAGE);
  return useMemo(
    () => ({
      presets,
      save(preset) {
        if (presets.length < MAX_SAVED_SUBTITLE_PRESETS) setPresets((list) => [...list, preset]);
        editor.edit((document) => merge(document, { activeSubtitlePreset: preset }));
      },
      // The document holds its own activeSubtitlePreset, so captions keep a style that is removed
      // from the list.
      remove: (id) => setPresets((list) => list.filter((preset) => preset.id !== id)),
    }),
    [editor, presets, setPresets],
  );
}
