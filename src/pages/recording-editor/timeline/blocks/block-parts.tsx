import { clsx } from 'clsx';
import { type CSSProperties, type MouseEvent, type ReactElement, useState } from 'react';
import { getToleranceFactor, type LabelMode } from '../geometry/block-metrics';
import type { Box } from '../geometry/timeline-scale';
import { formatBlockDurationLabel } from '../time-labels';
import { TrimScissorsIcon } from '../timeline-icons';
import type { Side } from '../timeline-parts';
import styles from './blocks.module.css';

export const BLOCK_RADIUS = 'var(--timeline-block-radius, 21px)';
export const JOINED_RADIUS = '4px';

/** Style for a part of a row. Position and width are in percent, reduced by some pixels at either end. */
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
  /** Whether the handle has a scissors icon, which marks footage trimmed away on this side. */
  hasGrip?: boolean;
  /** Whether something covers all but the lowest part of the handle. */
  isCovered?: boolean;
  onPress: (event: MouseEvent, side: Side) => void;
  onContextMenu?: (event: MouseEvent) => void;
}

/** Handle that trims a block with the pointer. With the keyboard, the block's times are changed in the inspector. */
export function TrimHandle({ side, paddingPx, hasGrip, isCovered, onPress, onContextMenu }: TrimHandleProps) {
  return (
    <div
      className={styles.handle}
      data-handle={side}
      data-covered={isCovered || undefined}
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
  /** Width of the trimmed-away part in percent of the timeline. `visiblePercent` is the rest of the block. */
  trimmedPercent: number;
  visiblePercent: number;
  radius: string;
}

/** Strip over the part that the current trim has removed from a block. */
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

/**
 * Units in which the bars of a row are drawn. Whole numbers are written and parsed several times as fast as fractions.
 */
const BAR_UNITS_PER_PERCENT = 1000;
const toBarUnits = (percent: number) => Math.round(percent * BAR_UNITS_PER_PERCENT);

const BARS_IN_PATH = 40;
/**
 * Tolerance for the position of bars. Within it, an edit doesn't draw the bars again, but moves them together or not at
 * all.
 */
const POSITION_TOLERANCE_PX = 0.5;

interface BarPath {
  /** Positions at which the bars were drawn, in percent. `shift` is how far all of them have moved since then. */
  boxes: readonly Box[];
  shift: number;
  d: string;
  element: ReactElement;
}

const drawBars = (boxes: readonly Box[]): string =>
  boxes.map(({ left, width }) => `M${toBarUnits(left)} 0v1h${toBarUnits(width)}v-1z`).join('');

function isMovedBy(shift: number, from: readonly Box[], to: readonly Box[], slack: number): boolean {
  if (from.length !== to.length) return false;
  return to.every(({ left, width }, index) => {
    const before = from[index]!;
    const error = left - before.left - shift;
    return Math.abs(error) < slack && Math.abs(error + width - before.width) < slack;
  });
}

interface RowBarsProps {
  boxes: readonly Box[];
  contentWidth: number;
  className: string | undefined;
}

/** Bars over the whole height of a row. They are drawn as few paths, since a long project has hundreds of them. */
export function RowBars({ boxes, contentWidth, className }: RowBarsProps) {
  const [shown] = useState(() => ({ contentWidth, paths: new Map<number, BarPath>() }));
  if (shown.contentWidth !== contentWidth) {
    shown.contentWidth = contentWidth;
    shown.paths.clear();
  }
  const widestSlack = boxes.length > BARS_IN_PATH ? (100 * POSITION_TOLERANCE_PX) / contentWidth : 0;
  const paths = Array.from({ length: Math.ceil(boxes.length / BARS_IN_PATH) }, (_, index) => {
    const first = index * BARS_IN_PATH;
    const members = boxes.slice(first, first + BARS_IN_PATH);
    const slack = widestSlack * getToleranceFactor(index);
    const known = shown.paths.get(first);
    if (known && isMovedBy(known.shift, known.boxes, members, slack)) return known.element;
    const shift = known ? members[0]!.left - known.boxes[0]!.left : 0;
    const isWhole = known && isMovedBy(shift, known.boxes, members, slack);
    const path = isWhole ? { ...known, shift } : { boxes: members, shift: 0, d: drawBars(members) };
    const element = <path key={first} d={path.d} transform={`translate(${toBarUnits(path.shift)} 0)`} />;
    shown.paths.set(first, { ...path, element });
    return element;
  });
  return (
    <svg
      className={clsx(styles.bars, className)}
      viewBox={`0 0 ${100 * BAR_UNITS_PER_PERCENT} 1`}
      preserveAspectRatio="none"
      aria-hidden
    >
      {paths}
    </svg>
  );
}

/** Marks where blocks were split. */
export const CutMarkers = ({ percents, contentWidth }: { percents: readonly number[]; contentWidth: number }) => (
  <RowBars
    className={styles.cutMarkers}
    boxes={percents.map((left) => ({ left, width: 0 }))}
    contentWidth={contentWidth}
  />
);
