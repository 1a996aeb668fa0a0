import { useEffect, useState } from 'react';

/** How the card goes: swept off the screen, after it has said that it copied, or for good. */
const EXIT_MS = { slide: 300, copy: 1000, pop: 300 };

type CardExit = keyof typeof EXIT_MS;

/** Plays an end of the card and then does what it ends in. The first one wins. */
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
