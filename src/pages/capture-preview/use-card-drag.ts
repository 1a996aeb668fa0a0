import { type PointerEvent, useRef, useState } from 'react';
import type { Point } from '#contracts/base/geometry';

const MAIN_BUTTON = 0;
/** Distance in pixels after which the direction of a drag decides what the drag does. */
const DECIDE_DISTANCE = 8;
const DEAD_ZONE = 12;
const DISMISS_DISTANCE = 80;
/** Distance in pixels that dismisses a screenshot's card if the pointer leaves the card during the drag. */
const DISMISS_DISTANCE_ON_LEAVE = 40;

interface CardDragOptions {
  /** Direction of the nearest side of the screen: -1 for left, 1 for right. */
  outward: -1 | 1;
  isEnabled: boolean;
  onDismiss: () => void;
  /** Called when the user starts to drag the screenshot into another application. */
  onTakeFile: () => void;
}

/**
 * Handles drags of a screenshot's card. Towards the nearest side of the screen, the card is dismissed; otherwise the
 * drag takes the screenshot's file.
 */
export function useCardDrag({ outward, isEnabled, onDismiss, onTakeFile }: CardDragOptions) {
  const press = useRef<(Point & { isSwipe: boolean }) | null>(null);
  const [isHeld, setHeld] = useState(false);
  const [offset, setOffset] = useState(0);
  const outwardDistance = ({ clientX }: PointerEvent) => (press.current ? (clientX - press.current.x) * outward : 0);

  const endDrag = () => {
    press.current = null;
    setHeld(false);
    setOffset(0);
  };
  const endBeyond = (dismissDistance: number) => (event: PointerEvent) => {
    if (!press.current) return;
    const isDismissed = outwardDistance(event) > dismissDistance;
    endDrag();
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
      endDrag();
      onTakeFile();
    },
    end: endBeyond(DISMISS_DISTANCE),
    /** Handles a pointer that has left the screenshot's card with the button still pressed. */
    endEarly: endBeyond(DISMISS_DISTANCE_ON_LEAVE),
  };
}
