import { isMac } from '../../platform';
import { runTool } from '../../programs/run-tool';

/**
 * The system's own screenshot shortcuts that conflict with our "command" style, by their number in the system's
 * settings.
 */
const SCREENSHOT_HOTKEY_ACCELERATORS = new Map([
  ['28', 'Command+Shift+3'],
  ['30', 'Command+Shift+4'],
  ['184', 'Command+Shift+5'],
]);
const TIME_LIMIT_MS = 4000;

interface SymbolicHotKeys {
  AppleSymbolicHotKeys?: Record<string, { enabled?: unknown }>;
}

/**
 * Whether one of the system's shortcuts is enabled. A shortcut that the user never changed has no entry and is enabled.
 */
const isEnabled = (entry: { enabled?: unknown } | undefined) =>
  entry === undefined || entry.enabled === true || entry.enabled === 1;

/**
 * Returns the system's screenshot shortcuts that are enabled and conflict with ours. A conflict can't be detected by
 * registering a shortcut: this succeeds, and each key press then triggers both actions. If the settings can't be read,
 * all count as enabled.
 */
export async function readSystemScreenshotConflicts(): Promise<string[]> {
  if (!isMac()) return [];
  try {
    const signal = AbortSignal.timeout(TIME_LIMIT_MS);
    const settings = runTool('defaults', ['export', 'com.apple.symbolichotkeys', '-'], { signal });
    const converted = runTool('plutil', ['-convert', 'json', '-o', '-', '-'], { signal, input: settings });
    const [json] = await Promise.all([converted, settings]);
    const hotKeys = (JSON.parse(json) as SymbolicHotKeys).AppleSymbolicHotKeys ?? {};
    return [...SCREENSHOT_HOTKEY_ACCELERATORS].flatMap(([id, accelerator]) =>
      isEnabled(hotKeys[id]) ? [accelerator] : [],
    );
  } catch (error) {
    console.warn('[shortcuts] Failed to read system screenshot shortcuts:', error);
    return [...SCREENSHOT_HOTKEY_ACCELERATORS.values()];
  }
}
