/*
 * Pins how the main process checks values that come from pages: which error text a refused value
 * gives, and in what form an accepted value comes back. The first table runs one validator per row
 * against a bad value. The later tests cover trimming, Unicode composition and length limits, then
 * the two functions that answer with undefined or null where the others throw.
 */
import { expect, test } from 'vitest';
import {
  assertAbsolutePath,
  assertArrayBufferLike,
  assertLibraryWindowTarget,
  assertNonEmptyString,
  assertPresetKind,
  assertProjectFileTitle,
  assertReceiptFileTitle,
  assertSessionFileName,
  assertUint8ArrayLike,
  normalizeRecordingResolution,
  sanitizeOptionalAbsoluteDirectory,
} from './argument-validators';

/**
 * One pattern refuses slashes, backslashes and the NUL character alike, so two rows share this
 * text.
 */
const separatorMessage = 'title must not contain "/" or "\\".';

// Some rows also fix the order of the checks. A project title of 121 characters fails the general
// limit of 120 before the project limit of 40 is reached, and " .mp4" is trimmed first, so its dot
// counts as the first character.
test.each<[string, (value: unknown, label: string) => unknown, unknown]>([
  ['jobId must be a string.', assertNonEmptyString, 7],
  ['jobId must not be empty.', assertNonEmptyString, ' \n'],
  ['jobId must be an absolute path.', assertAbsolutePath, 'Movies/a.mp4'],
  ['jobId must be a single workdir-relative file name.', assertSessionFileName, 'a..b.mp4'],
  ['jobId must be a single workdir-relative file name.', assertSessionFileName, 'assets/a.mp4'],
  ['jobId must be a single workdir-relative file name.', assertSessionFileName, 'assets\\a.mp4'],
  ['title must be a non-empty string.', assertReceiptFileTitle, null],
  ['title must be a non-empty string.', assertReceiptFileTitle, '  '],
  ['title must be at most 120 characters.', assertReceiptFileTitle, 'x'.repeat(121)],
  [separatorMessage, assertReceiptFileTitle, 'a/b'],
  [separatorMessage, assertReceiptFileTitle, 'a\0b'],
  ['title must be at most 40 characters.', assertProjectFileTitle, 'x'.repeat(41)],
  ["A name can't begin with a dot: the file would be hidden.", assertReceiptFileTitle, ' .mp4'],
  ['title must be at most 120 characters.', assertProjectFileTitle, 'x'.repeat(121)],
  ['jobId must be an ArrayBuffer.', assertArrayBufferLike, new Uint8Array(2)],
  ['jobId must be a Uint8Array.', assertUint8ArrayLike, new ArrayBuffer(2)],
  ['jobId must be a Uint8Array.', assertUint8ArrayLike, new Int8Array(2)],
  ['Invalid library window target.', assertLibraryWindowTarget, null],
  ['Unknown preset kind.', assertPresetKind, 'Area'],
])('%s', (message, validate, value) => {
  // An Error object makes the whole message count, where a string would match any part of it. The
  // title validators take "jobId" as the current title; its 5 characters are too few to raise a
  // limit.
  expect(() => validate(value, 'jobId')).toThrow(new Error(message));
});

test('a good value comes back, texts without the blanks around them', () => {
  const bytes = new Uint8Array(2);
  expect(assertNonEmptyString(' job 1 ', 'jobId')).toBe('job 1');
  expect(assertAbsolutePath(' /tmp/../etc ', 'filePath')).toBe('/tmp/../etc');
  expect(assertSessionFileName('my clip.mp4', 'filename')).toBe('my clip.mp4');
  expect(assertReceiptFileTitle('x'.repeat(41))).toHaveLength(41);
  expect(assertProjectFileTitle(` ${'x'.repeat(40)} `)).toHaveLength(40);
  // A current title that is already too long raises both limits to its own length: max(120, 130)
  // and max(40, 130) both give 130.
  expect(assertProjectFileTitle('y'.repeat(130), 'x'.repeat(130))).toHaveLength(130);
  // The limit is max(40, 45) = 45 here, so an edit to 46 characters is refused, and the message
  // names the raised limit.
  expect(() => assertProjectFileTitle('y'.repeat(46), 'x'.repeat(45))).toThrow('at most 45 characters');
  // In decomposed form each syllable takes three characters, 120 in all. Composing them first
  // brings the title back to 40, which just fits.
  expect(assertProjectFileTitle('한'.repeat(40).normalize('NFD'))).toBe('한'.repeat(40));
  // The extension is compared without regard to case, and only the given one is cut off, so ".v2"
  // in the next line stays part of the name.
  expect(assertReceiptFileTitle('Demo.MP4', 'Tour', '.mp4')).toBe('Demo');
  expect(assertReceiptFileTitle('Demo.v2', 'Tour', '.mp4')).toBe('Demo.v2');
  expect(assertArrayBufferLike(bytes.buffer, 'data')).toBe(bytes.buffer);
  expect(assertUint8ArrayLike(bytes, 'data')).toBe(bytes);
  expect(assertLibraryWindowTarget(undefined)).toBeUndefined();
  expect(assertPresetKind('subtitle')).toBe('subtitle');
});

test('a resolution outside the set is absent, which differs from none', () => {
  expect(['4k', null, '4K', '480p', undefined].map(normalizeRecordingResolution)).toEqual([
    '4k',
    null,
    undefined,
    undefined,
    undefined,
  ]);
});

// A tilde isn't expanded, so "~/Movies" counts as relative.
test('an optional folder is an absolute path or nothing', () => {
  expect([' /Users/me ', '~/Movies', ' ', 5].map(sanitizeOptionalAbsoluteDirectory)).toEqual([
    '/Users/me',
    null,
    null,
    null,
  ]);
});
