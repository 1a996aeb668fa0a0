import { app } from 'electron';

/**
 * Removes Chromium switches from an installed application's command line. Another program could otherwise start it with
 * a port for remote debugging, and run scripts in its pages with their permissions and tokens. Call this before adding
 * our own switches.
 */
export function ignoreSwitchesOfOthers(): void {
  if (!app.isPackaged) return;
  for (const argument of process.argv.slice(1)) {
    // Removes spaces around a switch, because Chromium ignores them, too.
    const [, name] = /^--?([^=]+)/.exec(argument.trim()) ?? [];
    if (name !== undefined) app.commandLine.removeSwitch(name);
  }
}
