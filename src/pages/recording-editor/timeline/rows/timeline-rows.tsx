/*
 * Lays out the rows of the timeline in a CSS grid and passes each the part of the state that it
 * draws. TimelineRows receives one scale and derives a resting one from it that ignores the moving
 * edge of a trim. The zoom row gets just the resting scale, the video and audio rows get both, and
 * the voiceover and camera rows follow the live one. The current gesture is filtered by kind
 * before it is passed on, so a memoized row sees null instead of a gesture that concerns another
 * row.
 */
import { memo, useMemo } from 'react';
import type { Editor } from '../../editor/editor';
import { getAudioTrackMode, hasAudioTrack } from '../../editor/editor-state';
import { useDocument, useEditorState, useView } from '../../editor/use-editor-state';
import { getTrimGhostReveal, type TimelineScale } from '../geometry/timeline-scale';
import type { VoiceoverClip } from '../geometry/voiceover-placement';
import type { Gesture } from '../gestures/gesture';
import { useTimelineInteractions } from '../gestures/timeline-interactions';
import type { PreviewedAction } from '../header/timeline-header';
import { AudioRow } from './audio-row';
import { MAX_SLIDING_BLOCKS } from './block-groups';
import { CameraRow } from './camera-row';
import styles from './rows.module.css';
import { TimelineHighlights } from './timeline-highlights';
import { VideoRow } from './video-row';
import { VoiceoverRow } from './voiceover-row';
import { ZoomRow } from './zoom-row';

/**
 * A segment trim isn't listed, because it reaches the video row through scale.trim.
 */
const VIDEO_ROW_GESTURES: readonly Gesture['kind'][] = ['segment-move', 'card-drag', 'overlay'];

/** Returns the heights of the rows. If there are four, the lower three share the remaining height. */
function getRowTemplate(hasAudioRow: boolean, hasCameraRow: boolean): string {
  // The names in brackets are grid lines. TimelineHighlights places the hovered layer by track
  // type, so they must match the track types.
  if (hasAudioRow && hasCameraRow) return '[video] var(--row-height) [zoom] 1fr [audio] 1fr [camera] 1fr';
  // Counts just when one of the two rows is missing. If both are, the template ends after the zoom
  // row.
  const third = hasAudioRow ? '[audio] var(--row-height)' : '[camera] var(--row-height)';
  return `[video] var(--row-height) [zoom] calc(var(--row-height) + 8px) ${hasAudioRow || hasCameraRow ? third : ''}`;
}

/** Returns the scale for parts that don't follow a dragged edge. It stays the same object while the edge moves. */
function useRestingScale({ layout, contentWidth, trim }: TimelineScale): TimelineScale {
  // The trim object also carries the live range. Taking out the segment and the side lets the memo
  // below depend on these two, which stay the same for the length of a trim.
  const { placed, side } = trim ?? {};
  return useMemo(
    () => ({ layout, contentWidth, trim: null, reveal: placed && side ? getTrimGhostReveal(placed, side) : null }),
    [layout, contentWidth, placed, side],
  );
}

interface TimelineRowsProps {
  editor: Editor;
  scale: TimelineScale;
  gesture: Gesture | null;
  voiceoverClips: readonly VoiceoverClip[];
  /**
   * Passed to the zoom row unchanged.
   */
  canAddZoom: boolean;
  /**
   * The value 'split' concerns the video row and 'add-zoom' the zoom row; each gets it as a
   * boolean.
   */
  previewed: PreviewedAction | null;
}

/** All rows of the timeline. Each gets only the gestures that it draws. */
export const TimelineRows = memo(function TimelineRows(props: TimelineRowsProps) {
  const { editor, scale, gesture } = props;
  const { clickBackground } = useTimelineInteractions();
  const hasAudioRow = useEditorState(editor, hasAudioTrack);
  // Chooses between the audio row and the voiceover row, which share the [audio] grid line. It has
  // an effect just when hasAudioRow is true.
  const audioMode = useEditorState(editor, getAudioTrackMode);
  const hasCameraRow = useDocument(editor, ({ cameraSegments }) => cameraSegments.length > 0);
  // Reduced to a boolean, so that a change within the pending trim doesn't render all rows again.
  // The same goes for the dissolving ranges below.
  const isTrimPending = useView(editor, (view) => view.pendingSegmentTrim !== null);
  const isDissolving = useView(editor, (view) => Boolean(view.transcriptDissolveRanges?.length));
  const restingScale = useRestingScale(scale);
  // Goes to the voiceover row and to the camera row, so both can respond to the same drag.
  const voiceoverDrag = gesture?.kind === 'voiceover' ? gesture : null;
  /** Blocks slide to new places, unless they must keep up with the pointer or stay in place for a cut. */
  const skipsSlideAnimations =
    gesture?.kind === 'segment-trim' ||
    gesture?.kind === 'card-resize' ||
    isDissolving ||
    scale.layout.segments.length > MAX_SLIDING_BLOCKS;
  return (
    // biome-ignore lint/a11y: the keyboard deselects with Escape
    <div
      className={styles.rows}
      style={{ gridTemplateRows: getRowTemplate(hasAudioRow, hasCameraRow) }}
      data-still={skipsSlideAnimations || undefined}
      data-trim-pending={isTrimPending ? '' : undefined}
      onClick={clickBackground}
    >
      <VideoRow
        editor={editor}
        scale={scale}
        restingScale={restingScale}
        gesture={gesture && VIDEO_ROW_GESTURES.includes(gesture.kind) ? gesture : null}
        isBusy={gesture !== null}
        isSplitHovered={props.previewed === 'split'}
      />
      <ZoomRow
        editor={editor}
        scale={restingScale}
        drag={gesture?.kind === 'zoom' ? gesture : null}
        canAdd={props.canAddZoom}
        isAddHovered={props.previewed === 'add-zoom'}
      />
      {hasAudioRow && audioMode === 'video' && <AudioRow editor={editor} scale={scale} restingScale={restingScale} />}
      {hasAudioRow && audioMode === 'voiceover' && (
        <VoiceoverRow editor={editor} scale={scale} clips={props.voiceoverClips} drag={voiceoverDrag} />
      )}
      {hasCameraRow && <CameraRow editor={editor} scale={scale} voiceoverDrag={voiceoverDrag} />}
      <TimelineHighlights editor={editor} scale={scale} />
    </div>
  );
});
