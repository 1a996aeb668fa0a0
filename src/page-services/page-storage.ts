import { isJsonObject } from '#contracts/base/json';

/**
 * Access to the page's `localStorage`, where older versions stored settings. Pages outside the application still do.
 */

export function readStoredText(key: string): string | null {
  try {
    return localStorage.getItem(key);
  } catch {
    return null;
  }
}

/** Writes to the page's `localStorage`. Errors are ignored, such as a full storage. */
export function writeStoredText(key: string, text: string): void {
  try {
    localStorage.setItem(key, text);
  } catch {}
}

/** Removes entries from the page's `localStorage`. After an error, the next start finds them again. */
export function removeStoredTexts(keys: string[]): void {
  for (const key of keys) {
    try {
      localStorage.removeItem(key);
    } catch {}
  }
}

const DOCUMENT_VERSION = 1;

/**
 * Reads a field of a JSON document in `localStorage`. Returns null if the document is missing or has another version.
 */
export function readStoredDocument(key: string, field: string): Record<string, unknown> | null {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(key) ?? '');
    if (!isJsonObject(stored) || stored.version !== DOCUMENT_VERSION) return null;
    const value = stored[field];
    return isJsonObject(value) ? value : null;
  } catch {
    return null;
  }
}

export function writeStoredDocument(key: string, field: string, value: object): void {
  localStorage.setItem(key, JSON.stringify({ version: DOCUMENT_VERSION, [field]: value }));
}

/** Calls back when another page of the same origin has written a key with this prefix. */
export function onStoredByOtherPage(keyStart: string, callback: () => void): () => void {
  const listen = ({ key }: StorageEvent) => {
    if (key?.startsWith(keyStart)) callback();
  };
  addEventListener('storage', listen);
  return () => removeEventListener('storage', listen);
}

/** Returns an id for the values that this page has stored, so that they are imported only once. */
export const importIdOf = (...keys: string[]): string => [location.pathname || 'root', ...keys].join(':');
