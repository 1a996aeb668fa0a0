import { useEffect, useState } from 'react';
import { followEvents } from '../follow-events';
import { offeredBridge } from '../page-bridge';

/**
 * Calls back when this window is shown, hidden, minimised or restored, which `document.visibilityState` doesn't tell.
 * Returns a function that stops this.
 */
export const onWindowShownChange = (callback: (isShown: boolean) => void): (() => void) =>
  offeredBridge().onWindowShownChange?.(callback) ?? (() => {});

/** Calls back at once with whether this window is shown, if the main process answers, and again at each change. */
export const followWindowShown = (callback: (isShown: boolean) => void): (() => void) =>
  followEvents(offeredBridge().isWindowShown, onWindowShownChange, callback);

/** Whether this window is shown. True until the main process says otherwise. */
export function useWindowShown(): boolean {
  const [isShown, setShown] = useState(true);
  useEffect(() => followWindowShown(setShown), []);
  return isShown;
}
