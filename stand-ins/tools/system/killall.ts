import { paintDesktop } from '../paint-desktop';
import { runCommand } from '../run-program';

/** The system starts the Finder again at once, and it paints the desktop by its settings. */
await runCommand(([program]) => {
  if (program !== 'Finder') throw new Error('No matching processes were found');
  paintDesktop();
});
