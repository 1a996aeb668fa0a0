import { useLayoutEffect, useMemo, useRef } from 'react';
import { MIN_BLOCK_PERCENT, percentToPixels } from '../geometry/block-metrics';
import { assignOverlayLanes, type OverlayLane } from '../geometry/overlay-lanes';
import { type TimelineScale, videoRangeToBox } from '../geometry/timeline-scale';
import type { Gesture } from '../gestures/gesture';
import { OVERLAY_KINDS, type TimelineProps } from '../timeline-props';

type Bindings = Pick<TimelineProps, 'blurOverlay' | 'imageOverlay' | 'textOverlay'>;

/** The overlays of all three kinds, each with its place and lane in the video row. */
export function useOverlayBlocks(scale: TimelineScale, bindings: Bindings, gesture: Gesture | null) {
  const { blurOverlay, imageOverlay, textOverlay } = bindings;
  const drag = gesture?.kind === 'overlay' ? gesture : null;
  const previousLanes = useRef<ReadonlyMap<string, OverlayLane>>(new Map());

  const { items, lanes } = useMemo(() => {
    const lists = { blur: blurOverlay.overlays, image: imageOverlay.overlays, text: textOverlay.overlays };
    const items = OVERLAY_KINDS.flatMap((kind, priority) =>
      lists[kind].map((overlay) => {
        const { startTime, endTime } = overlay.id === drag?.id ? drag.live : overlay;
        return { id: overlay.id, kind, priority, startTime, endTime };
      }),
    );
    return { items, lanes: assignOverlayLanes(items, previousLanes.current, drag?.id ?? null) };
  }, [blurOverlay.overlays, imageOverlay.overlays, textOverlay.overlays, drag]);

  useLayoutEffect(() => {
    previousLanes.current = lanes;
  }, [lanes]);

  return items.map((item) => {
    const { id, kind } = item;
    const { selectedId, isEditing } = bindings[`${kind}Overlay`];
    const box = videoRangeToBox(scale, item);
    const width = Math.max(MIN_BLOCK_PERCENT, box.width);
    return {
      id,
      kind,
      lane: lanes.get(id) ?? 'full',
      left: Math.min(box.left, 100 - width),
      width,
      widthPx: percentToPixels(width, scale.contentWidth),
      isSelected: id === selectedId,
      showEditChrome: id === selectedId && isEditing,
    };
  });
}
