/*
 * Shows the mosaic of one blur layer together with the box that selects, moves and resizes it.
 * `BlurMosaic` gets the stored `layer` and merges in the draft from the preview store itself,
 * while the box is placed by `shown` from the gesture hook.
 */
import { type ComponentProps, memo } from 'react';
import type { BlurOverlay } from '#contracts/project/overlays';
import { resizeBox } from '#shared/boxes/box-resize.ts';
import { SMALLEST_BOX_PX } from '../geometry/draft-geometry';
import { BlurMosaic } from './blur-mosaic';
import { BoundingBoxEditor } from './bounding-box-editor';
import type { LayerProps } from './layer-scope';
import { useLayerGestures } from './use-layer-gestures';

type BlurLayerProps = LayerProps<BlurOverlay> & Pick<ComponentProps<typeof BlurMosaic>, 'copy'>;

export const CaptureBlurLayer = memo(function CaptureBlurLayer(props: BlurLayerProps) {
  const { scope, layer, selected, copy } = props;
  const { shown, startMove, startEdit } = useLayerGestures(scope, 'blur', layer);
  // Boxes are fractions of the canvas, so the pixel limit is divided by each side: at 800 by 400
  // pixels, the smallest height is twice the fraction of the smallest width.
  const smallest = { width: SMALLEST_BOX_PX / scope.metrics.width, height: SMALLEST_BOX_PX / scope.metrics.height };
  return (
    <>
      <BlurMosaic scope={scope} layer={layer} copy={copy} />
      <BoundingBoxEditor
        scope={scope}
        kind="blur"
        layer={shown}
        selected={selected}
        smallest={smallest}
        onBodyPress={startMove}
        onHandlePress={(handle, press) =>
          startEdit(press, {
            anchor: handle,
            // `by` is applied to `layer`, not to `shown`, so it must be the whole distance of the
            // drag, not its last step.
            resolve: ({ by, altKey, shiftKey }) =>
              resizeBox(layer, handle, by, { smallest, fromCenter: altKey, keepRatio: shiftKey }),
          })
        }
      />
    </>
  );
});
