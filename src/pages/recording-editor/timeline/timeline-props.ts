import type { OutputTime, RecordingTime, VideoTime } from '#contracts/base/time-axes';
import type { CameraSegment } from '#contracts/capture/camera-bubble';
import type { VoiceoverSegment } from '#contracts/project/audio-settings';
import type { FillerBlock } from '#contracts/project/filler-block';
import type { SubtitleCaption } from '#contracts/project/subtitles';
import type { VideoSegment } from '#contracts/project/video-segment';
import type { ZoomPoint } from '#contracts/project/zoom-point';
import type { Span } from '#render-model/timeline/timeline-spans';
import type { WaveformState } from './waveform/waveform-artifact';

export type Side = 'start' | 'end';
export type OverlayKind = 'blur' | 'image' | 'text';
export type TrackType = 'video' | 'zoom' | 'audio' | 'camera';

export interface TimelineRange {
  timelineStart: number;
  timelineEnd: number;
}

/** A trim that waits in the trim panel to be applied. */
export interface PendingSegmentTrim {
  segmentId: string;
  side: Side;
  draftStartTime: VideoTime;
  draftEndTime: VideoTime;
  baselineStartTime: VideoTime;
  baselineEndTime: VideoTime;
}

export interface TimelineSeekOptions {
  timelineTime?: OutputTime;
  /** Lets the playhead into the trimmed-away part of a segment. */
  allowSegmentTrimRange?: Span<VideoTime>;
  autoplay?: boolean;
}

export interface TimelineOverlay extends Span<VideoTime> {
  id: string;
}

export interface OverlayBinding {
  overlays: readonly TimelineOverlay[];
  selectedId: string | null;
  isEditing: boolean;
  onSelect: (id: string | null) => void;
  onOpenSettings: (id: string) => void;
  onAddAtPlayhead: () => void;
  onUpdate: (id: string, range: Span<VideoTime>) => void;
}

export interface InputDevice {
  deviceId: string;
  label: string;
}

type ById<Value> = Readonly<Record<string, Value>>;

/** The project, as far as the timeline shows it. */
interface TimelineContent {
  /** Of the video time axis: no seek goes beyond it. */
  duration: number;
  effectiveDuration: number;
  zoomDuration: number;
  videoToTimelineTime: (time: VideoTime) => OutputTime;
  timelineToSourceTime: (time: OutputTime) => VideoTime;

  videoSegments: readonly VideoSegment[];
  /** The untrimmed range of each segment. */
  segmentTrimBaselines: ById<Span<VideoTime>>;
  /** "left id::right id" of the neighbours that can be joined. */
  connectableSegmentPairKeys: Pick<ReadonlySet<string>, 'has'>;
  fillerBlocks: readonly FillerBlock[];
  blurOverlay: OverlayBinding;
  imageOverlay: OverlayBinding;
  textOverlay: OverlayBinding;
  zoomPoints: readonly ZoomPoint[];
  suggestedZooms: readonly Span<RecordingTime>[];
  canGenerateZooms: boolean;

  hasAudioTrack: boolean;
  audioTrackMode: 'video' | 'voiceover';
  mutedVideoAudioSegmentIds: readonly string[];
  deletedVideoAudioSegmentIds: readonly string[];
  /** One for each source. */
  audioWaveformStates: readonly WaveformState[];
  voiceoverSegments: readonly VoiceoverSegment[];
  voiceoverWaveformStates: ById<WaveformState>;
  subtitleCaptions: readonly SubtitleCaption[];

  cameraSegments: readonly CameraSegment[];
  hiddenCameraSegmentIds: readonly string[];
}

/** What the rest of the editor is doing. */
interface TimelineEditorState {
  selectedZoomId: string | null;
  selectedSegmentId: string | null;
  selectedFillerBlockId: string | null;
  selectedAudioSegmentId: string | null;
  selectedCameraSegmentId: string | null;
  pendingSegmentTrim: PendingSegmentTrim | null;
  autoplayAfterSeeking: boolean;
  isImportingProjectClip: boolean;

  availableMicrophones: readonly InputDevice[];
  availableCameras: readonly InputDevice[];
  selectedMicrophoneId: string | null;
  selectedVoiceoverCameraId: string | null;
  isLoadingMicrophones: boolean;

  /** In output time, like the hovered layer. */
  transcriptTimeSelections: readonly TimelineRange[] | null;
  /** In video time, like the closing ranges. */
  transcriptDissolveRanges: readonly TimelineRange[] | null;
  transcriptClosingRanges: readonly TimelineRange[] | null;
  layersHoverTimeRange: (TimelineRange & { trackType: TrackType }) | null;
}

/** What a block's context menu offers for every kind of block. */
export interface BlockMenuActions {
  hasCopiedProperties: boolean;
  hasChanges: (id: string) => boolean;
  onDelete: (id: string) => void;
  onCopyProperties: (id: string) => void;
  onPasteProperties: (id: string) => void;
  onResetProperties: (id: string) => void;
}

export type BlockKind = 'segment' | 'audio' | 'camera' | 'zoom';

interface TimelineCallbacks {
  /** The function that it gives ends a gesture. What the gesture has changed is kept as one step, or taken back. */
  onBeginDrag: () => (isKept: boolean) => void;
  onSeek: (time: VideoTime, options?: TimelineSeekOptions) => void;
  onSeekOverlay: (time: VideoTime, options?: { autoplay?: boolean }) => void;
  onHoverTimelineTime: (time: OutputTime) => void;
  onHoverTimelineLeave: () => void;
  onPlayPause: () => void;
  onSkipBack: () => void;
  onSkipForward: () => void;
  onToggleCrop: () => void;

  /** Selecting one thing deselects every other; null deselects. */
  onSelectZoom: (id: string | null) => void;
  onSelectSegment: (id: string | null) => void;
  onSelectFillerBlock: (id: string | null) => void;
  onSelectAudioSegment: (id: string | null) => void;
  onSelectCameraSegment: (id: string | null) => void;

  onUpdateSegment: (id: string, patch: Partial<Span<VideoTime>>) => void;
  onRequestSegmentTrim: (trim: PendingSegmentTrim) => void;
  onResetSegmentTrim: (id: string) => void;
  onMoveSegment: (id: string, toIndex: number, beforeFillerId?: string, afterFillerId?: string) => void;
  onCutVideo: () => void;
  onSplitSegmentAtTime: (time: VideoTime) => void;
  onConnectSegments: (leftId: string, rightId: string) => void;
  /** Absent while no clip can be imported. */
  onImportProjectAsClip: (() => void) | undefined;

  onAddFillerBlock: (slot: number) => void;
  onAddTextBlockAtPlayhead: () => void;
  onMoveFillerBlock: (id: string, slot: number) => void;
  onUpdateFillerBlock: (id: string, patch: { duration: number }) => void;

  onAddZoom: (range: Span<RecordingTime>) => void;
  onAddZoomCandidateChange: (range: Span<RecordingTime> | null) => void;
  onGenerateZooms: () => void;
  onUpdateZoom: (id: string, range: Span<RecordingTime>) => void;

  onToggleMuteAudioSegment: (id: string) => void;
  onStartVoiceoverRecording: (time: OutputTime) => void;
  /** Trims are reported as moves too. */
  onMoveVoiceoverSegment: (id: string, range: Span<OutputTime>) => void;
  onRequestMicrophones: () => void;
  onSelectMicrophone: (deviceId: string) => void;
  onSelectVoiceoverCamera: (deviceId: string | null) => void;
  onToggleHideCameraSegment: (id: string) => void;

  blockMenus: Record<BlockKind, BlockMenuActions>;
}

export interface TimelineProps extends TimelineContent, TimelineEditorState, TimelineCallbacks {}

/** What changes up to 30 times a second during playback. */
export interface TimelineTimes {
  timelineTime: OutputTime;
  sourceCurrentTime: VideoTime;
  isPlaying: boolean;
  activeVoiceoverRecording: Span<OutputTime> | null;
}

export type EditorTimelineProps = TimelineProps & TimelineTimes;

export const OVERLAY_KINDS: readonly OverlayKind[] = ['blur', 'image', 'text'];
