/*
 * Turns a finished gesture into at most one editor action, chosen by the gesture's kind. Ranges
 * are compared with those from before the drag, so that a press without movement changes nothing.
 * Segment trims take a longer path: they are applied at once, handed over for confirmation, or
 * treated as a reset after a double press. A scrub has nothing to commit and just ends its
 * performance measurement.
 */
import { finishEditorPerformanceOperation } from '#page-services/diagnostics/editor-performance';
import type { Span } from '#render-model/timeline/timeline-spans';
import { getActions } from '../../actions/editor-actions';
import { percentToPixels } from '../geometry/block-metrics';
import { EPSILON } from '../geometry/timeline-layout';
import { getTrimmedSeconds } from '../geometry/trim-reveal';
import { placeDroppedVoiceover } from './drag-ranges';
import type { Gesture, SegmentTrimGesture, TimelineScene } from './gesture';

/**
 * The trim of an edge this close to the end of the timeline must be confirmed first, because the edge is hard to drag
 * out again.
 */
const PENDING_TRIM_ROOM_PX = 120;

const differs = (a: number, b: number) => Math.abs(a - b) > EPSILON;

export const hasRangeChanged = ({ original, live }: { original: Span; live: Span }): boolean =>
  differs(original.startTime, live.startTime) || differs(original.endTime, live.endTime);

function commitSegmentTrim({ editor, scale }: TimelineScene, gesture: SegmentTrimGesture): void {
  const { id, part: side, original, live } = gesture;
  const { segments, segmentsById, effectiveDuration } = scale.layout;
  const placed = segmentsById.get(id);
  if (!placed) return;
  const actions = getActions(editor).segments;
  const { duration } = editor.getDocument();
  const pending = editor.getView().pendingSegmentTrim;

  // Must come before the confirmation below, so that a mere press on a handle neither requests nor
  // applies a trim.
  if (!hasRangeChanged(gesture)) {
    // Whether a double click on the end's handle resets the trim. Presses are counted, because the first one has moved
    // the blocks, and the browser's `dblclick` event would miss the handle.
    const resets = gesture.isDoublePress && side === 'end' && !pending && segments.length === 1 && duration > 0;
    if (resets) actions.update(id, { startTime: 0, endTime: duration });
    return;
  }

  // The layout gives the room between the dragged edge and the timeline's end on that side. With 5
  // of 100 seconds left on a timeline 1000 px wide, this is 50 px, which is within the limit of
  // 120.
  const roomSeconds = side === 'start' ? placed.start : effectiveDuration - placed.end;
  const roomPx = percentToPixels((roomSeconds / effectiveDuration) * 100, scale.contentWidth);
  // Looks at the range before the drag, so the first trim of an untrimmed edge is applied at once,
  // even at the timeline's end.
  const wasTrimmed = getTrimmedSeconds(original, placed.baseline, side) > EPSILON;
  if (pending || (wasTrimmed && roomPx <= PENDING_TRIM_ROOM_PX)) {
    // The baseline of a trim that is already pending is kept, so that dragging again doesn't
    // replace the range it started from.
    actions.requestTrim({
      segmentId: id,
      side,
      draftStartTime: live.startTime,
      draftEndTime: live.endTime,
      baselineStartTime: pending?.baselineStartTime ?? placed.baseline.startTime,
      baselineEndTime: pending?.baselineEndTime ?? placed.baseline.endTime,
    });
  } else {
    actions.update(id, side === 'start' ? { startTime: live.startTime } : { endTime: live.endTime });
  }
}

/** Reports the result of a finished gesture to the editor, unless nothing has changed. */
export function commitGesture(scene: TimelineScene, gesture: Gesture): void {
  const { segments, cards, zooms, audio, overlays } = getActions(scene.editor);
  const { layout } = scene.scale;
  switch (gesture.kind) {
    case 'segment-trim':
      commitSegmentTrim(scene, gesture);
      break;
    case 'segment-move': {
      const { toIndex, beforeFillerId, afterFillerId } = gesture.target;
      const placed = layout.segmentsById.get(gesture.id);
      // A segment that keeps its index can still change sides with a filler, so either filler id
      // is enough for a move.
      if (placed && (toIndex !== placed.index || beforeFillerId || afterFillerId)) {
        segments.move(gesture.id, toIndex, beforeFillerId, afterFillerId);
      }
      break;
    }
    case 'zoom':
      if (hasRangeChanged(gesture)) zooms.update(gesture.id, gesture.live);
      break;
    case 'voiceover': {
      // While dragged, a voiceover may lie over others. It is given its final place first, and if
      // that is the original one, nothing is updated.
      const live = placeDroppedVoiceover(scene.voiceoverClips, layout.effectiveDuration, gesture, gesture.live);
      if (hasRangeChanged({ ...gesture, live })) audio.moveVoiceover(gesture.id, live);
      break;
    }
    case 'overlay':
      if (hasRangeChanged(gesture)) overlays[gesture.overlayKind].update(gesture.id, gesture.live);
      break;
    case 'card-drag': {
      const ownSlot = layout.cards.find(({ card }) => card.id === gesture.id)?.card.sequenceIndex;
      if (gesture.slot !== null && gesture.slot !== ownSlot) cards.move(gesture.id, gesture.slot);
      break;
    }
    case 'scrub':
      finishEditorPerformanceOperation(gesture.operationId, 'scrub');
      break;
  }
}
