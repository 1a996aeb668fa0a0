/*
 * Turns the editor's document and the current gesture into a timeline scale, and hands the same
 * data to the pointer handlers. Segments become a layout, and the layout, the width and an active
 * trim become the scale. The gesture controller and the interactions are kept across renders and
 * read the latest scene through a ref, which is refilled after each render. A change of the
 * gesture state renders the hook again, so a trim drag reaches first the scale and then the scene.
 */
import { useEffect, useLayoutEffect, useMemo, useRef, useState, useSyncExternalStore } from 'react';
import type { Editor } from '../editor/editor';
import { useShallowEditorState } from '../editor/use-editor-state';
import type { PendingSegmentTrim } from '../editor/view-state';
import { buildTimelineLayout } from './geometry/timeline-layout';
import { type ActiveTrim, createTimelineScale, pixelsToSeconds } from './geometry/timeline-scale';
import type { Gesture, TimelineScene } from './gestures/gesture';
import { createGestureController } from './gestures/gesture-controller';
import { type BlockMenuRequest, createTimelineInteractions } from './gestures/timeline-interactions';
import { useVoiceoverClips } from './rows/use-voiceover-clips';

const CLICK_REACH_PX = 3;
/** Largest distance by which a click may miss its target. A few pixels of a long recording can be many seconds. */
const LONGEST_CLICK_REACH_SECONDS = 1;

function getActiveTrim(drag: Gesture | null, pending: PendingSegmentTrim | null): ActiveTrim | null {
  // A live drag wins over a pending trim, so the scale follows the pointer while both exist.
  if (drag?.kind === 'segment-trim') return { id: drag.id, side: drag.part, ...drag.live };
  if (!pending) return null;
  return {
    id: pending.segmentId,
    side: pending.side,
    startTime: pending.draftStartTime,
    endTime: pending.draftEndTime,
  };
}

/** Computes the timeline's layout, including the current gesture, and keeps it available for the pointer handlers. */
export function useTimelineScene(editor: Editor, contentWidth: number) {
  const { videoSegments, fillerBlocks, segmentTrimBaselines, voiceoverSegments, pendingSegmentTrim } =
    useShallowEditorState(editor, ({ document, view }) => ({
      videoSegments: document.videoSegments,
      fillerBlocks: document.fillerBlocks,
      segmentTrimBaselines: document.segmentTrimBaselines,
      voiceoverSegments: document.voiceoverSegments,
      pendingSegmentTrim: view.pendingSegmentTrim,
    }));
  const content = useRef<HTMLDivElement>(null);
  const scene = useRef<TimelineScene>(null);
  const [menuRequest, setMenuRequest] = useState<BlockMenuRequest | null>(null);
  const [{ gestures, interactions }] = useState(() => {
    // The scene is empty until the first layout effect has run, so this mustn't be called during
    // the first render.
    const getScene = () => scene.current!;
    const gestures = createGestureController(editor, getScene);
    return { gestures, interactions: createTimelineInteractions(editor, getScene, gestures, setMenuRequest) };
  });
  const gestureState = useSyncExternalStore(gestures.subscribe, gestures.getState);

  const layout = useMemo(
    () => buildTimelineLayout(videoSegments, fillerBlocks, segmentTrimBaselines),
    [videoSegments, fillerBlocks, segmentTrimBaselines],
  );
  // Other gestures give null here, so they don't cause a new scale.
  const trimDrag = gestureState.gesture?.kind === 'segment-trim' ? gestureState.gesture : null;
  const scale = useMemo(
    () => createTimelineScale(layout, contentWidth, getActiveTrim(trimDrag, pendingSegmentTrim)),
    [layout, contentWidth, trimDrag, pendingSegmentTrim],
  );
  const voiceoverClips = useVoiceoverClips(voiceoverSegments);

  // Has no dependency list on purpose: it must run after each render. By then React has set
  // `content.current`.
  useLayoutEffect(() => {
    scene.current = { editor, scale, voiceoverClips, content: content.current };
  });
  useEffect(() => gestures.dispose, [gestures]);
  // At 0.1 seconds per pixel the reach is 0.3 seconds. At 1 second per pixel it would be 3, and is
  // cut to 1.
  const clickReachSeconds = Math.min(LONGEST_CLICK_REACH_SECONDS, pixelsToSeconds(scale, CLICK_REACH_PX));
  useEffect(() => editor.setView({ clickReachSeconds }), [editor, clickReachSeconds]);

  const closeMenu = () => setMenuRequest(null);
  return { content, scale, voiceoverClips, gestures, gestureState, interactions, menuRequest, closeMenu };
}
