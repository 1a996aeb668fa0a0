import { type ComponentProps, useLayoutEffect, useRef } from 'react';
import type { Rectangle } from '#contracts/base/geometry';
import { clamp } from '#render-model/base/numbers';
import type { CaptureCanvasMetrics } from '../geometry/canvas-metrics';
import styles from './layers.module.css';

export const getPixelRatio = (): number => Math.max(1, window.devicePixelRatio);

interface LayerRasterProps extends ComponentProps<'canvas'> {
  metrics: CaptureCanvasMetrics;
  /** Area that `draw` may touch, in pixels of the canvas at export scale 1. Only this area is kept in memory. */
  bounds: Rectangle;
  /**
   * Paints the layer, in pixels of the canvas at export scale 1. Called again only for a new function, area or scale.
   */
  draw: (context: CanvasRenderingContext2D) => void;
}

/** Canvas with a layer's picture, drawn by the same function as in an export. */
export function LayerRaster({ metrics, bounds, draw, ...rest }: LayerRasterProps) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const ratio = getPixelRatio();
  const [scaleX, scaleY] = [metrics.scaleX * ratio, metrics.scaleY * ratio];
  const left = Math.floor(clamp(bounds.x, 0, metrics.naturalWidth) * scaleX);
  const top = Math.floor(clamp(bounds.y, 0, metrics.naturalHeight) * scaleY);
  const width = Math.max(1, Math.ceil(Math.min(bounds.x + bounds.width, metrics.naturalWidth) * scaleX) - left);
  const height = Math.max(1, Math.ceil(Math.min(bounds.y + bounds.height, metrics.naturalHeight) * scaleY) - top);

  useLayoutEffect(() => {
    Object.assign(canvas.current!, { width, height });
    const context = canvas.current!.getContext('2d');
    if (!context) return;
    context.setTransform(scaleX, 0, 0, scaleY, -left, -top);
    draw(context);
  }, [draw, scaleX, scaleY, left, top, width, height]);

  const place = { left: left / ratio, top: top / ratio, width: width / ratio, height: height / ratio };
  return <canvas ref={canvas} className={styles.picture} style={place} {...rest} />;
}
