/*
 * Shows the recording settings and asks once, on mounting, for the displays that limit the
 * resolutions.
 */
import { useEffect, useState } from 'react';
import { offeredBridge } from '#page-services/page-bridge';
import { type DockSettings, largestDisplayWidth, recordSettings } from './settings-groups';
import { SettingsMenu } from './settings-menu';

/** Options for recordings. The available resolutions depend on the displays. */
export function RecordSettingsMenu({ settings, onClose }: { settings: DockSettings; onClose: () => void }) {
  // Stays null until the displays are known, and also if the request fails or the bridge doesn't
  // offer it. No resolution is disabled then.
  const [displayWidth, setDisplayWidth] = useState<number | null>(null);

  useEffect(() => {
    let isShown = true;
    offeredBridge()
      .getDisplays?.()
      .then((displays) => isShown && setDisplayWidth(largestDisplayWidth(displays)))
      .catch(() => {});
    // Ignores an answer that arrives after the menu has closed.
    return () => {
      isShown = false;
    };
  }, []);

  return <SettingsMenu groups={recordSettings(settings, displayWidth)} onClose={onClose} />;
}
