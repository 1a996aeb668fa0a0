import type { Point } from '#contracts/base/geometry';
import type { VideoTime } from '#contracts/base/time-axes';
import type { Span } from '#render-model/timeline/timeline-spans';
import type { OverlayKind } from '../../document/overlay-edits';
import type { Editor } from '../../editor/editor';
import type { SegmentMoveTarget } from '../geometry/drop-targets';
import type { TimelineScale } from '../geometry/timeline-scale';
import type { VoiceoverClip } from '../geometry/voiceover-placement';
import type { Side } from '../timeline-parts';
import type { RangeDrag } from './drag-ranges';

interface BlockDrag extends RangeDrag {
  startX: number;
  live: Span;
}

export interface SegmentTrimGesture extends BlockDrag {
  kind: 'segment-trim';
  part: Side;
  /** The video time under the pointer at the press. */
  ghostTime: VideoTime;
  /** The press was the second of a double click. */
  isDoublePress: boolean;
}

export type BlockGesture =
  | SegmentTrimGesture
  | (BlockDrag & { kind: 'zoom' })
  | (BlockDrag & { kind: 'voiceover' })
  | (BlockDrag & { kind: 'overlay'; overlayKind: OverlayKind });

/** What the pointer is doing between a press and its release. The project doesn't change until the release. */
export type Gesture =
  | BlockGesture
  | { kind: 'segment-move'; id: string; pointer: Point; target: SegmentMoveTarget }
  | { kind: 'card-press'; id: string; pressedAt: Point }
  | { kind: 'card-drag'; id: string; pointer: Point; slot: number | null }
  // The one exception: the card's length is written on every move.
  | { kind: 'card-resize'; id: string; side: Side; startX: number; startDuration: number; pixelsPerSecond: number }
  | { kind: 'scrub'; operationId: number | null };

/** Keeps the playhead on the edge that was just trimmed, while that trim waits in the trim panel. */
export interface HeldTrimPlayhead {
  segmentId: string;
  side: Side;
  sourceTime: VideoTime;
}

/** The editor, and the timeline as it was last rendered. */
export interface TimelineScene {
  editor: Editor;
  scale: TimelineScale;
  voiceoverClips: readonly VoiceoverClip[];
  /** The element that spans the rows' whole zoomed width. */
  content: HTMLElement | null;
}
