/*
 * Binds global key combinations to commands for the capture dock and reports which of them are in
 * conflict. Registration and the check of the macOS screenshot shortcuts run separately and fill
 * separate lists, which the status merges whenever it is requested or broadcast. Neither step
 * broadcasts by itself, so windows learn of a change only through a later broadcast or request.
 */
import { globalShortcut } from 'electron';
import type { DockShortcutCommand } from '#contracts/dock';
import { appState } from '../app-state';
import { runTool } from '../run-tool';
import { type GlobalShortcutService, services } from '../services';
import { registerIpc, sendToAllWindows } from '../shell/register-ipc';

/** In the order of their digits. */
const PRIMARY_COMMANDS: DockShortcutCommand[] = [
  'show-recording-dock',
  'show-capture-dock',
  'capture-display',
  'capture-area-select',
  'show-mode-picker',
];
const AREA_PRESETS = [1, 2, 3, 4, 5, 6, 7, 8] as const;

/** The system's own screenshot shortcuts, by their number in its table of shortcuts. */
const SYSTEM_SCREENSHOT_SHORTCUTS = new Map([
  ['28', 'Command+Shift+3'],
  ['30', 'Command+Shift+4'],
  ['184', 'Command+Shift+5'],
]);
const TOOL_TIMEOUT_MS = 4000;

/**
 * Holds only accelerators whose registration succeeded, so that the next registration releases
 * exactly these and no shortcuts registered elsewhere.
 */
let registered: string[] = [];
let blocked: string[] = [];
let systemConflicts: string[] = [];

function register(accelerator: string, command: DockShortcutCommand): boolean {
  try {
    const isRegistered = globalShortcut.register(accelerator, () =>
      services.captureDock.sendDockShortcutCommand(command),
    );
    if (isRegistered) registered.push(accelerator);
    else console.warn(`[shortcuts] Failed to register ${accelerator} for ${command}.`);
    return isRegistered;
  } catch (error) {
    console.warn(`[shortcuts] Invalid accelerator ${accelerator} for ${command}:`, error);
    return false;
  }
}

/** Registers the dock's shortcuts afresh; before the sign-in and the onboarding there are none. */
function registerDockGlobalShortcuts(): void {
  for (const accelerator of registered) globalShortcut.unregister(accelerator);
  registered = [];
  blocked = [];
  // Returns only after the cleanup, so that a call without authorization also removes the
  // shortcuts of an earlier call.
  if (!services.shell.isFullyAuthorized()) return;

  const modifier = appState.preferences.globalShortcutStyle === 'command' ? 'Command' : 'Alt';
  PRIMARY_COMMANDS.forEach((command, index) => {
    // The position in the list gives the digit: index 2, `capture-display`, becomes
    // Command+Shift+3 or Alt+Shift+3. Reordering the commands changes the users' shortcuts.
    const accelerator = `${modifier}+Shift+${index + 1}`;
    if (!register(accelerator, command)) blocked.push(accelerator);
  });
  // A preset that can't be registered is logged, but doesn't appear in the status.
  for (const preset of AREA_PRESETS) register(`Alt+${preset}`, `area-preset-${preset}`);
}

/** The system runs its own screenshot besides ours where both own a shortcut, so its settings must be read. */
async function readSystemScreenshotConflicts(): Promise<string[]> {
  const options = { timeoutMs: TOOL_TIMEOUT_MS };
  const settings = await runTool('defaults', ['export', 'com.apple.symbolichotkeys', '-'], options);
  const json = await runTool('plutil', ['-convert', 'json', '-o', '-', '-'], { ...options, input: settings });
  const shortcuts = JSON.parse(json).AppleSymbolicHotKeys ?? {};
  // Counts a shortcut as a conflict unless its entry is explicitly disabled. If 28 is disabled and
  // 30 and 184 have no entry, the result is Command+Shift+4 and Command+Shift+5.
  return [...SYSTEM_SCREENSHOT_SHORTCUTS].flatMap(([id, accelerator]) =>
    [false, 0].includes(shortcuts[id]?.enabled) ? [] : [accelerator],
  );
}

async function refreshSystemScreenshotConflicts(): Promise<void> {
  if (appState.preferences.globalShortcutStyle !== 'command') {
    systemConflicts = [];
    return;
  }
  try {
    systemConflicts = await readSystemScreenshotConflicts();
  } catch (error) {
    console.warn('[shortcuts] Failed to read system screenshot shortcuts:', error);
    // Reports all three as conflicts if the settings can't be read, since none is known to be
    // disabled.
    systemConflicts = [...SYSTEM_SCREENSHOT_SHORTCUTS.values()];
  }
}

/**
 * The set removes duplicates, because Command+Shift+3 can be in both lists.
 */
const getGlobalShortcutStatus = () => ({
  style: appState.preferences.globalShortcutStyle,
  blocked: [...new Set([...blocked, ...systemConflicts])],
});

function broadcastGlobalShortcutStatus(): void {
  sendToAllWindows('global-shortcut:status-updated', getGlobalShortcutStatus());
}

export const globalShortcuts: GlobalShortcutService = {
  registerDockGlobalShortcuts,
  refreshSystemScreenshotConflicts,
  broadcastGlobalShortcutStatus,
};

export function registerGlobalShortcutStatus(): void {
  registerIpc('global-shortcut:get-status', getGlobalShortcutStatus);
}
