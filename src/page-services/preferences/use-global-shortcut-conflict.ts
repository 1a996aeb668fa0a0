import { useEffect, useState } from 'react';
import type { GlobalShortcutStatus } from '#contracts/capture/permissions';
import { followEvents } from '../follow-events';
import { offeredBridge } from '../page-bridge';

/** Whether another program or the system holds one of the application's global shortcuts. */
export function useGlobalShortcutConflict(): boolean {
  const [hasConflict, setHasConflict] = useState(false);

  useEffect(() => {
    const { getGlobalShortcutStatus, recheckGlobalShortcuts, onGlobalShortcutStatusChanged } = offeredBridge();
    const take = ({ blocked }: GlobalShortcutStatus) => setHasConflict(blocked.length > 0);
    const recheck = () => void recheckGlobalShortcuts?.().then(take, () => {});

    const stopFollowing = followEvents(getGlobalShortcutStatus, onGlobalShortcutStatusChanged, take);
    // The person may come back from the system's settings.
    addEventListener('focus', recheck);
    return () => {
      stopFollowing();
      removeEventListener('focus', recheck);
    };
  }, []);

  return hasConflict;
}
