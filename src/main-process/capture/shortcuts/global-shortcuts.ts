/*
 * Registers the dock's shortcuts for the whole system and keeps track of those that don't work as
 * intended. A full registration first releases what this module holds, then fills the blocked list
 * again for the current style. The reported status joins that list with the system's own
 * screenshot shortcuts, which are read separately and asynchronously. Nothing here watches the
 * preferences or the authorization, so whoever changes them must ask for a new registration.
 */
import { type DockShortcutCommand, GLOBAL_SHORTCUTS } from '#contracts/capture/dock';
import type { GlobalShortcutStatus } from '#contracts/capture/permissions';
import { appState } from '../../app-state';
import { services } from '../../services';
import type { GlobalShortcutService } from '../../services/dock';
import { globalKeys } from '../../shell/global-keys';
import { registerIpc, sendToAllWindows } from '../../shell/ipc/register-ipc';
import { captureDock } from '../dock/capture-dock';
import { openSystemSettings } from '../permissions/system-settings';
import { readSystemScreenshotConflicts } from './screenshot-shortcut-conflicts';

/**
 * Holds just the accelerators that were registered here, so that releasing them leaves other users
 * of the global keys alone.
 */
const registeredAccelerators = new Set<string>();
let blockedAccelerators: string[] = [];
let systemScreenshotConflicts: string[] = [];
/**
 * Remembered even while the key can't be registered, so that a later full registration includes or
 * skips it correctly.
 */
let isModeKeyActive = false;
/** Number of the latest read of the system's settings, to recognise outdated results. */
let lastRead = 0;
/**
 * Number of the newest read whose result was stored. If read 2 finishes before read 1, this is 2,
 * and read 1 is dropped because 1 < 2.
 */
let knownRead = 0;

function register(accelerator: string, command: DockShortcutCommand): boolean {
  try {
    // A refusal returns false and a malformed accelerator throws. Both leave the set unchanged, so
    // the caller sees the same false.
    const isRegistered = globalKeys.register(accelerator, () => captureDock.sendDockShortcutCommand(command));
    if (isRegistered) registeredAccelerators.add(accelerator);
    else console.warn(`[shortcuts] Failed to register ${accelerator} for ${command}.`);
  } catch (error) {
    console.warn(`[shortcuts] Invalid accelerator ${accelerator} for ${command}:`, error);
  }
  if (registeredAccelerators.has(accelerator)) return true;
  console.warn(`[shortcuts] No accelerator variant registered for ${command}: ${accelerator}.`);
  return false;
}

/**
 * Shortcut that opens the dock's mode picker. On a French keyboard it also types "[", so it is only registered while
 * the dock is visible.
 */
const SWITCH_MODE = 'Alt+Shift+5';

/**
 * Registers the dock's shortcuts again after a change. There are none before the sign-in and the onboarding are
 * complete.
 */
function registerDockGlobalShortcuts(): void {
  // Must come before the style is read below, because the set may still hold accelerators of the
  // previous style.
  for (const accelerator of registeredAccelerators) globalKeys.unregister(accelerator);
  registeredAccelerators.clear();
  blockedAccelerators = [];
  if (!services.shell.isFullyAuthorized()) return;

  const modifier = appState.preferences.globalShortcutStyle === 'command' ? 'Command' : 'Alt';
  for (const [command, { digit }] of Object.entries(GLOBAL_SHORTCUTS)) {
    const accelerator = `${modifier}+Shift+${digit}`;
    // Only the modifier Alt with the digit 5 gives this accelerator. A skipped key isn't reported
    // as blocked.
    if (accelerator === SWITCH_MODE && !isModeKeyActive) continue;
    if (!register(accelerator, command as DockShortcutCommand)) blockedAccelerators.push(accelerator);
  }
}

function setModeKeyActive(isActive: boolean): void {
  if (isActive === isModeKeyActive) return;
  isModeKeyActive = isActive;
  if (appState.preferences.globalShortcutStyle === 'command' || !services.shell.isFullyAuthorized()) return;
  const isBlocked = isActive && !register(SWITCH_MODE, 'show-mode-picker');
  // Deleting returns false if the registration had failed, so a key that isn't held is not
  // released.
  if (!isActive && registeredAccelerators.delete(SWITCH_MODE)) globalKeys.unregister(SWITCH_MODE);
  // Informs the windows only if the blocked state changes. Hiding the dock after a failed
  // registration also counts, since the key then leaves the list.
  if (isBlocked === blockedAccelerators.includes(SWITCH_MODE)) return;
  blockedAccelerators = isBlocked
    ? [...blockedAccelerators, SWITCH_MODE]
    : blockedAccelerators.filter((accelerator) => accelerator !== SWITCH_MODE);
  broadcastGlobalShortcutStatus();
}

async function refreshSystemScreenshotConflicts(): Promise<void> {
  // Taken before the wait, so that numbers follow the order in which reads start, not finish.
  const read = ++lastRead;
  const isCommandStyle = appState.preferences.globalShortcutStyle === 'command';
  const conflicts = isCommandStyle ? await readSystemScreenshotConflicts() : [];
  // Ignores the system's settings if a more recent read has already finished.
  if (read < knownRead) return;
  knownRead = read;
  systemScreenshotConflicts = conflicts;
}

function getGlobalShortcutStatus(): GlobalShortcutStatus {
  const style = appState.preferences.globalShortcutStyle;
  // Reports no conflicts if the shortcut style has changed while the system's settings were read.
  const conflicts = style === 'command' ? systemScreenshotConflicts : [];
  // The set removes duplicates: "Command+Shift+3" can be both refused and in conflict, but is
  // listed once.
  return { style, blocked: [...new Set([...blockedAccelerators, ...conflicts])] };
}

function broadcastGlobalShortcutStatus(): void {
  sendToAllWindows('global-shortcut:status-updated', getGlobalShortcutStatus());
}

async function recheckGlobalShortcuts(): Promise<GlobalShortcutStatus> {
  // Runs to its end before the wait below, so the broadcast already contains the new blocked list.
  registerDockGlobalShortcuts();
  await refreshSystemScreenshotConflicts();
  broadcastGlobalShortcutStatus();
  return getGlobalShortcutStatus();
}

export const globalShortcuts: GlobalShortcutService = {
  registerDockGlobalShortcuts,
  setModeKeyActive,
  refreshSystemScreenshotConflicts,
  broadcastGlobalShortcutStatus,
};

export function registerGlobalShortcutChannels(): void {
  registerIpc('global-shortcut:get-status', async () => {
    // Reads only the system's settings again. The blocked list remains that of the last
    // registration.
    await refreshSystemScreenshotConflicts();
    return getGlobalShortcutStatus();
  });
  registerIpc('global-shortcut:recheck', recheckGlobalShortcuts);
  registerIpc('system:open-keyboard-shortcut-settings', () => openSystemSettings('keyboard'));
}
