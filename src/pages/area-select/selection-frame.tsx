/*
 * Draws the frame of the selection and marks the handle that is being dragged or that a press
 * would grab.
 */
import type { PageRectangle, Point } from '#contracts/base/geometry';
import { handleOf, hitTestSelection } from './drag-mode';
import type { Drag } from './drag-selection';
import styles from './selection-frame.module.css';

interface SelectionFrameProps {
  selection: PageRectangle;
  drag: Drag | null;
  pointer: Point | null;
  isLocked: boolean;
  hasGrid: boolean;
}

/**
 * Only corners get elements of their own. An active edge is marked on the border alone, an active
 * corner on both.
 */
const corners = ['nw', 'ne', 'sw', 'se'] as const;

/** Border and handles of the selection, and the grid of thirds inside. */
export function SelectionFrame({ selection, drag, pointer, isLocked, hasGrid }: SelectionFrameProps) {
  const { x: left, y: top, width, height } = selection;
  // The mode of a running drag takes precedence, because the pointer can move away from the
  // handle, for example when the selection has reached its minimum size.
  const mode = drag?.mode ?? (pointer && hitTestSelection(selection, pointer));
  const active = mode && !isLocked ? handleOf(mode) : null;
  return (
    <div
      className={styles.frame}
      data-locked={isLocked ? '' : undefined}
      data-dragged={drag ? '' : undefined}
      style={{ left, top, width, height }}
    >
      {hasGrid && !isLocked && <div className={styles.thirds} />}
      <div className={styles.border} data-active={active ?? undefined} />
      {!isLocked &&
        corners.map((corner) => (
          <div
            key={corner}
            className={styles.corner}
            data-corner={corner}
            data-active={corner === active ? '' : undefined}
          />
        ))}
    </div>
  );
}
