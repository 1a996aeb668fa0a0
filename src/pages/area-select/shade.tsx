/*
 * Covers the display with a veil, or with a clipped layer that leaves the selection open once
 * there is one.
 */
import type { PageRectangle } from '#contracts/base/geometry';
import styles from './shade.module.css';

interface ShadeProps {
  selection: PageRectangle | null;
  isLocked: boolean;
  isFadingIn: boolean;
  /** Whether changes of the selection are animated. */
  glides: boolean;
}

/** Returns a clip path around the selection. */
function outlineAround({ x, y, width, height }: PageRectangle): string {
  const [left, top, right, bottom] = [`${x}px`, `${y}px`, `${x + width}px`, `${y + height}px`];
  // Returns to its first corner, as the outer outline does, so that the line connecting the two is
  // followed there and back and encloses no area.
  const hole = [`${left} ${top}`, `${right} ${top}`, `${right} ${bottom}`, `${left} ${bottom}`, `${left} ${top}`];
  // Under the `evenodd` rule, points inside both outlines are crossed twice and cut out.
  return `polygon(evenodd, 0 0, 100% 0, 100% 100%, 0 100%, 0 0, ${hole.join(', ')})`;
}

/** Darkens everything outside the selection. */
export function Shade({ selection, isLocked, isFadingIn, glides }: ShadeProps) {
  return (
    <div className={styles.layer} data-fades-in={isFadingIn ? '' : undefined}>
      {selection ? (
        <div
          className={styles.around}
          data-locked={isLocked ? '' : undefined}
          data-glides={glides ? '' : undefined}
          style={{ clipPath: outlineAround(selection) }}
        />
      ) : (
        <div className={styles.veil} />
      )}
    </div>
  );
}
