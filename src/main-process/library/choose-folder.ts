import { randomUUID } from 'node:crypto';
import { accessSync, constants, mkdirSync } from 'node:fs';
import { rm, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { isDiskFull } from '#contracts/base/is-disk-full';

/** Returns the folder that the user has chosen, or the usual one while its disk is missing or read-only. */
export function chooseFolder(chosen: string | null, usual: string): string {
  if (chosen === null) return usual;
  try {
    mkdirSync(chosen, { recursive: true });
    accessSync(chosen, constants.W_OK);
    return chosen;
  } catch {
    return usual;
  }
}

/**
 * Whether new files can be created in a folder. Tests this by writing one, because a folder that macOS protects passes
 * every other check.
 */
export async function acceptsFiles(folder: string): Promise<boolean> {
  const trial = path.join(folder, `.lumarek-${randomUUID()}`);
  try {
    await writeFile(trial, '');
    await rm(trial);
    return true;
  } catch (error) {
    return isDiskFull(error);
  }
}
