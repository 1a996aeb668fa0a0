/*
 * Lets the user drag a crop box over the screenshot or over the finished canvas. Both exported
 * overlays read their crop from the editor's store and hand it to a shared editor, together with
 * the area it lies in and the setter that stores it. A drag lives in local state while it lasts,
 * and its pixel-snapped version goes to the editor's view as `draggedCrop`. The document is
 * changed once, when the gesture ends on a different crop.
 */
import { type PointerEvent, useState } from 'react';
import type { CropRegion, CropTarget, Point, Rectangle, Size } from '#contracts/base/geometry';
import { useStore } from '#page-services/store';
import { FULL_CROP_REGION, snapCropRegionToPixels } from '#render-model/frame/canvas-crop';
import { type CropHandle, resizeCropRegion } from '#shared/boxes/crop-geometry.ts';
import { placeStyle } from '#shared/boxes/place-style.ts';
import { mapRectBetweenRects, sameRect, toFractions } from '#shared/boxes/unit-geometry.ts';
import { BoundingBoxChrome } from '#ui-kit/layout/bounding-box-chrome.tsx';
import { type GestureStep, useCanvasGesture } from '../canvas/use-canvas-gesture';
import type { CaptureEditorHandle } from '../controller/capture-editor-handle';
import { canCropCanvas } from '../controller/crop-commands';
import { type CaptureCanvasMetrics, naturalSizeOf } from '../geometry/canvas-metrics';
import styles from './crop.module.css';
import { CropMagnifier } from './crop-magnifier';

interface CropOverlayProps {
  editor: CaptureEditorHandle;
  metrics: CaptureCanvasMetrics;
  /** The loaded screenshot, for the magnifier. */
  image: HTMLImageElement | null;
}

interface CropEditorProps extends CropOverlayProps {
  target: CropTarget;
  /** Area that is being cropped, in fractions of the frame. `pixels` is its size in pixels, to which the crop snaps. */
  area: Rectangle;
  pixels: Size;
  /**
   * In fractions of `area`, not of the frame. Null means that nothing is cut away.
   */
  crop: CropRegion | null;
  onCropChange: (crop: CropRegion) => void;
}

/** Returns four rectangles around the crop, which together cover everything that is cut away. */
const listVeils = ({ x, y, width, height }: CropRegion): Record<string, Rectangle> => ({
  above: { x: 0, y: 0, width: 1, height: y },
  below: { x: 0, y: y + height, width: 1, height: 1 - y - height },
  left: { x: 0, y, width: x, height },
  right: { x: x + width, y, width: 1 - x - width, height },
});

function CropEditor({ editor, target, area, pixels, crop, metrics, image, onCropChange }: CropEditorProps) {
  // Null when no drag is in progress. The crop in it is not snapped, and `point` and `client` are
  // kept for the magnifier.
  const [drag, setDrag] = useState<{ handle: CropHandle; crop: CropRegion; point: Point; client: Point } | null>(null);
  const startGesture = useCanvasGesture();
  // The handles need a box to sit on, so a missing crop is shown as the full area.
  const stored = crop ?? FULL_CROP_REGION;
  const shown = drag?.crop ?? stored;

  function startDrag(handle: CropHandle, press: PointerEvent): void {
    if (press.button !== 0) return;
    // Resizes from the crop at the time of the press, not from the previous step, so nothing
    // accumulates over a drag. The movement is converted to fractions of `area` because the crop
    // is measured in them.
    const cropAt = (step: GestureStep) => resizeCropRegion(stored, handle, toFractions(step.by, area), step);
    const snap = (region: CropRegion) => snapCropRegionToPixels(region, pixels.width, pixels.height);
    startGesture(press, {
      operation: { kind: 'crop' },
      onStep(step) {
        const dragged = cropAt(step);
        setDrag({ handle, crop: dragged, point: step.point, client: step.client });
        // The view gets the snapped crop, the same one that `onEnd` would store for this step.
        editor.view.update({ draggedCrop: snap(dragged) });
      },
      onEnd(last) {
        // Clears both copies of the drag first, also when the gesture ends without a last step.
        // The box then falls back to the stored crop.
        setDrag(null);
        editor.view.update({ draggedCrop: null });
        const snapped = last && snap(cropAt(last));
        // A drag that ends where it began makes no edit. With no crop yet, the comparison is with
        // the full area, so dragging back to full size keeps null.
        if (snapped && !sameRect(snapped, stored)) onCropChange(snapped);
      },
    });
  }

  return (
    <div className={styles.area} data-crop-target={target} style={placeStyle(area)}>
      {Object.entries(listVeils(shown)).map(([side, veil]) => (
        <div key={side} className={styles.veil} style={placeStyle(veil)} />
      ))}
      <div
        className={styles.crop}
        data-movable={crop ? '' : undefined}
        style={placeStyle(shown)}
        onPointerDown={(press) => startDrag('center', press)}
      >
        <BoundingBoxChrome
          isSelected
          showHandles
          outlineOffset={target === 'canvas' ? -2 : 0}
          onCornerPointerDown={startDrag}
          onEdgePointerDown={startDrag}
        />
      </div>
      {drag && drag.handle !== 'center' && (
        <CropMagnifier
          {...drag}
          handle={drag.handle}
          crop={mapRectBetweenRects(drag.crop, FULL_CROP_REGION, area)}
          metrics={metrics}
          image={image}
        />
      )}
    </div>
  );
}

/** Crop handles for the screenshot. The whole PNG is visible while the handles are shown. */
export function CaptureCropOverlay({ editor, metrics, image }: CropOverlayProps) {
  const crop = useStore(editor.store, ({ data }) => data.cropRegion ?? null);
  return (
    <CropEditor
      editor={editor}
      target="screenshot"
      area={metrics.imageRect}
      pixels={metrics.sourceCrop}
      crop={crop}
      metrics={metrics}
      image={image}
      onCropChange={editor.setCropRegion}
    />
  );
}

/** Crop handles for the finished canvas, including its background. */
export function CanvasCropOverlay({ editor, metrics, image }: CropOverlayProps) {
  const crop = useStore(editor.store, ({ data }) => data.canvasCropRegion ?? null);
  // Both hooks run before the early return, since React needs the same hooks in the same order on
  // each render.
  const isOffered = useStore(editor.store, ({ data }) => canCropCanvas(data));
  if (!isOffered) return null;
  return (
    <CropEditor
      editor={editor}
      target="canvas"
      area={FULL_CROP_REGION}
      pixels={naturalSizeOf(metrics)}
      crop={crop}
      metrics={metrics}
      image={image}
      onCropChange={editor.setCanvasCropRegion}
    />
  );
}
