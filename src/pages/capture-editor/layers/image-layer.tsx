/*
 * Shows one image layer and lets the user move, resize or crop it. `shown` from the gesture hook
 * places both the picture and its box, while each step of a resize or crop is computed from the
 * stored `layer`. A handle drag starts as a resize or a crop, and can change from the first to the
 * second but not back.
 */
import { memo, type PointerEvent } from 'react';
import type { Size } from '#contracts/base/geometry';
import type { ImageOverlay } from '#contracts/project/overlays';
import { normalizeImageCrop } from '#render-model/overlays/image-crop';
import { type BoxHandle, cropPicture, resizeBox } from '#shared/boxes/box-resize.ts';
import { placeStyle, uncroppedStyle } from '#shared/boxes/place-style.ts';
import { BoundingBoxEditor } from './bounding-box-editor';
import { getLayerAttributes, type LayerProps } from './layer-scope';
import styles from './layers.module.css';
import { useLayerGestures } from './use-layer-gestures';

/**
 * In fractions of the canvas, so the limit in pixels depends on its size: 20 by 10 on a canvas of
 * 1000 by 500.
 */
const SMALLEST_IMAGE: Size = { width: 0.02, height: 0.02 };

/** Returns the width divided by the height, in fractions of the canvas, at which the picture isn't distorted. */
function resolveLockedRatio({ sourceWidth, sourceHeight, crop }: ImageOverlay, frame: Size): number | undefined {
  // Without both source sizes there is no ratio to compute, and a zero height would divide by
  // zero.
  if (!sourceWidth || !sourceHeight) return undefined;
  const { width, height } = normalizeImageCrop(crop);
  // An uncropped picture of 1600 by 900 on a frame of 1000 by 500 gives 16/9 * 0.5 = 0.889. A box
  // 0.4 wide is then 0.45 high, which is 400 by 225 pixels and again 16:9.
  return ((sourceWidth * width) / (sourceHeight * height)) * (frame.height / frame.width);
}

export const CaptureImageLayer = memo(function CaptureImageLayer({ scope, layer, selected }: LayerProps<ImageOverlay>) {
  const { shown, startMove, startEdit } = useLayerGestures(scope, 'image', layer);

  /** Starts resizing an image. Cmd or Ctrl turns the drag into a crop, even if the key is released later. */
  function startResize(handle: BoxHandle, press: PointerEvent): void {
    let isCrop = press.metaKey || press.ctrlKey;
    const lockedRatio = resolveLockedRatio(layer, scope.metrics);
    startEdit(press, {
      anchor: handle,
      resolve({ by, altKey, shiftKey, commandKey }) {
        isCrop ||= commandKey;
        const options = { smallest: SMALLEST_IMAGE, fromCenter: altKey, keepRatio: shiftKey, lockedRatio };
        if (!isCrop) return resizeBox(layer, handle, by, options);
        // Starts from the stored `layer` too, so when a drag turns into a crop, the size it had
        // reached as a resize is dropped.
        const { rect, crop } = cropPicture(layer, normalizeImageCrop(layer.crop), handle, by);
        return { ...rect, crop };
      },
    });
  }

  const picture = layer.src && (
    <img className={styles.image} src={layer.src} alt="" style={uncroppedStyle(normalizeImageCrop(shown.crop))} />
  );
  // Compares references, not values: a new `crop` object counts as cropping even if its numbers
  // are unchanged. The picture is then drawn a second time, behind the window, in `cutAway`.
  const isCropping = shown.crop !== layer.crop;
  return (
    <>
      <div className={styles.canvasClip}>
        <div className={styles.picture} {...getLayerAttributes('image', layer.id, selected)} style={placeStyle(shown)}>
          {isCropping && <div className={styles.cutAway}>{picture}</div>}
          <div className={styles.imageWindow}>{picture}</div>
        </div>
      </div>
      <BoundingBoxEditor
        scope={scope}
        kind="image"
        layer={shown}
        selected={selected}
        smallest={SMALLEST_IMAGE}
        onBodyPress={startMove}
        onHandlePress={startResize}
      />
    </>
  );
});
