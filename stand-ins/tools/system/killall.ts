import { paintDesktop } from '../paint-desktop';
import { runCommand } from '../run-program';

/** Only supports restarting the Finder, which then paints the desktop by its settings. */
await runCommand(([program]) => {
  if (program !== 'Finder') throw new Error('No matching processes were found');
  paintDesktop();
});
