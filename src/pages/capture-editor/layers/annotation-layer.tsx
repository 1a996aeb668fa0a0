/*
 * Draws freehand annotations and lets them be selected and dragged on the canvas. The points of a
 * drawing are turned into a box in fractions of the canvas, which sets the area of the raster, the
 * outline of a selected drawing and the button by which it is dragged. Separate SVG shapes along
 * the strokes serve as pointer targets. Both components start a drag through `useLayerGestures`
 * and render nothing for a drawing without points.
 */
import { memo, useCallback, useMemo } from 'react';
import type { Rectangle, Size } from '#contracts/base/geometry';
import type { AnnotationStroke } from '#contracts/capture/annotation-document';
import type { AnnotationLayer } from '#contracts/project/capture-manifest';
import { growRectangle } from '#render-model/base/rounded-rectangle';
import { DEFAULT_ANNOTATION_BRUSH } from '#render-model/overlays/annotation-render';
import { placeStyle } from '#shared/boxes/place-style.ts';
import { boundsOfPoints, clampPoint, rectBetween, rectToFractions, rectToPixels } from '#shared/boxes/unit-geometry.ts';
import { pointsOfAnnotation } from '../document/layers';
import { drawAnnotation } from '../drawing/annotation-drawing';
import { naturalSizeOf } from '../geometry/canvas-metrics';
import { LayerRaster } from './layer-raster';
import { getLayerAttributes, type LayerProps } from './layer-scope';
import styles from './layers.module.css';
import { useLayerGestures } from './use-layer-gestures';

/** Side of the square coordinate system of the pointer targets, which is stretched over the frame. */
const HIT_SPACE = 1000;
/**
 * In units of `HIT_SPACE`. A dot's target is thus 16 across, as wide as the target of a line.
 */
const DOT_TARGET_RADIUS = 8;

/**
 * Returns the box of a freehand drawing with the width of its line, up to the canvas's edges. All values are fractions
 * of the canvas. Returns null for a drawing without points.
 */
function resolveInkBox(layer: AnnotationLayer, frame: Size): Rectangle | null {
  const { brush, sourceWidth, sourceHeight } = layer.data;
  const bounds = boundsOfPoints(pointsOfAnnotation(layer));
  if (!bounds) return null;
  // A missing or zero source size counts as the frame's own, which gives a factor of 1. A source
  // of 2000 × 1000 in a frame of 1000 × 800 gives min(0.5, 0.8) = 0.5.
  const scale = Math.min(frame.width / (sourceWidth || frame.width), frame.height / (sourceHeight || frame.height));
  const radius = (brush ?? DEFAULT_ANNOTATION_BRUSH).radius * 0.85 * Math.max(0.05, scale);
  // The margin is in pixels of `frame` and at least 4. With a brush radius of 10 and a scale of
  // 0.5, the radius is 4.25 and the margin about 8.7.
  const grown = growRectangle(rectToPixels(bounds, frame), Math.max(4, radius * 1.35 + 3));
  const { x, y, width, height } = rectToFractions(grown, frame);
  // Clamps both corners instead of the position alone, so that a box that crosses an edge is cut
  // off there and not shifted inwards.
  return rectBetween(clampPoint({ x, y }), clampPoint({ x: x + width, y: y + height }));
}

/**
 * A polyline needs two points to have any length, so a stroke with a single point gets a circle as
 * its target.
 */
function AnnotationStrokeHitPath({ stroke: { points } }: { stroke: AnnotationStroke }) {
  const [first, second] = points;
  if (!first) return null;
  if (!second) {
    return (
      <circle className={styles.hitArea} cx={first.x * HIT_SPACE} cy={first.y * HIT_SPACE} r={DOT_TARGET_RADIUS} />
    );
  }
  // Scales fractions to the coordinate system of the SVG: (0.25, 0.5) becomes "250,500".
  const corners = points.map(({ x, y }) => `${x * HIT_SPACE},${y * HIT_SPACE}`).join(' ');
  return <polyline className={styles.hitLine} points={corners} strokeWidth={16} />;
}

/** Box of a selected freehand drawing, by which the drawing can be dragged. */
export const CaptureAnnotationBox = memo(function CaptureAnnotationBox(props: LayerProps<AnnotationLayer>) {
  const { scope, layer, selected } = props;
  const { startMove } = useLayerGestures(scope, 'annotation', layer);
  const box = useMemo(() => resolveInkBox(layer, scope.metrics), [layer, scope.metrics]);
  return (
    box && (
      <button
        type="button"
        className={styles.box}
        {...getLayerAttributes('annotation', layer.id, selected)}
        style={placeStyle(box)}
        aria-label="Move annotation"
        tabIndex={-1}
        onPointerDown={startMove}
      />
    )
  );
});

export const CaptureAnnotationLayer = memo(function CaptureAnnotationLayer(props: LayerProps<AnnotationLayer>) {
  const { scope, layer, selected } = props;
  const { metrics } = scope;
  const { startMove } = useLayerGestures(scope, 'annotation', layer);
  const box = useMemo(() => resolveInkBox(layer, metrics), [layer, metrics]);
  const draw = useCallback(
    (context: CanvasRenderingContext2D) => drawAnnotation(context, layer.data, naturalSizeOf(metrics)),
    [layer.data, metrics],
  );
  // Must stay below the hooks, because React needs the same hooks to run on every render, even
  // when the box is null.
  if (!box) return null;

  // Enlarges the box, because the drawn curve may extend slightly beyond its points, and a dot is wider than a line.
  const inkBounds = growRectangle(rectToPixels(box, naturalSizeOf(metrics)), 16 / metrics.scaleX);
  // The raster, the pointer targets and the outline carry the same attributes, so that each of
  // them is marked as part of this layer.
  const marks = getLayerAttributes('annotation', layer.id, selected);
  return (
    <>
      <LayerRaster metrics={metrics} bounds={inkBounds} draw={draw} {...marks} />
      <div className={styles.targets} {...marks} onPointerDown={startMove}>
        <svg
          width="100%"
          height="100%"
          viewBox={`0 0 ${HIT_SPACE} ${HIT_SPACE}`}
          preserveAspectRatio="none"
          aria-hidden
        >
          {layer.data.strokes.map((stroke) => (
            <AnnotationStrokeHitPath key={stroke.id} stroke={stroke} />
          ))}
        </svg>
      </div>
      {selected && <div className={styles.front} style={placeStyle(box)} data-outlined="" {...marks} />}
    </>
  );
});
