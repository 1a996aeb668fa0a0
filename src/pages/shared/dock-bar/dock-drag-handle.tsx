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

/** While the divider is held, the main process moves the dock to whichever display the pointer is on. */
export function DockDragHandle() {
  return (
    <span className={styles.handle}>
      <DockDivider />
      {/* Releasing the button ends the pointer capture too, so this hears every end of a drag. */}
      {hasPageBridge() && <span className={styles.grip} onPointerDown={beginDrag} onLostPointerCapture={endDrag} />}
    </span>
  );
}
