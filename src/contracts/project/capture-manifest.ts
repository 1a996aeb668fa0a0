import type { CropRegion, HorizontalAlignment, Rectangle, Size, VerticalAlignment } from '../base/geometry';
import type { AnnotationDocument } from '../capture/annotation-document';
import type { CanvasCrop } from './canvas-crop';
import type { BlurOverlay, ImageOverlay } from './overlays';
import type { ProjectSettings } from './project-settings';

export const SHAPE_KINDS = ['rectangle', 'circle', 'line', 'arrow', 'numbered'] as const;
export type ShapeKind = (typeof SHAPE_KINDS)[number];

/** A shape drawn on a screenshot. Its box and points are in fractions of the framed canvas. */
export interface ShapeOverlay extends Rectangle {
  id: string;
  kind: ShapeKind;
  color: string;
  fillColor: string | null;
  /** Width of the line in pixels of the editor's view, not of the canvas. */
  strokeWidth: number;
  renderScale?: number;
  /** Diagonal of the box along which a line or an arrow without end points runs. */
  direction?: 'nw-se' | 'ne-sw';
  startX?: number;
  startY?: number;
  endX?: number;
  endY?: number;
  curveX?: number;
  curveY?: number;
  curveMode?: 'smooth' | 'corner';
  /** Number shown in a numbered marker. */
  number?: number;
}

/** A text on a screenshot. Sizes are in pixels of the canvas at scale 1. */
export interface CaptureTextLayer {
  id: string;
  text: string;
  fontFamily?: string;
  fontWeight: number;
  fontSize: number;
  color: string;
  /** Opacity in percent. */
  opacity: number;
  textAlign: HorizontalAlignment;
  horizontalAlignment: HorizontalAlignment;
  verticalAlignment: VerticalAlignment;
  /** Horizontal centre in fractions of the canvas. Without one, the alignment decides. */
  positionX?: number;
  positionY?: number;
  width?: number;
  backgroundEnabled: boolean;
  backgroundColor: string;
  backgroundOpacity: number;
  backgroundRadius: number;
  backgroundPadding: number;
}

/** A layer of freehand strokes. */
export interface AnnotationLayer {
  id: string;
  data: AnnotationDocument;
}

export const CAPTURE_EXPORT_FORMATS = ['png', 'jpg'] as const;
export type CaptureExportFormat = (typeof CAPTURE_EXPORT_FORMATS)[number];
export const CAPTURE_EXPORT_SCALES = [1, 2, 3] as const;

export interface CaptureExportSettings {
  format: CaptureExportFormat;
  scale: (typeof CAPTURE_EXPORT_SCALES)[number];
  includeBackground: boolean;
  includeOverlays: boolean;
}

/** Origin of a crop: drawn by the user, or calculated for equal margins. */
export const CAPTURE_CROP_SOURCES = ['manual', 'balance'] as const;

/** A PNG's size in pixels. */
export interface PngSize extends Size {
  /** Pixel density: number of pixels, side by side, in one point of the screen. */
  pixelsPerPoint?: number;
  /**
   * True if the file doesn't name a pixel density and `pixelsPerPoint` is a guess. It is used for blurs, but never
   * written to files.
   */
  isResolutionGuessed?: boolean;
}

/** The complete editable state of a screenshot, which the editor's code calls a capture. */
export interface CaptureManifest {
  pngPath: string;
  pngDimensions: PngSize | null;
  /** Size of the display in points. */
  displayDimensions: Size | null;
  /** Time of the screenshot in milliseconds since the epoch. */
  captureTimestamp: number;
  /** How often the screenshot's PNG was rewritten. */
  sourceRevision?: number;
  /**
   * Fingerprint of the picture with all edits drawn in, stored right before that picture replaces the PNG. If the PNG
   * has this fingerprint after a crash, the edits must not be drawn again.
   */
  composedFingerprint?: string;
  settings: ProjectSettings;
  imageOverlays: readonly ImageOverlay[];
  blurOverlays: readonly BlurOverlay[];
  shapeOverlays: readonly ShapeOverlay[];
  textOverlays: readonly CaptureTextLayer[];
  annotations: readonly AnnotationLayer[];
  nextShapeNumber: number;
  exportSettings: CaptureExportSettings;
  globalColor: string;
  savedColors: readonly string[];
  /** Crop of the screenshot, in fractions of the PNG. */
  cropRegion?: CropRegion | null;
  cropRegionSource: (typeof CAPTURE_CROP_SOURCES)[number] | null;
  /** Crop of the finished picture, including its frame and background, in fractions of the picture's size. */
  canvasCropRegion?: CanvasCrop | null;
}
