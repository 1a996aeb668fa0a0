import { useLayoutEffect, useMemo, useRef } from 'react';
import { getShownBlurs } from '../../document/drawn-blurs';
import { OVERLAY_KINDS } from '../../document/overlay-edits';
import type { Editor } from '../../editor/editor';
import { getSelectedOverlayId } from '../../editor/selection';
import { useShallowEditorState } from '../../editor/use-editor-state';
import { percentToPixels, widenShortBox } from '../geometry/block-metrics';
import { assignOverlayLanes, type OverlayLane } from '../geometry/overlay-lanes';
import { type TimelineScale, videoRangeToBox } from '../geometry/timeline-scale';
import { type Gesture, isEndPulled } from '../gestures/gesture';

/** Returns the blocks of all overlays, with their places and lanes in the video row. */
export function useOverlayBlocks(editor: Editor, scale: TimelineScale, gesture: Gesture | null) {
  const { blur, image, text, selectedId, isEditing } = useShallowEditorState(
    editor,
    ({ document, selection, view }) => ({
      blur: getShownBlurs(document),
      image: document.imageOverlays,
      text: document.textOverlays,
      selectedId: getSelectedOverlayId(selection),
      isEditing: view.editedOverlayKind !== null,
    }),
  );
  const drag = gesture?.kind === 'overlay' ? gesture : null;
  const previousLanes = useRef<ReadonlyMap<string, OverlayLane>>(new Map());

  const { items, lanes } = useMemo(() => {
    const lists = { blur, image, text };
    const items = OVERLAY_KINDS.flatMap((kind, priority) =>
      lists[kind].map((overlay) => {
        const { startTime, endTime } = overlay.id === drag?.id ? drag.live : overlay;
        return { id: overlay.id, kind, priority, startTime, endTime };
      }),
    );
    return { items, lanes: assignOverlayLanes(items, previousLanes.current, drag?.id ?? null) };
  }, [blur, image, text, drag]);

  useLayoutEffect(() => {
    previousLanes.current = lanes;
  }, [lanes]);

  return items.map((item) => {
    const { id, kind } = item;
    const trueBox = videoRangeToBox(scale, item);
    const { left, width } = drag?.id === id && isEndPulled(drag) ? trueBox : widenShortBox(trueBox, scale.contentWidth);
    return {
      id,
      kind,
      lane: lanes.get(id) ?? 'full',
      left,
      width,
      widthPx: percentToPixels(width, scale.contentWidth),
      isSelected: id === selectedId,
      showEditChrome: id === selectedId && isEditing,
    };
  });
}
