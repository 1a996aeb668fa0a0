import { isJsonObject } from '#contracts/base/json';

/** The page's own storage, which an older version used for more, and a page without the main process still does. */

export function readStoredText(key: string): string | null {
  try {
    return localStorage.getItem(key);
  } catch {
    return null;
  }
}

/** What can't be stored is as if it had never been. */
export function writeStoredText(key: string, text: string): void {
  try {
    localStorage.setItem(key, text);
  } catch {}
}

/** What can't be removed now is found again at the next start. */
export function removeStoredTexts(keys: string[]): void {
  for (const key of keys) {
    try {
      localStorage.removeItem(key);
    } catch {}
  }
}

const DOCUMENT_VERSION = 1;

/** One field of a stored document; null if there is no such document of this version. */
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

/** Calls back when another page of this origin has written a key that begins so. */
export function onStoredByOtherPage(keyStart: string, callback: () => void): () => void {
  const listen = ({ key }: StorageEvent) => {
    if (key?.startsWith(keyStart)) callback();
  };
  addEventListener('storage', listen);
  return () => removeEventListener('storage', listen);
}

/** Each page hands over its own copy of a stored value once. */
export const importIdOf = (...keys: string[]): string => [location.pathname || 'root', ...keys].join(':');
