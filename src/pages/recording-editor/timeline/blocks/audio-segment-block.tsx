/*
 * Draws one segment of the audio row as a button with an optional waveform and a label. Clicks and
 * context menus go to the timeline's shared interactions, together with the segment's id.
 * Position, joins and label mode come in as props, while the duration shown is computed from the
 * segment's times and so follows a trim.
 */
import { clsx } from 'clsx';
import { memo, useMemo } from 'react';
import type { VideoSegment } from '#contracts/project/video-segment';
import type { LabelMode } from '../geometry/block-metrics';
import { useTimelineInteractions } from '../gestures/timeline-interactions';
import { getSampleCount, getSegmentSamples, type PreparedWaveform } from '../waveform/waveform-samples';
import { WaveformStrip } from '../waveform/waveform-strip';
import { BLOCK_RADIUS, BlockLabel, boxStyle, JOINED_RADIUS } from './block-parts';
import shared from './blocks.module.css';

interface AudioSegmentBlockProps {
  /** Segment of the block, with its current times during a trim. */
  segment: VideoSegment;
  number: number;
  left: number;
  /**
   * In percent of the timeline, like left. The waveform needs this as well as widthPx: one sets
   * the number of samples, the other is passed on for drawing.
   */
  width: number;
  /** Width in whole pixels. */
  widthPx: number;
  /**
   * A joined side gets the small corner radius. On the left it also gets a line in the
   * background's colour, which separates the two blocks; joinsRight adds none, so a seam isn't
   * drawn twice.
   */
  joinsLeft: boolean;
  joinsRight: boolean;
  labelMode: LabelMode;
  isMuted: boolean;
  isSelected: boolean;
  showWaveform: boolean;
  waveform: PreparedWaveform | null;
}

type SegmentWaveformProps = Pick<AudioSegmentBlockProps, 'waveform' | 'segment' | 'width' | 'widthPx'>;

function SegmentWaveform({ waveform, segment, width, widthPx }: SegmentWaveformProps) {
  const count = getSampleCount(width);
  // Samples are computed again only for another waveform, segment object or count, not for a
  // change of widthPx alone. Without a waveform, the strip receives null.
  const samples = useMemo(() => waveform && getSegmentSamples(waveform, segment, count), [waveform, segment, count]);
  return <WaveformStrip samples={samples} widthPx={widthPx} />;
}

/**
 * memo compares props by identity, so a segment must be replaced rather than mutated for a change
 * to show.
 */
export const AudioSegmentBlock = memo(function AudioSegmentBlock(props: AudioSegmentBlockProps) {
  const { segment, width, isSelected } = props;
  const { clickBlock, openBlockMenu } = useTimelineInteractions();
  const leftRadius = props.joinsLeft ? JOINED_RADIUS : BLOCK_RADIUS;
  const rightRadius = props.joinsRight ? JOINED_RADIUS : BLOCK_RADIUS;
  // CSS order is top left, top right, bottom right, bottom left. A block joined only on its left
  // gets 4px for the first and last value.
  const borderRadius = `${leftRadius} ${rightRadius} ${rightRadius} ${leftRadius}`;
  return (
    <div
      className={clsx(shared.place, shared.tinted)}
      style={{
        ...boxStyle(props.left, width),
        borderRadius,
        boxShadow: props.joinsLeft ? 'inset 2px 0 0 var(--timeline-background)' : undefined,
      }}
      data-selected={isSelected || undefined}
      data-off={props.isMuted || undefined}
    >
      <button
        type="button"
        className={shared.body}
        style={{ borderRadius }}
        aria-label={`Audio ${props.number}${props.isMuted ? ', muted' : ''}`}
        aria-pressed={isSelected}
        onClick={(event) => clickBlock(event, 'audio', segment.id)}
        onContextMenu={(event) => openBlockMenu(event, 'audio', segment.id)}
      >
        {props.showWaveform && (
          <SegmentWaveform waveform={props.waveform} segment={segment} width={width} widthPx={props.widthPx} />
        )}
        <BlockLabel kind="Audio" mode={props.labelMode} seconds={segment.endTime - segment.startTime} />
      </button>
    </div>
  );
});
