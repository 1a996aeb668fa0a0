import { globalShortcut } from 'electron';
import { AREA_PRESET_NUMBERS } from '#contracts/capture/dock';
import { tellDock } from '../dock/tell-dock';

let storedCount = 0;

/**
 * Gives the first stored areas their keys. These also write characters, on many keyboards "@", "[" or "€", and every
 * other application goes without them meanwhile.
 */
export function setAreaPresetShortcuts(count: number): void {
  storedCount = count;
  for (const number of AREA_PRESET_NUMBERS) {
    const accelerator = `Alt+${number}`;
    globalShortcut.unregister(accelerator);
    if (number > count) continue;
    const isRegistered = globalShortcut.register(accelerator, () =>
      tellDock('dock:shortcut-command', `area-preset-${number}`, { reveal: false }),
    );
    if (!isRegistered) console.warn(`[shortcuts] Failed to register ${accelerator} for a stored area.`);
  }
}

/** A quit that was called off has taken them. */
export const resumeAreaPresetShortcuts = () => setAreaPresetShortcuts(storedCount);
