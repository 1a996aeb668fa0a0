import { type AnimationEvent, type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react';
import type { DockIntent } from '#contracts/capture/dock';
import type { DockView } from '../record-capture-dock-shell';
import { centreInRow } from '../use-row-tooltips';

export type DockPopoverName = 'camera' | 'microphone' | 'options';

interface PopoverState {
  /** What the person has asked for: its button shows as active. */
  requested: DockPopoverName | null;
  /** What is on screen; it stays there while it leaves. */
  shown: DockPopoverName | null;
  motion: 'resting' | 'entering' | 'leaving' | 'sliding';
  slideMs: number;
}

const closed: PopoverState = { requested: null, shown: null, motion: 'resting', slideMs: 0 };
const atRest = (state: PopoverState): PopoverState => ({ ...state, motion: 'resting' });

const slideMsOver = (distance: number) => Math.round(Math.min(1200, Math.max(420, 2.4 * distance)));
const SLIDE_END_MARGIN_MS = 60;
/** For so long after a change, the bar's groups may still move the button that a popover belongs to. */
const FOLLOW_MS = 540;
/** Presses count as outside only after this delay: the press that opens a popover must not close it. */
const OUTSIDE_PRESS_DELAY_MS = 50;

export type DockPopover = ReturnType<typeof useDockPopover>;

interface DockPopoverOptions {
  /** The bar. The button of each popover carries its name in `data-popover-anchor`. */
  row: RefObject<HTMLElement | null>;
  view: DockView;
  intent: DockIntent;
  /** The bar shows changes without motion, or fades away. */
  isStill: boolean;
  onClosedAtOnce: () => void;
}

/** The one place above the bar for a device picker or the options: what it shows, where, and how that changes. */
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
    // The content changes at once; its place follows with the next frame.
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

  /** Closes it and gives the keyboard back to its button. */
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
 * Closes the popover for a press beside it, in this window or another one, and for Escape wherever the focus is: the row
 * that had it may be gone.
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
    const hearPress = ({ target }: MouseEvent) => {
      if (!(target as Element).closest('[data-popover-anchor], [data-dock-popover]')) latest.current.close();
    };
    const hearKey = (event: KeyboardEvent) => {
      if (event.key !== 'Escape') return;
      event.stopPropagation();
      latest.current.leave();
    };
    setTimeout(() => document.addEventListener('mousedown', hearPress, { signal }), OUTSIDE_PRESS_DELAY_MS);
    document.addEventListener('keydown', hearKey, { signal });
    window.addEventListener('blur', () => latest.current.close(), { signal });
    return () => listening.abort();
  }, [requested]);
}
