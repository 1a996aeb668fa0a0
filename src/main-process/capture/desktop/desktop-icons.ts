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
/** The Finder reads the setting only when it starts. */
const restartFinder: Command = ['killall', ['Finder']];

let areIconsHidden = false;
/**
 * True when a quit has shown icons that a capture still wants hidden. If the quit is called off, they are hidden again.
 */
let areOwedAfterQuit = false;
let lastOperation: Promise<unknown> = Promise.resolve();
let openOperations = 0;

/** A restart of the Finder takes seconds: without the queue, a hide could run into the middle of a restore. */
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
  // True when an earlier run crashed with hidden icons, and this run's start could not show them.
  const isRestoreOwed = isDesktopIconsRestoreOwed();
  // Installed first: a crash right after the hiding must find it in place.
  installDesktopIconsLaunchAgent();
  let isSettingWritten = false;
  try {
    await runTool(...writeSetting(false));
    isSettingWritten = true;
    await runTool(...restartFinder);
    areIconsHidden = true;
  } catch (error) {
    // The Finder would hide them at its next start. If this fails too, what was installed puts it right.
    if (isSettingWritten) await runTool(...writeSetting(true));
    if (!isRestoreOwed) removeDesktopIconsLaunchAgent();
    throw error;
  }
}

function setDesktopIconsHidden(hidden: boolean): Promise<boolean> {
  areOwedAfterQuit = false;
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
  // One is also owed while a change is under way, and after a restore that failed.
  if (!isMac() || !(areIconsHidden || isDesktopIconsRestoreOwed())) return;
  try {
    for (const [program, args] of [writeSetting(true), restartFinder]) {
      runToolSync(program, args, { timeoutMs: QUIT_RESTORE_LIMIT_MS });
    }
  } catch (error) {
    // What was installed with the hiding shows them at the next start or login.
    console.error('Failed to restore desktop icons at quit:', error);
    return;
  }
  areOwedAfterQuit = areIconsHidden;
  areIconsHidden = false;
  // A hide that is under way may still come after this. The next start then shows them.
  if (openOperations === 0) removeDesktopIconsLaunchAgent();
}

export const desktopIcons: DesktopIconService = {
  setDesktopIconsHidden,
  restoreAfterCrash,
  restoreBeforeQuit,
  resumeAfterQuit() {
    if (areOwedAfterQuit) void setDesktopIconsHidden(true);
  },
};

export function registerDesktopIcons(): void {
  registerIpc('hide-desktop-icons', async (_event, hide) => {
    await desktopIcons.setDesktopIconsHidden(hide === true);
  });
}
