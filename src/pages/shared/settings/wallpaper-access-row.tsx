/*
 * Tries to read the desktop wallpaper through the page bridge, and shows a row with a button until
 * that works. The attempt runs on mount and again on each click. A click opens the access settings
 * only if the new attempt fails too.
 */
import { useEffect, useState } from 'react';
import { getPageBridge, offeredBridge } from '#page-services/page-bridge';
import { Button } from '#ui-kit/buttons/button.tsx';
import { SettingsRow } from './settings-rows';

type WallpaperAccessState = 'checking' | 'granted' | 'blocked';

export const canProbeWallpaperAccess = () =>
  offeredBridge().importCurrentDesktopWallpaper !== undefined && /Mac/.test(navigator.platform);

/**
 * A rejected import counts as blocked, just like an answer whose `ok` is false.
 */
const probe = (): Promise<WallpaperAccessState> =>
  getPageBridge()
    .importCurrentDesktopWallpaper()
    .then(
      ({ ok }) => (ok ? 'granted' : 'blocked'),
      () => 'blocked',
    );

/** Settings row for access to the desktop's wallpaper. Hidden once the wallpaper could be read. */
export function WallpaperAccessRow() {
  const [access, setAccess] = useState<WallpaperAccessState>('checking');
  useEffect(() => void probe().then(setAccess), []);

  const askAgain = async () => {
    setAccess('checking');
    const found = await probe();
    setAccess(found);
    // Checks `found`, because `access` in this closure still has the value of the render that
    // created it.
    if (found === 'blocked')
      await getPageBridge()
        .openDesktopWallpaperAccessSettings()
        .catch(() => {});
  };

  if (access === 'granted') return null;
  return (
    <SettingsRow
      label="Desktop wallpaper access"
      description="Lets Lumarek read your wallpaper image for capture backgrounds. If access was denied, allow it again here"
    >
      <Button tone="secondary" disabled={access === 'checking'} onClick={askAgain}>
        {access === 'checking' ? 'Checking…' : 'Open Settings'}
      </Button>
    </SettingsRow>
  );
}
