/*
 * Draws the coloured and darkened layers that lie across the rows of the timeline.
 * TimelineHighlights reads four sets of ranges from the editor's view state and hands each to its
 * own layer: selected ranges, ranges being removed, and one hovered range. Selections and the
 * hovered range are in output time, whereas removed ranges are in video time and take a different
 * conversion to percent. Dimmer is shared by the first two layers and fills the space between
 * their boxes.
 */
import { memo } from 'react';
import { clamp } from '#render-model/base/numbers';
import type { OutputRange } from '#render-model/timeline/time-maps';
import { mergeTimelineRanges } from '#render-model/timeline/timeline-spans';
import type { Editor } from '../../editor/editor';
import { usePlayback, useShallowEditorState } from '../../editor/use-editor-state';
import type { VideoRange } from '../../transcript/text/source-to-timeline';
import { boxStyle } from '../blocks/block-parts';
import {
  type Box,
  positionToBox,
  type TimelineScale,
  videoRangeToBox,
  videoTimeToTimelinePercent,
} from '../geometry/timeline-scale';
import { useRenderMetric } from '../use-render-metric';
import styles from './timeline-highlights.module.css';

/** Distance beyond both ends of the timeline, so that the margins are darkened, too. */
const OUTSIDE_PERCENT = 10;

const outputBoxOf = (scale: TimelineScale, { timelineStart, timelineEnd }: OutputRange) =>
  positionToBox(scale, { start: timelineStart, end: timelineEnd });

/**
 * Sweeps from left to right and draws a strip in front of each box that starts beyond the space
 * already passed. The boxes must be ordered by their left edge. Boxes at 20 to 30 and 50 to 70
 * give strips from -10 to 20, 30 to 50 and 70 to 110, the last one closed by the empty box
 * appended at the end.
 */
function Dimmer({ around, className }: { around: readonly Box[]; className: string | undefined }) {
  let left = -OUTSIDE_PERCENT;
  return [...around, { left: 100 + OUTSIDE_PERCENT, width: 0 }].map((box) => {
    const from = left;
    // The maximum stops a box inside a longer one from moving the sweep back: after 10 to 50, a
    // box from 20 to 25 leaves it at 50.
    left = Math.max(left, box.left + box.width);
    return box.left > from && <div key={from} className={className} style={boxStyle(from, box.left - from)} />;
  });
}

interface TranscriptSelectionsProps {
  editor: Editor;
  scale: TimelineScale;
  ranges: readonly OutputRange[];
}

function TranscriptSelections({ editor, scale, ranges }: TranscriptSelectionsProps) {
  const isPlaying = usePlayback(editor, (snapshot) => snapshot.isPlaying);
  // Keeps both ends on the timeline: with a duration of 30, a range from 25 to 40 becomes 25 to
  // 30.
  const inside = (time: number) => clamp(time, 0, scale.layout.effectiveDuration);
  const boxes = mergeTimelineRanges(
    ranges.map((range) => ({
      timelineStart: inside(range.timelineStart),
      timelineEnd: inside(range.timelineEnd),
    })),
  ).map((range) => outputBoxOf(scale, range));
  // Without boxes, Dimmer would darken the whole timeline.
  if (boxes.length === 0) return null;
  return (
    <div className={styles.layer} data-playing={isPlaying || undefined}>
      <Dimmer around={boxes} className={styles.unselected} />
      {boxes.map(({ left, width }) => (
        <div key={left} className={styles.selected} style={boxStyle(left, width)} />
      ))}
    </div>
  );
}

/** Highlights the ranges that a transcript edit removes, and shrinks them to lines while the blocks close up. */
function TranscriptDissolve(props: { scale: TimelineScale; ranges: readonly VideoRange[]; isClosing: boolean }) {
  const { scale, isClosing } = props;
  // The key comes from the times rather than the box, so a range keeps its element when its width
  // drops to 0 and the change can be animated.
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

/** Highlights what is selected in the transcript or hovered in the list of layers. */
export const TimelineHighlights = memo(function TimelineHighlights(props: { editor: Editor; scale: TimelineScale }) {
  const { editor, scale } = props;
  const { selections, dissolving, closing, hovered } = useShallowEditorState(editor, ({ view }) => ({
    selections: view.transcriptTimeSelections,
    dissolving: view.transcriptDissolveRanges,
    closing: view.transcriptClosingRanges,
    hovered: view.layersHoverTimeRange,
  }));
  useRenderMetric({ 'timeline-ui': [selections, dissolving, closing, hovered] });
  // This return has to stay below the hooks, which React requires to run in the same order on each
  // render.
  if (scale.layout.effectiveDuration <= 0) return null;
  // Also true when nothing is being removed, which draws nothing because the closing ranges are
  // then absent or empty. While both lists have entries, the dissolving one wins.
  const isClosing = !dissolving?.length;
  const removed = isClosing ? closing : dissolving;
  const hoveredBox = hovered && outputBoxOf(scale, hovered);
  return (
    <>
      {selections && <TranscriptSelections editor={editor} scale={scale} ranges={selections} />}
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
