import { type MouseEvent, memo } from 'react';
import { getActions } from '../../actions/editor-actions';
import type { Editor } from '../../editor/editor';
import { percentToPixels } from '../geometry/block-metrics';
import { getSlotBoundaryTime, hasCards } from '../geometry/timeline-layout';
import { type TimelineScale, toPercent } from '../geometry/timeline-scale';
import { AddTitleCardIcon, ConnectIcon } from '../timeline-icons';
import { getPairKey, type JoinableCuts } from './segment-block-inputs';
import styles from './slot-controls.module.css';

const HIT_WIDTH_PX = 20;
const MIN_HIT_WIDTH_PX = 3;

/**
 * Returns how wide the control of the gap before a segment is, or null if it has none. It leaves enough of a short
 * segment to click on. In a crowded row, the controls appear only after zooming in.
 */
export function getGapHitWidth(scale: TimelineScale, slot: number): number | null {
  const { layout, contentWidth } = scale;
  const [left, right] = [layout.segments[slot - 1], layout.segments[slot]];
  if (!left || !right || hasCards(layout, slot)) return null;
  const shortestPercent = toPercent(scale, Math.min(left.end - left.start, right.end - right.start));
  const hitWidthPx = Math.min(HIT_WIDTH_PX, percentToPixels(shortestPercent, contentWidth) / 4);
  return hitWidthPx < MIN_HIT_WIDTH_PX ? null : hitWidthPx;
}

export interface GapHover {
  slot: number;
  isExpanded: boolean;
}

interface GapControlProps {
  editor: Editor;
  slot: number;
  leftId: string;
  rightId: string;
  percent: number;
  hitWidthPx: number;
  state: 'idle' | 'hovered' | 'expanded';
  isConnectable: boolean;
  onHover: (hover: GapHover | null) => void;
}

/** Gap between two segments. It opens when the pointer rests on it, or at once on keyboard focus. */
const GapControl = memo(function GapControl(props: GapControlProps) {
  const { slot, state, onHover } = props;
  const { cards, segments } = getActions(props.editor);
  const choose = (event: MouseEvent, action: () => void) => {
    event.stopPropagation();
    onHover(null);
    action();
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the gap only opens for the buttons inside
    <div
      className={styles.gap}
      style={{ left: `${props.percent}%`, minWidth: props.hitWidthPx }}
      data-state={state}
      onMouseEnter={() => onHover({ slot, isExpanded: false })}
      onMouseLeave={() => onHover(null)}
      onFocus={() => onHover({ slot, isExpanded: true })}
      onBlur={({ currentTarget }) => currentTarget.matches(':hover') || onHover(null)}
    >
      <button
        type="button"
        className={styles.add}
        aria-label={`Add title card after segment ${slot}`}
        onClick={(event) => choose(event, () => cards.add(slot))}
      >
        {state !== 'idle' && <AddTitleCardIcon />}
      </button>
      {props.isConnectable && (
        <button
          type="button"
          className={styles.connect}
          aria-label={`Connect segments ${slot} and ${slot + 1}`}
          onClick={(event) => choose(event, () => segments.connect(props.leftId, props.rightId))}
        >
          <ConnectIcon />
        </button>
      )}
    </div>
  );
});

interface SlotControlsProps {
  editor: Editor;
  scale: TimelineScale;
  hover: GapHover | null;
  onHover: (hover: GapHover | null) => void;
  /** Place between segments where a dragged title card would land. */
  dropSlot: number | null;
  joinableCuts: JoinableCuts;
}

/** Buttons between segments that add a title card or join a cut, and the mark where a dragged card would land. */
export const SlotControls = memo(function SlotControls(props: SlotControlsProps) {
  const { scale, hover, dropSlot } = props;
  const { layout } = scale;
  const hoveredState = hover?.isExpanded ? 'expanded' : 'hovered';
  const dropAlignment = { 0: '0', [layout.segments.length]: '-100%' };
  return (
    <>
      {layout.segments.map((right, slot) => {
        const left = layout.segments[slot - 1];
        const hitWidthPx = getGapHitWidth(scale, slot);
        if (!left || hitWidthPx === null) return null;
        return (
          <GapControl
            key={left.segment.splitBoundaryRight ?? getPairKey(left, right)}
            editor={props.editor}
            slot={slot}
            leftId={left.segment.id}
            rightId={right.segment.id}
            percent={toPercent(scale, right.start)}
            hitWidthPx={hitWidthPx}
            state={hover?.slot === slot ? hoveredState : 'idle'}
            isConnectable={props.joinableCuts.has(getPairKey(left, right))}
            onHover={props.onHover}
          />
        );
      })}
      {dropSlot !== null && (
        <div
          className={styles.dropTarget}
          style={{
            left: `${toPercent(scale, getSlotBoundaryTime(layout, dropSlot))}%`,
            translate: dropAlignment[dropSlot],
          }}
        >
          <AddTitleCardIcon />
        </div>
      )}
    </>
  );
});
