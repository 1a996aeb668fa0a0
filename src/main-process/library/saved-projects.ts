import path from 'node:path';
import { app } from 'electron';
import type { SavedProjectService } from '../services/library';
import { JsonListFile } from './json-list-file';
import { invalidateDashboardProjectsCache } from './projects/project-list';

const file = new JsonListFile({
  getFilePath: () => path.join(app.getPath('userData'), 'saved-projects.json'),
  isItem: (value) => typeof value === 'string',
  readFailure: '[projects-store] failed to read saved projects:',
});

const without = (projectDir: string) => file.items.filter((item) => item !== projectDir);

export const savedProjects: SavedProjectService = {
  list: () => [...file.items],
  record(projectDir) {
    invalidateDashboardProjectsCache();
    if (!file.items.includes(projectDir)) file.replace([...file.items, projectDir]);
  },
  remove(projectDir) {
    invalidateDashboardProjectsCache();
    if (file.items.includes(projectDir)) file.replace(without(projectDir));
  },
  rename(oldDir, newDir) {
    invalidateDashboardProjectsCache();
    if (file.items.includes(oldDir)) file.replace([...without(oldDir).filter((item) => item !== newDir), newDir]);
  },
};
