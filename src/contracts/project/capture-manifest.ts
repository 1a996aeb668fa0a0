import type { CropRegion, HorizontalAlignment, Rectangle, Size, VerticalAlignment } from '../base/geometry';
import type { AnnotationDocument } from '../capture/annotation-document';
import type { CanvasCrop } from './canvas-crop';
import type { BlurOverlay, ImageOverlay } from './overlays';
import type { ProjectSettings } from './project-settings';

export const SHAPE_KINDS = ['rectangle', 'circle', 'line', 'arrow', 'numbered'] as const;
export type ShapeKind = (typeof SHAPE_KINDS)[number];

/** A drawn shape. Its box and points are fractions of the framed canvas. */
export interface ShapeOverlay extends Rectangle {
  id: string;
  kind: ShapeKind;
  color: string;
  fillColor: string | null;
  /** Pixels of the editor's view; `renderScale` turns them into pixels of the canvas. */
  strokeWidth: number;
  renderScale?: number;
  /** Lines and arrows: the diagonal they run along, or their ends and an optional control point. */
  direction?: 'nw-se' | 'ne-sw';
  startX?: number;
  startY?: number;
  endX?: number;
  endY?: number;
  curveX?: number;
  curveY?: number;
  curveMode?: 'smooth' | 'corner';
  /** Numbered markers. */
  number?: number;
}

/** Sizes are pixels of the canvas at scale 1. */
export interface CaptureTextLayer {
  id: string;
  text: string;
  fontFamily?: string;
  fontWeight: number;
  fontSize: number;
  color: string;
  /** Percent. */
  opacity: number;
  textAlign: HorizontalAlignment;
  horizontalAlignment: HorizontalAlignment;
  verticalAlignment: VerticalAlignment;
  /** The block's centre in fractions of the canvas; absent leaves it to the alignments. */
  positionX?: number;
  positionY?: number;
  width?: number;
  backgroundEnabled: boolean;
  backgroundColor: string;
  backgroundOpacity: number;
  backgroundRadius: number;
  backgroundPadding: number;
}

/** A freehand layer. */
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

/** A crop is the user's, or was made to balance the margins. */
export const CAPTURE_CROP_SOURCES = ['manual', 'balance'] as const;

/** In pixels. */
export interface PngSize extends Size {
  /** How many of them, side by side, the person saw as one point of the screen. */
  pixelsPerPoint?: number;
  /** The file names no such resolution. A blur goes by the guess; no file that is made of this one names it either. */
  isResolutionGuessed?: boolean;
}

/** The whole editable state of one screenshot, which the editor's names call a capture. */
export interface CaptureManifest {
  pngPath: string;
  pngDimensions: PngSize | null;
  /** Points of the screen. */
  displayDimensions: Size | null;
  /** Milliseconds since the epoch. */
  captureTimestamp: number;
  /** How often the PNG was rewritten under this document. */
  sourceRevision?: number;
  /** In a stored copy only: the picture that was made of this document and was about to be written, maybe over its PNG. */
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
  /** Fractions of the PNG. */
  cropRegion?: CropRegion | null;
  cropRegionSource: (typeof CAPTURE_CROP_SOURCES)[number] | null;
  /** Fractions of the framed canvas. */
  canvasCropRegion?: CanvasCrop | null;
}
