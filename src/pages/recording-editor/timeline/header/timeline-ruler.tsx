/*
 * Draws the time labels above the timeline with small ticks between neighbours, and marks the
 * label that the playhead's time would cover. The labels are spread evenly in percent of the
 * ruler's width, from 0% for the first to 100% for the last. The playback snapshot decides which
 * label is covered, and clicks go to the handler from useTimelineInteractions.
 */
import { Fragment, memo } from 'react';
import type { Editor } from '../../editor/editor';
import { usePlayback } from '../../editor/use-editor-state';
import { useTimelineInteractions } from '../gestures/timeline-interactions';
import { getRulerTime } from '../playhead/use-playhead-times';
import { getRulerLabels } from '../time-labels';
import styles from './timeline-ruler.module.css';

const MINOR_TICKS = [1, 2, 3, 4, 5, 6];
/** Distance within which the playhead's time covers a label. */
const COVERED_WITHIN_PX = 44;

interface TimelineRulerProps {
  editor: Editor;
  duration: number;
  zoom: number;
  contentWidth: number;
}

export const TimelineRuler = memo(function TimelineRuler(props: TimelineRulerProps) {
  const { editor, duration, zoom, contentWidth } = props;
  const { clickRuler } = useTimelineInteractions();
  const labels = getRulerLabels(duration, zoom);
  // The labels bound one step fewer than their count: five labels give four steps of 25%.
  const stepPercent = 100 / (labels.length - 1);
  const coveredIndex = usePlayback(editor, (snapshot) => {
    const steps = (getRulerTime(editor.getTimeMaps(), snapshot) / duration) * (labels.length - 1);
    const nearest = Math.round(steps);
    // Converts the distance to the nearest label from steps to pixels. With five labels on 800 px,
    // a step is 200 px: a playhead at 1.2 steps is 40 px from label 1 and covers it, but at 1.3
    // steps it is 60 px away and the result is null.
    return Math.abs(steps - nearest) * (stepPercent / 100) * contentWidth < COVERED_WITHIN_PX ? nearest : null;
  });
  return (
    <div className={styles.ruler} data-part="ruler" onClick={clickRuler} aria-hidden>
      {labels.map((label, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a label has no identity but its place
        <Fragment key={index}>
          <span
            className={styles.label}
            style={{ left: `${index * stepPercent}%` }}
            data-covered={index === coveredIndex || undefined}
          >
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
