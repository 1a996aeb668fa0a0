import { clsx } from 'clsx';
import { type CSSProperties, type MouseEvent, type ReactElement, useState } from 'react';
import { getStagger, type LabelMode } from '../geometry/block-metrics';
import type { Box } from '../geometry/timeline-scale';
import { formatBlockDurationLabel } from '../time-labels';
import { TrimScissorsIcon } from '../timeline-icons';
import type { Side } from '../timeline-parts';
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

const BARS_IN_PATH = 40;
/** Bars may lie this far beside their place: an edit then moves a path of them as a whole, or not at all. */
const HELD_WITHIN_PX = 0.5;

interface BarPath {
  /** Where its bars lay when it was drawn, and how far it was moved since, in percent. */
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

/** Bars over a row's whole height. They are few elements, since a long project has hundreds that move with each trim. */
export function RowBars({ boxes, contentWidth, className }: RowBarsProps) {
  const [shown] = useState(() => ({ contentWidth, paths: new Map<number, BarPath>() }));
  if (shown.contentWidth !== contentWidth) {
    shown.contentWidth = contentWidth;
    shown.paths.clear();
  }
  const widestSlack = boxes.length > BARS_IN_PATH ? (100 * HELD_WITHIN_PX) / contentWidth : 0;
  const paths = Array.from({ length: Math.ceil(boxes.length / BARS_IN_PATH) }, (_, index) => {
    const first = index * BARS_IN_PATH;
    const members = boxes.slice(first, first + BARS_IN_PATH);
    const slack = widestSlack * getStagger(index);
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

/** Where blocks were split in two. */
export const CutMarkers = ({ percents, contentWidth }: { percents: readonly number[]; contentWidth: number }) => (
  <RowBars
    className={styles.cutMarkers}
    boxes={percents.map((left) => ({ left, width: 0 }))}
    contentWidth={contentWidth}
  />
);
