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
  /** Video time under the pointer at the press. */
  ghostTime: VideoTime;
  /** Whether this was the second press of a double click. */
  isDoublePress: boolean;
}

export type BlockGesture =
  | SegmentTrimGesture
  | (BlockDrag & { kind: 'zoom' })
  | (BlockDrag & { kind: 'voiceover' })
  | (BlockDrag & { kind: 'overlay'; overlayKind: OverlayKind });

/** Whether an end of the block follows the pointer, which it doesn't before the pointer has moved. */
export const isEndPulled = ({ part, original, live }: BlockGesture): boolean => part !== 'move' && live !== original;

/** What the pointer is doing between press and release. The project changes only at the release. */
export type Gesture =
  | BlockGesture
  | { kind: 'segment-move'; id: string; pointer: Point; target: SegmentMoveTarget }
  | { kind: 'card-press'; id: string; pressedAt: Point }
  | { kind: 'card-drag'; id: string; pointer: Point; slot: number | null }
  // Changes the title card's duration at each movement. All other gestures edit the project only at the release.
  | { kind: 'card-resize'; id: string; side: Side; startX: number; startDuration: number; pixelsPerSecond: number }
  | { kind: 'scrub'; operationId: number | null };

/** Edge that was just trimmed. The playhead stays on it while the trim awaits confirmation in the trim panel. */
export interface HeldTrimPlayhead {
  segmentId: string;
  side: Side;
  sourceTime: VideoTime;
}

/** The editor and the last rendered state of the timeline. */
export interface TimelineScene {
  editor: Editor;
  scale: TimelineScale;
  voiceoverClips: readonly VoiceoverClip[];
  /** Element that is as wide as the zoomed rows. */
  content: HTMLElement | null;
}
