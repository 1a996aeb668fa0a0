import { useEffect, useState } from 'react';
import type { GlobalShortcutStatus } from '#contracts/permissions';
import { offeredBridge } from './page-bridge';

/** Whether another program or the system holds one of the application's global shortcuts. */
export function useGlobalShortcutConflict(): boolean {
  const [hasConflict, setHasConflict] = useState(false);

  useEffect(() => {
    const { getGlobalShortcutStatus, recheckGlobalShortcuts, onGlobalShortcutStatusChanged } = offeredBridge();
    let isMounted = true;
    const take = ({ blocked }: GlobalShortcutStatus) => {
      if (isMounted) setHasConflict(blocked.length > 0);
    };
    const recheck = () => void recheckGlobalShortcuts?.().then(take, () => {});

    getGlobalShortcutStatus?.().then(take, () => {});
    const unsubscribe = onGlobalShortcutStatusChanged?.(take);
    // The person may come back from the system's settings.
    addEventListener('focus', recheck);
    return () => {
      isMounted = false;
      unsubscribe?.();
      removeEventListener('focus', recheck);
    };
  }, []);

  return hasConflict;
}
