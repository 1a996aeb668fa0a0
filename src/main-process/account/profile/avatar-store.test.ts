/*
 * These tests use real files in a temporary folder, where the account "ada" already has a PNG at
 * the start of each test. They check that a new picture replaces it only once it is accepted and
 * written, and that refusals, failed writes and other accounts leave it as it was.
 */
import { mkdirSync, readdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { temporaryFolder } from '../../testing/temporary-folder';
import { deleteAvatarForUser, loadAvatarDataUrl, saveAvatarForUser } from './avatar-store';

const PNG = Buffer.from('89504e470d0a1a0a', 'hex');
const JPEG = Buffer.from('ffd8ffe0', 'hex');
/**
 * The size field begins with a line feed, which a dot in a pattern wouldn't match in raw text. In
 * hexadecimal it is the two digits "0a".
 */
const WEBP = Buffer.from('RIFF\n\0\0\0WEBP');
const LARGEST = 8 * 1024 * 1024;
/** The SHA-256 of "ada". */
const DIGEST = 'fdee430d40bd57deeac186cd9790033d0f06f909a8806e7ce6e717ab7c7d5029';
const OLD_AVATAR = 'data:image/png;base64,iVBORw0KGgo=';

let root: string;
const avatars = () => path.join(root, 'avatars');

/**
 * Writes the chosen file next to the "avatars" folder, so the source and the stored copy are
 * different files.
 */
function choose(name: string, content: Buffer, userId = 'ada'): string {
  writeFileSync(path.join(root, name), content);
  return saveAvatarForUser(root, userId, path.join(root, name));
}

beforeEach(() => {
  root = temporaryFolder();
  choose('old.png', PNG);
});

// Buffer.concat fills up with zeros to the given length, so the last row has exactly the largest
// allowed size.
test.each([
  ['me.JPG', JPEG, '.jpg', 'image/jpeg'],
  ['me.webp', WEBP, '.webp', 'image/webp'],
  ['largest.png', Buffer.concat([PNG], LARGEST), '.png', 'image/png'],
])('%s replaces the old picture', (name, content, extension, type) => {
  // Compared outside of `expect`, so that a failure doesn't print the roughly 11 million
  // characters of the largest picture.
  expect(choose(name, content) === `data:${type};base64,${content.toString('base64')}`).toBe(true);
  expect(readdirSync(avatars())).toEqual([DIGEST + extension]);
});

test.each([
  ['me.gif', PNG, 'Unsupported image type.'],
  ['large.png', Buffer.concat([PNG], LARGEST + 1), 'Image is too large.'],
  ['jpeg.png', JPEG, "doesn't look like a valid"],
  ['sound.webp', Buffer.from('RIFF\0\0\0\0WAVE'), "doesn't look like a valid"],
  ['empty.jpg', Buffer.alloc(0), "doesn't look like a valid"],
])('%s is refused', (name, content, message) => {
  expect(() => choose(name, content)).toThrow(message);
  expect(loadAvatarDataUrl(root, 'ada')).toBe(OLD_AVATAR);
});

test('the picture survives a copy that fails, and being chosen itself', () => {
  // A folder with content blocks the path of the new JPEG, so the write fails after all checks
  // have passed.
  mkdirSync(path.join(avatars(), `${DIGEST}.jpg`, 'in the way'), { recursive: true });
  expect(() => choose('me.jpg', JPEG)).toThrow();
  expect(loadAvatarDataUrl(root, 'ada')).toBe(OLD_AVATAR);

  const other = temporaryFolder();
  saveAvatarForUser(other, 'ada', path.join(root, 'old.png'));
  // The source is the stored file itself. It survives because it is read before the write, and its
  // extension is exempt from the deletion.
  expect(saveAvatarForUser(other, 'ada', path.join(other, 'avatars', `${DIGEST}.png`))).toBe(OLD_AVATAR);
});

test('each account has a picture of its own', () => {
  expect(loadAvatarDataUrl(root, 'grace')).toBeNull();
  choose('grace.jpg', JPEG, 'grace');
  deleteAvatarForUser(root, 'grace');
  expect([loadAvatarDataUrl(root, 'grace'), loadAvatarDataUrl(root, 'ada')]).toEqual([null, OLD_AVATAR]);
});
