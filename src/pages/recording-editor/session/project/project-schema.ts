/**
 * Validates a project file before the editor uses it. Fields that the editor can do without may be missing, and unknown
 * fields are kept. A stricter schema could lock users out of their projects.
 */
import * as v from 'valibot';
import { EXPORT_RESOLUTIONS } from '#contracts/application/preferences';
import type { CropRegion, Size } from '#contracts/base/geometry';
import { isJsonObject } from '#contracts/base/json';
import type { AnnotationDocument } from '#contracts/capture/annotation-document';
import type { CameraSegment, CameraSettings } from '#contracts/capture/camera-bubble';
import type { CursorData } from '#contracts/capture/cursor-data';
import type { AudioSettings, VoiceoverSegment } from '#contracts/project/audio-settings';
import type { BackgroundSettings, GradientStop } from '#contracts/project/background-settings';
import type { CanvasCrop } from '#contracts/project/canvas-crop';
import type { FillerBlock, FillerImageLayer, FillerTextLayer } from '#contracts/project/filler-block';
import type { BlurOverlay, ImageOverlay, TextOverlay } from '#contracts/project/overlays';
import type { FrameSettings, ProjectSettings } from '#contracts/project/project-settings';
import type { SubtitlePreset } from '#contracts/project/subtitles';
import type { TranscriptAnchor, TranscriptResult, TranscriptSegment } from '#contracts/project/transcript';
import type { VideoSegment } from '#contracts/project/video-segment';
import type { ZoomPoint, ZoomPresetSettings } from '#contracts/project/zoom-point';
import { normalizeCursorSettings, type StoredCursorSettings } from '#render-model/cursor/cursor-settings';
import { TIME_TOLERANCE_SECONDS } from '#render-model/timeline/timeline-time';
import { squareOnScreen } from '../../document/camera-edits';
import type {
  DeletedTranscriptMarker,
  ParagraphRecoverySnapshot,
  SegmentTrimBaseline,
} from '../../document/recording-project';
import { isCursorData } from '../media/side-files';
import type { ProjectFileContent } from './project-file';

/**
 * The base of the plain text fields below. It accepts an empty string, so a field that is present
 * but blank passes.
 */
const text = v.string();
/**
 * JSON.parse reads an oversized literal such as 1e999 as Infinity, and v.number() lets that
 * through. The finite check refuses it, so calculations with times and sizes don't start from
 * Infinity.
 */
const number = v.pipe(v.number(), v.finite());
const flag = v.boolean();
/** Id of an item. Other objects use ids as keys, where `__proto__` would replace the prototype. */
const id = v.pipe(text, v.notValue('__proto__'));

/**
 * A schema that takes unknown input and yields Value. The helpers below return this type, so their
 * results carry the contract types instead of types derived from the listed fields.
 */
type Check<Value> = v.GenericSchema<unknown, Value>;
/**
 * Splits a literal at its spaces, one word per recursion: 'x y width' becomes 'x' | 'y' | 'width'.
 * This gives the object that `each` builds typed keys, although the names are split at run time.
 */
type Words<Text> = Text extends `${infer First} ${infer Rest}` ? First | Words<Rest> : Text;

/** Applies one schema to several fields, whose names are separated by spaces. */
const each = <Value, const Names extends string>(schema: Check<Value>, names: Names) =>
  Object.fromEntries(names.split(' ').map((name) => [name, schema])) as Record<Words<Names> & string, Check<Value>>;
/**
 * Accepts a field that is missing, undefined or null, and fills in no default. Code that reads
 * such a field has to cope with null as well as with undefined.
 */
const optional = <const Names extends string>(schema: v.GenericSchema, names: Names) => each(v.nullish(schema), names);
/**
 * Schema for an object. Fields that aren't listed are accepted unchecked, because the code that reads them handles any
 * value.
 */
const record = <Fields>(...groups: { [Name in keyof Fields]?: v.GenericSchema }[]) =>
  v.looseObject(Object.assign({}, ...groups) as v.ObjectEntries) as unknown as Check<Fields>;
/** Schema for an object with ids as keys. The library's own schema for records drops the key "constructor". */
const byId = <Value>(schema: Check<Value>) =>
  v.pipe(
    v.custom<object>(isJsonObject),
    v.transform((entries): [string, unknown][] => Object.entries(entries)),
    v.array(v.tuple([id, schema])),
    v.transform((entries): Record<string, Value> => Object.fromEntries(entries)),
  );
/**
 * The default is a function, so each parse gets an empty list of its own. A shared array would
 * carry a change from one opened project into the next.
 */
const listOrEmpty = <Item>(item: Check<Item>) => v.nullish(v.array(item), (): Item[] => []);

/**
 * Requires finite times but doesn't compare them with each other. Only the video segments add a
 * check of order and length.
 */
const span = { id, ...each(number, 'startTime endTime') };
/**
 * Checks that the four numbers are there and finite. Their range is left open, so a rectangle that
 * reaches beyond 0 to 1 passes here.
 */
const rectangle = each(number, 'x y width height');
const crop = record<CropRegion>(rectangle);
/**
 * `drawn` may be absent, but unlike the nullish fields it may not be null. When it is there, its
 * crop and both crops of its picture have to be complete.
 */
const canvasCrop = record<CanvasCrop>(rectangle, {
  drawn: v.exactOptional(record({ crop, picture: record({ shown: crop, whole: crop }) })),
});
const gradientStops = v.nullish(v.array(record<GradientStop>({ color: text, position: number })));
/**
 * Any string passes as the name of an animation and any object as its settings, so a project with
 * an animation that is unknown here still opens.
 */
const animated = { ...optional(text, 'animation'), ...optional(record(), 'animationSettings') };
const ids = v.array(text);

/** Latest time that a segment may have, one week. Much longer recordings would exhaust the editor's memory. */
const LONGEST_SECONDS = 7 * 24 * 60 * 60;

/**
 * The limit is inclusive: 604,800 s passes, while 1e9 s, more than 31 years, is refused.
 */
const seconds = v.pipe(number, v.maxValue(LONGEST_SECONDS));

/**
 * Schema for a video segment. The playhead can't be placed on a segment that ends before it starts, apart from rounding
 * errors.
 */
const videoSegment = v.pipe(
  record<VideoSegment>(
    { id, startTime: seconds, endTime: seconds },
    optional(v.pipe(number, v.minValue(0)), 'speed'),
    optional(number, 'sourceIndex sourceStartTime sourceEndTime sourceTimelineStartTime'),
  ),
  v.check(({ startTime, endTime }) => endTime >= startTime - TIME_TOLERANCE_SECONDS, 'ends before it begins'),
);
/**
 * Takes its times from `span`, so neither the one-week limit nor the check of order that video
 * segments have applies to it.
 */
const cameraSegment = record<CameraSegment>(
  span,
  { videoUrl: text, recordingStartTime: number },
  optional(number, 'originalStartTime originalEndTime'),
);
/**
 * The transformation runs only after the fields have passed, so it can count on finite numbers.
 * Its result replaces the stored settings, both in the preset and in the settings of single
 * segments.
 */
const cameraSettings = v.pipe(
  record<CameraSettings>({ shape: text }, each(number, 'scale padding radius')),
  v.transform(squareOnScreen),
);
const audioSettings = record<AudioSettings>(
  each(number, 'volume endVolume fadeDuration'),
  optional(number, 'audioDelay'),
);

/**
 * The literal types make the two forms exclude each other. A layer of some third type matches
 * neither, which refuses the whole file rather than dropping that layer.
 */
const layer = v.union([
  record<FillerTextLayer>({ type: v.literal('text'), fontSize: number }, each(text, 'id text color'), animated),
  record<FillerImageLayer>({ type: v.literal('image'), id }, each(number, 'width height'), animated, {
    src: v.nullish(text, ''),
    crop: v.nullish(crop),
  }),
]);
/**
 * A card can't do without its id, its place among the segments and its duration. What it looks
 * like may be missing, and stays missing, as no defaults are filled in here.
 */
const card = record<FillerBlock>(
  { id, layers: v.nullish(v.array(layer)), backgroundGradientStops: gradientStops },
  each(number, 'sequenceIndex duration'),
  optional(number, 'sequenceOrder padding animationDuration textFontSize'),
  optional(text, 'text textColor backgroundColor backgroundSecondaryColor backgroundUploadUrl'),
);

/**
 * v.object drops unlisted keys, unlike `record`, so the result has exactly one of the two forms. A
 * value with all three fields matches the first form and keeps videoTime alone.
 */
const moment = v.union([v.object({ videoTime: number }), v.object({ cardId: text, seconds: number })]);

/**
 * Each entry of `effects` may be null or an object with any fields. The shadow has to be an
 * object, but its color may be missing, while a stroke needs both width and color.
 */
const settings = record<ProjectSettings>({
  video: record<FrameSettings>(each(number, 'padding borderRadius'), {
    aspectRatio: text,
    stroke: record({ width: number, color: text }),
    shadow: record(optional(text, 'color')),
  }),
  background: record<BackgroundSettings>(
    each(text, 'type color'),
    optional(text, 'secondaryColor wallpaperId wallpaperUploadUrl'),
    {
      gradientStops,
      effects: v.nullish(byId(v.nullish(record()))),
    },
  ),
});

const anchor = record<TranscriptAnchor>(each(number, 'sourceIndex start end'));
/**
 * Shared by segments and words: a word has an anchor of its own besides that of the segment it
 * belongs to. Code that moves a transcript to another source therefore has to change both levels.
 */
const spoken = { ...each(text, 'id text'), ...each(number, 'start end'), anchor };
const transcript = record<TranscriptResult>({
  segments: v.array(record<TranscriptSegment>(spoken, { words: v.nullish(v.array(record(spoken))) })),
});
/**
 * Of the snapshot, only the video segments are required. The other lists become empty when
 * missing, so a snapshot that lacks them can still be used.
 */
const deletedParagraph = record<DeletedTranscriptMarker>(each(text, 'id paragraphId'), {
  wordIds: ids,
  anchors: v.array(anchor),
  recoverySnapshot: v.nullish(
    record<ParagraphRecoverySnapshot>(
      { videoSegments: v.array(videoSegment), cameraSegments: listOrEmpty(cameraSegment) },
      { fillerPlacements: listOrEmpty(record({ id, sequenceIndex: number })) },
      each(listOrEmpty(text), 'removedVideoAudioSegmentIds deletedVideoAudioSegmentIds'),
      each(listOrEmpty(text), 'hiddenCursorSegmentIds hiddenCameraSegmentIds'),
      { blurOverlays: listOrEmpty(record<BlurOverlay>(span, rectangle)) },
    ),
  ),
});

/**
 * Returns the deleted paragraphs of a checkpoint, with defaults for fields that the version that wrote it lacked. Invalid
 * ones must not keep the rest of the work from being restored, so they are left out.
 */
export const readDeletedParagraphs = (value: unknown): DeletedTranscriptMarker[] =>
  v.parse(v.fallback(listOrEmpty(deletedParagraph), []), value);

/**
 * Contains neither defaults nor transformations. The type guard below depends on that, because it
 * vouches for the value as it came in, not for a parsed copy.
 */
const annotationSchema = record<AnnotationDocument>({
  strokes: v.array(record({ color: text, startedAt: number, points: v.array(record(each(number, 'x y timestamp'))) })),
});

export const isAnnotationDocument = (value: unknown): value is AnnotationDocument => v.is(annotationSchema, value);

/**
 * Three degrees of strictness are mixed here. A field with v.fallback gets its default even when
 * its value is invalid, so an unknown resolution becomes null. A field with v.nullish gets it only
 * when missing or null, and an invalid value refuses the file. The others are required. Unlisted
 * fields such as `version` pass through unchanged.
 */
const projectFileSchema = v.looseObject({
  projectName: text,
  projectId: v.fallback(text, () => crypto.randomUUID()),
  savedAt: v.fallback(v.nullable(text), null),
  recordingResolution: v.fallback(v.nullable(v.picklist(EXPORT_RESOLUTIONS)), null),
  displayDimensions: v.fallback(v.nullable(record<Size>(each(number, 'width height'))), null),
  ...each(ids, 'videoSourceFilenames voiceoverFilenames'),
  ...each(listOrEmpty(v.nullable(text)), 'audioWaveformFilenames voiceoverWaveformFilenames'),
  ...each(v.nullish(text, null), 'cameraVideoFilename wallpaperFilename cursorDataFilename'),
  ...each(byId(text), 'imageOverlayFilenames fillerImageFilenames transcriptWordEdits'),
  ...each(v.nullish(flag, false), 'hasRecordedAudio audioTrackEnabled showSubtitles'),
  ...each(ids, 'removedVideoAudioSegmentIds hiddenCameraSegmentIds hiddenCursorSegmentIds'),
  cropRegion: v.nullish(crop, null),
  canvasCropRegion: v.nullish(canvasCrop, null),
  deletedVideoAudioSegmentIds: listOrEmpty(text),
  videoSegments: v.array(videoSegment),
  segmentTrimBaselines: v.fallback(byId(record<SegmentTrimBaseline>(each(number, 'startTime endTime'))), {}),
  fillerBlocks: v.array(card),
  blurOverlays: v.array(record<BlurOverlay>(span, rectangle)),
  imageOverlays: v.array(
    record<ImageOverlay>(span, rectangle, animated, { src: v.nullish(text, ''), crop: v.nullish(crop) }),
  ),
  textOverlays: listOrEmpty(record<TextOverlay>(span, rectangle, { text }, optional(text, 'color backgroundColor'))),
  zoomPoints: v.array(record<ZoomPoint>(span, each(number, 'centerX centerY'))),
  audioTrackSettings: audioSettings,
  videoAudioSegmentSettingsById: byId(audioSettings),
  segmentPaddingById: byId(number),
  settings,
  cursorSettings: v.pipe(
    v.nullish(record<StoredCursorSettings>(), {}),
    v.transform((stored) => normalizeCursorSettings(stored)),
  ),
  zoomPresetSettings: record<ZoomPresetSettings>(),
  cameraSegments: v.array(cameraSegment),
  cameraSettingsById: byId(cameraSettings),
  cameraPresetSettings: cameraSettings,
  voiceoverSegments: v.array(
    record<VoiceoverSegment>(span, { audioUrl: text }, optional(number, 'sourceOffset'), optional(moment, 'placedAt')),
  ),
  cursorData: v.nullish(v.custom<CursorData>(isCursorData), null),
  annotationData: v.nullish(annotationSchema, null),
  transcriptData: v.nullish(transcript, null),
  deletedTranscriptMarkers: v.array(deletedParagraph),
  activeSubtitlePreset: record<SubtitlePreset>({ color: text }, each(number, 'fontSize maxWordsPerCaption')),
});

/** Returns the project file with defaults for missing fields. Throws an error that names the first invalid field. */
export function parseProjectFile(value: unknown): ProjectFileContent {
  // Stops at the first problem, which is the one that the message names. A damaged list of
  // thousands of items thus doesn't produce thousands of issues.
  const { success, output, issues } = v.safeParse(projectFileSchema, value, { abortEarly: true });
  // A bad end time in the third segment reads "videoSegments.2.endTime". Objects with ids as keys
  // are checked as lists of pairs, so "segmentPaddingById.0.1" means the value of the first entry.
  if (!success) throw new Error(`project.json: ${v.getDotPath(issues[0])}: ${issues[0].message}`);
  // Returns the parsed copy and not the input, since only the copy has the defaults and the
  // transformed settings.
  return output;
}
