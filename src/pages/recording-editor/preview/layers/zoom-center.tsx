import type { KeyboardEvent, MouseEvent, PointerEvent } from 'react';
import type { Point } from '#contracts/base/geometry';
import type { ZoomPoint } from '#contracts/project/zoom-point';
import { addPoints, clampPoint, toFractions, toPixels } from '#shared/boxes/unit-geometry.ts';
import { getActions } from '../../actions/editor-actions';
import { findById } from '../../document/pieces';
import type { EditorState } from '../../editor/editor-state';
import type { LayerProps } from './layer-props';
import styles from './layers.module.css';
import { useLayerDrag } from './use-layer-drag';

const KEY_STEP = 0.01;
const KEY_DIRECTIONS: Partial<Record<string, Point>> = {
  ArrowLeft: { x: -1, y: 0 },
  ArrowRight: { x: 1, y: 0 },
  ArrowUp: { x: 0, y: -1 },
  ArrowDown: { x: 0, y: 1 },
};

/** The selected zoom, when its centre is set on the picture. */
export function getAimedZoom({ document, selection, view }: EditorState): ZoomPoint | null {
  const zoom = findById(document.zoomPoints, selection.selectedZoomId);
  return !view.isCropMode && zoom?.mode === 'manual' && zoom.zoomPositionMode === 'video-based' ? zoom : null;
}

type ZoomCenterProps = LayerProps & { zoom: ZoomPoint };

function setCenter({ editor }: LayerProps, center: Point): void {
  const { x, y } = clampPoint(center);
  getActions(editor).zooms.setCenter(x, y);
}

/** Takes a click anywhere on the picture as the zoom's new centre. */
export function ZoomCenterTarget(props: LayerProps) {
  const { video } = props.geometry;
  const aim = ({ nativeEvent: { offsetX, offsetY } }: MouseEvent) =>
    setCenter(props, toFractions({ x: offsetX - video.x, y: offsetY - video.y }, video));
  return <div className={styles.zoomTarget} aria-hidden onClick={aim} />;
}

export function ZoomCenterHandle(props: ZoomCenterProps) {
  const { video } = props.geometry;
  const startDrag = useLayerDrag();
  const center = clampPoint({ x: props.zoom.centerX, y: props.zoom.centerY });
  const { x: left, y: top } = addPoints(video, toPixels(center, video));

  const onPointerDown = (press: PointerEvent) =>
    startDrag(press, { onMove: (travel) => setCenter(props, addPoints(center, toFractions(travel, video))) });

  function onKeyDown(event: KeyboardEvent): void {
    const direction = KEY_DIRECTIONS[event.key];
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
