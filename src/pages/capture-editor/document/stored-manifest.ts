import * as v from 'valibot';
import type { CaptureManifest } from '#contracts/project/capture-manifest';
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

const number = v.pipe(v.number(), v.finite());
const point = { x: number, y: number };
const box = { ...point, width: number, height: number };
const size = v.object({ width: number, height: number });
const crop = v.nullish(v.object(box));
const listOf = <Item extends v.GenericSchema>(item: Item) => v.nullish(v.array(item), []);
const recordOf = <Entries extends v.ObjectEntries>(entries: Entries) => v.exactOptional(v.looseObject(entries));
const optionalNumber = v.exactOptional(number);
const optionalText = v.exactOptional(v.string());

/** What the editor can't do without. Fields that every reader normalises for itself pass as they are. */
const storedManifest = v.looseObject({
  pngPath: v.string(),
  pngDimensions: v.nullish(size, null),
  displayDimensions: v.nullish(size, null),
  captureTimestamp: v.nullish(number),
  sourceRevision: optionalNumber,
  settings: recordOf({
    video: recordOf({
      padding: optionalNumber,
      borderRadius: optionalNumber,
      stroke: recordOf({}),
      shadow: recordOf({}),
    }),
    background: recordOf({
      color: optionalText,
      wallpaperUploadUrl: v.nullish(v.string()),
      gradientStops: v.nullish(v.array(v.looseObject({ color: v.string(), position: number }))),
    }),
  }),
  imageOverlays: listOf(v.looseObject({ id: v.string(), ...box, src: v.string() })),
  blurOverlays: listOf(v.looseObject({ id: v.string(), ...box })),
  shapeOverlays: listOf(
    v.looseObject({
      id: v.string(),
      ...box,
      kind: v.picklist(['rectangle', 'circle', 'line', 'arrow', 'numbered']),
      color: v.string(),
      fillColor: v.nullish(v.string(), null),
      strokeWidth: v.nullish(number, DEFAULT_SHAPE_STROKE_WIDTH),
    }),
  ),
  textOverlays: listOf(v.looseObject({ id: v.string(), text: v.nullish(v.string(), ''), fontFamily: optionalText })),
  annotations: listOf(
    v.looseObject({
      id: v.string(),
      data: v.looseObject({
        strokes: v.array(v.looseObject({ points: v.array(v.looseObject({ ...point, timestamp: number })) })),
      }),
    }),
  ),
  exportSettings: recordOf({ scale: v.exactOptional(v.picklist([1, 2, 3])) }),
  globalColor: v.nullish(v.string(), DEFAULT_CAPTURE_GLOBAL_COLOR),
  savedColors: listOf(v.string()),
  cropRegion: crop,
  cropRegionSource: v.nullish(v.picklist(['manual', 'balance'])),
  canvasCropRegion: crop,
});

/** Checks a manifest from a file and fills in what older versions didn't write. Throws a message for the user. */
export function readStoredManifest(stored: unknown, fallbackTimestamp: number): CaptureManifest {
  const result = v.safeParse(storedManifest, stored);
  if (!result.success) throw new Error(UNREADABLE_EDITS, { cause: v.summarize(result.issues) });
  const { settings, ...manifest } = result.output;
  const { video, background } = DEFAULT_CAPTURE_SETTINGS;
  const { fontFamily: _, ...textDefaults } = DEFAULT_CAPTURE_TEXT_LAYER;
  return {
    ...manifest,
    captureTimestamp: manifest.captureTimestamp ?? fallbackTimestamp,
    settings: {
      video: {
        ...video,
        ...settings?.video,
        stroke: { ...video.stroke, ...settings?.video?.stroke },
        // A stored shadow without an opacity is darker than a new one.
        shadow: settings?.video?.shadow ? { enabled: false, ...settings.video.shadow } : video.shadow,
      },
      background: { ...background, ...settings?.background },
    },
    // JSON writes the endless time of these layers as null.
    imageOverlays: manifest.imageOverlays.map((image) => ({ ...image, ...ALWAYS_SHOWN })),
    blurOverlays: manifest.blurOverlays.map((blur) => ({ ...blur, ...ALWAYS_SHOWN })),
    textOverlays: manifest.textOverlays.map((text) => ({
      ...textDefaults,
      ...text,
      ...(text.fontFamily !== undefined && { fontFamily: normalizeFontFamily(text.fontFamily) }),
    })),
    nextShapeNumber: nextMarkerNumber(manifest.shapeOverlays),
    exportSettings: { ...DEFAULT_CAPTURE_EXPORT_SETTINGS, ...manifest.exportSettings },
    cropRegionSource: manifest.cropRegionSource ?? (manifest.cropRegion ? 'manual' : null),
  } as unknown as CaptureManifest;
}
