/*
 * Draws the playhead as a slider and moves it by writing a transform and the label text straight
 * to its elements. Times from the playback store feed a clock. While the video plays undisturbed,
 * an animation frame loop asks that clock for the current time; otherwise the position computed
 * during the render counts. Both paths end in `show`, so the line and its label can't disagree.
 */
import { useEffectEvent, useLayoutEffect, useRef } from 'react';
import type { Editor } from '../../editor/editor';
import { type TimelineScale, toPercent } from '../geometry/timeline-scale';
import type { GestureState } from '../gestures/gesture-controller';
import { useTimelineInteractions } from '../gestures/timeline-interactions';
import { formatMinutesSeconds } from '../time-labels';
import { useRenderMetric } from '../use-render-metric';
import styles from './playhead.module.css';
import { getPlayheadPosition } from './playhead-position';
import { usePlayheadClock } from './use-playhead-clock';
import { usePlayheadTimes } from './use-playhead-times';

interface PlayheadProps {
  editor: Editor;
  scale: TimelineScale;
  gestureState: GestureState;
  /** Whether the pointer is on the "Split" button. The playhead then shows where a split would cut. */
  isSplitHovered: boolean;
}

/** The playhead. It moves without renders, by changing its elements, so that it keeps up with the display. */
export function Playhead({ editor, scale, gestureState, isSplitHovered }: PlayheadProps) {
  const { pressPlayhead } = useTimelineInteractions();
  const times = usePlayheadTimes(editor);
  const clock = usePlayheadClock(editor, times);
  const playhead = useRef<HTMLDivElement>(null);
  const pill = useRef<HTMLDivElement>(null);
  const { timelineTime, isPlaying } = times;
  const { effectiveDuration } = scale.layout;
  const { gesture, letsClicksThrough } = gestureState;
  const { percent, ghostPercent } = getPlayheadPosition(scale, gestureState, times);
  // The clock drives the playhead only during plain playback. A reveal or a gesture has its own
  // position from `getPlayheadPosition`, which the frame loop would otherwise overwrite.
  const isRunning = isPlaying && !scale.reveal && !gesture;

  useRenderMetric({ playback: [timelineTime, times.sourceCurrentTime, isPlaying] });

  const show = useEffectEvent((atPercent: number, time: number) => {
    // Converts percent of the content to pixels: 25 percent of a content width of 800 becomes a
    // shift of 200px.
    playhead.current!.style.transform = `translateX(${(atPercent / 100) * scale.contentWidth}px)`;
    const text = formatMinutesSeconds(time);
    // Many frames in a row have the same text, so the comparison spares the DOM needless writes.
    // The pill has no children in the JSX, so React doesn't overwrite the text.
    if (pill.current!.textContent !== text) pill.current!.textContent = text;
  });
  const step = useEffectEvent(() => {
    // The clock can return null. The playhead then stays where the last call of `show` put it.
    const time = clock.tick(performance.now(), effectiveDuration);
    if (time !== null) show(toPercent(scale, time), time);
  });

  // Has no dependency list on purpose: after every render, the transform must match the new scale
  // before the browser paints.
  useLayoutEffect(() => {
    if (isRunning) step();
    else show(percent, timelineTime);
  });

  // Depends on `isRunning` alone. `step` is an effect event that reads the latest scale and
  // duration, so zooming doesn't restart the loop.
  useLayoutEffect(() => {
    if (!isRunning) return;
    // Each frame stores the id of the next request, so that the cleanup cancels the pending one
    // and not the first.
    let request = requestAnimationFrame(function onFrame() {
      step();
      request = requestAnimationFrame(onFrame);
    });
    return () => cancelAnimationFrame(request);
  }, [isRunning]);

  const isScrubbing = gesture?.kind === 'scrub';
  return (
    <>
      {ghostPercent !== null && <div className={styles.ghostLine} style={{ left: `${ghostPercent}%` }} />}
      <div
        ref={playhead}
        className={styles.playhead}
        role="slider"
        tabIndex={0}
        aria-label="Playhead"
        aria-valuemin={0}
        aria-valuemax={effectiveDuration}
        aria-valuenow={Number(timelineTime.toFixed(2))}
        aria-valuetext={formatMinutesSeconds(timelineTime)}
        data-scrubbing={isScrubbing || undefined}
        data-cutting={isSplitHovered || undefined}
        data-pass-through={letsClicksThrough || (gesture && !isScrubbing) || undefined}
        onMouseDown={pressPlayhead}
      >
        <div className={styles.line} />
        <div ref={pill} className={styles.pill} data-part="label" />
        <div className={styles.grip} data-part="grip" />
      </div>
    </>
  );
}
