import type { CropRegion, Rectangle } from '#contracts/base/geometry';
import type { RecordingTimeMs } from '#contracts/base/time-axes';
import type { AnnotationDocument } from '#contracts/capture/annotation-document';
import type { CursorData } from '#contracts/capture/cursor-data';
import type { CursorSettings } from '#contracts/project/cursor-settings';
import type { BlurOverlay, ImageOverlay, TextOverlay } from '#contracts/project/overlays';
import type { ProjectSettings } from '#contracts/project/project-settings';
import type { SubtitleCaption, SubtitlePreset } from '#contracts/project/subtitles';
import type { CursorEndEffects } from '../cursor/cursor-end-effects';
import type { CursorVisibilityTransition } from '../cursor/cursor-segment-visibility';
import type { CameraOverlayPlacement } from '../frame/camera-bubble-layout';
import type { ZoomState } from '../zoom/zoom-state';

/** Data that is the same for all frames of an export. */
export interface FrameScene {
  settings: ProjectSettings;
  /**
   * Output pixels per pixel of the reference canvas, which fits into 1920 × 1080 and for which settings such as padding
   * are made.
   */
  layoutScale: number;
  /** The recording's crop, which positions the cursor and pen strokes. The picture is cropped by `sourceRect`. */
  cropRegion: CropRegion | null;
  cursorData: CursorData | null;
  cursorSettings: CursorSettings;
  annotationData?: AnnotationDocument | null | undefined;
  blurOverlays: readonly BlurOverlay[];
  imageOverlays: readonly ImageOverlay[];
  textOverlays: readonly TextOverlay[];
  subtitleCaptions?: readonly SubtitleCaption[] | undefined;
  subtitlePreset?: SubtitlePreset | undefined;
  /** Pictures of the image overlays, by their `src`. */
  images: ReadonlyMap<string, CanvasImageSource>;
  wallpaper: CanvasImageSource | null;
}

/** Data that determines the cursor of a frame. */
export interface CursorMoment extends CursorVisibilityTransition, CursorEndEffects {
  /** Time of the recording that the frame shows. Pen strokes and zooms use this time, too. */
  effectTimeMs: RecordingTimeMs;
}

/** Data that changes from frame to frame. Lengths are in output pixels. */
export interface FrameMoment extends CursorMoment {
  /** Video time in milliseconds, for overlays and captions. */
  timeMs: number;
  zoomState: ZoomState;
  /** True after a cut: the zoomed view jumps to its target without motion blur. */
  snapCamera?: boolean;
  padding: number;
  borderRadius: number;
  isAutoZoom: boolean;
}

export interface FrameBubble {
  picture: CanvasImageSource;
  mirrored?: boolean | undefined;
  /**
   * Returns the position of the camera bubble. All lengths are in pixels of the reference canvas, which fits into 1920
   * × 1080.
   */
  place(canvas: Rectangle, video: Rectangle): CameraOverlayPlacement;
}

export interface FramePictures {
  source: CanvasImageSource;
  /** Visible part of the source, in its pixels. */
  sourceRect: Rectangle;
  /**
   * Identifies the source picture, for instance by its timestamp. If it is set, a frame that looks like the previous
   * one isn't drawn again. Call `forgetLastFrame` after drawing anything else on the canvas.
   */
  sourceKey?: unknown;
  bubble?: FrameBubble | null | undefined;
}
