import { type KeyboardEvent, type MouseEvent, type PointerEvent, useState } from 'react';
import type { Point, Rectangle } from '#contracts/base/geometry';
import type { ZoomPoint } from '#contracts/project/zoom-point';
import { useStore } from '#page-services/store';
import { clamp } from '#render-model/base/numbers';
import { addPoints, clampPoint, toFractions, toPixels } from '#shared/boxes/unit-geometry.ts';
import { arrowDirections } from '#ui-kit/arrow-keys.ts';
import { getActions } from '../../actions/editor-actions';
import { findById } from '../../document/pieces';
import type { EditorState } from '../../editor/editor-state';
import type { LayerProps } from './layer-props';
import styles from './layers.module.css';
import { useLayerDrag } from './use-layer-drag';

const KEY_STEP = 0.01;

/** Returns the selected zoom if its centre can be set on the picture. */
export function getZoomWithCenterHandle({ document, selection, view }: EditorState): ZoomPoint | null {
  const zoom = findById(document.zoomPoints, selection.selectedZoomId);
  return !view.isCropMode && zoom?.mode === 'manual' && zoom.zoomPositionMode === 'video-based' ? zoom : null;
}

type ZoomCenterProps = LayerProps & { zoom: ZoomPoint };

function setCenter({ editor }: LayerProps, center: Point): void {
  const { x, y } = clampPoint(center);
  getActions(editor).zooms.setCenter(x, y);
}

/** Returns the displayed area of the video, which the selected zoom may have enlarged. */
const useDisplayedVideoArea = ({ stage, geometry }: LayerProps): Rectangle =>
  useStore(stage, ({ frame }) => frame ?? geometry.video);

/** Sets the centre of the zoom to the place of a click on the picture. */
export function ZoomCenterTarget(props: LayerProps) {
  const video = useDisplayedVideoArea(props);
  const aim = ({ nativeEvent: { offsetX, offsetY } }: MouseEvent) =>
    setCenter(props, toFractions({ x: offsetX - video.x, y: offsetY - video.y }, video));
  return <div className={styles.zoomTarget} aria-hidden onClick={aim} />;
}

export function ZoomCenterHandle(props: ZoomCenterProps) {
  const { geometry, zoom } = props;
  const video = useDisplayedVideoArea(props);
  const startDrag = useLayerDrag(props.editor);
  /**
   * Centre of the zoom during a drag. The enlarged picture moves only at the release, or it would run away from the
   * pointer.
   */
  const [held, setHeld] = useState<Point | null>(null);
  const center = clampPoint({ x: zoom.centerX, y: zoom.centerY });
  const spot = addPoints(video, toPixels(held ?? center, video));
  // Keeps the zoom's handle inside the preview. In an enlarged picture, the zoom's centre may lie outside.
  const [left, top] = [clamp(spot.x, 0, geometry.width), clamp(spot.y, 0, geometry.height)];

  function onPointerDown(press: PointerEvent): void {
    const getCenterAt = (travel: Point) =>
      clampPoint(toFractions(addPoints({ x: left - video.x, y: top - video.y }, travel), video));
    startDrag(press, {
      onMove: (travel) => setHeld(getCenterAt(travel)),
      onRelease: (travel) => setCenter(props, getCenterAt(travel)),
      onEnd: () => setHeld(null),
    });
  }

  function onKeyDown(event: KeyboardEvent): void {
    const direction = arrowDirections[event.key];
    if (!direction) return;
    event.preventDefault();
    event.stopPropagation();
    setCenter(props, { x: center.x + direction.x * KEY_STEP, y: center.y + direction.y * KEY_STEP });
  }

  return (
    <button
      type="button"
      className={styles.zoomCenter}
      aria-label="Zoom center"
      style={{ left, top }}
      onPointerDown={onPointerDown}
      onKeyDown={onKeyDown}
    />
  );
}
