import { existsSync } from 'node:fs';
import { isMac } from '../platform';
import { runTool, runToolSync } from '../run-tool';
import { services } from '../services';

/** The second command restarts the Finder, which reads the setting only when it starts. */
const commandsThatShowTheIcons: [program: string, args: string[]][] = [
  ['defaults', ['write', 'com.apple.finder', 'CreateDesktop', 'true']],
  ['killall', ['Finder']],
];

/** Shows the icons that the last run hid for a capture and never showed again. */
export function restoreDesktopIconsAfterCrash(): void {
  const { desktopIcons } = services;
  if (!isMac() || !existsSync(desktopIcons.getDesktopIconsFlagPath())) return;
  const restore = async () => {
    for (const [program, args] of commandsThatShowTheIcons) await runTool(program, args, { timeoutMs: 5000 });
    desktopIcons.removeDesktopIconsLaunchAgent();
  };
  desktopIcons
    .queueDesktopIconsOp(restore)
    .catch((error) => console.error('Failed to restore desktop icons after crash:', error));
}

/** Holds the quit up until the icons are back: nothing would show them afterwards. */
export function restoreDesktopIconsBeforeQuit(): void {
  const { desktopIcons } = services;
  if (isMac() && desktopIcons.desktopIconsHidden) {
    for (const [program, args] of commandsThatShowTheIcons) {
      try {
        runToolSync(program, args, { timeoutMs: 3000 });
      } catch {
        // The quit doesn't depend on it.
      }
    }
    desktopIcons.desktopIconsHidden = false;
  }
  desktopIcons.removeDesktopIconsLaunchAgent();
}
