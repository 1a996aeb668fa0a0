/*
 * Compares the script with the single one it supports, then hands the file's path to the desktop's
 * clipboard over a short connection.
 */
import { existsSync } from 'node:fs';
import { connectDesktop } from '../connect-desktop';
import { runCommand } from '../run-program';
import { readSystemState } from '../system-state';

const COPY_FILE = 'set the clipboard to POSIX file (item 1 of argv)';

/** Only supports the script that copies the given file to the clipboard. */
await runCommand(async ([option, script = '', separator, filePath = '']) => {
  // Trimming lets the script's lines be indented freely, but an extra blank line still makes the
  // script unknown.
  const steps = script.split('\n').map((line) => line.trim());
  if (option !== '-e' || separator !== '--' || steps.join('\n') !== `on run argv\n${COPY_FILE}\nend run`)
    throw new Error(`execution error: this script is not known:\n${script}`);
  if (!existsSync(filePath)) throw new Error(`execution error: File ${filePath} wasn’t found. (-43)`);
  const desktop = await connectDesktop(readSystemState());
  await desktop.call('setClipboard', { files: [filePath] });
  desktop.close();
});
