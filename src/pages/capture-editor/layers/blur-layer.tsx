import { memo } from 'react';
import type { BlurOverlay } from '#contracts/project/overlays';
import { resizeBox } from '#shared/boxes/box-resize.ts';
import { BoundingBoxEditor, SMALLEST_BOX } from './bounding-box-editor';
import type { LayerProps } from './layer-scope';
import { useLayerGestures } from './use-layer-gestures';

/** Only the box: the mosaics of all blur layers are one picture, `CaptureBlurPreview`. */
export const CaptureBlurLayer = memo(function CaptureBlurLayer({ scope, layer, selected }: LayerProps<BlurOverlay>) {
  const { shown, startMove, startEdit } = useLayerGestures(scope, 'blur', layer);
  return (
    <BoundingBoxEditor
      scope={scope}
      kind="blur"
      layer={shown}
      selected={selected}
      onBodyPress={startMove}
      onHandlePress={(handle, press) =>
        startEdit(press, {
          anchor: handle,
          resolve: ({ by, altKey, shiftKey }) =>
            resizeBox(layer, handle, by, { smallest: SMALLEST_BOX, fromCenter: altKey, keepRatio: shiftKey }),
        })
      }
    />
  );
});
