import { useEffect, useEffectEvent, useState } from 'react';
import type { Point } from '#contracts/base/geometry';
import { logError } from '#page-services/diagnostics/error-log';
import { createLatestWins } from '#page-services/latest-wins';
import { getPageBridge, hasPageBridge } from '#page-services/page-bridge';
import { onWindowShownChange } from '#page-services/window/window-shown';

interface PickerTargetsOptions<Target> {
  loadTargets: () => Promise<readonly Target[]>;
  keepsPreviousTargets: boolean;
  /** Called when the window is shown or hidden, to reset the highlighted target. */
  onOpen: () => void;
  /** Called with the pointer's position after the window is shown. */
  onCursorKnown: (cursor: Point) => void;
}

/** Loads the targets each time the window is shown, because the window is reused. */
export function usePickerTargets<Target>({
  loadTargets,
  keepsPreviousTargets,
  onOpen,
  onCursorKnown,
}: PickerTargetsOptions<Target>) {
  const [targets, setTargets] = useState<readonly Target[]>([]);
  const [isLoading, setLoading] = useState(true);

  /** Requests the pointer's position. The reply is ignored if the mouse has moved in the meantime. */
  async function highlightAtCursor(isCurrent: () => boolean): Promise<void> {
    let hasMoved = false;
    const noteMove = () => {
      hasMoved = true;
    };
    addEventListener('mousemove', noteMove, true);
    const cursor = await getPageBridge()
      .getCursorPoint()
      .catch(() => null);
    removeEventListener('mousemove', noteMove, true);
    if (cursor && !hasMoved && isCurrent()) onCursorKnown(cursor);
  }

  const load = useEffectEvent(async (isCurrent: () => boolean) => {
    if (!keepsPreviousTargets) setLoading(true);
    void highlightAtCursor(isCurrent);
    try {
      const next = await loadTargets();
      if (isCurrent()) setTargets(next);
    } catch (error) {
      logError('picker.load', error);
    }
    if (isCurrent()) setLoading(false);
  });
  const resetHighlight = useEffectEvent(onOpen);

  useEffect(() => {
    if (!hasPageBridge()) return;
    const loads = createLatestWins();
    void load(loads.begin());
    const unsubscribe = onWindowShownChange((isShown) => {
      resetHighlight();
      if (isShown) void load(loads.begin());
    });
    return () => {
      unsubscribe();
      loads.cancel();
    };
  }, []);

  return { targets, isLoading };
}
