import type { AppPreferences } from '#contracts/application/preferences';
import type { CropTarget } from '#contracts/base/geometry';
import type { Patch } from '#contracts/base/patch';
import type { OutputTime, RecordingTime, VideoTime } from '#contracts/base/time-axes';
import type { CameraSettings } from '#contracts/capture/camera-bubble';
import type { ExportSettings } from '#contracts/export/export-scene';
import type { AudioSettings } from '#contracts/project/audio-settings';
import type { BackgroundSettings } from '#contracts/project/background-settings';
import type { TranscriptProgress } from '#contracts/project/transcript';
import type { ZoomPoint } from '#contracts/project/zoom-point';
import type { AppUiError } from '#page-services/app-ui-error';
import { DEFAULT_APP_PREFERENCES } from '#page-services/preferences/preferences-store';
import type { OutputRange } from '#render-model/timeline/time-maps';
import type { Span } from '#render-model/timeline/timeline-spans';
import type { CopiedTimelineItem, CopiedTitleCard } from '../document/clipboard-items';
import type { OverlayKind } from '../document/overlay-edits';
import { INITIAL_SESSION_VIEW_STATE, type SessionViewState } from '../session/session-state';
import type { Side, TrackType } from '../timeline/timeline-parts';
import type { VideoRange } from '../transcript/text/source-to-timeline';

/** A trim that the inspector shows, but that isn't applied to the document yet. */
export interface PendingSegmentTrim {
  segmentId: string;
  /** Edge of the segment that was dragged. */
  side: Side;
  baselineStartTime: VideoTime;
  baselineEndTime: VideoTime;
  draftStartTime: VideoTime;
  draftEndTime: VideoTime;
}

/** Time under the pointer on the timeline. The preview shows that frame without moving the playhead. */
export interface HoverPreview {
  previewTime: VideoTime;
  isInFillerPeriod: boolean;
  timelinePos: OutputTime;
}

type VoiceoverActivity =
  | { phase: 'idle' }
  | { phase: 'countdown'; count: number }
  /** In the phase "saving", the recording has stopped, but its clip isn't in the project yet. */
  | { phase: 'recording' | 'saving'; clip: Span<OutputTime> & { id: string } };

interface SegmentProperties {
  speed: number | undefined;
  padding: number | undefined;
  cursorHidden: boolean;
}

/**
 * Copied items and settings. Their images and recordings are kept in memory, even if the document no longer uses them.
 */
export interface Clipboards {
  readonly copiedSegmentProperties: SegmentProperties | null;
  readonly copiedAudioProperties: AudioSettings | null;
  readonly copiedCameraProperties: CameraSettings | null;
  readonly copiedZoomProperties: Patch<ZoomPoint> | null;
  readonly copiedTitleCard: CopiedTitleCard | null;
  readonly copiedTimelineItem: CopiedTimelineItem | null;
}

export const EMPTY_CLIPBOARDS: Clipboards = {
  copiedSegmentProperties: null,
  copiedAudioProperties: null,
  copiedCameraProperties: null,
  copiedZoomProperties: null,
  copiedTitleCard: null,
  copiedTimelineItem: null,
};

/** State of the editor's user interface. None of it is saved or undone. */
export interface EditorViewState extends SessionViewState, Clipboards {
  readonly preferences: AppPreferences;
  /** Error that the dialog shows. A new error replaces it. */
  readonly error: AppUiError | null;
  readonly prefersReducedMotion: boolean;
  /** Incremented when the background settings change from outside their panels, which then reset their own state. */
  readonly backgroundStateRevision: number;
  /** Background that the open project was saved with, or null for a new recording. */
  readonly savedBackground: BackgroundSettings | null;

  readonly isCropMode: boolean;
  readonly cropTarget: CropTarget;
  readonly pendingSegmentTrim: PendingSegmentTrim | null;
  /** Range outside all segments in which the playhead may stay while a segment is being trimmed. */
  readonly allowedTrimRange: Span<VideoTime> | null;
  readonly hoverPreview: HoverPreview | null;
  /** Range where "Add Zoom" would insert a zoom, as reported by the timeline. */
  readonly zoomCandidate: Span<RecordingTime> | null;
  /** Distance in seconds by which a click on the timeline may miss its target, as reported by the timeline. */
  readonly clickReachSeconds: OutputTime;
  /** Kind of the selected overlay while its settings are open, otherwise null. */
  readonly editedOverlayKind: OverlayKind | null;
  /** True if a text was just added and its settings are about to open. */
  readonly hasNewText: boolean;

  readonly voiceover: VoiceoverActivity;
  /** Reason why the last voiceover wasn't recorded, or null. */
  readonly voiceoverNotice: string | null;
  readonly sidebarMode: 'timeline' | 'transcript';
  readonly captionSettingsOpen: boolean;
  readonly layersHoverTimeRange: (OutputRange & { trackType: TrackType }) | null;
  /** Null if no transcript is being generated. */
  readonly transcriptProgress: TranscriptProgress | null;
  /** Whether the speech model is on disk. */
  readonly transcriptInstalled: boolean;
  /** Time ranges of the words that are selected in the transcript. */
  readonly transcriptTimeSelections: readonly OutputRange[] | null;
  /** Ranges that a transcript cut is about to remove. */
  readonly transcriptDissolveRanges: readonly VideoRange[] | null;
  readonly transcriptClosingRanges: readonly VideoRange[] | null;

  /** Request to start an export. The export control handles each id only once. */
  readonly exportRequest: { id: number; format: ExportSettings['format'] } | null;
  readonly isExporting: boolean;
}

export const INITIAL_VIEW_STATE: EditorViewState = {
  ...INITIAL_SESSION_VIEW_STATE,
  preferences: DEFAULT_APP_PREFERENCES,
  error: null,
  prefersReducedMotion: false,
  backgroundStateRevision: 0,
  savedBackground: null,
  isCropMode: false,
  cropTarget: 'screenshot',
  pendingSegmentTrim: null,
  allowedTrimRange: null,
  hoverPreview: null,
  zoomCandidate: null,
  clickReachSeconds: 0,
  editedOverlayKind: null,
  hasNewText: false,
  ...EMPTY_CLIPBOARDS,
  voiceover: { phase: 'idle' },
  voiceoverNotice: null,
  sidebarMode: 'timeline',
  captionSettingsOpen: false,
  layersHoverTimeRange: null,
  transcriptProgress: null,
  transcriptInstalled: false,
  transcriptTimeSelections: null,
  transcriptDissolveRanges: null,
  transcriptClosingRanges: null,
  exportRequest: null,
  isExporting: false,
};
