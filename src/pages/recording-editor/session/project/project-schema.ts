/**
 * Checks a project file before anything of it reaches the editor. A field that the editor can do without may be absent
 * or null, and fields that it doesn't know are kept: a check that is too strict would lock people out of their work.
 */
import * as v from 'valibot';
import { isJsonObject } from '#contracts/base/json';
import type { AnnotationDocument } from '#contracts/capture/annotation-document';
import { TIME_TOLERANCE_SECONDS } from '#render-model/timeline/timeline-time';
import { isCursorData } from '../media/side-files';
import type { ProjectFile } from './project-file';

const text = v.string();
const number = v.pipe(v.number(), v.finite());
const flag = v.boolean();
/** Also the key of what is stored for an item. A record would take this one for its prototype. */
const id = v.pipe(text, v.notValue('__proto__'));

/** The same check for several fields, whose names are separated by spaces. */
const each = (schema: v.GenericSchema, names: string): v.ObjectEntries =>
  Object.fromEntries(names.split(' ').map((name) => [name, schema]));
const optional = (schema: v.GenericSchema, names: string) => each(v.nullish(schema), names);
const record = (...groups: v.ObjectEntries[]) => v.looseObject(Object.assign({}, ...groups) as v.ObjectEntries);
/** The library's own schema for records drops what is called "constructor". */
const byId = (schema: v.GenericSchema) =>
  v.pipe(
    v.custom<object>(isJsonObject),
    v.transform((entries): [string, unknown][] => Object.entries(entries)),
    v.array(v.tuple([id, schema])),
    v.transform((entries): Record<string, unknown> => Object.fromEntries(entries)),
  );
const listOrEmpty = (schema: v.GenericSchema) => v.nullish(v.array(schema), () => []);

const span = { id, ...each(number, 'startTime endTime') };
const rectangle = each(number, 'x y width height');
const crop = v.nullish(record(rectangle), null);
const gradientStops = v.nullish(v.array(record({ color: text, position: number })));
const animated = { ...optional(text, 'animation'), ...optional(record(), 'animationSettings') };
const ids = v.array(text);

/** No recording lasts a week. With lengths beyond that, the editor runs out of memory. */
const LONGEST_SECONDS = 7 * 24 * 60 * 60;

const seconds = v.pipe(number, v.maxValue(LONGEST_SECONDS));

/** The playhead finds no place on a segment that ends before it begins. Rounding may have made one a trifle too short. */
const videoSegment = v.pipe(
  record(
    { id, startTime: seconds, endTime: seconds },
    optional(v.pipe(number, v.minValue(0)), 'speed'),
    optional(number, 'sourceIndex sourceStartTime sourceEndTime sourceTimelineStartTime'),
  ),
  v.check(
    (segment) => Number(segment.endTime) >= Number(segment.startTime) - TIME_TOLERANCE_SECONDS,
    'ends before it begins',
  ),
);
const cameraSegment = record(
  span,
  { videoUrl: text, recordingStartTime: number },
  optional(number, 'originalStartTime originalEndTime'),
);
const cameraSettings = record({ shape: text }, each(number, 'scale padding radius'));
const audioSettings = record(each(number, 'volume endVolume fadeDuration'), optional(number, 'audioDelay'));

const layer = v.union([
  record({ type: v.literal('text'), fontSize: number }, each(text, 'id text color'), animated),
  record({ type: v.literal('image'), id }, each(number, 'width height'), animated, {
    src: v.nullish(text, ''),
    crop: v.nullish(record(rectangle)),
  }),
]);
const card = record(
  { id, layers: v.nullish(v.array(layer)), backgroundGradientStops: gradientStops },
  each(number, 'sequenceIndex duration'),
  optional(number, 'sequenceOrder padding animationDuration textFontSize'),
  optional(text, 'text textColor backgroundColor backgroundSecondaryColor backgroundUploadUrl'),
);

const settings = record({
  video: record(each(number, 'padding borderRadius'), {
    aspectRatio: text,
    stroke: record({ width: number, color: text }),
    shadow: record(optional(text, 'color')),
  }),
  background: record(each(text, 'type color'), optional(text, 'secondaryColor wallpaperId wallpaperUploadUrl'), {
    gradientStops,
    effects: v.nullish(byId(v.nullish(record()))),
  }),
});

const anchor = record(each(number, 'sourceIndex start end'));
const spoken = { ...each(text, 'id text'), ...each(number, 'start end'), anchor };
const transcript = record({ segments: v.array(record(spoken, { words: v.nullish(v.array(record(spoken))) })) });
const deletedParagraph = record(each(text, 'id paragraphId'), {
  wordIds: ids,
  anchors: v.array(anchor),
  recoverySnapshot: v.nullish(
    record(
      { videoSegments: v.array(videoSegment), cameraSegments: listOrEmpty(cameraSegment) },
      { fillerPlacements: listOrEmpty(record({ id, sequenceIndex: number })) },
      each(listOrEmpty(text), 'removedVideoAudioSegmentIds deletedVideoAudioSegmentIds'),
      each(listOrEmpty(text), 'hiddenCursorSegmentIds hiddenCameraSegmentIds'),
    ),
  ),
});

const annotationSchema = record({
  strokes: v.array(record({ color: text, startedAt: number, points: v.array(record(each(number, 'x y timestamp'))) })),
});

export const isAnnotationDocument = (value: unknown): value is AnnotationDocument => v.is(annotationSchema, value);

const projectFileSchema = record({
  projectName: text,
  projectId: v.fallback(text, () => crypto.randomUUID()),
  recordingResolution: v.fallback(v.nullable(v.picklist(['720p', '1080p', '1440p', '4k'])), null),
  displayDimensions: v.fallback(v.nullable(record(each(number, 'width height'))), null),
  ...each(ids, 'videoSourceFilenames voiceoverFilenames'),
  ...each(listOrEmpty(v.nullable(text)), 'audioWaveformFilenames voiceoverWaveformFilenames'),
  ...each(v.nullish(text, null), 'cameraVideoFilename wallpaperFilename cursorDataFilename'),
  ...each(byId(text), 'imageOverlayFilenames fillerImageFilenames transcriptWordEdits'),
  ...each(v.nullish(flag, false), 'hasRecordedAudio audioTrackEnabled showSubtitles'),
  ...each(ids, 'removedVideoAudioSegmentIds hiddenCameraSegmentIds hiddenCursorSegmentIds'),
  ...each(crop, 'cropRegion canvasCropRegion'),
  deletedVideoAudioSegmentIds: listOrEmpty(text),
  videoSegments: v.array(videoSegment),
  segmentTrimBaselines: v.fallback(byId(record(each(number, 'startTime endTime'))), {}),
  fillerBlocks: v.array(card),
  blurOverlays: v.array(record(span, rectangle)),
  imageOverlays: v.array(
    record(span, rectangle, animated, { src: v.nullish(text, ''), crop: v.nullish(record(rectangle)) }),
  ),
  textOverlays: listOrEmpty(record(span, rectangle, { text }, optional(text, 'color backgroundColor'))),
  zoomPoints: v.array(record(span, each(number, 'centerX centerY'))),
  audioTrackSettings: audioSettings,
  videoAudioSegmentSettingsById: byId(audioSettings),
  segmentPaddingById: byId(number),
  settings,
  cursorSettings: v.nullish(record()),
  zoomPresetSettings: record(),
  cameraSegments: v.array(cameraSegment),
  cameraSettingsById: byId(cameraSettings),
  cameraPresetSettings: cameraSettings,
  voiceoverSegments: v.array(record(span, { audioUrl: text }, optional(number, 'sourceOffset'))),
  cursorData: v.nullish(v.custom(isCursorData), null),
  annotationData: v.nullish(annotationSchema, null),
  transcriptData: v.nullish(transcript, null),
  deletedTranscriptMarkers: v.array(deletedParagraph),
  activeSubtitlePreset: record({ color: text }, each(number, 'fontSize maxWordsPerCaption')),
});

/** Gives the file with the defaults of what it lacks, or fails naming the first field that is wrong. */
export function parseProjectFile(value: unknown): ProjectFile {
  const { success, output, issues } = v.safeParse(projectFileSchema, value, { abortEarly: true });
  if (!success) throw new Error(`project.json: ${v.getDotPath(issues[0])}: ${issues[0].message}`);
  return output as unknown as ProjectFile;
}
