/*
 * Shows an enlarged part of the screenshot around the corner or edge being dragged. The overlay's
 * state decides whether there is a mode to show, and from that mode and the pointer come the
 * loupe's place and the focus, the point to magnify.
 */
import styles from './area-loupe.module.css';
import { type AreaOverlay, useAreaOverlayState } from './area-overlay-store';
import { focusOfLoupe, LOUPE_SIZE, MAGNIFICATION, placeLoupe } from './loupe-placement';

/** Magnifies the dragged corner or edge while the user holds the Command key. */
export function AreaLoupe({ overlay }: { overlay: AreaOverlay }) {
  const { drag, pointer, selection, hasLoupe, isLocked, loupeScreenshot } = useAreaOverlayState(overlay);
  // Null hides the loupe: without a drag, while the area is locked, and when the whole selection
  // is moved, as no single edge is then being placed.
  const mode = hasLoupe && !isLocked && drag && drag.mode !== 'move' ? drag.mode : null;
  const { viewport } = overlay;
  const place = mode && pointer && placeLoupe(mode, pointer, viewport);
  // The picture is shifted so that this point lies in the middle of the loupe, under the cross.
  // The zero point is only a filler for the hidden loupe.
  const focus = mode && pointer ? focusOfLoupe(mode, pointer, selection) : { x: 0, y: 0 };
  return (
    <div
      className={styles.loupe}
      hidden={!place}
      style={{ left: place?.x, top: place?.y, width: LOUPE_SIZE, height: LOUPE_SIZE }}
    >
      {/* Rendered even while the loupe is hidden, so that the screenshot is loaded in time. */}
      {loupeScreenshot && (
        <img
          alt=""
          className={styles.picture}
          src={loupeScreenshot.assetUrl}
          style={{
            width: MAGNIFICATION * viewport.width,
            height: MAGNIFICATION * viewport.height,
            left: LOUPE_SIZE / 2 - MAGNIFICATION * focus.x,
            top: LOUPE_SIZE / 2 - MAGNIFICATION * focus.y,
          }}
        />
      )}
      <svg aria-hidden className={styles.sight} viewBox="-40 -40 80 80">
        <path className={styles.shadow} d="M-40 0H40M0-40V40" />
        <path className={styles.line} d="M-40 0H40M0-40V40" />
        <circle className={styles.rim} r="39.25" />
        <circle className={styles.aim} r="2" />
      </svg>
    </div>
  );
}
