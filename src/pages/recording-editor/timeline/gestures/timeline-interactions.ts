import { createContext, type MouseEvent, use } from 'react';
import type { Point } from '#contracts/base/geometry';
import type { VideoTime } from '#contracts/base/time-axes';
import { startEditorPerformanceOperation } from '#page-services/diagnostics/editor-performance';
import type { Span } from '#render-model/timeline/timeline-spans';
import { isOnCard } from '../geometry/timeline-layout';
import { timelineTimeToVideoTime } from '../geometry/timeline-scale';
import type { BlockKind, OverlayKind, Side, TrackType } from '../timeline-props';
import type { DragPart } from './drag-ranges';
import type { TimelineScene } from './gesture';
import type { GestureController } from './gesture-controller';
import { clientXToSeekTime, clientXToTimelineTime, seekToPointer } from './pointer-times';

/** A block's context menu, at the point of the window where it was asked for. */
export interface BlockMenuRequest extends Point {
  kind: BlockKind;
  id: string;
  /** The video time under the pointer. */
  time: VideoTime | null;
}

const pointOf = ({ clientX, clientY }: MouseEvent): Point => ({ x: clientX, y: clientY });

/** On a Mac, a press with Control asks for the context menu. */
export const isDragPress = ({ button, ctrlKey }: MouseEvent) => button === 0 && !ctrlKey;

/** A click made with the keyboard has no place. */
const isPointerClick = (event: MouseEvent) => event.detail > 0;

/** What presses and clicks on the timeline's parts do. Each function always acts on the newest render. */
export function createTimelineInteractions(
  getScene: () => TimelineScene,
  gestures: GestureController,
  openMenu: (request: BlockMenuRequest) => void,
) {
  const getProps = () => getScene().props;

  /** While a trim is pending, only its segment responds. */
  const isLocked = (segmentId?: string) => {
    const pending = getProps().pendingSegmentTrim;
    return pending !== null && pending.segmentId !== segmentId;
  };

  function takePress(event: MouseEvent, segmentId?: string): boolean {
    if (!isDragPress(event) || isLocked(segmentId)) return false;
    event.stopPropagation();
    return true;
  }

  function select(kind: BlockKind, id: string) {
    const { onSelectSegment, onSelectAudioSegment, onSelectCameraSegment, onSelectZoom } = getProps();
    ({ segment: onSelectSegment, audio: onSelectAudioSegment, camera: onSelectCameraSegment, zoom: onSelectZoom })[
      kind
    ](id);
  }

  function clickSeek(event: MouseEvent) {
    if (!isPointerClick(event)) return;
    gestures.releaseHeldTrim();
    seekToPointer(getScene(), event.clientX, { autoplay: getProps().autoplayAfterSeeking });
  }

  /** Clearing any selection also clears that of title cards and overlays. */
  function deselect() {
    const props = getProps();
    props.onSelectZoom(null);
    props.onSelectAudioSegment(null);
    if (!props.pendingSegmentTrim) props.onSelectSegment(null);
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

    /** Between and around the rows. */
    clickBackground() {
      if (!isLocked()) deselect();
    },

    clickRow(event: MouseEvent, track: TrackType) {
      event.stopPropagation();
      if (isLocked()) return;
      const scene = getScene();
      deselect();
      if (track === 'camera') scene.props.onSelectCameraSegment(null);
      const time = clientXToTimelineTime(scene, event.clientX);
      if (time === null) return;
      // A place on a title card has no video time of its own.
      if (track !== 'zoom' || isOnCard(scene.scale.layout, time)) return clickSeek(event);
      scene.props.onSeekOverlay(timelineTimeToVideoTime(scene.props, time), {
        autoplay: scene.props.autoplayAfterSeeking,
      });
    },

    clickBlock(event: MouseEvent, kind: BlockKind, id: string) {
      event.stopPropagation();
      if (isLocked(kind === 'segment' ? id : undefined)) return;
      select(kind, id);
      if (kind === 'segment') clickSeek(event);
    },

    openBlockMenu(event: MouseEvent, kind: BlockKind, id: string) {
      event.preventDefault();
      event.stopPropagation();
      if (isLocked(kind === 'segment' ? id : undefined) || gestures.getState().gesture) return;
      select(kind, id);
      openMenu({ kind, id, ...pointOf(event), time: clientXToSeekTime(getScene(), event.clientX) });
    },

    holdSegment(id: string, pointer: Point) {
      const placed = getScene().scale.layout.segmentsById.get(id);
      if (!placed || isLocked(id)) return;
      select('segment', id);
      gestures.begin({ kind: 'segment-move', id, pointer, target: { toIndex: placed.index } }, pointer);
    },

    pressSegmentEdge(event: MouseEvent, id: string, part: Side) {
      const scene = getScene();
      const placed = scene.scale.layout.segmentsById.get(id);
      if (!placed || !takePress(event, id)) return;
      select('segment', id);
      const ghostTime = seekToPointer(scene, event.clientX) ?? scene.props.sourceCurrentTime;
      const drag = dragOf(event, id, scene.scale.trim ?? placed.segment);
      gestures.begin(
        { kind: 'segment-trim', ...drag, part, ghostTime, isDoublePress: event.detail === 2 },
        pointOf(event),
      );
    },

    pressZoom(event: MouseEvent, id: string, part: DragPart) {
      const zoom = getProps().zoomPoints.find((point) => point.id === id);
      if (!zoom || !takePress(event)) return;
      select('zoom', id);
      gestures.begin({ kind: 'zoom', ...dragOf(event, id, zoom), part }, pointOf(event));
    },

    pressVoiceover(event: MouseEvent, id: string, part: DragPart) {
      const clip = getProps().voiceoverSegments.find((segment) => segment.id === id);
      if (!clip || !takePress(event)) return;
      select('audio', id);
      gestures.begin({ kind: 'voiceover', ...dragOf(event, id, clip), part }, pointOf(event));
    },

    pressOverlay(event: MouseEvent, overlayKind: OverlayKind, id: string, part: DragPart) {
      const binding = getProps()[`${overlayKind}Overlay`];
      const overlay = binding.overlays.find((item) => item.id === id);
      if (!overlay || !takePress(event)) return;
      if (part === 'move') gestures.passThrough();
      binding.onSelect(id);
      gestures.begin({ kind: 'overlay', overlayKind, ...dragOf(event, id, overlay), part }, pointOf(event));
    },

    clickOverlay(event: MouseEvent, kind: OverlayKind, id: string) {
      event.stopPropagation();
      if (isLocked()) return;
      const binding = getProps()[`${kind}Overlay`];
      // The keyboard has no double click: activating the selected overlay stands for it.
      if (!isPointerClick(event) && binding.selectedId === id) return binding.onOpenSettings(id);
      gestures.passThrough();
      binding.onSelect(id);
      clickSeek(event);
    },

    openOverlaySettings(kind: OverlayKind, id: string) {
      gestures.passThrough();
      getProps()[`${kind}Overlay`].onOpenSettings(id);
    },

    pressCard(event: MouseEvent, id: string) {
      if (!takePress(event)) return;
      getProps().onSelectFillerBlock(id);
      gestures.begin({ kind: 'card-press', id, pressedAt: pointOf(event) }, pointOf(event));
    },

    clickCard(event: MouseEvent, id: string) {
      event.stopPropagation();
      if (isLocked()) return;
      getProps().onSelectFillerBlock(id);
      clickSeek(event);
    },

    pressCardEdge(event: MouseEvent, id: string, side: Side, startDuration: number) {
      if (!takePress(event)) return;
      const scene = getScene();
      scene.props.onSelectFillerBlock(id);
      seekToPointer(scene, event.clientX);
      const pixelsPerSecond = scene.scale.contentWidth / scene.props.effectiveDuration || 100;
      const gesture = { id, side, startX: event.clientX, startDuration, pixelsPerSecond };
      gestures.begin({ kind: 'card-resize', ...gesture }, pointOf(event));
    },

    pressPlayhead(event: MouseEvent) {
      if (event.button !== 0) return;
      event.preventDefault();
      if (gestures.isSuppressed() || gestures.getState().isPassThrough) return;
      gestures.begin({ kind: 'scrub', operationId: startEditorPerformanceOperation('scrub') }, pointOf(event));
    },
  };
}

export type TimelineInteractions = ReturnType<typeof createTimelineInteractions>;

/** Its value never changes, so a block that uses it renders only when its own inputs do. */
export const TimelineInteractionsContext = createContext<TimelineInteractions | null>(null);

export const useTimelineInteractions = (): TimelineInteractions => use(TimelineInteractionsContext)!;
