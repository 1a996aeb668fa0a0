import { useContext } from 'react';
import { EditMarks } from '../edit-marks';
import { type DragHandlers, type DragPress, usePointerDrag } from './pointer-drag';

interface ControlDrag extends Pick<DragHandlers, 'onMove' | 'onEnd'> {
  /** Reports the value of the press again. */
  onEscape(): void;
}

/** The drag of a control that reports as it moves. Escape puts the value back, and no undo step is left of it. */
export function useControlDrag(): (press: DragPress, drag: ControlDrag) => void {
  const startDrag = usePointerDrag();
  const markEdits = useContext(EditMarks);
  return (press, drag) => {
    const takeBack = markEdits?.();
    startDrag(press, {
      ...drag,
      onEscape() {
        drag.onEscape();
        takeBack?.();
      },
    });
  };
}
