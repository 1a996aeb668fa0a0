import type { Point } from '#contracts/base/geometry';

/** The cursor in one frame, in fractions of the recorded area. */
export interface CursorFrameState extends Point {
  pressed: boolean;
  visible: boolean;
  cursorType: string;
  opacity: number;
  /** Size relative to the cursor's normal size. */
  scale: number;
}

/** Scale to which a disappearing cursor shrinks. */
export const GONE_SCALE = 0.88;

export const HIDDEN_CURSOR: Readonly<CursorFrameState> = {
  x: 0.5,
  y: 0.5,
  pressed: false,
  visible: false,
  cursorType: 'default',
  opacity: 0,
  scale: 1,
};
