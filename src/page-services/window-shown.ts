import { useEffect, useState } from 'react';
import { offeredBridge } from './page-bridge';

/**
 * Calls back each time this window is shown or hidden, minimising included; the page's own visibility tells neither.
 * Gives the function that stops it.
 */
export const onWindowShownChange = (callback: (isShown: boolean) => void): (() => void) =>
  offeredBridge().onWindowShownChange?.(callback) ?? (() => {});

/** Whether this window is shown. A page counts as shown until the main process says otherwise. */
export function useWindowShown(): boolean {
  const [isShown, setShown] = useState(true);

  useEffect(() => {
    let hasHeard = false;
    const hear = (next: boolean) => {
      hasHeard = true;
      setShown(next);
    };
    const unsubscribe = onWindowShownChange(hear);
    offeredBridge()
      .isWindowShown?.()
      .then((answer) => !hasHeard && hear(answer))
      .catch(() => {});
    return () => {
      hasHeard = true;
      unsubscribe();
    };
  }, []);

  return isShown;
}
