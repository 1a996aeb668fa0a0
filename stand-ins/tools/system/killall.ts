import { paintDesktop } from '../paint-desktop';
import { runCommand } from '../run-program';

/** Only supports "Finder", which the system restarts at once. It then paints the desktop by its settings. */
await runCommand(([program]) => {
  if (program !== 'Finder') throw new Error('No matching processes were found');
  paintDesktop();
});
