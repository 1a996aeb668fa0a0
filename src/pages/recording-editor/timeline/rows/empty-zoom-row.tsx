/*
 * Offers ways to add zooms from a row of the timeline: one button applies all suggestions, another
 * adds a single zoom at the pointer. For the latter, the pointer's position becomes a time on the
 * timeline, then a time in the recording, and finally a candidate range. The outline and the click
 * use the same search, so a click adds the zoom where the outline shows it.
 */
import { type MouseEvent, useState } from 'react';
import type { RecordingTime } from '#contracts/base/time-axes';
import { clamp } from '#render-model/base/numbers';
import type { Span } from '#render-model/timeline/timeline-spans';
import { getActions } from '../../actions/editor-actions';
import type { Editor } from '../../editor/editor';
import { boxStyle } from '../blocks/block-parts';
import { getBlockHandleMetrics, getLabelMode, percentToPixels } from '../geometry/block-metrics';
import { timelineTimeToRecordingTime } from '../geometry/timeline-layout';
import { recordingRangeToBox, type TimelineScale } from '../geometry/timeline-scale';
import { findZoomAtPointer } from '../geometry/zoom-placement';
import { clientXToTimelineTime } from '../gestures/pointer-times';
import { useTimelineInteractions } from '../gestures/timeline-interactions';
import { ZoomIcon } from '../timeline-icons';
import { useLastValue } from '../use-last-value';
import styles from './empty-zoom-row.module.css';

/**
 * Narrower suggestions are drawn without an icon.
 */
const MIN_ICON_BLOCK_PX = 48;

/** Outline that shows exactly where a new zoom would go. */
export function ZoomGhost({ scale, range }: { scale: TimelineScale; range: Span | null }) {
  // Keeps the last range after `range` becomes null, so that the outline still has a place while
  // `data-shown` is removed. Nothing is rendered until there has been a first range.
  const shownRange = useLastValue(range);
  if (!shownRange) return null;
  const { left, width } = recordingRangeToBox(scale, shownRange);
  const widthPx = percentToPixels(width, scale.contentWidth);
  // Space kept free at each end of the label. A handle padding of 6 gives 9px, so a block of 100px
  // leaves 82px for the label. A padding of 20 would give 23 and is limited to 16.
  const insetPx = clamp(getBlockHandleMetrics(widthPx).handlePaddingPx + 3, 4, 16);
  const labelMode = getLabelMode(widthPx - 2 * insetPx, 92, 28);
  return (
    <div className={styles.ghost} style={boxStyle(left, width)} data-shown={range ? '' : undefined} aria-hidden>
      {labelMode !== 'hidden' && <ZoomIcon />}
      {labelMode === 'full' && 'Add Zoom'}
    </div>
  );
}

interface EmptyRowProps {
  editor: Editor;
  scale: TimelineScale;
  isEnabled: boolean;
}

/**
 * The suggestions are drawn inside the button, so a click on any of them applies the whole list.
 */
export function SuggestZooms(props: EmptyRowProps & { suggestions: readonly Span[]; isCovered: boolean }) {
  const { editor, scale } = props;
  return (
    <button
      type="button"
      className={styles.rowButton}
      disabled={!props.isEnabled}
      data-covered={props.isCovered || undefined}
      onClick={(event) => {
        // Keeps the click from also reaching handlers of the elements around the row.
        event.stopPropagation();
        getActions(editor).zooms.applySuggestions();
      }}
    >
      <span className={styles.invitation}>
        <span className={styles.iconBox}>
          <ZoomIcon />
        </span>
        Suggest Zoom Segments
      </span>
      {props.suggestions.map((suggestion) => {
        const { left, width } = recordingRangeToBox(scale, suggestion);
        return (
          <span key={suggestion.startTime} className={styles.suggestion} style={boxStyle(left, width)}>
            {percentToPixels(width, scale.contentWidth) >= MIN_ICON_BLOCK_PX && <ZoomIcon />}
          </span>
        );
      })}
    </button>
  );
}

export function AddZoomAtCursor({ editor, scale, isEnabled }: EmptyRowProps) {
  // The scene is fetched at each event and not during the render, so pointer positions are
  // converted with its current state.
  const { getScene } = useTimelineInteractions();
  const { zooms } = getActions(editor);
  // Stores the time and not the range, so the outline is computed again when the scale changes
  // under a resting pointer.
  const [hoveredTime, setHoveredTime] = useState<RecordingTime | null>(null);
  // The list of existing zooms is passed as empty, so no neighbour limits the candidate. A
  // disabled row or a missing time gives null.
  const candidateAt = (time: RecordingTime | null) => {
    const { zoomDuration } = editor.getTimeMaps();
    return isEnabled && time !== null ? findZoomAtPointer(scale, { zoomDuration, zoomPoints: [] }, time) : null;
  };

  const timeOf = (event: MouseEvent) => {
    // Null means that the pointer has no time. The check must be against null, because 0 is a
    // valid time.
    const time = clientXToTimelineTime(getScene(), event.clientX);
    return time === null ? null : timelineTimeToRecordingTime(scale.layout, time, 'later');
  };

  return (
    <>
      <button
        type="button"
        className={styles.rowButton}
        aria-label="Add zoom at cursor"
        disabled={!isEnabled}
        onMouseMove={(event) => setHoveredTime(timeOf(event))}
        onMouseLeave={() => setHoveredTime(null)}
        onClick={(event) => {
          // Uses the place at the playhead for a click from the keyboard, which has no position.
          const candidate = event.detail === 0 ? editor.getView().zoomCandidate : candidateAt(timeOf(event));
          // Without a candidate, the click isn't stopped and goes on to the surrounding elements.
          if (!candidate) return;
          event.stopPropagation();
          zooms.add(candidate);
        }}
      />
      <ZoomGhost scale={scale} range={candidateAt(hoveredTime)} />
    </>
  );
}
