import { useEffect, useRef } from 'react';
import type { CaptureMode } from '#contracts/capture/screenshot';
import { letterOfKey } from '#ui-kit/letter-of-key.ts';
import { captureTargets } from './capture-targets';

const isTyping = ({ target }: KeyboardEvent) =>
  target instanceof HTMLElement && (target.isContentEditable || target.matches('input, textarea'));

/** Lets a key select what to capture: a display, a window or an area. `choose` returns whether it has used the key. */
export function useCaptureModeKeys(isEnabled: boolean, choose: (mode: CaptureMode) => boolean): void {
  const latestChoose = useRef(choose);
  useEffect(() => {
    latestChoose.current = choose;
  });

  useEffect(() => {
    if (!isEnabled) return;
    const handleKey = (event: KeyboardEvent) => {
      if (event.metaKey || event.ctrlKey || event.altKey || event.repeat || isTyping(event)) return;
      const target = captureTargets.find(({ shortcut }) => shortcut.toLowerCase() === letterOfKey(event));
      if (target && latestChoose.current(target.mode)) event.preventDefault();
    };
    addEventListener('keydown', handleKey);
    return () => removeEventListener('keydown', handleKey);
  }, [isEnabled]);
}
