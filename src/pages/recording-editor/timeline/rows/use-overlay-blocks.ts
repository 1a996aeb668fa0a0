/*
 * Gathers blur, image and text overlays from the document into one list of blocks for the video
 * row. Each overlay's time range becomes a box in percent, which is moved beside title cards where
 * needed, and all boxes together are then assigned lanes. The lanes of the last committed render
 * are fed back into the next assignment through a ref.
 */
import { useLayoutEffect, useMemo, useRef } from 'react';
import { getShownBlurs } from '../../document/drawn-blurs';
import { OVERLAY_KINDS } from '../../document/overlay-edits';
import type { Editor } from '../../editor/editor';
import { getSelectedOverlayId } from '../../editor/selection';
import { useShallowEditorState } from '../../editor/use-editor-state';
import { percentToPixels } from '../geometry/block-metrics';
import { type CardBox, placeBesideCards } from '../geometry/card-placement';
import { assignOverlayLanes, type OverlayLane } from '../geometry/overlay-lanes';
import { type TimelineScale, videoRangeToBox } from '../geometry/timeline-scale';
import { type Gesture, isEndPulled } from '../gestures/gesture';

/** Returns the blocks of all overlays, with their places and lanes in the video row. */
export function useOverlayBlocks(
  editor: Editor,
  scale: TimelineScale,
  gesture: Gesture | null,
  cards: readonly CardBox[],
) {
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

  const { boxes, lanes } = useMemo(() => {
    const lists = { blur, image, text };
    const boxes = OVERLAY_KINDS.flatMap((kind, priority) =>
      lists[kind].map((overlay) => {
        const { id } = overlay;
        // Without a drag this compares with undefined, so no overlay counts as dragged. A dragged
        // overlay is placed by its live range instead of the stored one.
        const isDragged = id === drag?.id;
        const box = videoRangeToBox(scale, isDragged ? drag.live : overlay);
        // While an end is pulled, the box keeps to the live range, so that the edge isn't shifted
        // away by a card.
        const shown = isDragged && isEndPulled(drag) ? box : placeBesideCards(box, cards, scale.contentWidth);
        return { id, kind, priority, ...shown };
      }),
    );
    return { boxes, lanes: assignOverlayLanes(boxes, previousLanes.current, drag?.id ?? null) };
  }, [blur, image, text, drag, scale, cards]);

  // Written after the commit, so a render that React discards doesn't change the lanes that the
  // next one starts from. As a ref, it doesn't trigger the memo again.
  useLayoutEffect(() => {
    previousLanes.current = lanes;
  }, [lanes]);

  return boxes.map(({ id, kind, left, width }) => ({
    id,
    kind,
    lane: lanes.get(id) ?? 'full',
    left,
    width,
    widthPx: percentToPixels(width, scale.contentWidth),
    isSelected: id === selectedId,
    showEditChrome: id === selectedId && isEditing,
  }));
}
