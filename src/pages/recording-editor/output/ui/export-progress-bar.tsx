/*
 * Draws the progress of an export with the time left, and passes the numbers to the stylesheet as
 * custom properties.
 */
import type { CSSProperties } from 'react';
import { clamp } from '#render-model/base/numbers';
import styles from './export-progress-bar.module.css';

interface ExportProgressBarProps {
  /** Progress in percent. */
  progress: number;
  /** Seconds left, or null if unknown. */
  estimatedSeconds: number | null;
  /** Accessible name of the bar. */
  label?: string;
}

export function ExportProgressBar({ progress, estimatedSeconds, label = 'Export' }: ExportProgressBarProps) {
  // Keeps the bar within its track: 103.2 becomes 100, and -5 becomes 0.
  const percent = Math.round(clamp(progress, 0, 100));
  // Rounds up, so 0.2 seconds show as 1 and "finishing up…" appears only once nothing is left.
  // Null hides the text.
  const seconds = estimatedSeconds === null ? null : Math.max(0, Math.ceil(estimatedSeconds));
  // The fill brightens from rgb(0, 53, 94) at 0% to rgb(0, 116, 206) at 100%. The glow starts at
  // 0.15 and reaches its maximum of 1 at 20%.
  const look = {
    '--progress': `${percent}%`,
    '--fill': `rgb(0, ${Math.round(53 + 0.63 * percent)}, ${Math.round(94 + 1.12 * percent)})`,
    '--glow': Math.min(1, 0.15 + (0.85 * percent) / 20),
  } as CSSProperties;

  return (
    <div className={styles.progress} style={look}>
      <div className={styles.track} role="progressbar" aria-label={label} aria-valuenow={percent}>
        <span className={styles.fillGlow} />
        <span className={styles.fill} />
        <span className={styles.knob}>
          <span className={styles.halo} />
          <span className={styles.knobGlow} />
          <span className={styles.pill}>{percent}%</span>
        </span>
      </div>
      <p className={styles.timeLeft}>
        {seconds === 0 && 'finishing up…'}
        {seconds !== null && seconds > 0 && (
          <>
            estimated: <span className={styles.seconds}>{seconds}</span>s.
          </>
        )}
      </p>
    </div>
  );
}
