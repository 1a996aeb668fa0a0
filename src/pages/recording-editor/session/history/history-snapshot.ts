import type { RecordingProjectState } from '../../document/recording-project';

/** The pieces that Undo puts back. An imported clip changes the first three, which are media and no edit otherwise. */
export const HISTORY_PIECES = [
  'cursorData',
  'annotationData',
  'duration',
  'settings',
  'cursorSettings',
  'cameraPresetSettings',
  'zoomPresetSettings',
  'activePresetId',
  'zoomPoints',
  'videoSegments',
  'segmentTrimBaselines',
  'fillerBlocks',
  'blurOverlays',
  'imageOverlays',
  'textOverlays',
  'cropRegion',
  'canvasCropRegion',
  'voiceoverSegments',
  'removedVideoAudioSegmentIds',
  'deletedVideoAudioSegmentIds',
  'videoAudioSegmentSettingsById',
  'audioTrackSettings',
  'audioTrackEnabled',
  'hasRecordedAudio',
  'cameraSegments',
  'cameraSettingsById',
  'hiddenCameraSegmentIds',
  'hiddenCursorSegmentIds',
  'segmentPaddingById',
  'transcriptWordEdits',
  'deletedTranscriptMarkers',
] as const satisfies (keyof RecordingProjectState)[];

/** All that a person would miss if it were lost. */
export const WORK_PIECES = [
  ...HISTORY_PIECES,
  'projectName',
  'transcriptData',
  'showSubtitles',
  'activeSubtitlePreset',
] as const satisfies (keyof RecordingProjectState)[];

/** It shares its pieces with the document, so an entry costs only what its edit has replaced. */
export type EditorHistorySnapshot = Pick<RecordingProjectState, (typeof HISTORY_PIECES)[number]>;

export const pickPieces = <Source, Key extends keyof Source>(source: Source, keys: readonly Key[]) =>
  Object.fromEntries(keys.map((key) => [key, source[key]])) as Pick<Source, Key>;

/** Compares by value, but never looks into what the two share. A field without a value counts as absent. */
function isSameValue(one: unknown, other: unknown): boolean {
  if (Object.is(one, other)) return true;
  if (typeof one !== 'object' || typeof other !== 'object' || one === null || other === null) return false;
  if (Array.isArray(one) && Array.isArray(other)) {
    return one.length === other.length && one.every((item, index) => isSameValue(item, other[index]));
  }
  return Object.keys({ ...one, ...other }).every((key) => isSameValue(Reflect.get(one, key), Reflect.get(other, key)));
}

export const haveSamePieces = <Source>(one: Source, other: Source, keys: readonly (keyof Source)[]): boolean =>
  keys.every((key) => isSameValue(one[key], other[key]));
