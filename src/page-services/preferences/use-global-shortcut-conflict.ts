import { useCallback, useEffect, useState } from 'react';
import type { GlobalShortcutStatus } from '#contracts/capture/permissions';
import { followEvents } from '../follow-events';
import { offeredBridge } from '../page-bridge';

/** The accelerators of the application's global shortcuts that another program or the system holds. */
export function useBlockedGlobalShortcuts() {
  const [blocked, setBlocked] = useState<string[]>([]);
  const take = useCallback((status: GlobalShortcutStatus) => setBlocked(status.blocked), []);
  const recheck = useCallback(
    () =>
      void offeredBridge()
        .recheckGlobalShortcuts?.()
        .then(take, () => {}),
    [take],
  );

  useEffect(() => {
    const { getGlobalShortcutStatus, onGlobalShortcutStatusChanged } = offeredBridge();
    const stopFollowing = followEvents(getGlobalShortcutStatus, onGlobalShortcutStatusChanged, take);
    // The person may come back from the system's settings.
    addEventListener('focus', recheck);
    return () => {
      stopFollowing();
      removeEventListener('focus', recheck);
    };
  }, [take, recheck]);

  return { blocked, recheck, forget: () => setBlocked([]) };
}

export const useGlobalShortcutConflict = (): boolean => useBlockedGlobalShortcuts().blocked.length > 0;
