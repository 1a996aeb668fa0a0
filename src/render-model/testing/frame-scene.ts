import type { ProjectSettings } from '#contracts/project/project-settings';
import type { FrameMoment, FrameScene } from '../compose/frame-scene';
import { DEFAULT_CURSOR_SETTINGS } from '../cursor/cursor-settings';
import { getZoomStateAtTime } from '../zoom/zoom-state';

/** A scene with nothing but its video. */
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

/** A moment of an uncut recording without a zoom. */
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
