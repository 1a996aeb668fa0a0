import { useCallback, useEffect, useState } from 'react';
import type { GlobalShortcutStatus } from '#contracts/capture/permissions';
import { followEvents } from '../follow-events';
import { offeredBridge } from '../page-bridge';

/** Returns the application's global shortcuts that macOS or another program has taken. */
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
    // Checks the shortcuts again, because the person may have changed the system's settings in another window.
    addEventListener('focus', recheck);
    return () => {
      stopFollowing();
      removeEventListener('focus', recheck);
    };
  }, [take, recheck]);

  return { blocked, recheck, forget: () => setBlocked([]) };
}

export const useGlobalShortcutConflict = (): boolean => useBlockedGlobalShortcuts().blocked.length > 0;
