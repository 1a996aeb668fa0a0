import { useEffect, useState } from 'react';

/**
 * Durations of the closing animations of a screenshot's card: leaving the screen, confirming a copy, and disappearing
 * after a deletion.
 */
const EXIT_MS = { slide: 300, copy: 1000, pop: 300 };

type CardExit = keyof typeof EXIT_MS;

/** Plays a closing animation and then calls `andThen`. Further calls are ignored. */
export type LeaveCard = (style: CardExit, andThen: () => void) => void;

export function useCardExit() {
  const [exit, setExit] = useState<{ style: CardExit; andThen: () => void } | null>(null);
  useEffect(() => {
    if (!exit) return;
    const end = setTimeout(exit.andThen, EXIT_MS[exit.style]);
    return () => clearTimeout(end);
  }, [exit]);

  const leave: LeaveCard = (style, andThen) => setExit((current) => current ?? { style, andThen });
  return { exit: exit?.style, leave };
}
