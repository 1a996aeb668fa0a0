import { type PointerEvent as ReactPointerEvent, useState } from 'react';
import type { Point, Rectangle } from '#contracts/base/geometry';
import { addPoints, centerOf } from '#shared/boxes/unit-geometry.ts';
import { type DragHandlers, lockToAxis, usePointerDrag } from '#ui-kit/pointer/pointer-drag.ts';
import { getActions } from '../../actions/editor-actions';
import type { Editor, EndDrag } from '../../editor/editor';
import { type ActiveSnapGuides, resolveOverlaySnap, type SnapField, type SnapState } from './snap-guides';

/** Tolerance for the movement of the hand during a click, which must not edit anything. */
const CLICK_SLACK_PX = 2;

type StartDrag = (press: ReactPointerEvent, handlers: DragHandlers) => void;

/**
 * Returns a function that starts a drag with the primary button. `onMove` and `onRelease` are called only after a real
 * movement. Their edits become one undo step, and are reverted if the drag is cancelled.
 */
export function useLayerDrag(editor: Editor): StartDrag {
  const startDrag = usePointerDrag();
  return (press, { onMove, onRelease, onEnd }) => {
    if (press.button !== 0) return;
    press.stopPropagation();
    let endEdits: EndDrag | undefined;
    startDrag(press, {
      onMove(travel, event) {
        if (!endEdits && Math.hypot(travel.x, travel.y) <= CLICK_SLACK_PX) return;
        if (!endEdits) {
          getActions(editor).transport.pauseForEditing();
          endEdits = editor.beginDrag();
        }
        onMove(travel, event);
      },
      onRelease(travel, event) {
        if (endEdits) onRelease?.(travel, event);
        endEdits?.(true);
      },
      onEscape: () => endEdits?.(false),
      onEnd() {
        endEdits?.(false);
        onEnd?.();
      },
    });
  };
}

interface SnapDrag extends SnapField {
  /** Area of the layer at the press. */
  box: Rectangle;
  onMove(center: Point): void;
  onRelease?(center: Point): void;
  onEnd?(): void;
}

/** Returns the current snap guides, and a function that drags a layer with snapping, or along one axis with Shift. */
export function useSnapDrag(
  editor: Editor,
): [ActiveSnapGuides | null, (press: ReactPointerEvent, drag: SnapDrag) => void] {
  const [guides, setGuides] = useState<ActiveSnapGuides | null>(null);
  const startDrag = useLayerDrag(editor);

  function startSnapDrag(press: ReactPointerEvent, { box, onMove, onRelease, onEnd, ...field }: SnapDrag): void {
    let snapState: SnapState = { x: null, y: null };
    let center = centerOf(box);
    startDrag(press, {
      onMove(travel, { shiftKey }) {
        const rawCenter = addPoints(centerOf(box), shiftKey ? lockToAxis(travel) : travel);
        const snapped = resolveOverlaySnap(rawCenter, box, field, snapState);
        ({ center, snapState } = snapped);
        setGuides(snapped.guides);
        onMove(center);
      },
      onRelease: () => onRelease?.(center),
      onEnd() {
        setGuides(null);
        onEnd?.();
      },
    });
  }

  return [guides, startSnapDrag];
}
