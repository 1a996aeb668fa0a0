import { isSameValue } from '#contracts/base/is-same-value';
import { type RecordingProjectState, SEGMENT_MARKS, SEGMENT_SETTINGS } from './recording-project';

/** Every edit changes some of these: Undo puts them back, and the project's file holds them. */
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

/** Undo leaves it as it is. */
const LASTING_PIECES = ['transcriptData'] as const satisfies (keyof RecordingProjectState)[];

/** What Undo puts back. */
export const HISTORY_PIECES = [
  ...EDITED_PIECES,
  'duration',
  'activePresetId',
] as const satisfies (keyof RecordingProjectState)[];

/** What the project's file holds as the editor does, but for the addresses in it. */
export const STORED_PIECES = [...EDITED_PIECES, ...LASTING_PIECES] as const;

/** All that a person would miss if it were lost. The preset's name isn't: a project holds the look itself. */
export const WORK_PIECES = [...STORED_PIECES, 'duration', 'projectName'] as const;

/** It shares its pieces with the document, so an entry costs only what its edit has replaced. */
export type EditorHistorySnapshot = Pick<RecordingProjectState, (typeof HISTORY_PIECES)[number]>;

export const pickPieces = <Source, Key extends keyof Source>(source: Source, keys: readonly Key[]) =>
  Object.fromEntries(keys.map((key) => [key, source[key]])) as Pick<Source, Key>;

export const haveSamePieces = <Source>(one: Source, other: Source, keys: readonly (keyof Source)[]): boolean =>
  keys.every((key) => isSameValue(one[key], other[key]));
