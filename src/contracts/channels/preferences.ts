/*
 * Declares the calls that read and change the application's preferences, and the import of those
 * that pages once kept themselves. Calls that change a preference return the whole
 * `AppPreferences`, and the push carries the same type, so a page can replace its copy without
 * merging. The compiler checks the legacy keys against `AppPreferences`, so renaming a preference
 * there fails here.
 */
import type { AppPreferences, GlobalShortcutStyle } from '../application/preferences';
import { defineIncoming, definePushes, everyRole, signature } from './define';

/** Preferences that older versions stored in a page. */
export const LEGACY_PREFERENCE_KEYS = [
  'exportPerformanceMode',
  'exportWorkerJobMode',
  'exportDecoderMode',
  'exportShowDevSettings',
  'previewUncappedResolution',
] as const satisfies (keyof AppPreferences)[];

/** A preference that an older version stored in a page. */
export interface LegacyPreference {
  /**
   * Comes back in `importedIds` after a successful import, which tells the page which copy to
   * delete.
   */
  importId: string;
  /**
   * Any string fits this type, not just one of `LEGACY_PREFERENCE_KEYS`.
   */
  key: string;
  /**
   * Has to be narrowed before use, since nothing here ties it to the type that `key` calls for.
   */
  value: unknown;
}

export interface LegacyPreferencesImport {
  /**
   * The complete preferences, not just the imported ones.
   */
  preferences: AppPreferences;
  /** Ids of the preferences that were imported, whose copies the page may delete now. */
  importedIds: string[];
}

/**
 * `app-preferences:update` takes just the fields to change.
 */
export const preferencesIncoming = defineIncoming({
  'app-preferences:get': { member: 'getAppPreferences', call: signature<() => AppPreferences>() },
  'app-preferences:update': {
    member: 'updateAppPreferences',
    call: signature<(patch: Partial<AppPreferences>) => AppPreferences>(1),
  },
  'app-preferences:import-legacy': {
    member: 'importLegacyAppPreferences',
    ...everyRole,
    call: signature<(entries: LegacyPreference[]) => LegacyPreferencesImport>(1),
  },
  'app-preferences:set-always-open-export-telemetry-devtools': {
    member: 'setAlwaysOpenExportTelemetryDevTools',
    call: signature<(enabled: boolean) => AppPreferences>(1),
  },
  'app-preferences:set-custom-shortcut': {
    member: 'setCustomShortcut',
    call: signature<(shortcutId: string, accelerator: string) => AppPreferences>(2),
  },
  'app-preferences:set-global-shortcut-style': {
    member: 'setGlobalShortcutStyle',
    call: signature<(style: GlobalShortcutStyle) => AppPreferences>(1),
  },
});

export const preferencesPushes = definePushes({
  'app-preferences:updated': {
    member: 'onAppPreferencesChanged',
    call: signature<(preferences: AppPreferences) => void>(1),
  },
});
