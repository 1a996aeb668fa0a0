import { clsx } from 'clsx';
import type { CSSProperties, MouseEvent } from 'react';
import type { LabelMode } from '../geometry/block-metrics';
import type { Box } from '../geometry/timeline-scale';
import { formatBlockDurationLabel } from '../time-labels';
import { TrimScissorsIcon } from '../timeline-icons';
import type { Side } from '../timeline-props';
import styles from './blocks.module.css';

export const BLOCK_RADIUS = 'var(--timeline-block-radius, 21px)';
export const JOINED_RADIUS = '4px';

/** A stretch of a row in percent, less some pixels at either end. */
export const boxStyle = (left: number, width: number, leftPx = 0, rightPx = 0): CSSProperties => ({
  left: leftPx === 0 ? `${left}%` : `calc(${left}% + ${leftPx}px)`,
  width: leftPx + rightPx === 0 ? `${width}%` : `calc(${width}% - ${leftPx + rightPx}px)`,
});

export function BlockLabel({ kind, mode, seconds }: { kind?: string; mode: LabelMode; seconds: number }) {
  if (mode === 'hidden') return null;
  return (
    <span className={styles.label}>
      {kind && mode === 'full' && (
        <>
          {kind}
          <span className={styles.dot} />
        </>
      )}
      {formatBlockDurationLabel(seconds)}
    </span>
  );
}

interface TrimHandleProps {
  side: Side;
  paddingPx: number;
  /** Tells that something is trimmed away on this side. */
  hasGrip?: boolean;
  onPress: (event: MouseEvent, side: Side) => void;
  onContextMenu?: (event: MouseEvent) => void;
}

/** For the pointer only: the keyboard changes a block's times in the inspector. */
export function TrimHandle({ side, paddingPx, hasGrip, onPress, onContextMenu }: TrimHandleProps) {
  return (
    <div
      className={styles.handle}
      data-handle={side}
      style={{ paddingInline: paddingPx }}
      onMouseDown={(event) => onPress(event, side)}
      onContextMenu={onContextMenu}
      aria-hidden
    >
      {hasGrip && (
        <span className={styles.grip}>
          <TrimScissorsIcon />
        </span>
      )}
    </div>
  );
}

interface TrimRevealStripProps {
  side: Side;
  /** In percent of the timeline: of the trimmed-away part, and of what remains. */
  trimmedPercent: number;
  visiblePercent: number;
  radius: string;
}

/** What a trim has taken from a block so far. */
export function TrimRevealStrip({ side, trimmedPercent, visiblePercent, radius }: TrimRevealStripProps) {
  const style = {
    width: `${(trimmedPercent / (trimmedPercent + visiblePercent)) * 100}%`,
    borderRadius: side === 'start' ? `${radius} 0 0 ${radius}` : `0 ${radius} ${radius} 0`,
  };
  return (
    <div className={clsx(styles.revealStrip, trimmedPercent < 4 && styles.narrow)} data-side={side} style={style}>
      <TrimScissorsIcon />
    </div>
  );
}

/** Whole numbers are written and read several times as fast as fractions. */
const BAR_UNITS_PER_PERCENT = 1000;
const toBarUnits = (percent: number) => Math.round(percent * BAR_UNITS_PER_PERCENT);

/** Bars over a row's whole height. They are one element, since a long project has hundreds that move with each trim. */
export const RowBars = ({ boxes, className }: { boxes: readonly Box[]; className: string | undefined }) => (
  <svg
    className={clsx(styles.bars, className)}
    viewBox={`0 0 ${100 * BAR_UNITS_PER_PERCENT} 1`}
    preserveAspectRatio="none"
    aria-hidden
  >
    <path d={boxes.map(({ left, width }) => `M${toBarUnits(left)} 0v1h${toBarUnits(width)}v-1z`).join('')} />
  </svg>
);

/** Where blocks were split in two. */
export const CutMarkers = ({ percents }: { percents: readonly number[] }) => (
  <RowBars className={styles.cutMarkers} boxes={percents.map((left) => ({ left, width: 0 }))} />
);
