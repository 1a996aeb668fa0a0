/*
 * Turns a fixed table of six buttons into a row with tooltips. A click reports an axis and a
 * position to `onAlign`, which does the actual aligning, so nothing here knows about layers or
 * keeps a selection.
 */
import type { LucideIcon } from 'lucide-react';
import {
  AlignBottomIcon,
  AlignLeftIcon,
  AlignMiddleHIcon,
  AlignMiddleVIcon,
  AlignRightIcon,
  AlignTopIcon,
} from '../icons/editor-icons';
import { Tooltip } from '../menus/tooltip';
import styles from './capture-align-buttons.module.css';

/**
 * The direction in which a layer moves: "vertical" goes with top, middle and bottom.
 */
export type AlignAxis = 'vertical' | 'horizontal';
export type AlignPosition = 'start' | 'center' | 'end';

/**
 * The order is the order on screen. `key` is also the lookup key for `names` and the last word of
 * the default name, so renaming one changes both.
 */
const buttons: readonly { key: string; axis: AlignAxis; position: AlignPosition; icon: LucideIcon }[] = [
  { key: 'top', axis: 'vertical', position: 'start', icon: AlignTopIcon },
  { key: 'middle', axis: 'vertical', position: 'center', icon: AlignMiddleVIcon },
  { key: 'bottom', axis: 'vertical', position: 'end', icon: AlignBottomIcon },
  { key: 'left', axis: 'horizontal', position: 'start', icon: AlignLeftIcon },
  { key: 'center', axis: 'horizontal', position: 'center', icon: AlignMiddleHIcon },
  { key: 'right', axis: 'horizontal', position: 'end', icon: AlignRightIcon },
];

export interface CaptureAlignButtonsProps {
  onAlign: (axis: AlignAxis, position: AlignPosition) => void;
  /** Names of buttons that differ from "Align top" and so on. */
  names?: Partial<Record<string, string>>;
}

/** Buttons that align the selected layers within the picture. */
export function CaptureAlignButtons({ onAlign, names = {} }: CaptureAlignButtonsProps) {
  // Tooltip and accessible name use the same lookup. With `names` of `{ middle: 'Centre' }`, the
  // second button reads "Centre" and the first still reads "Align top".
  return (
    <div className={styles.row}>
      {buttons.map(({ key, axis, position, icon: Icon }) => (
        <Tooltip key={key} text={names[key] ?? `Align ${key}`}>
          <button
            type="button"
            className={styles.button}
            aria-label={names[key] ?? `Align ${key}`}
            onClick={() => onAlign(axis, position)}
          >
            <Icon size={20} />
          </button>
        </Tooltip>
      ))}
    </div>
  );
}
