import { readFileSync, statSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { app } from '../testing/electron-double';
import { temporaryFolder } from '../testing/temporary-folder';
import { pinnedItems } from './pinned-items';
import { savedProjects } from './saved-projects';

const folder = () => app.getPath('userData');
const read = (name: string) => JSON.parse(readFileSync(path.join(folder(), name), 'utf8'));

beforeEach(() => app.setPath('userData', temporaryFolder()));

test('pins and projects are kept in the order in which they came', () => {
  writeFileSync(path.join(folder(), 'pinned-items.json'), '["old", 7]');
  for (const id of ['a', 'b']) pinnedItems.setPinned(id, true);
  const { ino } = statSync(path.join(folder(), 'pinned-items.json'));
  pinnedItems.setPinned('a', true);
  expect(statSync(path.join(folder(), 'pinned-items.json')).ino).toBe(ino);
  pinnedItems.setPinned('old', false);
  expect([pinnedItems.list(), read('pinned-items.json')]).toEqual([
    ['a', 'b'],
    ['a', 'b'],
  ]);

  for (const project of ['/one', '/two', '/one', '/three']) savedProjects.record(project);
  savedProjects.rename('/one', '/renamed');
  savedProjects.rename('/unknown', '/other');
  savedProjects.remove('/two');
  expect([savedProjects.list(), read('saved-projects.json')]).toEqual([
    ['/three', '/renamed'],
    ['/three', '/renamed'],
  ]);
});
