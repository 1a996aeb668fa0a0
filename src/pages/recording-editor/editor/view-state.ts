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

/** A trim that the inspector shows and that is not yet applied. */
export interface PendingSegmentTrim {
  segmentId: string;
  /** The edge that was dragged. */
  side: Side;
  baselineStartTime: VideoTime;
  baselineEndTime: VideoTime;
  draftStartTime: VideoTime;
  draftEndTime: VideoTime;
}

/** The moment under the pointer on the timeline, which the preview shows without moving the playhead. */
export interface HoverPreview {
  previewTime: VideoTime;
  isInFillerPeriod: boolean;
  timelinePos: OutputTime;
}

type VoiceoverActivity =
  | { phase: 'idle' }
  | { phase: 'countdown'; count: number }
  /** While "saving", the recording has stopped and its clip is not yet in the project. */
  | { phase: 'recording' | 'saving'; clip: Span<OutputTime> & { id: string } };

interface SegmentProperties {
  speed: number | undefined;
  padding: number | undefined;
  cursorHidden: boolean;
}

/** What can be pasted. Pictures and recordings in it are kept for that, though the document may no longer have them. */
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

/** What the editor shows beside the project. None of it is saved or undone. */
export interface EditorViewState extends SessionViewState, Clipboards {
  readonly preferences: AppPreferences;
  /** The one failure that the dialog tells; a new one replaces it. */
  readonly error: AppUiError | null;
  readonly prefersReducedMotion: boolean;
  /** Grows whenever the settings are replaced from outside their panels, which then start afresh. */
  readonly backgroundStateRevision: number;
  /** The background that the open project was saved with; null for a new recording. */
  readonly savedBackground: BackgroundSettings | null;

  readonly isCropMode: boolean;
  readonly cropTarget: CropTarget;
  readonly pendingSegmentTrim: PendingSegmentTrim | null;
  /** Where the playhead may rest outside every segment while one is being trimmed. */
  readonly allowedTrimRange: Span<VideoTime> | null;
  readonly hoverPreview: HoverPreview | null;
  /** Where "Add Zoom" would put a zoom, as the timeline last reported. */
  readonly zoomCandidate: Span<RecordingTime> | null;
  /** By how much a click on the timeline can miss its aim, as that last reported. */
  readonly clickReachSeconds: OutputTime;
  /** The kind of the selected overlay while its settings are open. */
  readonly editedOverlayKind: OverlayKind | null;
  /** A text was just added, and its settings are about to show. */
  readonly hasNewText: boolean;

  readonly voiceover: VoiceoverActivity;
  /** Why the last voiceover was not recorded. */
  readonly voiceoverNotice: string | null;
  readonly sidebarMode: 'timeline' | 'transcript';
  readonly captionSettingsOpen: boolean;
  readonly layersHoverTimeRange: (OutputRange & { trackType: TrackType }) | null;
  /** Null exactly while no transcript is being generated. */
  readonly transcriptProgress: TranscriptProgress | null;
  /** Whether the speech model is on disk. */
  readonly transcriptInstalled: boolean;
  /** The words that are selected in the transcript. */
  readonly transcriptTimeSelections: readonly OutputRange[] | null;
  /** What a transcript cut is about to remove, and the gaps that close after it. */
  readonly transcriptDissolveRanges: readonly VideoRange[] | null;
  readonly transcriptClosingRanges: readonly VideoRange[] | null;

  /** The export control starts an export for each id that it has not seen. */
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
