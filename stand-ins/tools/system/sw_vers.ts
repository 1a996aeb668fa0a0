/*
 * Returns the version held in the system state, followed by a line end.
 */
import { runCommand } from '../run-program';
import { readSystemState } from '../system-state';

await runCommand(([option]) => {
  if (option !== '-productVersion') throw new Error('usage: sw_vers -productVersion');
  return `${readSystemState().systemVersion}\n`;
});
