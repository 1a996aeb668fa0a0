import { useEffect, useState } from 'react';

const PAUSE_MS = 1000;

/**
 * Whether a banner takes no clicks yet, because it has just replaced another one. It looks much the same, so a second
 * click on the first one's bin would discard other work.
 */
export function useBannerPause(banner: string | null): boolean {
  const [active, setActive] = useState<string | null>(null);
  useEffect(() => {
    if (banner === null || banner === active) return;
    const end = setTimeout(() => setActive(banner), active === null ? 0 : PAUSE_MS);
    return () => clearTimeout(end);
  }, [banner, active]);
  return active !== null && banner !== active;
}
