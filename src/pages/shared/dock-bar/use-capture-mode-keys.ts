import { useEffect, useRef } from 'react';
import type { CaptureMode } from '#contracts/capture/screenshot';

const modesOfKeys: Record<string, CaptureMode> = { d: 'full-screen', w: 'window', a: 'area' };

const isTyping = ({ target }: KeyboardEvent) =>
  target instanceof HTMLElement && (target.isContentEditable || target.matches('input, textarea'));

/** Lets D, W and A choose the target. The callback tells whether the key had a meaning. */
export function useCaptureModeKeys(isEnabled: boolean, choose: (mode: CaptureMode) => boolean): void {
  const latestChoose = useRef(choose);
  useEffect(() => {
    latestChoose.current = choose;
  });

  useEffect(() => {
    if (!isEnabled) return;
    const hear = (event: KeyboardEvent) => {
      if (event.metaKey || event.ctrlKey || event.altKey || event.repeat || isTyping(event)) return;
      const mode = modesOfKeys[event.key.toLowerCase()];
      if (mode && latestChoose.current(mode)) event.preventDefault();
    };
    addEventListener('keydown', hear);
    return () => removeEventListener('keydown', hear);
  }, [isEnabled]);
}
