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

/** What stays the same in all frames of an export. */
export interface FrameScene {
  settings: ProjectSettings;
  /** Output pixels for each pixel of the project's reference canvas. */
  layoutScale: number;
  /**
   * The crop of the recording, by which the cursor and the strokes are placed. The picture has its own `sourceRect`.
   */
  cropRegion: CropRegion | null;
  cursorData: CursorData | null;
  cursorSettings: CursorSettings;
  annotationData?: AnnotationDocument | null | undefined;
  blurOverlays: readonly BlurOverlay[];
  imageOverlays: readonly ImageOverlay[];
  textOverlays: readonly TextOverlay[];
  subtitleCaptions?: readonly SubtitleCaption[] | undefined;
  subtitlePreset?: SubtitlePreset | undefined;
  /** The pictures of the image overlays by their `src`. */
  images: ReadonlyMap<string, CanvasImageSource>;
  wallpaper: CanvasImageSource | null;
}

/** Which cursor a frame shows. */
export interface CursorMoment extends CursorVisibilityTransition, CursorEndEffects {
  /** The moment of the recording that shows. The strokes and the zoom's spring go by it too. */
  effectTimeMs: RecordingTimeMs;
}

/** What changes from frame to frame. Lengths are output pixels. */
export interface FrameMoment extends CursorMoment {
  /** Video time: overlays and captions. */
  timeMs: number;
  zoomState: ZoomState;
  /** After a cut the camera jumps to its target, and nothing is blurred. */
  snapCamera?: boolean;
  padding: number;
  borderRadius: number;
  isAutoZoom: boolean;
}

export interface FrameBubble {
  picture: CanvasImageSource;
  mirrored?: boolean | undefined;
  /** Where the bubble is, in pixels of the reference canvas, for a canvas and a video in those. */
  place(canvas: Rectangle, video: Rectangle): CameraOverlayPlacement;
}

export interface FramePictures {
  source: CanvasImageSource;
  /** The part of the source that shows, in its pixels. */
  sourceRect: Rectangle;
  /**
   * Tells one source picture from another, such as its time stamp. With it, a frame that would look like the one before
   * isn't drawn again, so nothing else may draw on the canvas without `forgetLastFrame`.
   */
  sourceKey?: unknown;
  bubble?: FrameBubble | null | undefined;
}
