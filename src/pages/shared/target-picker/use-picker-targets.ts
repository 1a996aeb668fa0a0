import { useEffect, useEffectEvent, useState } from 'react';
import type { Point } from '#contracts/base/geometry';
import { logError } from '#page-services/diagnostics/error-log';
import { createLatestWins } from '#page-services/latest-wins';
import { getPageBridge, hasPageBridge } from '#page-services/page-bridge';
import { onWindowShownChange } from '#page-services/window/window-shown';

interface PickerTargetsOptions<Target> {
  loadTargets: () => Promise<readonly Target[]>;
  /** The last list serves until the new one is there. */
  keepsList: boolean;
  /** What was aimed at before is to be forgotten. */
  onOpen: () => void;
  /** Each opening begins with where the pointer is already. */
  onCursorKnown: (cursor: Point) => void;
}

/** What there is to pick. The window is kept between its uses, so this is read again at each opening. */
export function usePickerTargets<Target>({
  loadTargets,
  keepsList,
  onOpen,
  onCursorKnown,
}: PickerTargetsOptions<Target>) {
  const [targets, setTargets] = useState<readonly Target[]>([]);
  const [isLoading, setLoading] = useState(true);

  /** A move that arrives before the reply is newer, so the reply is dropped. */
  async function aimAtCursor(isCurrent: () => boolean): Promise<void> {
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
    if (!keepsList) setLoading(true);
    void aimAtCursor(isCurrent);
    try {
      const next = await loadTargets();
      if (isCurrent()) setTargets(next);
    } catch (error) {
      logError('picker.load', error);
    }
    if (isCurrent()) setLoading(false);
  });
  const forgetAim = useEffectEvent(onOpen);

  useEffect(() => {
    if (!hasPageBridge()) return;
    const loads = createLatestWins();
    void load(loads.begin());
    const unsubscribe = onWindowShownChange((isShown) => {
      forgetAim();
      if (isShown) void load(loads.begin());
    });
    return () => {
      unsubscribe();
      loads.cancel();
    };
  }, []);

  return { targets, isLoading };
}
