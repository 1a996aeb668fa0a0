import { readdirSync } from 'node:fs';
import path from 'node:path';
import type { Machine } from './machine';

/** Returns the paths of all screenshots, the oldest first. */
export const screenshotsOnDisk = ({ home }: Machine): string[] =>
  readdirSync(home, { recursive: true, encoding: 'utf8' })
    .filter((name) => /Screenshot LK-.*\.png$/.test(name))
    .sort()
    .map((name) => path.join(home, name));
