import { isMac } from '../../platform';
import { runTool, runToolSync } from '../../programs/run-tool';
import type { DesktopIconService } from '../../services/screenshots';
import { registerIpc } from '../../shell/ipc/register-ipc';
import {
  installDesktopIconsLaunchAgent,
  isDesktopIconsRestoreOwed,
  removeDesktopIconsLaunchAgent,
} from './desktop-icons-launch-agent';

const CRASH_RESTORE_LIMIT_MS = 5000;
const QUIT_RESTORE_LIMIT_MS = 3000;

type Command = [program: string, args: string[]];

const writeSetting = (isShown: boolean): Command => [
  'defaults',
  ['write', 'com.apple.finder', 'CreateDesktop', String(isShown)],
];
/** Command that restarts the Finder, which reads its settings only at launch. */
const restartFinder: Command = ['killall', ['Finder']];

let areIconsHidden = false;
/**
 * True if a quit has shown icons that a running capture wants hidden. They are hidden again if the quit is cancelled.
 */
let mustHideAfterCancelledQuit = false;
let lastOperation: Promise<unknown> = Promise.resolve();
let openOperations = 0;

/** Hides and restores the desktop icons one after the other, because restarting the Finder takes seconds. */
function queueDesktopIconsOp<Result>(operation: () => Promise<Result>): Promise<Result> {
  openOperations += 1;
  const result = lastOperation.then(operation).finally(() => {
    openOperations -= 1;
  });
  lastOperation = result.catch(() => {});
  return result;
}

async function showIcons(timeoutMs?: number): Promise<void> {
  const options = timeoutMs === undefined ? {} : { timeoutMs };
  for (const [program, args] of [writeSetting(true), restartFinder]) await runTool(program, args, options);
  areIconsHidden = false;
  removeDesktopIconsLaunchAgent();
}

async function hideIcons(): Promise<void> {
  // True if an earlier run crashed with hidden icons and they couldn't be restored at the start of this run.
  const isRestoreOwed = isDesktopIconsRestoreOwed();
  // Installs the launch agent before hiding the icons, in case the application crashes right afterwards.
  installDesktopIconsLaunchAgent();
  let isSettingWritten = false;
  try {
    await runTool(...writeSetting(false));
    isSettingWritten = true;
    await runTool(...restartFinder);
    areIconsHidden = true;
  } catch (error) {
    // Reverts the setting that hides the icons, or the Finder would hide them at its next launch. If this fails too,
    // the launch agent restores them.
    if (isSettingWritten) await runTool(...writeSetting(true));
    if (!isRestoreOwed) removeDesktopIconsLaunchAgent();
    throw error;
  }
}

function setDesktopIconsHidden(hidden: boolean): Promise<boolean> {
  mustHideAfterCancelledQuit = false;
  return queueDesktopIconsOp(() => applyDesktopIconsHidden(hidden));
}

async function applyDesktopIconsHidden(hidden: boolean): Promise<boolean> {
  if (!isMac() || hidden === areIconsHidden) return false;
  try {
    await (hidden ? hideIcons() : showIcons());
    return true;
  } catch (error) {
    console.error('Failed to toggle desktop icons:', error);
    return false;
  }
}

function restoreAfterCrash(): void {
  if (!isMac() || !isDesktopIconsRestoreOwed()) return;
  queueDesktopIconsOp(() => showIcons(CRASH_RESTORE_LIMIT_MS)).catch((error) =>
    console.error('Failed to restore desktop icons after crash:', error),
  );
}

function restoreBeforeQuit(): void {
  // Also restores the icons if only the flag file exists: while they are being hidden or shown, and after a failed
  // restore.
  if (!isMac() || !(areIconsHidden || isDesktopIconsRestoreOwed())) return;
  try {
    for (const [program, args] of [writeSetting(true), restartFinder]) {
      runToolSync(program, args, { timeoutMs: QUIT_RESTORE_LIMIT_MS });
    }
  } catch (error) {
    // Only logs the error, because the flag file or the launch agent restores the icons at the next start or login.
    console.error('Failed to restore desktop icons at quit:', error);
    return;
  }
  mustHideAfterCancelledQuit = areIconsHidden;
  areIconsHidden = false;
  // Keeps the launch agent while the icons are still being hidden or shown. The next start then restores them.
  if (openOperations === 0) removeDesktopIconsLaunchAgent();
}

export const desktopIcons: DesktopIconService = {
  setDesktopIconsHidden,
  restoreAfterCrash,
  restoreBeforeQuit,
  resumeAfterQuit() {
    if (mustHideAfterCancelledQuit) void setDesktopIconsHidden(true);
  },
};

export function registerDesktopIcons(): void {
  registerIpc('hide-desktop-icons', async (_event, hide) => {
    await desktopIcons.setDesktopIconsHidden(hide === true);
  });
}
