import { useEffect, useState } from 'react';

const PAUSE_MS = 1000;

/**
 * Whether a banner ignores clicks, because it has just replaced another one. A second click could discard the wrong
 * work.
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
