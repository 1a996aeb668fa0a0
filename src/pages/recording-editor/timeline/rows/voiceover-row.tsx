/*
 * Draws the audio row: one block for each voiceover clip, plus a block for the voiceover being
 * recorded. Clip data arrives through props, while waveforms, camera segments and the selection
 * are read from the editor state. A running gesture replaces the stored range of its clip with the
 * live one, and a gesture on one side also changes the scale for the whole row. Ranges become
 * boxes in percent of the content width, and short boxes are then widened so that they stay
 * usable.
 */
import { memo } from 'react';
import { getOwn } from '#contracts/base/get-own';
import type { OutputTime } from '#contracts/base/time-axes';
import { clamp } from '#render-model/base/numbers';
import type { Span } from '#render-model/timeline/timeline-spans';
import type { Editor } from '../../editor/editor';
import { getVoiceoverEndLimit } from '../../editor/editor-state';
import { usePlayback, useShallowEditorState, useView } from '../../editor/use-editor-state';
import { boxStyle } from '../blocks/block-parts';
import { VoiceoverBlock } from '../blocks/voiceover-block';
import { percentToPixels, widenShortBox } from '../geometry/block-metrics';
import { EPSILON } from '../geometry/timeline-layout';
import { type Box, positionToBox, type TimelineScale, toPercent } from '../geometry/timeline-scale';
import { getTrimmedSeconds } from '../geometry/trim-reveal';
import { getVoiceoverTrimReveal, type VoiceoverClip } from '../geometry/voiceover-placement';
import { type BlockGesture, isEndPulled } from '../gestures/gesture';
import { getRulerTime } from '../playhead/use-playhead-times';
import { useRenderMetric } from '../use-render-metric';
import { usePreparedWaveforms } from '../waveform/use-prepared-waveforms';
import styles from './rows.module.css';
import { TrackRow } from './track-row';

interface RecordingBlockProps {
  editor: Editor;
  boxOf: (range: Span<OutputTime>) => Box;
}

/** Block of the voiceover that is being recorded. It grows with the playhead. */
function RecordingBlock({ editor, boxOf }: RecordingBlockProps) {
  const voiceover = useView(editor, (view) => view.voiceover);
  // Not every state of the view's voiceover carries a clip, so the property is tested before it is
  // read.
  const clip = 'clip' in voiceover ? voiceover.clip : null;
  // The end is derived inside the playback selector, so the block follows the snapshot without any
  // stored update of the clip. Outside the recording phase the stored end is used. During it, the
  // ruler time is kept between the clip's start and the end limit: with a start of 30, a limit of
  // 48 and a ruler time of 50, the block ends at 48.
  const endTime = usePlayback(editor, (snapshot) => {
    if (!clip || voiceover.phase !== 'recording') return clip?.endTime;
    const limit = getVoiceoverEndLimit(editor.getDocument(), clip.startTime);
    return clamp(getRulerTime(editor.getTimeMaps(), snapshot), clip.startTime, limit);
  });
  // This return has to stay below both hooks, since React needs the same hook calls in every
  // render.
  if (!clip || endTime === undefined) return null;
  const { left, width } = boxOf({ startTime: clip.startTime, endTime });
  return (
    <div className={styles.recording} style={boxStyle(left, width)}>
      <span>Voiceover</span>
      <span>-</span>
      <span>recording...</span>
    </div>
  );
}

interface VoiceoverRowProps {
  editor: Editor;
  scale: TimelineScale;
  clips: readonly VoiceoverClip[];
  /**
   * The gesture may concern a block that is not among these clips; the row then finds no dragged
   * clip and draws its stored ranges.
   */
  drag: BlockGesture | null;
}

/**
 * The memo compares props by identity, so the parent has to keep `scale` and `clips` stable for it
 * to skip a render.
 */
export const VoiceoverRow = memo(function VoiceoverRow(props: VoiceoverRowProps) {
  const { editor, clips, drag } = props;
  const { waveformStates, cameraSegments, selectedId } = useShallowEditorState(
    editor,
    ({ document, selection, view }) => ({
      waveformStates: view.voiceoverWaveformStates,
      cameraSegments: document.cameraSegments,
      selectedId: selection.selectedAudioSegmentId,
    }),
  );
  useRenderMetric({ selection: [selectedId], 'timeline-data': [props.scale.layout, clips, cameraSegments] });
  const getWaveform = usePreparedWaveforms(props.scale.contentWidth);
  // Null for a move as well as for no gesture, because only a pulled side can reveal trimmed
  // material.
  const draggedSide = drag && drag.part !== 'move' ? drag.part : null;
  const dragged = clips.find(({ clip }) => clip.id === drag?.id);
  const reveal =
    dragged && draggedSide && getVoiceoverTrimReveal(dragged, draggedSide, props.scale.layout.effectiveDuration);
  // Copies the scale, so the reveal stays local to this row. The chain above can yield undefined
  // or null, and both end up as null here.
  const scale = { ...props.scale, reveal: reveal ?? null };

  const boxOf = ({ startTime, endTime }: Span, isTrimmed = false) =>
    positionToBox(scale, { start: startTime, end: endTime }, isTrimmed);
  // Also shows a clip that cuts or a higher speed have left beyond the video's end, so that it can be dragged back.
  const widen = (box: Box) => widenShortBox(box.left < 100 ? box : { left: 100, width: 0 }, scale.contentWidth);

  return (
    <TrackRow track="audio">
      <div className={styles.insetLane}>
        {clips.map(({ clip, baseline }, index) => {
          const isDragged = drag?.id === clip.id;
          // The document still holds the old range during a gesture, so the dragged clip is drawn
          // from the live one.
          const range = isDragged ? drag.live : clip;
          const trimSide = isDragged ? draggedSide : null;
          const trimmedSeconds = trimSide ? getTrimmedSeconds(range, baseline, trimSide) : 0;
          const trueBox = boxOf(range, trimSide !== null);
          // While the end is pulled, the box keeps its exact size. Widening would hold a very
          // short clip at a larger width, and its edge would no longer match the live range.
          const box = isDragged && isEndPulled(drag) ? trueBox : widen(trueBox);
          // The source offset follows the live start only during a trim. In a move the baseline
          // stays where it was: a clip and baseline that start at 2, dragged to 10, would
          // otherwise give an offset of 8 and shift the waveform. The trimmed flags use the stored
          // clip, so they do not change until the gesture's result is in the document.
          return (
            <VoiceoverBlock
              key={clip.id}
              id={clip.id}
              number={index + 1}
              {...box}
              widthPx={percentToPixels(box.width, scale.contentWidth)}
              seconds={range.endTime - range.startTime}
              sourceOffset={(trimSide ? range : clip).startTime - baseline.startTime}
              waveform={getWaveform(getOwn(waveformStates, clip.id))}
              isSelected={clip.id === selectedId}
              isLeftTrimmed={getTrimmedSeconds(clip, baseline, 'start') > EPSILON}
              isRightTrimmed={getTrimmedSeconds(clip, baseline, 'end') > EPSILON}
              hasCamera={cameraSegments.some(({ voiceoverSegmentId }) => voiceoverSegmentId === clip.id)}
              trimSide={trimSide}
              trimmedPercent={trimmedSeconds > EPSILON ? toPercent(scale, trimmedSeconds) : 0}
            />
          );
        })}
        <RecordingBlock editor={editor} boxOf={(range) => widen(boxOf(range))} />
      </div>
    </TrackRow>
  );
});
