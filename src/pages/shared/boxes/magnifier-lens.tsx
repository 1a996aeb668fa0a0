import type { Ref } from 'react';
import { createPortal } from 'react-dom';
import type { Point } from '#contracts/base/geometry';
import { clamp } from '#render-model/base/numbers';
import { stacking } from '#ui-kit/stacking.ts';
import { type BoxHandle, sidesOf } from './box-resize';
import styles from './magnifier-lens.module.css';

const SIDE_PX = 80;
const POINTER_DISTANCE_PX = 50;
const WINDOW_MARGIN_PX = 8;

interface MagnifierLensProps {
  handle: BoxHandle;
  /** Pointer position in the window. */
  client: Point;
  /** Width and height of the canvas in the lens, in pixels. The caller draws the magnified content. */
  canvasSide: number;
  canvasRef: Ref<HTMLCanvasElement>;
}

const placeBeside = (pointer: number, side: number, room: number) =>
  clamp(pointer + side * POINTER_DISTANCE_PX - SIDE_PX / 2, WINDOW_MARGIN_PX, room - SIDE_PX - WINDOW_MARGIN_PX);

/** A round magnifier with a cross, placed outside the box next to the dragged handle. */
export function MagnifierLens({ handle, client, canvasSide, canvasRef }: MagnifierLensProps) {
  const sides = sidesOf(handle);
  const place = { left: placeBeside(client.x, sides.x, innerWidth), top: placeBeside(client.y, sides.y, innerHeight) };
  return createPortal(
    <div className={styles.magnifier} style={{ ...place, width: SIDE_PX, height: SIDE_PX, zIndex: stacking.tooltip }}>
      <canvas ref={canvasRef} width={canvasSide} height={canvasSide} />
    </div>,
    document.body,
  );
}
