/*
 * Checks on real files that links, pipes and devices can't widen the access that a registered
 * project gives. Each test starts with a new folder holding one project and one private folder.
 */
import { execFileSync } from 'node:child_process';
import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { isManagedReadPath, isManagedWritePath } from '../shell/files/managed-paths';
import { temporaryFolder } from '../testing/temporary-folder';
import { classifyBundle, readTextInFolder, registerProjectRoots } from './project-paths';

let folder: string;
const at = (name: string) => path.join(folder, name);

beforeEach(() => {
  folder = temporaryFolder();
  // Both folders hold the same file, so a missing file can't be the reason why "private" is
  // refused.
  for (const name of ['private', 'Walk.lumarek']) {
    mkdirSync(at(name));
    writeFileSync(at(`${name}/project.json`), '{}');
  }
});

test('a link named like a project opens the project that it leads to, and no other folder', async () => {
  symlinkSync(at('Walk.lumarek'), at('Shortcut.lumarek'));
  symlinkSync(at('private'), at('Trap.lumarek'));
  // "Shortcut" resolves to "Walk.lumarek", which has a project.json but no screenshot.png, hence
  // "recording". "Trap" resolves to "private", which lacks the extension, hence null.
  expect(await Promise.all(['Shortcut', 'Trap'].map((name) => classifyBundle(at(`${name}.lumarek`))))).toEqual([
    'recording',
    null,
  ]);
  await registerProjectRoots(at('Shortcut.lumarek'));
  await expect(registerProjectRoots(at('Trap.lumarek'))).rejects.toThrow('must end in .lumarek');
  // Registering the link gave access to the folder behind it, so the project's real path is
  // writable.
  expect(await isManagedWritePath(at('Walk.lumarek/project.json'))).toBe(true);
  expect(await isManagedReadPath(at('private/project.json'))).toBe(false);
  expect(await isManagedWritePath(at('private/project.json'))).toBe(false);
});

test('a project whose assets folder is a link does not open the place that the link points to', async () => {
  symlinkSync(at('private'), at('Walk.lumarek/assets'));
  await registerProjectRoots(at('Walk.lumarek'));
  expect(await isManagedReadPath(at('Walk.lumarek/assets/project.json'))).toBe(false);
  expect(await isManagedWritePath(at('Walk.lumarek/assets/project.json'))).toBe(false);
});

test('a pipe, a device or a link in the place of a file of a project is refused at once', async () => {
  // Nothing ever writes to the pipe, so an ordinary open for reading would wait forever. Likewise,
  // reading "/dev/zero" to its end would never finish.
  execFileSync('mkfifo', [at('Walk.lumarek/pipe')]);
  symlinkSync('/dev/zero', at('Walk.lumarek/endless'));
  symlinkSync(at('private/project.json'), at('Walk.lumarek/link'));
  await registerProjectRoots(at('Walk.lumarek'));
  for (const name of ['pipe', 'endless', 'link']) {
    await expect(readTextInFolder(at('Walk.lumarek'), name)).rejects.toThrow();
    expect(await isManagedReadPath(at(`Walk.lumarek/${name}`)), name).toBe(false);
  }
  // A regular file in the same folder stays readable, so the refusals above concern the entries
  // and not the folder.
  expect(await readTextInFolder(at('Walk.lumarek'), 'project.json')).toBe('{}');
});
