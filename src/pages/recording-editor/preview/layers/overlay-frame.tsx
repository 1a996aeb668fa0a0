import type { CSSProperties, PointerEvent, ReactNode } from 'react';
import type { Rectangle } from '#contracts/base/geometry';
import type { BoxHandle } from '#shared/boxes/box-resize.ts';
import { BoundingBoxChrome } from '#ui-kit/layout/bounding-box-chrome.tsx';
import { boxStyle } from './layer-props';
import styles from './layers.module.css';

const TEXT_OVERLAY_HANDLES = { corners: [], edges: ['w', 'e'] } as const;

interface OverlayFrameProps {
  label: string;
  /** Area of the box without the effect of an animation. */
  box: Rectangle;
  transform?: CSSProperties['transform'];
  /** Visible area, for a box that can extend beyond it. The box reacts to the pointer only there. */
  area?: Rectangle;
  isSelected: boolean;
  /** Whether the box has handles. They are hidden while the user types. */
  isEditable: boolean;
  /** Text has handles only at its sides, because its height depends on its lines. */
  isText?: boolean;
  isTyping?: boolean;
  cornerRadius?: number;
  /** Called on a click or Enter. */
  onOpen(): void;
  /** Called on a double click, or on Enter if the box is editable. */
  onStartTyping?(): void;
  /** Undefined while the box can't be moved. */
  onPress?: ((press: PointerEvent) => void) | undefined;
  onHandlePress(handle: BoxHandle, press: PointerEvent): void;
  children?: ReactNode;
}

/** Clip margin for the outline of a box that ends at the edge of its area. */
const OUTLINE_PX = 4;

function clipTo(area: Rectangle, box: Rectangle): string {
  const top = area.y - box.y;
  const left = area.x - box.x;
  const sides = [top, box.width - area.width - left, box.height - area.height - top, left];
  return `inset(${sides.map((side) => `${Math.max(0, side) - OUTLINE_PX}px`).join(' ')})`;
}

/** Box for selecting, moving and resizing something that the canvas draws. */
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
