import { type AnimationEvent, type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react';
import type { DockIntent } from '#contracts/capture/dock';
import type { DockView } from '../record-capture-dock-shell';
import { centreInRow } from '../use-row-tooltips';

export type DockPopoverName = 'camera' | 'microphone' | 'options';

interface PopoverState {
  /** The popover that the user wants to see. Its button is shown as active. */
  requested: DockPopoverName | null;
  /** The visible popover. Still set during the closing animation. */
  shown: DockPopoverName | null;
  motion: 'resting' | 'entering' | 'leaving' | 'sliding';
  slideMs: number;
}

const closed: PopoverState = { requested: null, shown: null, motion: 'resting', slideMs: 0 };
const atRest = (state: PopoverState): PopoverState => ({ ...state, motion: 'resting' });

const slideMsOver = (distance: number) => Math.round(Math.min(1200, Math.max(420, 2.4 * distance)));
const SLIDE_END_MARGIN_MS = 60;
/** Time after a change in which the bar's groups may still be moving, and the popover with them. */
const FOLLOW_MS = 540;
/** Presses count as outside only after this delay: the press that opens a popover must not close it. */
const OUTSIDE_PRESS_DELAY_MS = 50;

export type DockPopover = ReturnType<typeof useDockPopover>;

interface DockPopoverOptions {
  /** The bar, whose buttons have the name of their popover in `data-popover-anchor`. */
  row: RefObject<HTMLElement | null>;
  view: DockView;
  intent: DockIntent;
  /** Whether animations are off, or the bar is fading out. */
  isStill: boolean;
  onClosedAtOnce: () => void;
}

/**
 * Manages the popover above the bar, which shows a device picker or the options: its content, position and animation.
 */
export function useDockPopover({ row, view, intent, isStill, onClosedAtOnce }: DockPopoverOptions) {
  const [state, setState] = useState(closed);
  const [left, setLeft] = useState(0);
  const slideEnd = useRef<ReturnType<typeof setTimeout>>(undefined);
  const { requested, shown } = state;

  const anchorOf = (name: DockPopoverName) =>
    row.current!.querySelector<HTMLElement>(`[data-popover-anchor="${name}"]`)!;
  const centreOf = (name: DockPopoverName) => centreInRow(row, anchorOf(name));
  const change = (next: PopoverState) => {
    clearTimeout(slideEnd.current);
    setState(next);
  };

  const open = (name: DockPopoverName) => {
    if (!requested) {
      setLeft(centreOf(name));
      change({ requested: name, shown: name, motion: 'entering', slideMs: 0 });
      return;
    }
    // Time for moving the popover to its new button. Its content changes immediately.
    const slideMs = slideMsOver(Math.abs(centreOf(name) - centreOf(requested)));
    change({ requested: name, shown: name, motion: 'sliding', slideMs });
    slideEnd.current = setTimeout(setState, slideMs + SLIDE_END_MARGIN_MS, atRest);
  };
  const close = () => requested && change({ ...state, requested: null, motion: 'leaving' });
  const closeAtOnce = () => {
    onClosedAtOnce();
    change(closed);
  };

  const isOutOfPlace = view !== 'controls' || (intent !== 'record' && shown !== null && shown !== 'options');
  // biome-ignore lint/correctness/useExhaustiveDependencies: only these changes close, and before anybody sees them
  useLayoutEffect(() => {
    if (isOutOfPlace || isStill) closeAtOnce();
  }, [isOutOfPlace, isStill]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each change has its whole time
  useEffect(() => {
    if (!shown || isOutOfPlace) return;
    return onEachFrameFor(FOLLOW_MS, () => setLeft(centreOf(shown)));
  }, [shown, intent, view]);

  /** Closes the popover and returns the focus to its button. */
  const leave = () => {
    if (requested) anchorOf(requested).focus();
    close();
  };
  useDismissal(requested, close, leave);

  return {
    ...state,
    left,
    open,
    close,
    closeAtOnce,
    leave,
    endMotion: ({ target, currentTarget }: AnimationEvent) => {
      if (target !== currentTarget) return;
      if (state.motion === 'leaving') change(closed);
      if (state.motion === 'entering') change(atRest(state));
    },
  };
}

function onEachFrameFor(durationMs: number, callback: () => void): () => void {
  const endMs = performance.now() + durationMs;
  let frame = requestAnimationFrame(function next(nowMs) {
    callback();
    if (nowMs < endMs) frame = requestAnimationFrame(next);
  });
  return () => cancelAnimationFrame(frame);
}

/**
 * Closes the popover on Escape, and on a click outside or in another window. The focused row may be gone, so the
 * document listens to the keys.
 */
function useDismissal(requested: DockPopoverName | null, close: () => void, leave: () => void): void {
  const latest = useRef({ close, leave });
  useEffect(() => {
    latest.current = { close, leave };
  });

  useEffect(() => {
    if (!requested) return;
    const listening = new AbortController();
    const { signal } = listening;
    const handlePress = ({ target }: MouseEvent) => {
      if (!(target as Element).closest('[data-popover-anchor], [data-dock-popover]')) latest.current.close();
    };
    const handleKey = (event: KeyboardEvent) => {
      if (event.key !== 'Escape') return;
      event.stopPropagation();
      latest.current.leave();
    };
    setTimeout(() => document.addEventListener('mousedown', handlePress, { signal }), OUTSIDE_PRESS_DELAY_MS);
    document.addEventListener('keydown', handleKey, { signal });
    window.addEventListener('blur', () => latest.current.close(), { signal });
    return () => listening.abort();
  }, [requested]);
}
