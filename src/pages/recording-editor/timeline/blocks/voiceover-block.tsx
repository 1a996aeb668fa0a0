/*
 * Draws a voiceover clip with its waveform, its label and two trim handles, and hands presses on
 * the body or a handle to the same handler, told apart by 'move', 'start' or 'end'. While a side
 * is being trimmed, the wrapper also spans the trimmed-away part, and a strip is drawn over it.
 */
import { clsx } from 'clsx';
import { memo, useMemo } from 'react';
import { getLabelMode, getTrimHandles } from '../geometry/block-metrics';
import { useTimelineInteractions } from '../gestures/timeline-interactions';
import type { Side } from '../timeline-parts';
import { getClipSamples, getSampleCount, type PreparedWaveform } from '../waveform/waveform-samples';
import { WaveformStrip } from '../waveform/waveform-strip';
import { BLOCK_RADIUS, BlockLabel, boxStyle, TrimHandle, TrimRevealStrip } from './block-parts';
import shared from './blocks.module.css';
import styles from './media-row-blocks.module.css';

interface VoiceoverBlockProps {
  id: string;
  number: number;
  /** Position in percent of the row, without the strip over the trimmed part. */
  left: number;
  width: number;
  widthPx: number;
  seconds: number;
  /**
   * Seconds of the recording that are skipped before the clip begins.
   */
  sourceOffset: number;
  waveform: PreparedWaveform | null;
  isSelected: boolean;
  isLeftTrimmed: boolean;
  isRightTrimmed: boolean;
  /** Whether the voiceover was recorded with the camera, whose block lies directly below. */
  hasCamera: boolean;
  trimSide: Side | null;
  trimmedPercent: number;
}

export const VoiceoverBlock = memo(function VoiceoverBlock(props: VoiceoverBlockProps) {
  const { id, left, width, seconds, sourceOffset, waveform, isSelected, trimSide, trimmedPercent } = props;
  const { pressVoiceover, clickBlock } = useTimelineInteractions();
  // Depends on the width in percent, not in pixels, so a change of `widthPx` alone does not
  // compute the samples again.
  const count = getSampleCount(width);
  const samples = useMemo(
    () => waveform && getClipSamples(waveform, sourceOffset, seconds, count),
    [waveform, sourceOffset, seconds, count],
  );
  const handles = getTrimHandles(props.widthPx, props.isLeftTrimmed, props.isRightTrimmed);
  // Stays null while a trim has taken nothing away, so a press on a handle alone shows no strip.
  const stripSide = trimmedPercent > 0 ? trimSide : null;
  // Square where the strip adjoins the block, and at the bottom where the camera's block adjoins
  // it.
  const radiusOf = (side: Side, isBottom = false) =>
    stripSide === side || (isBottom && props.hasCamera) ? '0px' : BLOCK_RADIUS;
  // In CSS order: top left, top right, bottom right, bottom left. Trimming the start of a clip
  // without a camera squares both left corners; with a camera, only the top right one stays round.
  const borderRadius = `${radiusOf('start')} ${radiusOf('end')} ${radiusOf('end', true)} ${radiusOf('start', true)}`;

  return (
    <div
      className={clsx(shared.place, styles.voiceover)}
      style={boxStyle(stripSide === 'start' ? left - trimmedPercent : left, width + trimmedPercent)}
      data-trimming={trimSide ?? undefined}
    >
      <div
        className={clsx(shared.frame, shared.tinted)}
        style={{ borderRadius }}
        data-selected={isSelected || undefined}
      >
        <button
          type="button"
          className={shared.body}
          style={{ borderRadius }}
          aria-label={`Voiceover ${props.number}`}
          aria-pressed={isSelected}
          onMouseDown={(event) => pressVoiceover(event, id, 'move')}
          onClick={(event) => clickBlock(event, 'audio', id)}
        >
          <WaveformStrip samples={samples} widthPx={Math.round(props.widthPx)} />
          <BlockLabel kind="Voiceover" mode={getLabelMode(handles.labelWidthPx, 86, 30)} seconds={seconds} />
        </button>
        {(['start', 'end'] as const).map((side) => (
          <TrimHandle key={side} side={side} {...handles[side]} onPress={(event) => pressVoiceover(event, id, side)} />
        ))}
      </div>
      {stripSide && (
        <TrimRevealStrip
          side={stripSide}
          trimmedPercent={trimmedPercent}
          visiblePercent={width}
          radius={BLOCK_RADIUS}
        />
      )}
    </div>
  );
});
