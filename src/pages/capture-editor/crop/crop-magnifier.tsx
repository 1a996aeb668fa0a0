import { useLayoutEffect, useRef } from 'react';
import type { Point, Rectangle } from '#contracts/base/geometry';
import { FULL_CROP_REGION } from '#render-model/frame/canvas-crop';
import { type BoxHandle, handlePointOf, sidesOf } from '#shared/boxes/box-resize.ts';
import { MagnifierLens } from '#shared/boxes/magnifier-lens.tsx';
import { clampPoint, mapPointBetweenRects } from '#shared/boxes/unit-geometry.ts';
import type { CaptureCanvasMetrics } from '../geometry/canvas-metrics';

const SHOWN_PIXELS = 20;

interface CropMagnifierProps {
  handle: BoxHandle;
  /** Current crop. Both the crop and the pointer position `point` are in fractions of the frame. */
  crop: Rectangle;
  point: Point;
  /** Pointer position in the window, in pixels. */
  client: Point;
  metrics: CaptureCanvasMetrics;
  image: HTMLImageElement | null;
}

/**
 * Returns the PNG's pixel under a crop handle. For a handle on an edge, the pointer determines the position along that
 * edge.
 */
function findHandlePixel({ handle, crop, point, metrics }: CropMagnifierProps): Point {
  const sides = sidesOf(handle);
  const onCrop = handlePointOf(handle, crop);
  const onFrame = { x: sides.x ? onCrop.x : point.x, y: sides.y ? onCrop.y : point.y };
  const onImage = clampPoint(mapPointBetweenRects(onFrame, metrics.imageRect, FULL_CROP_REGION));
  const { x, y } = mapPointBetweenRects(onImage, FULL_CROP_REGION, metrics.sourceCrop);
  return { x: Math.round(x), y: Math.round(y) };
}

/** Magnifies the pixels around a dragged crop handle. The crosshair marks the crop's edge, even at the border. */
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

  return <MagnifierLens handle={handle} client={client} canvasSide={SHOWN_PIXELS} canvasRef={canvas} />;
}
