/*
 * Finds the browser's executable by checking files for execute permission, and throws an error
 * that tells the person what to do if there is none.
 */
import { accessSync, constants } from 'node:fs';
import path from 'node:path';

const PROGRAM_NAMES = ['chromium', 'chromium-browser', 'google-chrome'];

function isProgram(file: string): boolean {
  try {
    accessSync(file, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

/** Returns the path in CHROMIUM, or the first Chromium on the PATH. */
export function findChromium(): string {
  // An empty value counts as unset.
  const chosen = process.env.CHROMIUM;
  if (chosen) {
    if (isProgram(chosen)) return chosen;
    throw new Error(`CHROMIUM names "${chosen}", which is no program. Set it to the path of a Chromium, or unset it.`);
  }
  // The folder's order counts before the name's: `google-chrome` in the first folder wins over
  // `chromium` in the second.
  for (const folder of (process.env.PATH ?? '').split(path.delimiter)) {
    for (const name of PROGRAM_NAMES) {
      const file = path.join(folder, name);
      if (isProgram(file)) return file;
    }
  }
  throw new Error(
    'Chromium is missing: it shows the application’s windows. Install it with "sudo apt-get install chromium", ' +
      'or set CHROMIUM to the path of one.',
  );
}
