import type { CSSProperties, PointerEvent, ReactNode } from 'react';
import type { Rectangle } from '#contracts/base/geometry';
import type { BoxHandle } from '#shared/boxes/box-resize.ts';
import { BoundingBoxChrome } from '#ui-kit/layout/bounding-box-chrome.tsx';
import { boxStyle } from './layer-props';
import styles from './layers.module.css';

const TEXT_OVERLAY_HANDLES = { corners: [], edges: ['w', 'e'] } as const;

interface OverlayFrameProps {
  label: string;
  /** At rest, where an animation moves it. */
  box: Rectangle;
  transform?: CSSProperties['transform'];
  /** Where it is drawn, for a box that can reach out of that: only there it takes the pointer. */
  area?: Rectangle;
  isSelected: boolean;
  /** It shows its handles, unless it is being typed into. */
  isEditable: boolean;
  /** Text gets wider and narrower only: its height follows from its lines. */
  isText?: boolean;
  isTyping?: boolean;
  cornerRadius?: number;
  /** A click, or Enter. */
  onOpen(): void;
  /** A double click, or Enter once it is editable. */
  onStartTyping?(): void;
  /** Absent for a box that can't be moved at the moment. */
  onPress?: ((press: PointerEvent) => void) | undefined;
  onHandlePress(handle: BoxHandle, press: PointerEvent): void;
  children?: ReactNode;
}

/** Leaves room for the outline of what ends with its area. */
const OUTLINE_PX = 4;

function clipTo(area: Rectangle, box: Rectangle): string {
  const top = area.y - box.y;
  const left = area.x - box.x;
  const sides = [top, box.width - area.width - left, box.height - area.height - top, left];
  return `inset(${sides.map((side) => `${Math.max(0, side) - OUTLINE_PX}px`).join(' ')})`;
}

/** The box through which something that the canvas draws is selected, moved and resized. */
export function OverlayFrame(props: OverlayFrameProps) {
  const { label, box, isSelected, isEditable, isText = false, cornerRadius = 0, onStartTyping, onPress } = props;
  return (
    <div
      className={styles.box}
      data-selected={isSelected || undefined}
      data-text={isText || undefined}
      data-typing={props.isTyping || undefined}
      style={{ ...boxStyle(box), transform: props.transform }}
    >
      <button
        type="button"
        className={styles.body}
        style={props.area && { clipPath: clipTo(props.area, box) }}
        aria-label={label}
        aria-pressed={isSelected}
        data-movable={onPress && ''}
        onPointerDown={onPress}
        onDoubleClick={onStartTyping}
        onClick={({ detail: clicks }) =>
          clicks === 0 && isEditable && onStartTyping ? onStartTyping() : props.onOpen()
        }
      />
      <BoundingBoxChrome
        isSelected={isSelected}
        selectedOpacity={isEditable ? 1 : 0.5}
        cornerRadius={cornerRadius}
        showHandles={isEditable && !props.isTyping}
        onCornerPointerDown={props.onHandlePress}
        onEdgePointerDown={props.onHandlePress}
        {...(isText && TEXT_OVERLAY_HANDLES)}
      >
        {props.children}
      </BoundingBoxChrome>
    </div>
  );
}
