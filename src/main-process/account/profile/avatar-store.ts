/** Stores a picture for each account, on this machine only. */
import { createHash } from 'node:crypto';
import { existsSync, readFileSync, rmSync, statSync } from 'node:fs';
import path from 'node:path';
import { writeFileAtomicSync } from '../../shell/files/write-file-atomic';

/**
 * The limit is inclusive: 8,388,608 bytes are accepted, and one more is refused.
 */
const MAX_AVATAR_BYTES = 8 * 1024 * 1024;

/** Supported picture formats. The signature is compared with the file's first bytes in hexadecimal. */
const FORMATS = [
  { extension: '.png', mimeType: 'image/png', signature: /^89504e470d0a1a0a/ },
  { extension: '.jpg', mimeType: 'image/jpeg', signature: /^ffd8ff/ },
  { extension: '.jpeg', mimeType: 'image/jpeg', signature: /^ffd8ff/ },
  { extension: '.webp', mimeType: 'image/webp', signature: /^52494646.{8}57454250/ },
];

/**
 * Without the dot, as Electron's file dialog expects extensions in its filters.
 */
export const AVATAR_EXTENSIONS = FORMATS.map(({ extension }) => extension.slice(1));

/**
 * Hashing turns any id into 64 hexadecimal digits, so no character of an id can affect the path.
 */
const pathOf = (root: string, userId: string, extension: string) =>
  path.join(root, 'avatars', createHash('sha256').update(userId).digest('hex') + extension);

/**
 * Takes the first format in the order of FORMATS whose file exists. A file that can't be read
 * counts as no picture.
 */
export function loadAvatarDataUrl(root: string, userId: string): string | null {
  const format = FORMATS.find(({ extension }) => existsSync(pathOf(root, userId, extension)));
  if (!format) return null;
  try {
    return `data:${format.mimeType};base64,${readFileSync(pathOf(root, userId, format.extension), 'base64')}`;
  } catch {
    return null;
  }
}

/**
 * Tries every extension, as the stored format isn't recorded anywhere. Missing files are ignored,
 * and without `keptExtension` all are deleted.
 */
export function deleteAvatarForUser(root: string, userId: string, keptExtension?: string): void {
  for (const { extension } of FORMATS) {
    if (extension !== keptExtension) rmSync(pathOf(root, userId, extension), { force: true });
  }
}

/** Stores a new picture and returns its data URL. The old picture is deleted only afterwards. */
export function saveAvatarForUser(root: string, userId: string, sourcePath: string): string {
  // "me.JPG" gives ".jpg". The extension only selects the format, and the content must match it
  // below.
  const format = FORMATS.find(({ extension }) => extension === path.extname(sourcePath).toLowerCase());
  if (!format) throw new Error('Unsupported image type. Choose a PNG, JPG, or WEBP file.');
  // The size is checked before reading, so a huge file is never loaded into memory.
  if (statSync(sourcePath).size > MAX_AVATAR_BYTES) throw new Error('Image is too large. Choose a file under 8MB.');
  const bytes = readFileSync(sourcePath);
  // Twelve bytes give 24 digits, just enough for WebP: 8 for "RIFF", 8 for the size and 8 for
  // "WEBP". An empty file gives an empty text and matches nothing.
  if (!format.signature.test(bytes.toString('hex', 0, 12))) {
    throw new Error("That file doesn't look like a valid PNG, JPG, or WEBP image.");
  }
  writeFileAtomicSync(pathOf(root, userId, format.extension), bytes);
  // Needed when the format changes: after a PNG is replaced by a JPEG, loadAvatarDataUrl would
  // otherwise still find the PNG first.
  deleteAvatarForUser(root, userId, format.extension);
  const dataUrl = loadAvatarDataUrl(root, userId);
  if (!dataUrl) throw new Error('Could not read the saved avatar.');
  return dataUrl;
}
