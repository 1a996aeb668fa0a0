import { useContext } from 'react';
import { EditMarks } from '../edit-marks';
import { type DragHandlers, type DragPress, usePointerDrag } from './pointer-drag';

interface ControlDrag extends Pick<DragHandlers, 'onMove' | 'onEnd'> {
  /** Called at Escape. Reports the original value again. */
  onEscape(): void;
}

/** Drags a control that reports values while it moves. Escape restores the value without leaving an undo step. */
export function useControlDrag(): (press: DragPress, drag: ControlDrag) => void {
  const startDrag = usePointerDrag();
  const markEdits = useContext(EditMarks);
  return (press, drag) => {
    const revertEdits = markEdits?.();
    startDrag(press, {
      ...drag,
      onEscape() {
        drag.onEscape();
        revertEdits?.();
      },
    });
  };
}
