/*
 * Shows how far the generation of a transcript has come and lets the user cancel it. Each phase
 * maps its own progress to a part of one common bar, and a timer moves the shown value towards
 * that target.
 */
import { X } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { TranscriptProgress } from '#contracts/project/transcript';
import { IconButton } from '#ui-kit/buttons/icon-button.tsx';
import { FieldLabel } from '#ui-kit/fields/field-label.tsx';
import { useLatest } from '#ui-kit/use-latest.ts';
import styles from './generation.module.css';

const TICK_MS = 80;
/**
 * The widths are also the React keys, so they must differ from each other.
 */
const TRANSCRIPT_SKELETON_LINES = ['100%', '96%', '91%', '62%'];

interface Phase {
  label: string;
  /** Returns how far the bar should be filled, from 0 to 1. */
  getTarget(percent: number | undefined): number;
}

/**
 * The phases fill successive parts of the bar. With `percent` from 0 to 1, the last one ends at
 * 0.92, so the bar isn't full while the work still runs.
 */
const PHASES: Record<TranscriptProgress['phase'], Phase> = {
  starting: { label: 'Starting…', getTarget: () => 0.03 },
  extracting: { label: 'Extracting audio…', getTarget: () => 0.12 },
  downloading_model: {
    label: 'Downloading model…',
    // Despite its name, `percent` is a fraction: half of the download gives 0.15 + 0.4 × 0.5 =
    // 0.35.
    getTarget: (percent) => (percent === undefined ? 0.3 : 0.15 + 0.4 * percent),
  },
  unpacking_model: { label: 'Downloading model…', getTarget: () => 0.55 },
  transcribing: {
    label: 'Transcribing…',
    getTarget: (percent) => (percent === undefined ? 0.7 : 0.55 + 0.37 * percent),
  },
};

/** Moves smoothly towards the target, so that the bar also moves between two reports. */
function useShownFraction(target: number): number {
  const [shown, setShown] = useState(0);
  // Passes new targets to the running timer without restarting it, because reports may arrive more often than the timer
  // fires.
  const latestTarget = useLatest(target);
  useEffect(() => {
    // Covers 6% of the remaining distance per tick, from 0 towards 0.12 first 0.0072. Within 0.025
    // of the target the minimum step takes over, without which the value would only creep closer.
    // The outer minimum prevents overshooting and also takes the bar straight back if the target
    // drops.
    const step = (value: number) =>
      Math.min(latestTarget.current, value + Math.max(0.0015, 0.06 * (latestTarget.current - value)));
    const timer = setInterval(() => setShown(step), TICK_MS);
    return () => clearInterval(timer);
  }, [latestTarget]);
  return shown;
}

export function GeneratingView({ progress, onCancel }: { progress: TranscriptProgress; onCancel(): void }) {
  const { label, getTarget } = PHASES[progress.phase];
  const percent = Math.round(100 * useShownFraction(getTarget(progress.percent)));
  return (
    <section className={styles.column} aria-label="Transcript">
      <div className={styles.status}>
        <FieldLabel tone="muted" role="status">
          {label}
        </FieldLabel>
        <IconButton title="Cancel" size={24} radius={6} chromeOpacity={0.6} onClick={() => onCancel()}>
          <X size={14} />
        </IconButton>
      </div>
      <div className={styles.track} role="progressbar" aria-label={label} aria-valuenow={percent}>
        <span style={{ width: `${percent}%` }} />
      </div>
      <div className={styles.skeleton} aria-hidden>
        {TRANSCRIPT_SKELETON_LINES.map((width, index) => (
          <span key={width} style={{ width, animationDelay: `${index * 0.07}s` }} />
        ))}
      </div>
    </section>
  );
}
