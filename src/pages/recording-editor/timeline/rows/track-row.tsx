import type { ReactNode } from 'react';
import { useTimelineInteractions } from '../gestures/timeline-interactions';
import type { TrackType } from '../timeline-parts';
import styles from './rows.module.css';

const NAMES: Record<TrackType, string> = {
  video: 'Video track',
  zoom: 'Zoom track',
  audio: 'Audio track',
  camera: 'Camera track',
};

/** A row of the timeline. Its blocks are placed in percent of the timeline's width. */
export function TrackRow({ track, children }: { track: TrackType; children: ReactNode }) {
  const { clickRow } = useTimelineInteractions();
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the keyboard moves the playhead with the arrow keys
    <section
      className={styles.row}
      aria-label={NAMES[track]}
      data-track={track}
      onClick={(event) => clickRow(event, track)}
    >
      <div className={styles.lane}>{children}</div>
    </section>
  );
}
