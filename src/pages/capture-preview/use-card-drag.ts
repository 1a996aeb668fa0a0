import { type PointerEvent, useRef, useState } from 'react';
import type { Point } from '#contracts/base/geometry';

const MAIN_BUTTON = 0;
/** How far the pointer goes before its direction tells what the person wants. */
const DECIDE_DISTANCE = 8;
const DEAD_ZONE = 12;
const DISMISS_DISTANCE = 80;
/** Less is enough for a pointer that is pulled off the card. */
const DISMISS_DISTANCE_ON_LEAVE = 40;

interface CardDragOptions {
  /** The way to the nearest side of the screen: left is -1, right is 1. */
  outward: -1 | 1;
  isEnabled: boolean;
  onDismiss: () => void;
  /** The pointer takes the screenshot along, to another application. */
  onTakeFile: () => void;
}

/** Lets the card be swept off the screen, or its screenshot be pulled out of it: any other way than outward. */
export function useCardDrag({ outward, isEnabled, onDismiss, onTakeFile }: CardDragOptions) {
  const press = useRef<(Point & { isSwipe: boolean }) | null>(null);
  const [isHeld, setHeld] = useState(false);
  const [offset, setOffset] = useState(0);
  const outwardDistance = ({ clientX }: PointerEvent) => (press.current ? (clientX - press.current.x) * outward : 0);

  const letGo = () => {
    press.current = null;
    setHeld(false);
    setOffset(0);
  };
  const endBeyond = (dismissDistance: number) => (event: PointerEvent) => {
    if (!press.current) return;
    const isDismissed = outwardDistance(event) > dismissDistance;
    letGo();
    if (isDismissed) onDismiss();
  };

  return {
    isHeld,
    offset,
    start(event: PointerEvent) {
      if (event.button !== MAIN_BUTTON || !isEnabled) return;
      event.currentTarget.setPointerCapture(event.pointerId);
      press.current = { x: event.clientX, y: event.clientY, isSwipe: false };
      setHeld(true);
    },
    move(event: PointerEvent) {
      if (!press.current) return;
      const distance = outwardDistance(event);
      const rise = Math.abs(event.clientY - press.current.y);
      if (!press.current.isSwipe && Math.hypot(distance, rise) <= DECIDE_DISTANCE) return;
      if (press.current.isSwipe || distance >= rise) {
        press.current.isSwipe = true;
        setOffset(outward * Math.max(0, distance - DEAD_ZONE));
        return;
      }
      event.currentTarget.releasePointerCapture(event.pointerId);
      letGo();
      onTakeFile();
    },
    end: endBeyond(DISMISS_DISTANCE),
    /** The pointer was lost before its button was released. */
    breakOff: endBeyond(DISMISS_DISTANCE_ON_LEAVE),
  };
}
