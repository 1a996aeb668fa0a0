import { app } from 'electron';

/**
 * Takes the browser's switches out of an installed application's command line. Any program can start it with some: with
 * a port for remote debugging it would run scripts in our pages, with their right to record and the account's tokens.
 * To be called before anything adds a switch of ours.
 */
export function ignoreSwitchesOfOthers(): void {
  if (!app.isPackaged) return;
  for (const argument of process.argv.slice(1)) {
    // The browser doesn't count blanks around a switch.
    const [, name] = /^--?([^=]+)/.exec(argument.trim()) ?? [];
    if (name !== undefined) app.commandLine.removeSwitch(name);
  }
}
