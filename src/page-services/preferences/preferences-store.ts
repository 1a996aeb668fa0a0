/*
 * Loads, changes and follows the preferences, through the page bridge where it offers the method
 * and otherwise through a document in `localStorage`. Loading also moves over values from older
 * keys: the main process imports them, or they are merged into the document, and their keys are
 * removed only afterwards. The functions look up the bridge at each call and keep no state of
 * their own.
 */
import { type AppPreferences, createDefaultAppPreferences } from '#contracts/application/preferences';
import type { LEGACY_PREFERENCE_KEYS, LegacyPreference } from '#contracts/channels/preferences';
import { offeredBridge } from '../page-bridge';
import {
  importIdOf,
  onStoredByOtherPage,
  readStoredDocument,
  readStoredText,
  removeStoredTexts,
  writeStoredDocument,
} from '../page-storage';

export const DEFAULT_APP_PREFERENCES: AppPreferences = createDefaultAppPreferences(false);

/** Storage key of the preferences if the page is open outside the application. */
const DOCUMENT_KEY = 'lumarek.preferences.document';

const readDocument = (): Partial<AppPreferences> => readStoredDocument(DOCUMENT_KEY, 'values') ?? {};
const writeDocument = (values: Partial<AppPreferences>) => writeStoredDocument(DOCUMENT_KEY, 'values', values);
const withDefaults = (values: Partial<AppPreferences>): AppPreferences => ({ ...DEFAULT_APP_PREFERENCES, ...values });

type LegacyEntry = LegacyPreference & { storageKey: string };

/**
 * Maps each accepted text to itself, so that texts and flags are read by the same lookup.
 */
const texts = (...accepted: string[]): Record<string, unknown> =>
  Object.fromEntries(accepted.map((text) => [text, text]));
const flags: Record<string, unknown> = { true: true, false: false };

/** Preferences that older versions stored in each page as "orvelle.<key>", and how to read them. */
const legacyPreferences = {
  exportPerformanceMode: texts('auto', 'off'),
  exportWorkerJobMode: texts('auto', 'off'),
  exportDecoderMode: texts('auto', 'force-html-seek-capture'),
  exportShowDevSettings: flags,
  previewUncappedResolution: flags,
} satisfies Record<(typeof LEGACY_PREFERENCE_KEYS)[number], Record<string, unknown>>;

function collectLegacyEntries(): LegacyEntry[] {
  return Object.entries(legacyPreferences).flatMap(([key, meanings]) => {
    const storageKey = `orvelle.${key}`;
    const text = readStoredText(storageKey);
    // `hasOwn` keeps out inherited names such as "toString". An unknown text is skipped, and its
    // key stays in storage.
    if (text === null || !Object.hasOwn(meanings, text)) return [];
    return [{ storageKey, importId: importIdOf(storageKey), key, value: meanings[text] }];
  });
}

const forgetLegacyEntries = (entries: LegacyEntry[]) => removeStoredTexts(entries.map(({ storageKey }) => storageKey));

export async function loadAppPreferences(): Promise<AppPreferences> {
  const bridge = offeredBridge();
  const entries = collectLegacyEntries();
  if (bridge.getAppPreferences) {
    if (entries.length === 0 || !bridge.importLegacyAppPreferences) return bridge.getAppPreferences();
    const { preferences, importedIds } = await bridge.importLegacyAppPreferences(
      entries.map(({ importId, key, value }) => ({ importId, key, value })),
    );
    // Keys that the main process hasn't confirmed stay, and are offered again at the next load.
    forgetLegacyEntries(entries.filter(({ importId }) => importedIds.includes(importId)));
    return preferences;
  }
  // Old entries are spread last, so an old "true" replaces a false in the document.
  const values = { ...readDocument(), ...Object.fromEntries(entries.map(({ key, value }) => [key, value])) };
  if (entries.length > 0) {
    // Must come before the removal: if the storage is full, this throws and the old keys are still
    // there.
    writeDocument(values);
    forgetLegacyEntries(entries);
  }
  return withDefaults(values);
}

/** Changes preferences and returns the complete new record. */
export async function updateAppPreferences(patch: Partial<AppPreferences>): Promise<AppPreferences> {
  const bridge = offeredBridge();
  if (bridge.updateAppPreferences) return bridge.updateAppPreferences(patch);
  // Saves a complete record, so values that were defaults until now are fixed in the document.
  const preferences = { ...withDefaults(readDocument()), ...patch };
  writeDocument(preferences);
  return preferences;
}

/**
 * Calls the listener at every change of the preferences, including this page's own. Returns a function that
 * unsubscribes.
 */
export function subscribeAppPreferences(listener: (preferences: AppPreferences) => void): () => void {
  const bridge = offeredBridge();
  if (bridge.onAppPreferencesChanged) return bridge.onAppPreferencesChanged(listener);
  // The callback gets no values, so the document is read again.
  return onStoredByOtherPage(DOCUMENT_KEY, () => listener(withDefaults(readDocument())));
}
