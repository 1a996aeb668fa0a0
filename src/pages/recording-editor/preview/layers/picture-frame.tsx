/*
 * Frames a picture and turns drags on its handles into a new box, or into a new box and crop. The
 * box is converted to fractions of the area at the press, each move is computed from that start,
 * and the result goes to the parent through `onResize`. During a cropping drag the uncropped image
 * is shown inside the frame. Without a source, a checkerboard takes its place.
 */
import { type ComponentProps, type PointerEvent, useState } from 'react';
import type { CropRegion, Rectangle, Size } from '#contracts/base/geometry';
import type { ImageOverlay } from '#contracts/project/overlays';
import { normalizeImageCrop } from '#render-model/overlays/image-crop';
import { type BoxHandle, cropPicture, resizeBox } from '#shared/boxes/box-resize.ts';
import { uncroppedStyle } from '#shared/boxes/place-style.ts';
import { rectToFractions, toFractions } from '#shared/boxes/unit-geometry.ts';
import type { Editor } from '../../editor/editor';
import styles from './layers.module.css';
import { OverlayFrame } from './overlay-frame';
import { useLayerDrag } from './use-layer-drag';

interface PictureFrameProps extends Omit<ComponentProps<typeof OverlayFrame>, 'onHandlePress' | 'children'> {
  editor: Editor;
  picture: Pick<ImageOverlay, 'src' | 'crop' | 'sourceWidth' | 'sourceHeight'>;
  /** Area that contains the picture, in pixels of the page. */
  area: Rectangle;
  smallest: Size;
  /** Called with the new box, in fractions of the area. */
  onResize(box: Rectangle, crop?: CropRegion): void;
}

/** Box of a picture. Its handles keep the proportions, and crop the picture with Command or Control. */
export function PictureFrame({ editor, picture, area, smallest, onResize, ...frame }: PictureFrameProps) {
  const [isCropping, setIsCropping] = useState(false);
  const startDrag = useLayerDrag(editor);
  const { src, sourceWidth, sourceHeight } = picture;
  const crop = normalizeImageCrop(picture.crop);

  function startResize(handle: BoxHandle, press: PointerEvent): void {
    const { box } = frame;
    const bounds = rectToFractions({ ...box, x: box.x - area.x, y: box.y - area.y }, area);
    // Read once at the press, so pressing or releasing the key during the drag doesn't switch
    // between cropping and resizing.
    const isCrop = press.metaKey || press.ctrlKey;
    const aspect =
      sourceWidth && sourceHeight ? (sourceWidth * crop.width) / (sourceHeight * crop.height) : box.width / box.height;
    // `aspect` describes the visible part in pixels, but the box is resized in fractions, so the
    // ratio is multiplied by the area's height over its width. A 16:9 picture in an area of 1600
    // by 900 gets a ratio of 1: equal fractions on both axes.
    const options = {
      smallest: rectToFractions({ x: 0, y: 0, ...smallest }, area),
      fromCenter: false,
      keepRatio: true,
      lockedRatio: (aspect * area.height) / area.width,
    };
    startDrag(press, {
      onMove(travel) {
        const by = toFractions(travel, area);
        const cropped = isCrop ? cropPicture(bounds, crop, handle, by) : null;
        // Set on a move, so a mere click with the key held doesn't reveal the uncropped image.
        setIsCropping(isCrop);
        onResize(cropped?.rect ?? resizeBox(bounds, handle, by, options), cropped?.crop);
      },
      onEnd: () => setIsCropping(false),
    });
  }

  return (
    <OverlayFrame {...frame} area={area} onHandlePress={startResize}>
      {!src && <div className={styles.checkerboard} />}
      {src && isCropping && <img className={styles.uncropped} src={src} alt="" style={uncroppedStyle(crop)} />}
    </OverlayFrame>
  );
}
