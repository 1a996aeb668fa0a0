import path from 'node:path';
import { types } from 'node:util';
import { EXPORT_RESOLUTIONS, type RecordingResolution } from '#contracts/application/preferences';
import { PRESET_KINDS, type PresetKind } from '#contracts/application/presets';
import { isOneOf } from '#contracts/base/is-one-of';

const MAX_TITLE_LENGTH = 120;
const MAX_PROJECT_TITLE_LENGTH = 40;

export function assertNonEmptyString(value: unknown, label: string): string {
  if (typeof value !== 'string') throw new Error(`${label} must be a string.`);
  const text = value.trim();
  if (!text) throw new Error(`${label} must not be empty.`);
  return text;
}

/** Checks only the form of a path, not whether pages may access it. */
export function assertAbsolutePath(value: unknown, label: string): string {
  const text = assertNonEmptyString(value, label);
  if (!path.isAbsolute(text)) throw new Error(`${label} must be an absolute path.`);
  return text;
}

export function assertSessionFileName(value: unknown, label: string): string {
  const name = assertNonEmptyString(value, label);
  if (/\.\.|[/\\]/.test(name)) throw new Error(`${label} must be a single workdir-relative file name.`);
  return name;
}

function assertTitleLength(title: string, maxLength: number, currentTitle = ''): void {
  // Accepts an existing title that is too long if it is edited without getting longer.
  const longest = Math.max(maxLength, currentTitle.normalize().length);
  if (title.length > longest) throw new Error(`title must be at most ${longest} characters.`);
}

export function assertBoundedTitle(value: unknown, currentTitle?: string): string {
  // Combines characters before counting them, because macOS stores accented letters in file names as several characters
  // each.
  const title = typeof value === 'string' ? value.trim().normalize() : '';
  if (!title) throw new Error('title must be a non-empty string.');
  assertTitleLength(title, MAX_TITLE_LENGTH, currentTitle);
  return title;
}

/** Checks a title that is used as a file name. A typed extension is removed, because the file already has one. */
export function assertReceiptFileTitle(value: unknown, currentTitle = '', extension = ''): string {
  const typed = assertBoundedTitle(value, currentTitle);
  if (/[/\\\0]/.test(typed)) throw new Error('title must not contain "/" or "\\".');
  if (typed.startsWith('.')) throw new Error("A name can't begin with a dot: the file would be hidden.");
  const hasExtension = typed.toLowerCase().endsWith(extension.toLowerCase());
  return hasExtension ? typed.slice(0, typed.length - extension.length).trim() : typed;
}

export function assertProjectFileTitle(value: unknown, currentTitle = '', extension = ''): string {
  const title = assertReceiptFileTitle(value, currentTitle, extension);
  assertTitleLength(title, MAX_PROJECT_TITLE_LENGTH, currentTitle);
  return title;
}

export function assertArrayBufferLike(value: unknown, label: string): ArrayBuffer {
  if (!types.isArrayBuffer(value)) throw new Error(`${label} must be an ArrayBuffer.`);
  return value;
}

export function assertUint8ArrayLike(value: unknown, label: string): Uint8Array {
  if (!types.isUint8Array(value)) throw new Error(`${label} must be a Uint8Array.`);
  return value;
}

/** Refuses any argument, since pages can't choose which part of the library opens. */
export function assertLibraryWindowTarget(value: unknown): undefined {
  if (value !== undefined) throw new Error('Invalid library window target.');
}

export function assertPresetKind(value: unknown): PresetKind {
  if (!isOneOf(PRESET_KINDS, value)) throw new Error('Unknown preset kind.');
  return value;
}

/**
 * Checks a recording resolution from a page. Returns undefined for an invalid value. Null is valid and means "none".
 */
export function normalizeRecordingResolution(value: unknown): RecordingResolution | null | undefined {
  return value === null || isOneOf(EXPORT_RESOLUTIONS, value) ? value : undefined;
}

export function sanitizeOptionalAbsoluteDirectory(value: unknown): string | null {
  const text = typeof value === 'string' ? value.trim() : '';
  return path.isAbsolute(text) ? text : null;
}
