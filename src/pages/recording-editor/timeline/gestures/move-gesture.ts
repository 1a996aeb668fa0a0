/*
 * Turns the latest pointer position into the next state of the gesture in progress. The gesture
 * controller passes in its current gesture and stores whatever comes back. Blocks with a time
 * range go through `moveBlock`, which measures the drag from the press and leaves the limits to
 * the functions in `drag-ranges`. Seeks and title card durations take effect at once, whereas new
 * ranges, targets and slots only travel in the returned gesture until the release.
 */
import type { Point } from '#contracts/base/geometry';
import {
  markEditorPerformanceOperation,
  startEditorPerformanceOperation,
} from '#page-services/diagnostics/editor-performance';
import type { Span } from '#render-model/timeline/timeline-spans';
import { getActions } from '../../actions/editor-actions';
import { LAST_MOMENT_SECONDS } from '../../actions/transport';
import { getVideoFootage } from '../../document/derived';
import { getShownBlurs } from '../../document/drawn-blurs';
import { findFillerDropSlot, getSegmentDropTarget } from '../geometry/drop-targets';
import { pixelsToSeconds, pixelsToShownSeconds } from '../geometry/timeline-scale';
import { dragOverlay, dragSegmentEdge, dragVoiceover, dragZoom, resizeCard } from './drag-ranges';
import type { BlockGesture, Gesture, TimelineScene } from './gesture';
import { clientXToOffset, clientXToSeekTime, seekToPointer } from './pointer-times';

const CARD_DRAG_THRESHOLD_PX = 8;

/** Returns the new range of a dragged block. The preview shows the dragged edge of a segment or zoom. */
function moveBlock(scene: TimelineScene, gesture: BlockGesture, x: number): Span {
  const { editor, scale } = scene;
  const { transport } = getActions(editor);
  const document = editor.getDocument();
  const { duration, zoomPoints, imageOverlays, textOverlays } = document;
  // Measured from the press, not from the previous movement, because the range functions apply it
  // to `original`. Limits therefore leave no drift when the pointer comes back.
  const delta = pixelsToSeconds(scale, x - gesture.startX);
  const edgeOf = (range: Span) => (gesture.part === 'start' ? range.startTime : range.endTime);
  switch (gesture.kind) {
    case 'segment-trim': {
      const placed = scale.layout.segmentsById.get(gesture.id);
      if (!placed) return gesture.live;
      const shownDelta = pixelsToShownSeconds(scale, x - gesture.startX);
      // The segment's speed is applied in there: at speed 2, an edge pulled by 1.5 shown seconds
      // moves by 3 seconds of video.
      const live = dragSegmentEdge(scale, { placed, duration }, gesture, shownDelta);
      // Shows the last moment before the end, because the next clip or title card begins at the end itself.
      const shown = gesture.part === 'start' ? live.startTime : live.endTime - LAST_MOMENT_SECONDS;
      transport.seekFromTimeline(shown, { allowSegmentTrimRange: placed.baseline });
      return live;
    }
    case 'zoom': {
      if (!zoomPoints.some(({ id }) => id === gesture.id)) return gesture.live;
      const { live, shown } = dragZoom(scale, zoomPoints, gesture, delta);
      // `shown` is in output time, so it must be converted before the seek, unlike `live`. Moving
      // a whole zoom leaves the playhead alone, and `movesPlayhead` in the controller relies on
      // that when it cancels.
      if (gesture.part !== 'move') transport.seekOverlay(editor.getTimeMaps().timelineToSourceTime(edgeOf(shown)));
      return live;
    }
    case 'voiceover':
      return dragVoiceover(scale, scene.voiceoverClips, gesture, delta);
    case 'overlay': {
      const [from, to] = [clientXToSeekTime(scene, gesture.startX), clientXToSeekTime(scene, x)];
      if (from === null || to === null) return gesture.live;
      const footage = getVideoFootage(document);
      const overlays = { blur: getShownBlurs(document), image: imageOverlays, text: textOverlays };
      // Subtracts two footage positions instead of using `delta`, because `dragOverlay` expects
      // seconds of footage.
      return dragOverlay(footage, overlays, gesture, footage.toFootage(to) - footage.toFootage(from));
    }
  }
}

/** Returns the gesture after a movement of the pointer, or the same object if there is nothing new to draw. */
export function moveGesture(scene: TimelineScene, gesture: Gesture, pointer: Point): Gesture {
  if (gesture.kind === 'segment-trim' && gesture.isDoublePress) {
    // The first press has put the playhead below the pointer, so the second one drags the playhead and cuts nothing.
    const operationId = startEditorPerformanceOperation('scrub');
    // The returned scrub replaces the trim in the controller, so the release has no trim to
    // commit.
    return moveGesture(scene, { kind: 'scrub', operationId }, pointer);
  }
  switch (gesture.kind) {
    case 'scrub':
      if (seekToPointer(scene, pointer.x) !== null) {
        markEditorPerformanceOperation(gesture.operationId, 'scrub', 'visual-update');
      }
      return gesture;
    case 'segment-move': {
      const target = getSegmentDropTarget(scene.scale, gesture.id, clientXToOffset(scene, pointer.x));
      // Keeps the last target while the pointer is over no valid one.
      return { ...gesture, pointer, target: target ?? gesture.target };
    }
    case 'card-press': {
      const distance = Math.hypot(pointer.x - gesture.pressedAt.x, pointer.y - gesture.pressedAt.y);
      if (distance < CARD_DRAG_THRESHOLD_PX) return gesture;
      // The null slot is only a placeholder, since the nested call looks up the real one for the
      // same pointer.
      return moveGesture(scene, { kind: 'card-drag', id: gesture.id, pointer, slot: null }, pointer);
    }
    case 'card-drag':
      return { ...gesture, pointer, slot: findFillerDropSlot(scene.scale, clientXToOffset(scene, pointer.x)) };
    case 'card-resize': {
      const { id, side, startX, startDuration, pixelsPerSecond } = gesture;
      // Uses the duration and scale from the press, so repeated updates don't add up. A start edge
      // pulled 150 px left at 100 px per second turns 3 seconds into 5, as 1.5 rounds to 2.
      const duration = resizeCard(startDuration, side, (pointer.x - startX) / pixelsPerSecond);
      getActions(scene.editor).cards.update(id, { duration });
      return gesture;
    }
    default:
      // Without a measured width, pixels can't be converted to time, so the block stays as it is.
      return scene.scale.contentWidth > 0 ? { ...gesture, live: moveBlock(scene, gesture, pointer.x) } : gesture;
  }
}
