/*
 * Draws the lines that show where a dragged layer has snapped, or nothing for an axis without a
 * guide. A line is 1 px thick and centred on its coordinate: a vertical guide at 500 covers 499.5
 * to 500.5.
 */
import styles from './layers.module.css';
import type { ActiveSnapGuides } from './snap-guides';

const SNAP_GUIDE_COLOR = '#FF4D4F';

export function SnapGuideLines({ guides }: { guides: ActiveSnapGuides | null }) {
  const { vertical, horizontal } = guides ?? {};
  const line = (name: string, left: number, top: number, width: number, height: number) => (
    <div
      className={styles.guide}
      data-snap-guide={name}
      aria-hidden
      style={{ left, top, width: Math.max(1, width), height: Math.max(1, height), background: SNAP_GUIDE_COLOR }}
    />
  );
  return (
    <>
      {vertical && line('vertical', vertical.line - 0.5, vertical.start, 1, vertical.end - vertical.start)}
      {horizontal && line('horizontal', horizontal.start, horizontal.line - 0.5, horizontal.end - horizontal.start, 1)}
    </>
  );
}
