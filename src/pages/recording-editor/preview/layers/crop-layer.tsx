/*
 * Shows a crop box over the preview and turns drags on it into crop regions. The view decides
 * whether the box edits the whole canvas or the video, and the same choice picks the area to which
 * the region's fractions refer. During a drag, each move writes a new region through the editor
 * actions and keeps the handle and pointer position in local state. That state brings up the
 * magnifier lens, which an effect then fills from the preview canvas.
 */
import { type PointerEvent, type RefObject, useEffect, useRef, useState } from 'react';
import type { Point } from '#contracts/base/geometry';
import { placeInside } from '#render-model/base/rounded-rectangle';
import { FULL_CROP_REGION } from '#render-model/frame/canvas-crop';
import { type BoxHandle, handlePointOf, sidesOf } from '#shared/boxes/box-resize.ts';
import { type CropHandle, resizeCropRegion } from '#shared/boxes/crop-geometry.ts';
import { MagnifierLens } from '#shared/boxes/magnifier-lens.tsx';
import { placeStyle } from '#shared/boxes/place-style.ts';
import { toFractions } from '#shared/boxes/unit-geometry.ts';
import { BoundingBoxChrome } from '#ui-kit/layout/bounding-box-chrome.tsx';
import { getActions } from '../../actions/editor-actions';
import { useDocument, useView } from '../../editor/use-editor-state';
import styles from './crop-layer.module.css';
import { boxStyle, type LayerProps } from './layer-props';
import { useLayerDrag } from './use-layer-drag';

const LENS_PIXELS = 80;
/** Side of the magnified square, in units of the composition. */
const MAGNIFIED_UNITS = 20;

interface CropLayerProps extends LayerProps {
  canvas: RefObject<HTMLCanvasElement | null>;
}

/** Layer for cropping the video or the whole composition. */
export function CropLayer({ editor, geometry, canvas }: CropLayerProps) {
  const isCanvasCrop = useView(editor, (view) => view.cropTarget === 'canvas');
  const stored = useDocument(editor, (document) => (isCanvasCrop ? document.canvasCropRegion : document.cropRegion));
  // Set by the first move, not by the press, so a click on a handle shows no lens.
  const [drag, setDrag] = useState<{ handle: CropHandle; client: Point } | null>(null);
  const startLayerDrag = useLayerDrag(editor);
  const lens = useRef<HTMLCanvasElement>(null);
  const area = isCanvasCrop ? geometry.canvas : geometry.video;
  // With no stored region, the handles start from the full region, so the first resize has
  // something to work on. Moving the box stays off until a region is stored.
  const crop = stored ?? FULL_CROP_REGION;

  // `crop` and `area` stay as they were at the press. Each move therefore applies the whole travel
  // to the same starting region instead of adding to the previous result.
  const startDrag = (handle: CropHandle, press: PointerEvent): void =>
    startLayerDrag(press, {
      onMove(travel, event) {
        setDrag({ handle, client: { x: event.clientX, y: event.clientY } });
        getActions(editor).crop.setRegion(resizeCropRegion(crop, handle, toFractions(travel, area), event));
      },
      onEnd: () => setDrag(null),
    });

  /**
   * Draws the picture below a crop handle into the magnifier. On an edge, the pointer determines the position along the
   * edge.
   */
  function magnify(handle: BoxHandle, client: Point, source: HTMLCanvasElement, context: CanvasRenderingContext2D) {
    const page = source.getBoundingClientRect();
    const [sides, corner] = [sidesOf(handle), handlePointOf(handle, placeInside(area, crop))];
    // `corner` and the difference to `page` are both pixels from the top left of the preview. A
    // corner handle takes both coordinates from the crop box, so the lens stays on the corner even
    // if the pointer is slightly off it.
    const point = { x: sides.x ? corner.x : client.x - page.x, y: sides.y ? corner.y : client.y - page.y };
    const { x, y } = toFractions(point, geometry);
    // Converts units to pixels of the canvas buffer: a buffer 3840 wide for a composition of 1920
    // units gives a square of 40 pixels, drawn at twice its size in the lens.
    const side = (MAGNIFIED_UNITS * source.width) / geometry.logicalSize.width;
    const [left, top] = [x * source.width - side / 2, y * source.height - side / 2];
    // At the rim of the canvas, part of the square lies outside the source and draws nothing.
    // Without clearing, the previous picture would remain there.
    context.clearRect(0, 0, LENS_PIXELS, LENS_PIXELS);
    context.imageSmoothingEnabled = false;
    context.drawImage(source, left, top, side, side, 0, 0, LENS_PIXELS, LENS_PIXELS);
  }

  // Has no dependency list, so it runs after each render. The lens canvas is mounted only while
  // `drag` is set, so its ref can't be read before that render is done.
  useEffect(() => {
    const context = lens.current?.getContext('2d');
    if (drag && drag.handle !== 'center' && canvas.current && context) {
      magnify(drag.handle, drag.client, canvas.current, context);
    }
  });

  return (
    <div className={styles.layer}>
      <div className={styles.area} style={boxStyle(area)}>
        <div className={styles.mask}>{stored && <div className={styles.window} style={placeStyle(crop)} />}</div>
        <div
          className={styles.crop}
          data-crop-region={isCanvasCrop ? 'canvas' : 'video'}
          data-movable={stored ? '' : undefined}
          style={placeStyle(crop)}
          onPointerDown={stored ? (press) => startDrag('center', press) : undefined}
        >
          <BoundingBoxChrome isSelected showHandles onCornerPointerDown={startDrag} onEdgePointerDown={startDrag} />
        </div>
      </div>
      {!stored && !drag && (
        <div className={styles.hint}>
          <p>Drag corners or edges to crop</p>
          <p className={styles.keys}>Arrows: nudge 1px · ⌘↑↓←→: resize 1px · Shift: 10px</p>
        </div>
      )}
      {drag && drag.handle !== 'center' && (
        <MagnifierLens handle={drag.handle} client={drag.client} canvasSide={LENS_PIXELS} canvasRef={lens} />
      )}
    </div>
  );
}
