import { AREA_PRESET_NUMBERS } from '#contracts/capture/dock';
import { globalKeys } from '../../shell/global-keys';
import { sendToDock } from '../dock/send-to-dock';

/**
 * Registers the shortcuts of the first stored areas. Meanwhile, no other application gets the characters that these
 * keys type, such as "@" or "€".
 */
export function setAreaPresetShortcuts(count: number): void {
  for (const number of AREA_PRESET_NUMBERS) {
    const accelerator = `Alt+${number}`;
    globalKeys.unregister(accelerator);
    if (number > count) continue;
    const isRegistered = globalKeys.register(accelerator, () =>
      sendToDock('dock:shortcut-command', `area-preset-${number}`, { reveal: false }),
    );
    if (!isRegistered) console.warn(`[shortcuts] Failed to register ${accelerator} for a stored area.`);
  }
}
