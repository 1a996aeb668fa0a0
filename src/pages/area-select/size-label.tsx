import type { DisplayRectangle, PageRectangle } from '#contracts/base/geometry';
import { ScreenNote } from '#ui-kit/layout/screen-note.tsx';
import styles from './size-label.module.css';

interface SizeLabelProps {
  selection: PageRectangle;
  /** The selection in points of the display. */
  area: DisplayRectangle;
}

/** Shows the size of the selection during a drag, below the selection if there is room. */
export function SizeLabel({ selection: { x, y, width, height }, area }: SizeLabelProps) {
  const place = {
    left: `clamp(60px, ${x + width / 2}px, 100% - 60px)`,
    top: `min(${y + height + 10}px, 100% - 40px)`,
  };
  return (
    <ScreenNote className={styles.size} style={place}>
      {`${Math.round(area.width)} × ${Math.round(area.height)}`}
    </ScreenNote>
  );
}
