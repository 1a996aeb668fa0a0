import { createContext, type MouseEvent, use } from 'react';
import type { Point } from '#contracts/base/geometry';
import type { VideoTime } from '#contracts/base/time-axes';
import { startEditorPerformanceOperation } from '#page-services/diagnostics/editor-performance';
import type { Span } from '#render-model/timeline/timeline-spans';
import { type EditorActions, getActions } from '../../actions/editor-actions';
import { getOverlays, type OverlayKind } from '../../document/overlay-edits';
import { findById } from '../../document/pieces';
import type { Editor } from '../../editor/editor';
import { getSelectedOverlayId } from '../../editor/selection';
import { isOnCard } from '../geometry/timeline-layout';
import { type Box, getSegmentBox, positionToBox, videoRangeToBox } from '../geometry/timeline-scale';
import type { Side, TrackType } from '../timeline-parts';
import type { DragPart } from './drag-ranges';
import type { TimelineScene } from './gesture';
import type { GestureController } from './gesture-controller';
import { aimAtBlock, clientXToSeekTime, clientXToTimelineTime, seekToPointer } from './pointer-times';

/** Kinds of blocks that have properties and a context menu. */
export type BlockKind = keyof EditorActions['properties'];

/** Returns the actions that select and remove blocks of a kind. */
export function getBlockActions(editor: Editor, kind: BlockKind) {
  const { segments, audio, camera, zooms } = getActions(editor);
  return { segment: segments, audio, camera, zoom: zooms }[kind];
}

/** Request to open a block's context menu at a point of the window. */
export interface BlockMenuRequest extends Point {
  kind: BlockKind;
  id: string;
  /** Video time under the pointer. */
  time: VideoTime | null;
}

const pointOf = ({ clientX, clientY }: MouseEvent): Point => ({ x: clientX, y: clientY });

/** Whether a press may start a drag. On a Mac, Control and a press open the context menu. */
export const isDragPress = ({ button, ctrlKey }: MouseEvent) => button === 0 && !ctrlKey;

/** Whether a click came from the pointer. One from the keyboard has no position. */
const isPointerClick = (event: MouseEvent) => event.detail > 0;

/** Creates the handlers for presses and clicks on the timeline. */
export function createTimelineInteractions(
  editor: Editor,
  getScene: () => TimelineScene,
  gestures: GestureController,
  openMenu: (request: BlockMenuRequest) => void,
) {
  const { transport, segments, cards, zooms, audio, camera, overlays } = getActions(editor);
  const select = (kind: BlockKind, id: string) => getBlockActions(editor, kind).select(id);

  /** Whether a press or click must be ignored. While a trim awaits confirmation, only its segment reacts. */
  const isLocked = (segmentId?: string) => {
    const pending = editor.getView().pendingSegmentTrim;
    return pending !== null && pending.segmentId !== segmentId;
  };

  function consumePress(event: MouseEvent, segmentId?: string): boolean {
    if (!isDragPress(event) || isLocked(segmentId)) return false;
    event.stopPropagation();
    return true;
  }

  const isAutoplaying = () => editor.getView().preferences.autoplayAfterSeeking;

  /** Seeks to the clicked time. `box` is the true length of a clicked block. */
  function clickSeek(event: MouseEvent, box?: Box | null) {
    if (!isPointerClick(event)) return;
    const scene = getScene();
    gestures.releaseHeldTrim();
    seekToPointer(scene, aimAtBlock(scene, event.clientX, box), { autoplay: isAutoplaying() });
  }

  /** Returns the true length of a segment or title card. */
  function getBox(id: string): Box | undefined {
    const { scale } = getScene();
    const segment = scale.layout.segmentsById.get(id);
    if (segment) return getSegmentBox(scale, segment);
    const placedCard = scale.layout.cards.find(({ card }) => card.id === id);
    return placedCard && positionToBox(scale, placedCard);
  }

  /** Clears the selection of zooms, sound and segments. This also deselects title cards and overlays. */
  function deselect() {
    zooms.select(null);
    audio.select(null);
    if (!editor.getView().pendingSegmentTrim) segments.select(null);
  }

  const dragOf = (event: MouseEvent, id: string, { startTime, endTime }: Span) => {
    const original = { startTime, endTime };
    return { id, startX: event.clientX, original, live: original };
  };

  return {
    getScene,

    clickRuler(event: MouseEvent) {
      deselect();
      clickSeek(event);
    },

    /** Handles a click between or around the rows. */
    clickBackground() {
      if (!isLocked()) deselect();
    },

    clickRow(event: MouseEvent, track: TrackType) {
      event.stopPropagation();
      if (isLocked()) return;
      const scene = getScene();
      deselect();
      if (track === 'camera') camera.select(null);
      const time = clientXToTimelineTime(scene, event.clientX);
      if (time === null) return;
      // Seeks by output time on all rows but the zoom row, and on title cards, which have no video time.
      if (track !== 'zoom' || isOnCard(scene.scale.layout, time)) return clickSeek(event);
      transport.seekOverlay(editor.getTimeMaps().timelineToSourceTime(time), { autoplay: isAutoplaying() });
    },

    clickBlock(event: MouseEvent, kind: BlockKind, id: string) {
      event.stopPropagation();
      if (isLocked(kind === 'segment' ? id : undefined)) return;
      select(kind, id);
      if (kind === 'segment') clickSeek(event, getBox(id));
    },

    openBlockMenu(event: MouseEvent, kind: BlockKind, id: string) {
      event.preventDefault();
      event.stopPropagation();
      if (isLocked(kind === 'segment' ? id : undefined) || gestures.getState().gesture) return;
      select(kind, id);
      const scene = getScene();
      const time = clientXToSeekTime(scene, aimAtBlock(scene, event.clientX, getBox(id)));
      openMenu({ kind, id, ...pointOf(event), time });
    },

    pickUpSegment(id: string, pointer: Point) {
      const placed = getScene().scale.layout.segmentsById.get(id);
      if (!placed || isLocked(id)) return;
      select('segment', id);
      gestures.begin({ kind: 'segment-move', id, pointer, target: { toIndex: placed.index } }, pointer);
    },

    pressSegmentEdge(event: MouseEvent, id: string, part: Side) {
      const scene = getScene();
      const placed = scene.scale.layout.segmentsById.get(id);
      if (!placed || !consumePress(event, id)) return;
      select('segment', id);
      const ghostTime =
        seekToPointer(scene, aimAtBlock(scene, event.clientX, getBox(id))) ?? editor.store.getSnapshot().currentTime;
      const drag = dragOf(event, id, scene.scale.trim ?? placed.segment);
      gestures.begin(
        { kind: 'segment-trim', ...drag, part, ghostTime, isDoublePress: event.detail === 2 },
        pointOf(event),
      );
    },

    pressZoom(event: MouseEvent, id: string, part: DragPart) {
      const zoom = findById(editor.getDocument().zoomPoints, id);
      if (!zoom || !consumePress(event)) return;
      select('zoom', id);
      gestures.begin({ kind: 'zoom', ...dragOf(event, id, zoom), part }, pointOf(event));
    },

    pressVoiceover(event: MouseEvent, id: string, part: DragPart) {
      const clip = findById(editor.getDocument().voiceoverSegments, id);
      if (!clip || !consumePress(event)) return;
      select('audio', id);
      gestures.begin({ kind: 'voiceover', ...dragOf(event, id, clip), part }, pointOf(event));
    },

    pressOverlay(event: MouseEvent, overlayKind: OverlayKind, id: string, part: DragPart) {
      const overlay = findById(getOverlays(editor.getDocument(), overlayKind), id);
      if (!overlay || !consumePress(event)) return;
      if (part === 'move') gestures.letClicksThrough();
      overlays[overlayKind].select(id, clientXToSeekTime(getScene(), event.clientX));
      gestures.begin({ kind: 'overlay', overlayKind, ...dragOf(event, id, overlay), part }, pointOf(event));
    },

    clickOverlay(event: MouseEvent, kind: OverlayKind, id: string) {
      event.stopPropagation();
      if (isLocked()) return;
      // Opens the settings of a selected overlay that is activated with the keyboard, as a double click would.
      if (!isPointerClick(event) && getSelectedOverlayId(editor.getSelection()) === id) {
        return overlays[kind].openSettings(id);
      }
      gestures.letClicksThrough();
      overlays[kind].select(id, isPointerClick(event) ? clientXToSeekTime(getScene(), event.clientX) : null);
      const overlay = findById(getOverlays(editor.getDocument(), kind), id);
      clickSeek(event, overlay && videoRangeToBox(getScene().scale, overlay));
    },

    openOverlaySettings(kind: OverlayKind, id: string) {
      gestures.letClicksThrough();
      overlays[kind].openSettings(id);
    },

    pressCard(event: MouseEvent, id: string) {
      if (!consumePress(event)) return;
      cards.select(id);
      gestures.begin({ kind: 'card-press', id, pressedAt: pointOf(event) }, pointOf(event));
    },

    clickCard(event: MouseEvent, id: string) {
      event.stopPropagation();
      if (isLocked()) return;
      cards.select(id);
      clickSeek(event, getBox(id));
    },

    pressCardEdge(event: MouseEvent, id: string, side: Side, startDuration: number) {
      if (!consumePress(event)) return;
      const scene = getScene();
      cards.select(id);
      seekToPointer(scene, aimAtBlock(scene, event.clientX, getBox(id)));
      const pixelsPerSecond = scene.scale.contentWidth / scene.scale.layout.effectiveDuration || 100;
      const gesture = { id, side, startX: event.clientX, startDuration, pixelsPerSecond };
      gestures.begin({ kind: 'card-resize', ...gesture }, pointOf(event));
    },

    pressPlayhead(event: MouseEvent) {
      event.preventDefault();
      // Opens the context menu of the block below, because its event follows the press.
      if (!isDragPress(event)) return gestures.letClicksThrough();
      if (gestures.isSuppressed()) return;
      gestures.begin({ kind: 'scrub', operationId: startEditorPerformanceOperation('scrub') }, pointOf(event));
    },
  };
}

type TimelineInteractions = ReturnType<typeof createTimelineInteractions>;

/** The value never changes, so a block that reads this context renders only when its own props change. */
export const TimelineInteractionsContext = createContext<TimelineInteractions | null>(null);

export const useTimelineInteractions = (): TimelineInteractions => use(TimelineInteractionsContext)!;
