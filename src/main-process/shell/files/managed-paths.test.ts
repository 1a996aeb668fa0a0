/*
 * Checks how paths are resolved and compared with the registered roots, using real files and
 * symbolic links in one shared folder. The setup registers one root for reading and writing
 * through a link, and another for writing only. The tests then name paths inside, beside and
 * outside them, and expect either the real path or a particular error. Roots can't be
 * unregistered, so a test that needs an unregistered place must choose a new name.
 */
import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs';
import { rm, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { beforeAll, expect, test } from 'vitest';
import { sharedTemporaryFolder } from '../../testing/temporary-folder';
import {
  assertManagedReadPath,
  assertManagedWritePath,
  assertPathWithinRoot,
  isManagedReadPath,
  isManagedWritePath,
  registerManagedRoot,
  registerManagedWritableRoot,
} from './managed-paths';

const home = sharedTemporaryFolder();
const at = (...names: string[]) => path.join(home, ...names);

beforeAll(async () => {
  for (const folder of ['root/inner', 'root-beside', 'outside', 'exports']) mkdirSync(at(folder), { recursive: true });
  for (const file of ['root/clip.mp4', 'root-beside/clip.mp4', 'outside/secret', 'exports/video.mp4']) {
    writeFileSync(at(file), file);
  }
  symlinkSync(at('outside/secret'), at('root/link-out'));
  symlinkSync(at('outside'), at('root/folder-out'));
  symlinkSync(at('outside/new'), at('root/dangling'));
  // The target is relative to the link's own folder, so this link leads to the dangling link
  // beside it.
  symlinkSync('dangling', at('root/dangling-chain'));
  symlinkSync('loop', at('root/loop'));
  symlinkSync(at('root'), at('alias'));
  // Registers the root by its alias, but the set stores the real path. Paths named through either
  // one therefore match.
  await registerManagedRoot(at('alias'));
  await registerManagedWritableRoot(at('exports'));
});

test.each([
  ['root', 'root'],
  ['root/clip.mp4', 'root/clip.mp4'],
  ['alias/clip.mp4', 'root/clip.mp4'],
  ['root/inner/../clip.mp4', 'root/clip.mp4'],
])('%s may be read, and the caller gets its real path', async (named, real) => {
  // Joins the path as text, because path.join would remove ".." before the check could see it.
  await expect(assertManagedReadPath(`${home}/${named}`, 'filePath')).resolves.toBe(at(real));
});

// The first case shares its beginning with the root's name. It is refused because the comparison
// adds a separator: "root-beside/clip.mp4" doesn't start with "root/".
test.each([
  'root-beside/clip.mp4',
  'root/link-out',
  'root/folder-out/secret',
  'root/../outside/secret',
  'exports/video.mp4',
])('%s may not be read', async (named) => {
  await expect(assertManagedReadPath(`${home}/${named}`, 'filePath')).rejects.toThrow(
    /^filePath is outside managed readable roots\.$/,
  );
  expect(await isManagedReadPath(`${home}/${named}`)).toBe(false);
});

// The real path is looked up before the roots are compared, so a missing file outside them gives
// ENOENT too, not the refusal.
test('reading a missing path fails with ENOENT wherever it lies', async () => {
  await expect(assertManagedReadPath(at('root/missing'), 'filePath')).rejects.toMatchObject({ code: 'ENOENT' });
  await expect(assertManagedReadPath(at('outside/missing'), 'filePath')).rejects.toMatchObject({ code: 'ENOENT' });
});

// In the first case, three names are missing. The search climbs to "alias", resolves it to "root"
// and appends "new", "folder" and "video.mp4" again. In the third, ".." is removed from the text
// first, so the link before it is never followed.
test.each([
  ['alias/new/folder/video.mp4', 'root/new/folder/video.mp4'],
  ['root/clip.mp4', 'root/clip.mp4'],
  ['root/folder-out/../video.mp4', 'root/video.mp4'],
  ['exports/.video.mp4.part', 'exports/.video.mp4.part'],
])('%s may be written, and the caller gets the place it will have', async (named, real) => {
  await expect(assertManagedWritePath(`${home}/${named}`, 'filePath')).resolves.toBe(at(real));
});

// A link to an existing target is resolved and then found outside the roots. A dangling link is
// refused while climbing, even as a parent folder. A loop fails with ELOOP, which ends the search
// at once, since only ENOENT and ENOTDIR let it climb.
test.each([
  ['root-beside/video.mp4', 'filePath is outside managed writable roots.'],
  ['root/link-out', 'filePath is outside managed writable roots.'],
  ['root/folder-out/new.mp4', 'filePath is outside managed writable roots.'],
  ['root/dangling', 'is a link to something that does not exist'],
  ['root/dangling-chain', 'is a link to something that does not exist'],
  ['root/dangling/new.mp4', 'is a link to something that does not exist'],
  ['root/loop', 'ELOOP'],
])('%s may not be written', async (named, message) => {
  await expect(assertManagedWritePath(at(named), 'filePath')).rejects.toThrow(message);
  expect(await isManagedWritePath(at(named))).toBe(false);
});

test('a root can be registered before it exists', async () => {
  await expect(registerManagedRoot(at('alias/later'))).resolves.toBe(at('root/later'));
  // This folder lies in no other root, so the read below succeeds only through this registration.
  await expect(registerManagedRoot(at('project.lumarek'))).resolves.toBe(at('project.lumarek'));
  mkdirSync(at('project.lumarek'));
  await expect(assertManagedReadPath(at('project.lumarek'), 'projectDir')).resolves.toBe(at('project.lumarek'));
});

test('a path can be confined to one folder, other writable roots excluded', async () => {
  await expect(assertPathWithinRoot(at('exports/a.json'), at('exports'), 'manifestPath')).resolves.toBe(
    at('exports/a.json'),
  );
  // The path is inside a writable root, but this check compares it with the given folder alone.
  await expect(assertPathWithinRoot(at('root/a.json'), at('exports'), 'manifestPath')).rejects.toThrow(
    'manifestPath is outside its required root.',
  );
});

test('a file that comes and goes during the check does not confuse it', async () => {
  const filePath = at('root/flickering.json');
  let isChecking = true;
  const flicker = async () => {
    while (isChecking) {
      await writeFile(filePath, '');
      await rm(filePath);
    }
  };
  const flickering = flicker();
  try {
    for (let round = 0; round < 500; round++) {
      // The file may appear after its real path wasn't found but before the link check. That check
      // asks whether the name is a link, not whether it exists, so a regular file isn't mistaken
      // for a dangling link.
      expect(await assertManagedWritePath(filePath, 'filePath')).toBe(filePath);
    }
  } finally {
    // Ends the loop even if an expectation failed, and then waits for its last write and removal.
    isChecking = false;
    await flickering;
  }
});
