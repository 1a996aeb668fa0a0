/*
 * Keeps the user's preferences in appState.preferences and on disk, and carries changes into the
 * login item, menus, shortcuts and windows. Requests from pages end in functions that replace the
 * preferences object, save the whole document and then inform services and windows, so a failed
 * save stops the later steps. loadAppPreferences has to run before the first change, because a
 * save writes the preferences and import ids held in memory over the file.
 */
import path from 'node:path';
import { app, dialog } from 'electron';
import {
  type AppPreferences,
  createDefaultAppPreferences,
  isPreferenceValue,
  normalizeAppPreferencePatch,
} from '#contracts/application/preferences';
import { isOneOf } from '#contracts/base/is-one-of';
import { isJsonObject } from '#contracts/base/json';
import { LEGACY_PREFERENCE_KEYS, type LegacyPreferencesImport } from '#contracts/channels/preferences';
import { appState } from '../../app-state';
import { isMac } from '../../platform';
import { services } from '../../services';
import { registerIpc, sendToAllWindows } from '../ipc/register-ipc';
import { tellOfDamagedPreferences } from './damaged-preferences-message';
import { trackAnalyticsPreference, trackChangedSettingsFields } from './preferences-analytics';
import {
  FuturePreferencesVersionError,
  type LegacyImports,
  loadPreferencesState,
  savePreferencesFile,
} from './preferences-store';

/**
 * Applies to the trimmed id and keys: 100 characters pass, 101 are refused.
 */
const LONGEST_SHORTCUT_TEXT = 100;
const MOST_CUSTOM_SHORTCUTS = 100;

/**
 * Every save writes these ids next to the preferences, so they are kept in memory to survive
 * changes that have nothing to do with imports.
 */
let legacyImports: LegacyImports = {};

const getAppPreferencesPath = () => path.join(app.getPath('userData'), 'preferences.json');

/**
 * Loads the preferences. Preferences of a newer version end the program, because continuing with defaults would
 * overwrite them.
 */
export function loadAppPreferences(): AppPreferences {
  try {
    const document = loadPreferencesState(getAppPreferencesPath(), appState.isDev);
    legacyImports = document.legacyImports;
    appState.preferences = document.values;
    if (document.damagedFilePath) tellOfDamagedPreferences(document.damagedFilePath);
    return document.values;
  } catch (error) {
    if (error instanceof FuturePreferencesVersionError) {
      dialog.showErrorBox(
        'Update required',
        'Your settings were saved by a newer version of this app. Please update the app to continue.',
      );
      // The throw below still follows, so no caller goes on with preferences that were not loaded.
      app.exit(1);
    }
    throw error;
  }
}

function saveAppPreferences(): void {
  savePreferencesFile(getAppPreferencesPath(), appState.preferences, legacyImports);
}

function broadcastAppPreferencesChanged(): void {
  sendToAllWindows('app-preferences:updated', appState.preferences);
}

/**
 * Validates a partial change of the preferences, saves it, applies it to the running system and informs all windows.
 */
export function updateAppPreferences(patch: unknown): void {
  // Kept for the comparison below, since appState.preferences is replaced before the save, which
  // reads it from there.
  const previous = appState.preferences;
  const next = normalizeAppPreferencePatch(previous, patch, appState.isDev);
  appState.preferences = next;
  saveAppPreferences();
  if (!app.isReady()) return;

  const changed = (key: keyof AppPreferences) => next[key] !== previous[key];
  if (changed('startAtLogin')) applyStartAtLoginPreference();
  if (changed('showMenuBarIcon')) applyStatusMenuPreference();
  if (changed('showDockIcon')) services.shell.reinforceDockIcon('preferences-show-dock-icon');
  if (changed('showAppDocksInScreenCaptures')) services.captureDock.applyDockCaptureProtection();
  if (changed('globalShortcutStyle')) registerShortcutsOfNewStyle();
  if (changed('analyticsEnabled')) trackAnalyticsPreference(next.analyticsEnabled);
  trackChangedSettingsFields(previous, next);
  services.shell.buildApplicationMenu();
  broadcastAppPreferencesChanged();
}

function registerShortcutsOfNewStyle(): void {
  const { globalShortcuts } = services;
  globalShortcuts.registerDockGlobalShortcuts();
  // The conflict check is not awaited, so the request is answered without it. The status goes to
  // the windows once the result is there.
  void globalShortcuts.refreshSystemScreenshotConflicts().then(() => globalShortcuts.broadcastGlobalShortcutStatus());
}

/**
 * A refused login item is only logged, so the remaining steps of an update still run.
 */
export function applyStartAtLoginPreference(): void {
  try {
    app.setLoginItemSettings({ openAtLogin: appState.preferences.startAtLogin, openAsHidden: true });
  } catch (error) {
    console.warn('[preferences] Failed to apply login item setting:', error);
  }
}

/** Shows or hides the status menu, which is only available while the main application can be used. */
export function applyStatusMenuPreference(): void {
  if (!isMac()) return;
  const { shell } = services;
  // Without full authorization the menu is removed even if the preference asks for it.
  if (appState.preferences.showMenuBarIcon && shell.isFullyAuthorized()) shell.createStatusMenu();
  else shell.removeStatusMenu();
}

/**
 * Sets a shortcut, or removes it when the keys are null or blank. A blank id is ignored without an
 * error.
 */
function setCustomShortcut(shortcutId: string, accelerator: string | null): void {
  const id = shortcutId.trim();
  if (!id) return;
  const { [id]: _replaced, ...others } = appState.preferences.customShortcuts;
  const shortcut = accelerator?.trim();
  if (shortcut && Math.max(id.length, shortcut.length) > LONGEST_SHORTCUT_TEXT) {
    throw new Error(`A shortcut's id and keys can have at most ${LONGEST_SHORTCUT_TEXT} characters each.`);
  }
  // `others` leaves out the id being set. With 100 stored shortcuts, replacing one counts 99
  // others and passes, while a new id counts 100 and is refused. Removal skips both limits.
  if (shortcut && Object.keys(others).length >= MOST_CUSTOM_SHORTCUTS) {
    throw new Error(`At most ${MOST_CUSTOM_SHORTCUTS} shortcuts can be stored. Remove one first.`);
  }
  appState.preferences = {
    ...appState.preferences,
    customShortcuts: shortcut ? { ...others, [id]: shortcut } : others,
  };
  saveAppPreferences();
  if (!app.isReady()) return;
  services.globalShortcuts.registerDockGlobalShortcuts();
  broadcastAppPreferencesChanged();
}

export function setAlwaysOpenExportTelemetryDevTools(alwaysOpenExportTelemetryDevTools: boolean): void {
  if (!appState.isDev) return;
  appState.preferences = { ...appState.preferences, alwaysOpenExportTelemetryDevTools };
  saveAppPreferences();
  if (!app.isReady()) return;
  services.shell.buildApplicationMenu();
  broadcastAppPreferencesChanged();
}

/** Stores the display to which the dock was moved. */
export function persistDockDisplayId(): void {
  const dockDisplayId = services.captureDock.displayId;
  // Avoids a write and a broadcast when the dock stayed on its display.
  if (dockDisplayId === appState.preferences.dockDisplayId) return;
  appState.preferences = { ...appState.preferences, dockDisplayId };
  saveAppPreferences();
  broadcastAppPreferencesChanged();
}

/** Imports settings that older versions stored in pages, each once. The page then deletes its copy. */
function importLegacyPreferences(entries: unknown): LegacyPreferencesImport {
  if (!Array.isArray(entries)) throw new Error('Legacy preference entries must be an array.');
  const importedIds: string[] = [];
  // Changes are collected in local variables and taken over after the loop, so an error in between
  // leaves the state untouched and many entries need just one save.
  let preferences = appState.preferences;
  let imports = legacyImports;

  for (const entry of entries) {
    if (!isJsonObject(entry) || typeof entry.importId !== 'string' || !entry.importId.trim()) continue;
    const { importId, key, value } = entry;
    // An id from an earlier import is confirmed again without applying its value, so a page that
    // kept its copy can't undo a later choice. For an invalid entry no id is returned.
    if (!Object.hasOwn(imports, importId)) {
      if (!isOneOf(LEGACY_PREFERENCE_KEYS, key) || !isPreferenceValue(key, value)) continue;
      preferences = normalizeAppPreferencePatch(preferences, { [key]: value }, appState.isDev);
      imports = { ...imports, [importId]: true };
    }
    importedIds.push(importId);
  }

  if (importedIds.length > 0) {
    appState.preferences = preferences;
    legacyImports = imports;
    saveAppPreferences();
    broadcastAppPreferencesChanged();
  }
  return { preferences: appState.preferences, importedIds };
}

/** Uses the default preferences until the file is loaded, and handles the pages' requests. */
export function registerPreferencesService(): void {
  appState.preferences = createDefaultAppPreferences(appState.isDev);
  // Reads the preferences after the change, because a change puts a new object in their place.
  const afterwards = (change: () => void) => {
    change();
    return appState.preferences;
  };

  registerIpc('app-preferences:get', () => appState.preferences);
  registerIpc('app-preferences:update', (_event, patch) => afterwards(() => updateAppPreferences(patch)));
  registerIpc('app-preferences:import-legacy', (_event, entries) => importLegacyPreferences(entries));
  // Keys that are not a string become null and so remove the shortcut. A missing id becomes blank
  // and is ignored.
  registerIpc('app-preferences:set-custom-shortcut', (_event, shortcutId, accelerator) =>
    afterwards(() => setCustomShortcut(String(shortcutId ?? ''), typeof accelerator === 'string' ? accelerator : null)),
  );
  // Takes the same way as a general update, so that the style is validated and the shortcuts are
  // registered anew.
  registerIpc('app-preferences:set-global-shortcut-style', (_event, style) =>
    afterwards(() => updateAppPreferences({ globalShortcutStyle: style })),
  );
  registerIpc('app-preferences:set-always-open-export-telemetry-devtools', (_event, enabled) =>
    afterwards(() => setAlwaysOpenExportTelemetryDevTools(Boolean(enabled))),
  );
}
