import type { ProjectSettings } from '#contracts/project/project-settings';
import type { FrameMoment, FrameScene } from '../compose/frame-scene';
import { DEFAULT_CURSOR_SETTINGS } from '../cursor/cursor-settings';
import { getZoomStateAtTime } from '../zoom/zoom-state';

/** Creates a scene with only a video. */
export const createFrameScene = (settings: ProjectSettings, layoutScale: number): FrameScene => ({
  settings,
  layoutScale,
  cropRegion: null,
  cursorData: null,
  cursorSettings: DEFAULT_CURSOR_SETTINGS,
  blurOverlays: [],
  imageOverlays: [],
  textOverlays: [],
  images: new Map(),
  wallpaper: null,
});

/** Creates a moment of a recording without cuts and zooms. */
export const createFrameMoment = ({ settings, layoutScale }: FrameScene, seconds: number): FrameMoment => ({
  timeMs: 1000 * seconds,
  effectTimeMs: 1000 * seconds,
  zoomState: getZoomStateAtTime([], seconds),
  cursorEndEffectTiming: null,
  hidden: false,
  transitionType: null,
  transitionStartTimeMs: null,
  padding: settings.video.padding * layoutScale,
  borderRadius: settings.video.borderRadius * layoutScale,
  isAutoZoom: false,
});
