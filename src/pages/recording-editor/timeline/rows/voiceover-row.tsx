import { memo } from 'react';
import { getOwn } from '#contracts/base/get-own';
import type { Span } from '#render-model/timeline/timeline-spans';
import { boxStyle } from '../blocks/block-parts';
import { VoiceoverBlock } from '../blocks/voiceover-block';
import { MIN_BLOCK_PERCENT, percentToPixels } from '../geometry/block-metrics';
import { EPSILON } from '../geometry/timeline-layout';
import { positionToBox, type TimelineScale, toPercent } from '../geometry/timeline-scale';
import { getTrimmedSeconds } from '../geometry/trim-reveal';
import { getVoiceoverTrimReveal, type VoiceoverClip } from '../geometry/voiceover-placement';
import type { BlockGesture } from '../gestures/gesture';
import type { TimelineProps } from '../timeline-props';
import { usePreparedWaveforms } from '../waveform/use-prepared-waveforms';
import styles from './rows.module.css';
import { TrackRow } from './track-row';

interface VoiceoverRowProps
  extends Pick<TimelineProps, 'voiceoverWaveformStates' | 'cameraSegments' | 'selectedAudioSegmentId'> {
  scale: TimelineScale;
  clips: readonly VoiceoverClip[];
  drag: BlockGesture | null;
  recording: Span | null;
}

export const VoiceoverRow = memo(function VoiceoverRow(props: VoiceoverRowProps) {
  const { clips, drag, recording } = props;
  const getWaveform = usePreparedWaveforms(props.scale.contentWidth);
  const draggedSide = drag && drag.part !== 'move' ? drag.part : null;
  const dragged = clips.find(({ clip }) => clip.id === drag?.id);
  const reveal =
    dragged && draggedSide && getVoiceoverTrimReveal(dragged, draggedSide, props.scale.layout.effectiveDuration);
  const scale = { ...props.scale, reveal: reveal ?? null };

  const boxOf = ({ startTime, endTime }: Span, isTrimmed = false) => {
    const { left, width } = positionToBox(scale, { start: startTime, end: endTime }, isTrimmed);
    // A clip that cuts or a higher speed have left behind the end of the video has to be seen to be dragged back.
    if (left >= 100) return { left: 100 - MIN_BLOCK_PERCENT, width: MIN_BLOCK_PERCENT };
    return { left, width: Math.max(width, MIN_BLOCK_PERCENT) };
  };
  const recordingBox = recording && boxOf(recording);

  return (
    <TrackRow track="audio">
      <div className={styles.insetLane}>
        {clips.map(({ clip, baseline }, index) => {
          const isDragged = drag?.id === clip.id;
          const range = isDragged ? drag.live : clip;
          const trimSide = isDragged ? draggedSide : null;
          const trimmedSeconds = trimSide ? getTrimmedSeconds(range, baseline, trimSide) : 0;
          const box = boxOf(range, trimSide !== null);
          return (
            <VoiceoverBlock
              key={clip.id}
              id={clip.id}
              number={index + 1}
              {...box}
              widthPx={percentToPixels(box.width, scale.contentWidth)}
              seconds={range.endTime - range.startTime}
              sourceOffset={(trimSide ? range : clip).startTime - baseline.startTime}
              waveform={getWaveform(getOwn(props.voiceoverWaveformStates, clip.id))}
              isSelected={clip.id === props.selectedAudioSegmentId}
              isLeftTrimmed={getTrimmedSeconds(clip, baseline, 'start') > EPSILON}
              isRightTrimmed={getTrimmedSeconds(clip, baseline, 'end') > EPSILON}
              hasCamera={props.cameraSegments.some(({ voiceoverSegmentId }) => voiceoverSegmentId === clip.id)}
              trimSide={trimSide}
              trimmedPercent={trimmedSeconds > EPSILON ? toPercent(scale, trimmedSeconds) : 0}
            />
          );
        })}
        {recordingBox && (
          <div className={styles.recording} style={boxStyle(recordingBox.left, recordingBox.width)}>
            <span>Voiceover</span>
            <span>-</span>
            <span>recording...</span>
          </div>
        )}
      </div>
    </TrackRow>
  );
});
