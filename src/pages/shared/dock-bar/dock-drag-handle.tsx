import type { PointerEvent } from 'react';
import { hasPageBridge, offeredBridge } from '#page-services/page-bridge';
import { DockDivider } from './dock-divider';
import styles from './dock-drag-handle.module.css';

function beginDrag(event: PointerEvent<HTMLSpanElement>): void {
  if (event.button !== 0) return;
  event.preventDefault();
  event.currentTarget.setPointerCapture(event.pointerId);
  offeredBridge()
    .beginDockReposition?.()
    .catch(() => {});
}

function endDrag(): void {
  offeredBridge()
    .endDockReposition?.()
    .catch(() => {});
}

/**
 * A divider by which the user can drag the dock. The main process then moves the dock to the display with the pointer.
 */
export function DockDragHandle() {
  return (
    <span className={styles.handle}>
      <DockDivider />
      {/* Ends the drag at `lostpointercapture`, which also follows when the mouse button is released. */}
      {hasPageBridge() && <span className={styles.grip} onPointerDown={beginDrag} onLostPointerCapture={endDrag} />}
    </span>
  );
}
