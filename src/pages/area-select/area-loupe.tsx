import styles from './area-loupe.module.css';
import { type AreaOverlay, useAreaOverlayState } from './area-overlay-store';
import { focusOfLoupe, LOUPE_SIZE, MAGNIFICATION, placeLoupe } from './loupe-placement';

/** Magnifies what lies under the corner or edge that is being dragged, while the person holds the Command key. */
export function AreaLoupe({ overlay }: { overlay: AreaOverlay }) {
  const { drag, pointer, selection, hasLoupe, isLocked, loupeScreenshot } = useAreaOverlayState(overlay);
  if (!pointer || !hasLoupe || isLocked || !drag || drag.mode === 'move') return null;
  const { viewport } = overlay;
  const { x: left, y: top } = placeLoupe(drag.mode, pointer, viewport);
  const focus = focusOfLoupe(drag.mode, pointer, selection);
  const shift = (position: number) => `${LOUPE_SIZE / 2 - MAGNIFICATION * position}px`;
  const picture = loupeScreenshot && {
    backgroundImage: `url(${JSON.stringify(loupeScreenshot.assetUrl)})`,
    backgroundSize: `${MAGNIFICATION * viewport.width}px ${MAGNIFICATION * viewport.height}px`,
    backgroundPosition: `${shift(focus.x)} ${shift(focus.y)}`,
  };
  return (
    <div className={styles.loupe} style={{ left, top, width: LOUPE_SIZE, height: LOUPE_SIZE }}>
      {picture && <div className={styles.picture} style={picture} />}
      <svg aria-hidden className={styles.sight} viewBox="-40 -40 80 80">
        <path className={styles.shadow} d="M-40 0H40M0-40V40" />
        <path className={styles.line} d="M-40 0H40M0-40V40" />
        <circle className={styles.rim} r="39.25" />
        <circle className={styles.aim} r="2" />
      </svg>
    </div>
  );
}
