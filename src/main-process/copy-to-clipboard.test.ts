/*
 * Checks both ways of copying against doubles of Electron's clipboard and of the macOS script
 * tool. The stubbed environment variable selects the platform for each case.
 */
import { readFileSync } from 'node:fs';
import path from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { copyFileToClipboard, writePngToClipboard } from './copy-to-clipboard';
import { clipboard, nativeImage } from './testing/electron-double';
import { makePicture } from './testing/pictures';
import { provideTool } from './testing/provide-helper';
import { temporaryFolder } from './testing/temporary-folder';

const png = await makePicture(3, 2);

afterEach(() => {
  nativeImage.canLoad = true;
  vi.unstubAllEnvs();
});

test.each([
  ['darwin', 'public.png'],
  ['win32', 'image'],
])('on %s a picture is copied as "%s"', (system, type) => {
  vi.stubEnv('LUMAREK_PLATFORM', system);
  writePngToClipboard(png);
  expect(clipboard.picture).toEqual({ type, png });
  nativeImage.canLoad = false;
  // On macOS only the signature is checked, so a JPEG must fail there. Elsewhere a PNG that can't
  // be decoded fails as well, and so do four bytes, which are too few for a signature.
  const others = system === 'darwin' ? [Buffer.from('\xff\xd8\xff JPEG', 'latin1')] : [png, Buffer.alloc(4)];
  for (const other of others) expect(() => writePngToClipboard(other)).toThrow('Failed to load image from PNG data.');
  // A failed copy must leave the earlier picture on the clipboard.
  expect(clipboard.picture).toEqual({ type, png });
});

test('the path of a copied file is no part of the script', async () => {
  vi.stubEnv('LUMAREK_PLATFORM', 'darwin');
  const folder = temporaryFolder();
  // Quotes and shell characters would change the script if the path were inserted into it.
  const filePath = '/Users/me/"quoted" & $(echo).png';
  // Ends each argument with "|", which occurs in neither the script nor the path, so the split
  // below is exact.
  provideTool(folder, 'osascript', `printf '%s|' "$@" > '${folder}/arguments'`);
  await copyFileToClipboard(filePath);
  const [option, script, separator, argument] = readFileSync(path.join(folder, 'arguments'), 'utf8').split('|');
  expect([option, separator, argument]).toEqual(['-e', '--', filePath]);
  expect(script).toBe('on run argv\n  set the clipboard to POSIX file (item 1 of argv)\nend run');

  provideTool(folder, 'osascript', 'exit 1');
  await expect(copyFileToClipboard(filePath)).rejects.toThrow();
  vi.stubEnv('LUMAREK_PLATFORM', 'linux');
  await copyFileToClipboard(filePath);
  expect(clipboard.text).toBe(filePath);
});
