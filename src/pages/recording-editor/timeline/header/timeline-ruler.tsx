import { Fragment, memo } from 'react';
import { useTimelineInteractions } from '../gestures/timeline-interactions';
import { getRulerLabels } from '../time-labels';
import styles from './timeline-ruler.module.css';

const MINOR_TICKS = [1, 2, 3, 4, 5, 6];

export const TimelineRuler = memo(function TimelineRuler({ duration, zoom }: { duration: number; zoom: number }) {
  const { clickRuler } = useTimelineInteractions();
  const labels = getRulerLabels(duration, zoom);
  const stepPercent = 100 / (labels.length - 1);
  return (
    <div className={styles.ruler} data-part="ruler" onClick={clickRuler} aria-hidden>
      {labels.map((label, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a label is known by its place only
        <Fragment key={index}>
          <span className={styles.label} style={{ left: `${index * stepPercent}%` }}>
            {label}
          </span>
          {index < labels.length - 1 && (
            <div className={styles.ticks} style={{ left: `${index * stepPercent}%`, width: `${stepPercent}%` }}>
              {MINOR_TICKS.map((tick) => (
                <span key={tick} />
              ))}
            </div>
          )}
        </Fragment>
      ))}
    </div>
  );
});
