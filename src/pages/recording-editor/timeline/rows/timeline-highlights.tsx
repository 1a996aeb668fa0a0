import { memo } from 'react';
import { clamp } from '#render-model/base/numbers';
import { mergeTimelineRanges } from '#render-model/timeline/timeline-spans';
import { boxStyle } from '../blocks/block-parts';
import {
  type Box,
  positionToBox,
  type TimelineScale,
  videoRangeToBox,
  videoTimeToTimelinePercent,
} from '../geometry/timeline-scale';
import type { TimelineProps, TimelineRange } from '../timeline-props';
import styles from './timeline-highlights.module.css';

/** Beyond either end of the content, so that its margins are darkened too. */
const OUTSIDE_PERCENT = 10;

const outputBoxOf = (scale: TimelineScale, { timelineStart, timelineEnd }: TimelineRange) =>
  positionToBox(scale, { start: timelineStart, end: timelineEnd });

function Dimmer({ around, className }: { around: readonly Box[]; className: string | undefined }) {
  let left = -OUTSIDE_PERCENT;
  return [...around, { left: 100 + OUTSIDE_PERCENT, width: 0 }].map((box) => {
    const from = left;
    left = Math.max(left, box.left + box.width);
    return box.left > from && <div key={from} className={className} style={boxStyle(from, box.left - from)} />;
  });
}

function TranscriptSelections(props: { scale: TimelineScale; ranges: readonly TimelineRange[]; isPlaying: boolean }) {
  const { scale } = props;
  const inside = (time: number) => clamp(time, 0, scale.layout.effectiveDuration);
  const boxes = mergeTimelineRanges(
    props.ranges.map((range) => ({
      timelineStart: inside(range.timelineStart),
      timelineEnd: inside(range.timelineEnd),
    })),
  ).map((range) => outputBoxOf(scale, range));
  if (boxes.length === 0) return null;
  return (
    <div className={styles.layer} data-playing={props.isPlaying || undefined}>
      <Dimmer around={boxes} className={styles.unselected} />
      {boxes.map(({ left, width }) => (
        <div key={left} className={styles.selected} style={boxStyle(left, width)} />
      ))}
    </div>
  );
}

/** The stretches that a transcript edit removes stand out, then shrink to lines while the blocks close up. */
function TranscriptDissolve(props: { scale: TimelineScale; ranges: readonly TimelineRange[]; isClosing: boolean }) {
  const { scale, isClosing } = props;
  const boxes = props.ranges.map(({ timelineStart: startTime, timelineEnd: endTime }) => ({
    key: `${startTime}-${endTime}`,
    ...(isClosing
      ? { left: videoTimeToTimelinePercent(scale, startTime, 'earlier'), width: 0 }
      : videoRangeToBox(scale, { startTime, endTime })),
  }));
  return (
    <div className={styles.layer} data-closing={isClosing || undefined}>
      {!isClosing && <Dimmer around={boxes} className={styles.dimDissolve} />}
      {boxes.map(({ key, left, width }) => (
        <div key={key} className={styles.dissolving} style={boxStyle(left, width)} />
      ))}
    </div>
  );
}

interface TimelineHighlightsProps
  extends Pick<
    TimelineProps,
    'transcriptTimeSelections' | 'transcriptDissolveRanges' | 'transcriptClosingRanges' | 'layersHoverTimeRange'
  > {
  scale: TimelineScale;
  isPlaying: boolean;
}

/** What the transcript and the list of layers point at. */
export const TimelineHighlights = memo(function TimelineHighlights(props: TimelineHighlightsProps) {
  const { scale, transcriptTimeSelections: selections, layersHoverTimeRange: hovered } = props;
  if (scale.layout.effectiveDuration <= 0) return null;
  const isClosing = !props.transcriptDissolveRanges?.length;
  const removed = isClosing ? props.transcriptClosingRanges : props.transcriptDissolveRanges;
  const hoveredBox = hovered && outputBoxOf(scale, hovered);
  return (
    <>
      {selections && <TranscriptSelections scale={scale} ranges={selections} isPlaying={props.isPlaying} />}
      {removed && removed.length > 0 && <TranscriptDissolve scale={scale} ranges={removed} isClosing={isClosing} />}
      {hovered && hoveredBox && (
        <div
          className={styles.hoveredLayer}
          style={{ ...boxStyle(hoveredBox.left, hoveredBox.width), gridRow: `${hovered.trackType} / span 1` }}
        />
      )}
    </>
  );
});
