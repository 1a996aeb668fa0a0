import { useEffect, useRef } from 'react';
import { hasPageBridge } from '#page-services/page-bridge';
import styles from './draw-overlay.module.css';
import { ScreenDrawing } from './screen-drawing';

/** Transparent canvas over the live screen, on which the user can draw. */
export function DrawOverlay() {
  const canvas = useRef<HTMLCanvasElement>(null);
  useEffect(() => (hasPageBridge() ? new ScreenDrawing(canvas.current!).open() : undefined), []);
  return <canvas ref={canvas} className={styles.sheet} aria-label="Drawing" />;
}
