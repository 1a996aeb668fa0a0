import { mkdirSync } from 'node:fs';

/** The folder that the user has chosen, or the usual one while that can't be made: its disk may not be connected. */
export function chooseFolder(chosen: string | null, usual: string): string {
  if (chosen === null) return usual;
  try {
    mkdirSync(chosen, { recursive: true });
    return chosen;
  } catch {
    return usual;
  }
}
