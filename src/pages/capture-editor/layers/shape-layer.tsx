/*
 * Draws one shape over the screenshot and turns presses on it into edits. The picture is computed
 * from shown, the dragged state that useLayerGestures supplies, and its outline also serves as the
 * pointer target. A press on the outline starts a move, while a press on a handle starts a resize
 * or, for lines, a change of the line's points. Handle edits start from layer, the state before
 * the drag. The inside of a hollow shape is a separate component that stays in step because both
 * look up the draft by the layer's id.
 */
import { memo, type PointerEvent } from 'react';
import type { Size } from '#contracts/base/geometry';
import type { ShapeOverlay } from '#contracts/project/capture-manifest';
import { type BoxHandle, resizeBox } from '#shared/boxes/box-resize.ts';
import { placeStyle, pointStyle } from '#shared/boxes/place-style.ts';
import { BoundingBoxChrome } from '#ui-kit/layout/bounding-box-chrome.tsx';
import { describeShape } from '../drawing/shape-drawing';
import { displayScaleOf, naturalSizeOf } from '../geometry/canvas-metrics';
import { isHollowShape } from '../geometry/hollow-shapes';
import { buildLineShapeRecord, isLineShape, resolveLine } from '../geometry/line-geometry';
import {
  dragLineHandle,
  type LineHandle,
  lineHandlePointOf,
  listLineHandles,
  toggleCurveMode,
} from '../geometry/line-handles';
import { getLayerAttributes, type LayerProps } from './layer-scope';
import styles from './layers.module.css';
import { CanvasSvg, ShapePaths } from './shape-picture';
import { useLayerGestures } from './use-layer-gestures';

/** Returns the width of the band along a shape's line that reacts to the pointer, in page pixels. */
function resolveHitWidth(shape: ShapeOverlay, strokePx: number, frame: Size): number {
  // Width 0 adds no band around the outline.
  if (shape.kind === 'numbered') return 0;
  // A thin line still gets 14 pixels: a stroke of 2 would give 12 and is raised, a stroke of 6
  // gives 16.
  if (isLineShape(shape)) return Math.max(14, strokePx + 10);
  // Narrower on a low shape. The bands of its two long sides would otherwise meet, and cover a blur inside the shape.
  const shortSidePx = Math.min(shape.width * frame.width, shape.height * frame.height);
  // With a stroke of 4 and a short side of 18, the usual 12 pixels are cut to 4 + 18 / 3 = 10.
  // From a short side of 24 on, the limit no longer matters.
  return Math.min(Math.max(12, strokePx + 8), strokePx + shortSidePx / 3);
}

/** Invisible inside of a hollow shape, by which the shape can be dragged. */
export const CaptureShapeInside = memo(function CaptureShapeInside(props: LayerProps<ShapeOverlay>) {
  const { scope, layer, selected } = props;
  const { metrics } = scope;
  // A resize started on the handles of CaptureShapeLayer reaches this component through the shared
  // draft, so the inside changes along with the outline.
  const { shown, startMove } = useLayerGestures(scope, 'shape', layer);
  const picture = describeShape(shown, naturalSizeOf(metrics));
  return (
    picture && (
      <div className={styles.targets} {...getLayerAttributes('shape', layer.id, selected)}>
        <CanvasSvg metrics={metrics}>
          <path className={styles.hitArea} d={picture.outline} onPointerDown={startMove} />
        </CanvasSvg>
      </div>
    )
  );
});

export const CaptureShapeLayer = memo(function CaptureShapeLayer({ scope, layer, selected }: LayerProps<ShapeOverlay>) {
  const { metrics, interactive } = scope;
  const { shown, startMove, startEdit } = useLayerGestures(scope, 'shape', layer);
  const picture = describeShape(shown, naturalSizeOf(metrics));
  if (!picture) return null;

  function startResize(handle: BoxHandle, press: PointerEvent): void {
    // One page pixel as a share of the canvas, because boxes are stored in shares: 0.00125 for a
    // canvas 800 pixels wide.
    const smallest = { width: 1 / metrics.width, height: 1 / metrics.height };
    startEdit(press, {
      anchor: handle,
      // The movement by counts from the press, so it must be applied to layer. Applied to shown,
      // it would be added again at each step.
      resolve: ({ by, altKey, shiftKey }) =>
        resizeBox(layer, handle, by, { smallest, fromCenter: altKey, keepRatio: shiftKey }),
    });
  }

  function startLineEdit(handle: LineHandle, press: PointerEvent): void {
    // Resolved once at the press, so that each step starts from the same line.
    const line = resolveLine(layer);
    // Shift counts as it was at the press. The mode changes only if the press ends as a click;
    // once the pointer has really moved, the same press bends the line through resolve instead.
    const togglesMode = handle === 'curve' && press.shiftKey;
    startEdit(press, {
      anchor: handle,
      resolve: (step) => buildLineShapeRecord(dragLineHandle(line, handle, step, metrics), metrics),
      resolveClick: togglesMode ? () => buildLineShapeRecord(toggleCurveMode(line), metrics) : undefined,
    });
  }

  const marks = getLayerAttributes('shape', layer.id, selected);
  // The kind and the list of handles come from layer, and only the positions come from shown. The
  // buttons therefore stay the same during a drag while they follow the pointer.
  const isLine = isLineShape(layer);
  return (
    <>
      <div className={styles.canvasClip}>
        <CanvasSvg className={styles.picture} metrics={metrics} {...marks}>
          <ShapePaths picture={picture} />
        </CanvasSvg>
      </div>
      <div className={styles.targets} {...marks}>
        <CanvasSvg metrics={metrics}>
          <path
            className={isLine || isHollowShape(layer) ? styles.hitLine : styles.hitArea}
            d={picture.outline}
            strokeWidth={resolveHitWidth(shown, picture.lineWidth * displayScaleOf(metrics), metrics)}
            onPointerDown={startMove}
          />
        </CanvasSvg>
      </div>
      {selected && interactive && (
        <div className={styles.front} style={isLine ? undefined : placeStyle(shown)} {...marks}>
          {isLine ? (
            listLineHandles(resolveLine(layer), metrics).map((handle) => (
              <button
                key={handle}
                type="button"
                className={styles.lineHandle}
                style={pointStyle(lineHandlePointOf(resolveLine(shown), handle))}
                data-overlay-handle={handle}
                aria-label={`Move ${handle} anchor`}
                tabIndex={-1}
                onPointerDown={(press) => startLineEdit(handle, press)}
              />
            ))
          ) : (
            <BoundingBoxChrome
              isSelected
              showHandles
              onCornerPointerDown={startResize}
              onEdgePointerDown={startResize}
            />
          )}
        </div>
      )}
    </>
  );
});
