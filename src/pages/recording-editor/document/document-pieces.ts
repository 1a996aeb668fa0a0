import { isSameValue } from '#contracts/base/is-same-value';
import { type RecordingProjectState, SEGMENT_MARKS, SEGMENT_SETTINGS } from './recording-project';

/** Fields that edits change. Undo restores them, and the project file contains them. */
const EDITED_PIECES = [
  'videoSegments',
  'segmentTrimBaselines',
  'fillerBlocks',
  'blurOverlays',
  'imageOverlays',
  'textOverlays',
  'zoomPoints',
  'cropRegion',
  'canvasCropRegion',
  'hasRecordedAudio',
  'audioTrackEnabled',
  'audioTrackSettings',
  ...SEGMENT_SETTINGS,
  ...SEGMENT_MARKS,
  'settings',
  'cursorSettings',
  'zoomPresetSettings',
  'cameraSegments',
  'cameraSettingsById',
  'cameraPresetSettings',
  'hiddenCameraSegmentIds',
  'voiceoverSegments',
  'cursorData',
  'annotationData',
  'transcriptWordEdits',
  'deletedTranscriptMarkers',
  'showSubtitles',
  'activeSubtitlePreset',
] as const satisfies (keyof RecordingProjectState)[];

/** Fields in the project file that Undo doesn't restore. */
const LASTING_PIECES = ['transcriptData'] as const satisfies (keyof RecordingProjectState)[];

/** Fields that Undo restores. */
export const HISTORY_PIECES = [
  ...EDITED_PIECES,
  'duration',
  'activePresetId',
] as const satisfies (keyof RecordingProjectState)[];

/** Fields that the project file contains in the same form as the editor, except for URLs. */
export const STORED_PIECES = [...EDITED_PIECES, ...LASTING_PIECES] as const;

/** Fields with work that the user could lose. */
export const WORK_PIECES = [...STORED_PIECES, 'duration', 'projectName'] as const;

/** An undo step. It shares unchanged parts with the document, so it needs memory only for what an edit has replaced. */
export type EditorHistorySnapshot = Pick<RecordingProjectState, (typeof HISTORY_PIECES)[number]>;

export const pickPieces = <Source, Key extends keyof Source>(source: Source, keys: readonly Key[]) =>
  Object.fromEntries(keys.map((key) => [key, source[key]])) as Pick<Source, Key>;

export const haveSamePieces = <Source>(one: Source, other: Source, keys: readonly (keyof Source)[]): boolean =>
  keys.every((key) => isSameValue(one[key], other[key]));
