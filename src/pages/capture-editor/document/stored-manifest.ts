import * as v from 'valibot';
import type { AnnotationDocument, AnnotationPoint, AnnotationStroke } from '#contracts/capture/annotation-document';
import type { GradientStop } from '#contracts/project/background-settings';
import {
  type AnnotationLayer,
  CAPTURE_CROP_SOURCES,
  CAPTURE_EXPORT_SCALES,
  type CaptureManifest,
  type CaptureTextLayer,
  SHAPE_KINDS,
  type ShapeOverlay,
} from '#contracts/project/capture-manifest';
import type { BlurOverlay, ImageOverlay } from '#contracts/project/overlays';
import type { FrameShadow } from '#contracts/project/project-settings';
import { normalizeFontFamily } from '#render-model/text/text-fonts';
import {
  DEFAULT_CAPTURE_EXPORT_SETTINGS,
  DEFAULT_CAPTURE_GLOBAL_COLOR,
  DEFAULT_CAPTURE_SETTINGS,
  DEFAULT_CAPTURE_TEXT_LAYER,
  DEFAULT_SHAPE_STROKE_WIDTH,
} from './capture-defaults';
import { nextMarkerNumber } from './layers';
import { ALWAYS_SHOWN } from './new-layers';

const UNREADABLE_EDITS =
  "The saved edits of this screenshot are damaged or weren't written by Lumarek, so they can't be opened. Nothing was changed.";

type Check<Value> = v.GenericSchema<unknown, Value>;
/** Schemas for the fields of a record. JSON may contain null for an optional field that isn't set. */
type Checks<Fields> = { [Name in keyof Fields]: Check<Fields[Name] | (undefined extends Fields[Name] ? null : never)> };

/**
 * Creates the schema of a record. Optional fields without a schema pass unchecked, because the code that reads them
 * corrects invalid values. Required fields need a schema, with a default if older versions didn't write them.
 */
const recordOf = <Fields>(checks: Checks<Fields>) =>
  v.looseObject(checks as v.ObjectEntries) as unknown as Check<Fields>;

/** Creates the schema of a record that may lack any field. `missing` replaces the whole record if it is missing. */
const recordWithDefaults = <Fields extends object>(
  defaults: Fields,
  checks: Checks<Partial<Fields>>,
  missing: Partial<Fields> = {},
) =>
  v.exactOptional(
    v.pipe(
      recordOf<Partial<Fields>>(checks),
      v.transform((stored): Fields => ({ ...defaults, ...stored })),
    ),
    missing,
  );

/** Schema of a field that every version has written and whose readers accept any value. */
const anyValue = v.optional(v.any());
const text = v.string();
const optionalText = v.exactOptional(text);
const number = v.pipe(v.number(), v.finite());
const optionalNumber = v.exactOptional(number);
const box = { x: number, y: number, width: number, height: number };
const size = v.nullish(v.object({ width: number, height: number }), null);
const pngSize = v.nullish(
  v.object({
    width: number,
    height: number,
    pixelsPerPoint: optionalNumber,
    isResolutionGuessed: v.exactOptional(v.boolean()),
  }),
  null,
);
const rectangle = v.object(box);
const drawnCrop = v.object({ crop: rectangle, picture: v.object({ shown: rectangle, whole: rectangle }) });
const listOf = <Item>(item: Check<Item>) => v.nullish(v.array(item), []);
/** Creates the schema of an image or blur layer. Restores the infinite end time, which JSON stores as null. */
const untimedLayer = <Fields extends object>(checks: Checks<Fields>) =>
  v.pipe(
    recordOf(checks),
    v.transform((layer) => ({ ...layer, ...ALWAYS_SHOWN })),
  );

const { video, background } = DEFAULT_CAPTURE_SETTINGS;
const settings = v.object({
  video: recordWithDefaults(video, {
    padding: optionalNumber,
    borderRadius: optionalNumber,
    stroke: recordWithDefaults(video.stroke, {}),
    // Adds no default opacity to a stored shadow, because shadows without an opacity are drawn darker than new ones.
    shadow: recordWithDefaults<FrameShadow>({ enabled: false }, {}, video.shadow),
  }),
  background: recordWithDefaults(background, {
    color: optionalText,
    wallpaperUploadUrl: v.nullish(text),
    gradientStops: v.nullish(v.array(recordOf<GradientStop>({ color: text, position: number }))),
  }),
});

const { fontFamily: _, ...textDefaults } = DEFAULT_CAPTURE_TEXT_LAYER;
const textLayer = v.pipe(
  recordOf<Pick<CaptureTextLayer, 'id' | 'text'> & Partial<CaptureTextLayer>>({
    id: text,
    text: v.nullish(text, ''),
    fontFamily: optionalText,
  }),
  v.transform(
    (layer): CaptureTextLayer => ({
      ...textDefaults,
      ...layer,
      ...(layer.fontFamily !== undefined && { fontFamily: normalizeFontFamily(layer.fontFamily) }),
    }),
  ),
);

const stroke = recordOf<AnnotationStroke>({
  id: anyValue,
  color: anyValue,
  startedAt: anyValue,
  completedAt: anyValue,
  points: v.array(recordOf<AnnotationPoint>({ x: number, y: number, timestamp: number })),
});
const strokes = recordOf<AnnotationDocument>({
  version: anyValue,
  coordinateSpace: anyValue,
  strokes: v.array(stroke),
});

type StoredManifest = Omit<CaptureManifest, 'captureTimestamp' | 'cropRegionSource' | 'nextShapeNumber'> &
  Partial<Pick<CaptureManifest, 'captureTimestamp' | 'cropRegionSource'>>;

const storedManifest = recordOf<StoredManifest>({
  pngPath: text,
  pngDimensions: pngSize,
  displayDimensions: size,
  captureTimestamp: v.nullish(number),
  sourceRevision: optionalNumber,
  settings: v.exactOptional(settings, {}),
  imageOverlays: listOf(untimedLayer<Omit<ImageOverlay, keyof typeof ALWAYS_SHOWN>>({ id: text, ...box, src: text })),
  blurOverlays: listOf(untimedLayer<Omit<BlurOverlay, keyof typeof ALWAYS_SHOWN>>({ id: text, ...box })),
  shapeOverlays: listOf(
    recordOf<ShapeOverlay>({
      id: text,
      ...box,
      kind: v.picklist(SHAPE_KINDS),
      color: text,
      fillColor: v.nullish(text, null),
      strokeWidth: v.nullish(number, DEFAULT_SHAPE_STROKE_WIDTH),
    }),
  ),
  textOverlays: listOf(textLayer),
  annotations: listOf(recordOf<AnnotationLayer>({ id: text, data: strokes })),
  exportSettings: recordWithDefaults(DEFAULT_CAPTURE_EXPORT_SETTINGS, {
    scale: v.exactOptional(v.picklist(CAPTURE_EXPORT_SCALES)),
  }),
  globalColor: v.nullish(text, DEFAULT_CAPTURE_GLOBAL_COLOR),
  savedColors: listOf(text),
  cropRegion: v.nullish(rectangle),
  cropRegionSource: v.nullish(v.picklist(CAPTURE_CROP_SOURCES)),
  canvasCropRegion: v.nullish(v.object({ ...box, drawn: v.exactOptional(drawnCrop) })),
});

/** Validates a stored manifest and adds what older versions didn't write. Throws a message for the user. */
export function readStoredManifest(stored: unknown, fallbackTimestamp: number): CaptureManifest {
  const result = v.safeParse(storedManifest, stored);
  if (!result.success) throw new Error(UNREADABLE_EDITS, { cause: v.summarize(result.issues) });
  const manifest = result.output;
  return {
    ...manifest,
    captureTimestamp: manifest.captureTimestamp ?? fallbackTimestamp,
    nextShapeNumber: nextMarkerNumber(manifest.shapeOverlays),
    cropRegionSource: manifest.cropRegionSource ?? (manifest.cropRegion ? 'manual' : null),
  };
}
