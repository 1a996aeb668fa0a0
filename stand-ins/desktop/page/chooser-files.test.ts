/*
 * Runs listFolder and makeFolder against a real temporary folder and checks the order of entries,
 * how start paths are resolved and which names are refused. The steps share one folder, so the
 * listing is checked before makeFolder adds to it.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { expect, test } from 'vitest';
import { listFolder, makeFolder } from './chooser-files';

test('a folder is listed with its folders first, and a project counts as a file', async () => {
  const folder = mkdtempSync(path.join(os.tmpdir(), 'chooser-'));
  for (const name of ['Zoo', 'Walk.lumarek']) mkdirSync(path.join(folder, name));
  // The two takes are written in the wrong order and differ only in their number: 9 has to come
  // before 10, which plain text order would reverse.
  for (const name of ['Take 10.mov', 'Take 9.mov']) writeFileSync(path.join(folder, name), 'x');

  const { path: listed, entries } = await listFolder(path.join(folder, 'Walk.lumarek'));
  expect(listed).toBe(folder);
  expect(entries.map(({ name, isFolder }) => [name, isFolder])).toEqual([
    ['Zoo', true],
    ['Take 9.mov', false],
    ['Take 10.mov', false],
    ['Walk.lumarek', false],
  ]);
  // Neither "gone" nor "too" exists, so the search climbs two levels.
  expect((await listFolder(path.join(folder, 'gone/too'))).path).toBe(folder);
  expect((await listFolder(path.join(folder, 'Walk.lumarek/Untitled'))).path).toBe(path.join(folder, 'Walk.lumarek'));

  await expect(makeFolder(folder, '../out')).rejects.toThrow('"../out"');
  expect(await makeFolder(folder, 'New')).toBe(path.join(folder, 'New'));
});
