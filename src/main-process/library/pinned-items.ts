/*
 * Keeps the pinned ids in a JSON file in the app's data folder, through a list that is read on
 * first use and saved with each change.
 */
import path from 'node:path';
import { app } from 'electron';
import { JsonListFile } from './json-list-file';

const file = new JsonListFile({
  getFilePath: () => path.join(app.getPath('userData'), 'pinned-items.json'),
  isItem: (value) => typeof value === 'string',
  readFailure: '[pinned-store] failed to read pinned items:',
});

/** Ids of recent files and shares that the user has pinned. */
export const pinnedItems = {
  // Returns a copy, so callers can't alter the list in memory.
  list: () => [...file.items],
  isPinned: (id: string) => file.items.includes(id),
  setPinned(id: string, pinned: boolean) {
    // Without a change, nothing is written, and an id can't be added twice.
    if (file.items.includes(id) === pinned) return;
    file.replace(pinned ? [...file.items, id] : file.items.filter((item) => item !== id));
  },
};
