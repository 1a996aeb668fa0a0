import type { Point } from '#contracts/base/geometry';
import { listenForCancel } from '#ui-kit/pointer/pointer-drag.ts';
import { getActions } from '../../actions/editor-actions';
import type { Editor, EndDrag } from '../../editor/editor';
import { commitGesture, hasRangeChanged } from './commit-gesture';
import type { Gesture, HeldTrimPlayhead, TimelineScene } from './gesture';
import { moveGesture } from './move-gesture';

const CLICK_SUPPRESSION_MS = 100;
/** Longest time between the two clicks of a double click. */
const PASS_THROUGH_MS = 500;
/** Shorter after a click on a trim handle, because whoever then drags the playhead at once would cut the clip. */
const TRIM_PASS_THROUGH_MS = 200;
/** Tolerance for the movement of the hand during a click, which in a long recording would be a cut of seconds. */
const CLICK_TRAVEL_PX = 5;

export interface GestureState {
  gesture: Gesture | null;
  heldTrim: HeldTrimPlayhead | null;
  /** True right after the playhead has jumped under the pointer. Presses on its grip then reach the block below. */
  letsClicksThrough: boolean;
}

/** Whether a press on an overlay is still a click, which must not change the overlay. */
const isOverlayClick = (gesture: Gesture, travelPx: number) =>
  gesture.kind === 'overlay' && gesture.part === 'move' && travelPx <= CLICK_TRAVEL_PX;

/**
 * Whether the click after a press still counts. Pressing a title card or an overlay becomes a drag only when the
 * pointer moves.
 */
const allowsClick = (gesture: Gesture, travelPx: number) =>
  gesture.kind === 'card-press' || isOverlayClick(gesture, travelPx);

const movesPlayhead = (gesture: Gesture) =>
  gesture.kind === 'zoom' ? gesture.part !== 'move' : ['segment-trim', 'card-resize', 'scrub'].includes(gesture.kind);

/** Runs one gesture at a time, from press to release, and ignores clicks that only end a drag. */
export function createGestureController(editor: Editor, getScene: () => TimelineScene) {
  const { transport } = getActions(editor);
  const readPlayhead = () => ({
    time: editor.store.getSnapshot().currentTime,
    timelineTime: transport.getPlayheadOutputTime(),
  });
  let state: GestureState = { gesture: null, heldTrim: null, letsClicksThrough: false };
  const listeners = new Set<() => void>();
  let tracking: AbortController | null = null;
  let travelPx = 0;
  let ignoresNextClick = false;
  let suppressedUntilMs = 0;
  let passThroughTimer: number | undefined;
  /** Exact position of the last press. Mouse events, which begin the gestures, round it to whole pixels. */
  let exactPress: Point = { x: 0, y: 0 };
  /** Playhead position before the press. */
  let playheadAtPress = readPlayhead();
  let endEdits: EndDrag | null = null;

  function update(patch: Partial<GestureState>) {
    state = { ...state, ...patch };
    for (const listener of listeners) listener();
  }

  function letClicksThrough(forMs = PASS_THROUGH_MS) {
    clearTimeout(passThroughTimer);
    passThroughTimer = window.setTimeout(() => update({ letsClicksThrough: false }), forMs);
    update({ letsClicksThrough: true });
  }

  function end() {
    tracking?.abort();
    update({ gesture: null });
  }

  /** Restores the state before the press, except for the selection. */
  function cancel() {
    const { gesture } = state;
    end();
    endEdits?.(false);
    if (gesture && movesPlayhead(gesture)) {
      const { time, timelineTime } = playheadAtPress;
      transport.seekFromTimeline(time, { timelineTime });
    }
    ignoresNextClick = true;
  }

  function finish() {
    const { gesture } = state;
    if (!gesture) return;
    end();
    ignoresNextClick = !allowsClick(gesture, travelPx);
    if (gesture.kind === 'segment-trim' || (gesture.kind === 'overlay' && hasRangeChanged(gesture))) {
      suppressedUntilMs = performance.now() + CLICK_SUPPRESSION_MS;
    }
    if (gesture.kind === 'segment-trim' && hasRangeChanged(gesture)) {
      const sourceTime = gesture.part === 'start' ? gesture.live.startTime : gesture.live.endTime;
      update({ heldTrim: { segmentId: gesture.id, side: gesture.part, sourceTime } });
    } else if (gesture.kind === 'segment-trim') {
      letClicksThrough(TRIM_PASS_THROUGH_MS);
    }
    commitGesture(getScene(), gesture);
    endEdits?.(true);
  }

  function begin(gesture: Gesture, pressedAt: Point) {
    tracking?.abort();
    tracking = new AbortController();
    travelPx = 0;
    endEdits = editor.beginDrag();
    const rounding = { x: pressedAt.x - exactPress.x, y: pressedAt.y - exactPress.y };
    const onMove = ({ clientX, clientY, buttons }: PointerEvent) => {
      // Ends the gesture if its release was missed, for example because of a system dialog.
      if ((buttons & 1) === 0) return finish();
      // Rounded like the press, so that a drag back to its start changes nothing.
      const [x, y] = [clientX + rounding.x, clientY + rounding.y];
      travelPx = Math.max(travelPx, Math.hypot(x - pressedAt.x, y - pressedAt.y));
      if (!state.gesture || (state.gesture.kind !== 'scrub' && travelPx <= CLICK_TRAVEL_PX)) return;
      const moved = moveGesture(getScene(), state.gesture, { x, y });
      if (moved !== state.gesture) update({ gesture: moved });
    };
    window.addEventListener('pointermove', onMove, { signal: tracking.signal });
    window.addEventListener('pointerup', finish, { signal: tracking.signal });
    window.addEventListener('pointercancel', cancel, { signal: tracking.signal });
    listenForCancel(cancel, tracking.signal);
    update({ gesture, heldTrim: null });
  }

  const isSuppressed = () => performance.now() < suppressedUntilMs;

  return {
    getState: () => state,
    subscribe(listener: () => void) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
    begin,
    letClicksThrough,
    isSuppressed,
    releaseHeldTrim() {
      if (state.heldTrim) update({ heldTrim: null });
    },
    /**
     * Resets the state at each press, because a drag that ends outside the timeline causes no click that would reset
     * it.
     */
    resetClickState({ clientX: x, clientY: y }: Pick<PointerEvent, 'clientX' | 'clientY'>) {
      exactPress = { x, y };
      ignoresNextClick = false;
      playheadAtPress = readPlayhead();
    },
    /** Whether the next click only ends a drag and must be ignored. */
    shouldIgnoreClick(): boolean {
      const takes = ignoresNextClick || isSuppressed();
      ignoresNextClick = false;
      return takes;
    },
    dispose() {
      clearTimeout(passThroughTimer);
      tracking?.abort();
      endEdits?.(true);
    },
  };
}

export type GestureController = ReturnType<typeof createGestureController>;
