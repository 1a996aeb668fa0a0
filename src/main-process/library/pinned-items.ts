import path from 'node:path';
import { app } from 'electron';
import type { PinnedItemService } from '../services/library';
import { JsonListFile } from './json-list-file';

const file = new JsonListFile({
  getFilePath: () => path.join(app.getPath('userData'), 'pinned-items.json'),
  isItem: (value) => typeof value === 'string',
  readFailure: '[pinned-store] failed to read pinned items:',
});

export const pinnedItems: PinnedItemService = {
  list: () => [...file.items],
  setPinned(id, pinned) {
    if (file.items.includes(id) === pinned) return;
    file.replace(pinned ? [...file.items, id] : file.items.filter((item) => item !== id));
  },
};
