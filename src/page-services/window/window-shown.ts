import { useEffect, useState } from 'react';
import { followEvents } from '../follow-events';
import { offeredBridge } from '../page-bridge';

/**
 * Calls back each time this window is shown or hidden, minimising included; the page's own visibility tells neither.
 * Gives the function that stops it.
 */
export const onWindowShownChange = (callback: (isShown: boolean) => void): (() => void) =>
  offeredBridge().onWindowShownChange?.(callback) ?? (() => {});

/** The same, and at once with how it is now. Without an answer, nothing is called. */
export const followWindowShown = (callback: (isShown: boolean) => void): (() => void) =>
  followEvents(offeredBridge().isWindowShown, onWindowShownChange, callback);

/** Whether this window is shown. A page counts as shown until the main process says otherwise. */
export function useWindowShown(): boolean {
  const [isShown, setShown] = useState(true);
  useEffect(() => followWindowShown(setShown), []);
  return isShown;
}
