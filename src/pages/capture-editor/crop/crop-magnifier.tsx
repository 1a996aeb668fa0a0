import { useLayoutEffect, useRef } from 'react';
import { createPortal } from 'react-dom';
import type { Point, Rectangle } from '#contracts/base/geometry';
import { clamp } from '#render-model/base/numbers';
import { FULL_CROP_REGION } from '#render-model/frame/canvas-crop';
import { stacking } from '#ui-kit/stacking.ts';
import { type BoxHandle, handlePointOf, sidesOf } from '../geometry/box-resize';
import type { CaptureCanvasMetrics } from '../geometry/canvas-metrics';
import { clampPoint, mapPointBetweenRects } from '../geometry/unit-geometry';
import styles from './crop.module.css';

const SIDE_PX = 80;
const SHOWN_PIXELS = 20;
const POINTER_DISTANCE_PX = 50;
const WINDOW_MARGIN_PX = 8;

interface CropMagnifierProps {
  handle: BoxHandle;
  /** The crop and the pointer, in fractions of the frame. */
  crop: Rectangle;
  point: Point;
  /** The pointer in the window. */
  client: Point;
  metrics: CaptureCanvasMetrics;
  image: HTMLImageElement | null;
}

/** The pixel of the PNG under a handle. Along an edge, the pointer says where. */
function findHandlePixel({ handle, crop, point, metrics }: CropMagnifierProps): Point {
  const sides = sidesOf(handle);
  const onCrop = handlePointOf(handle, crop);
  const onFrame = { x: sides.x ? onCrop.x : point.x, y: sides.y ? onCrop.y : point.y };
  const onImage = clampPoint(mapPointBetweenRects(onFrame, metrics.imageRect, FULL_CROP_REGION));
  const { x, y } = mapPointBetweenRects(onImage, FULL_CROP_REGION, metrics.sourceCrop);
  return { x: Math.round(x), y: Math.round(y) };
}

const placeBeside = (pointer: number, side: number, room: number) =>
  clamp(pointer + side * POINTER_DISTANCE_PX - SIDE_PX / 2, WINDOW_MARGIN_PX, room - SIDE_PX - WINDOW_MARGIN_PX);

/** The screenshot's pixels around a dragged handle, enlarged. The cross stays on the cut, also at the picture's edge. */
export function CropMagnifier(props: CropMagnifierProps) {
  const { handle, client, image } = props;
  const { sourceCrop } = props.metrics;
  const canvas = useRef<HTMLCanvasElement>(null);
  const pixel = findHandlePixel(props);

  useLayoutEffect(() => {
    const context = canvas.current?.getContext('2d');
    if (!context || !image) return;
    const { x, y, width, height } = sourceCrop;
    const [left, top] = [x - pixel.x + SHOWN_PIXELS / 2, y - pixel.y + SHOWN_PIXELS / 2];
    context.clearRect(0, 0, SHOWN_PIXELS, SHOWN_PIXELS);
    context.drawImage(image, x, y, width, height, left, top, width, height);
  }, [image, sourceCrop, pixel.x, pixel.y]);

  const sides = sidesOf(handle);
  const place = { left: placeBeside(client.x, sides.x, innerWidth), top: placeBeside(client.y, sides.y, innerHeight) };
  return createPortal(
    <div className={styles.magnifier} style={{ ...place, width: SIDE_PX, height: SIDE_PX, zIndex: stacking.tooltip }}>
      <canvas ref={canvas} width={SHOWN_PIXELS} height={SHOWN_PIXELS} />
    </div>,
    document.body,
  );
}
