/*
 * Holds the starting values of a capture document and checks values that may not fit it. The
 * settings, export options, text layer and brush are plain constants, and the area-screenshot
 * settings are derived from the general ones by spreading. The two normalizers take an unknown
 * value and return it if it is valid, else a fallback.
 */
import { isOneOf } from '#contracts/base/is-one-of';
import type { AnnotationBrush } from '#contracts/capture/annotation-document';
import { UNTOUCHED_BACKGROUND } from '#contracts/project/background-settings';
import {
  CAPTURE_EXPORT_FORMATS,
  type CaptureExportFormat,
  type CaptureExportSettings,
  type CaptureTextLayer,
} from '#contracts/project/capture-manifest';
import type { ProjectSettings } from '#contracts/project/project-settings';
import { DEFAULT_SHADOW_SIZE } from '#render-model/frame/shadow-geometry';
import { DEFAULT_ANNOTATION_BRUSH } from '#render-model/overlays/annotation-render';
import { DEFAULT_CAPTURE_FRAME_PADDING_PX } from '#render-model/screenshot/capture-framing';

/**
 * The effects are off but already carry sizes and colours. The area settings below share nested
 * objects such as `shadow` with this one, so changing one in place would change both.
 */
export const DEFAULT_CAPTURE_SETTINGS: ProjectSettings = {
  video: {
    aspectRatio: 'fit',
    exportFps: 30,
    padding: DEFAULT_CAPTURE_FRAME_PADDING_PX,
    borderRadius: 24,
    customCanvasWidth: 1280,
    customCanvasHeight: 720,
    verticalAlignment: 'middle',
    horizontalAlignment: 'center',
    videoScale: 100,
    balance: { enabled: false },
    inset: { enabled: false, width: 12 },
    stroke: { enabled: false, width: 2, color: '#000000', opacity: 100, position: 'outside' },
    shadow: { enabled: false, color: '#000000', opacity: 32, size: DEFAULT_SHADOW_SIZE },
  },
  background: UNTOUCHED_BACKGROUND,
};

/** Settings of an area screenshot that was opened from its preview card. It starts without a frame. */
export const AREA_CAPTURE_EDIT_SETTINGS: ProjectSettings = {
  video: { ...DEFAULT_CAPTURE_SETTINGS.video, padding: 0, borderRadius: 0 },
  background: { ...DEFAULT_CAPTURE_SETTINGS.background, color: '#080808', secondaryColor: '#080808' },
};

/**
 * With scale 1 the output keeps the picture's own pixel density. With scale 2 and 2 pixels per
 * point, `resolutionOfOutput` gives 4.
 */
export const DEFAULT_CAPTURE_EXPORT_SETTINGS: CaptureExportSettings = {
  format: 'png',
  scale: 1,
  includeBackground: true,
  includeOverlays: true,
};

export const DEFAULT_CAPTURE_GLOBAL_COLOR = '#FF0000';
/**
 * The reducer's `addSavedColor` treats these as known, in upper or lower case, and does not save
 * them again.
 */
export const CAPTURE_SWATCH_COLORS: readonly string[] = [
  '#FF0000',
  '#0090FF',
  '#37FF00',
  '#FFDD00',
  '#FFFFFF',
  '#242424',
];

/**
 * Has no `id`, so a layer made from it must add one. `satisfies` checks the other fields, while
 * `as const` keeps their literal types.
 */
export const DEFAULT_CAPTURE_TEXT_LAYER = {
  text: 'Type your text',
  verticalAlignment: 'middle',
  horizontalAlignment: 'center',
  textAlign: 'center',
  color: '#FFFFFF',
  opacity: 100,
  fontFamily: 'Inter',
  fontWeight: 400,
  fontSize: 56,
  backgroundEnabled: false,
  backgroundColor: '#000000',
  backgroundOpacity: 100,
  backgroundRadius: 12,
  backgroundPadding: 12,
} as const satisfies Omit<CaptureTextLayer, 'id'>;

export const DEFAULT_SHAPE_STROKE_WIDTH = 3;
export const CAPTURE_ANNOTATION_BRUSH: AnnotationBrush = { ...DEFAULT_ANNOTATION_BRUSH, radius: 2 };

/** Returns the value if it is "#" with six hex digits, else the fallback. Upper and lower case are kept. */
export const normalizeCaptureHexColor = (value: unknown, fallback: string): string =>
  typeof value === 'string' && /^#[\da-f]{6}$/i.test(value) ? value : fallback;

/**
 * Anything outside the list, including a missing value, becomes PNG.
 */
export const normalizeCaptureExportFormat = (format: unknown): CaptureExportFormat =>
  isOneOf(CAPTURE_EXPORT_FORMATS, format) ? format : 'png';
