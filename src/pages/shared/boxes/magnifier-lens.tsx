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
  /** The pointer in the window. */
  client: Point;
  /** The lens is filled by a square canvas of this many pixels, which its owner draws on. */
  canvasSide: number;
  canvasRef: Ref<HTMLCanvasElement>;
}

const placeBeside = (pointer: number, side: number, room: number) =>
  clamp(pointer + side * POINTER_DISTANCE_PX - SIDE_PX / 2, WINDOW_MARGIN_PX, room - SIDE_PX - WINDOW_MARGIN_PX);

/** A round lens with a cross, outside the handle that is being dragged. */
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
