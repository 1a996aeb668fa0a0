import { readFileSync } from 'node:fs';
import {
  type AppPreferences,
  createDefaultAppPreferences,
  normalizeAppPreferences,
} from '#contracts/application/preferences';
import { isJsonObject } from '#contracts/base/json';
import { setAsideCorruptFile } from '../files/set-aside-corrupt-file';
import { writeFileAtomicSync } from '../files/write-file-atomic';

const PREFERENCES_DOCUMENT_VERSION = 1.2;

/** Ids of settings that were imported from the pages' storage. Each is imported only once. */
export type LegacyImports = Record<string, true>;

interface PreferencesDocument {
  version: number;
  values: AppPreferences;
  legacyImports: LegacyImports;
}

interface LoadedPreferences extends PreferencesDocument {
  /** New path of an unreadable preferences file, which was renamed. */
  damagedFilePath?: string | null;
}

export class FuturePreferencesVersionError extends Error {
  override readonly name = 'FuturePreferencesVersionError';

  constructor(readonly version: number) {
    super(`Preferences version ${version} is newer than supported version ${PREFERENCES_DOCUMENT_VERSION}.`);
  }
}

/** Reads a document of this or an older version, or a plain record from before documents had versions. */
function decodePreferencesDocument(text: string, isDev: boolean): { document: PreferencesDocument; migrated: boolean } {
  const parsed: unknown = JSON.parse(text);
  if (!isJsonObject(parsed)) throw new Error('The file holds no record of preferences.');
  const versioned = typeof parsed.version === 'number' ? parsed : null;
  const storedVersion = versioned?.version as number | undefined;
  if (storedVersion !== undefined && storedVersion > PREFERENCES_DOCUMENT_VERSION) {
    throw new FuturePreferencesVersionError(storedVersion);
  }

  const migrated = storedVersion !== PREFERENCES_DOCUMENT_VERSION;
  const values = normalizeAppPreferences(versioned ? versioned.values : parsed, isDev);
  if (migrated) values.askBeforeClosingUnsavedRecordings = true;
  return {
    document: {
      version: PREFERENCES_DOCUMENT_VERSION,
      values,
      legacyImports: readLegacyImports(versioned?.legacyImports),
    },
    migrated,
  };
}

export function readLegacyImports(value: unknown): LegacyImports {
  return Object.fromEntries(Object.keys(isJsonObject(value) ? value : {}).map((importId) => [importId, true]));
}

/**
 * Reads the preferences file. An unreadable file is renamed and replaced by the defaults. A file of a newer version is
 * refused and left unchanged.
 */
export function loadPreferencesState(filePath: string, isDev: boolean): LoadedPreferences {
  const defaults: PreferencesDocument = {
    version: PREFERENCES_DOCUMENT_VERSION,
    values: createDefaultAppPreferences(isDev),
    legacyImports: {},
  };
  let decoded: ReturnType<typeof decodePreferencesDocument>;
  try {
    decoded = decodePreferencesDocument(readFileSync(filePath, 'utf8'), isDev);
  } catch (error) {
    if (error instanceof FuturePreferencesVersionError) throw error;
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return defaults;
    console.error(`[preferences] Setting aside "${filePath}", which cannot be read:`, error);
    const damagedFilePath = setAsideCorruptFile(filePath);
    savePreferencesFile(filePath, defaults.values);
    return { ...defaults, damagedFilePath };
  }

  const { document, migrated } = decoded;
  if (migrated) {
    try {
      savePreferencesFile(filePath, document.values, document.legacyImports);
    } catch (error) {
      // Only logs the error, since the old file is still valid and will be migrated at the next start.
      console.error('[preferences] Failed to save the migrated preferences:', error);
    }
  }
  return document;
}

export function savePreferencesFile(filePath: string, values: AppPreferences, legacyImports: LegacyImports = {}): void {
  const document: PreferencesDocument = { version: PREFERENCES_DOCUMENT_VERSION, values, legacyImports };
  writeFileAtomicSync(filePath, `${JSON.stringify(document, null, 2)}\n`);
}
