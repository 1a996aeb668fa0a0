import type { CursorData } from '#contracts/capture/cursor-data';
import type { BackgroundSettings } from '#contracts/project/background-settings';
import type { ProjectSettings } from '#contracts/project/project-settings';
import { composeFrame } from '../compose/compose-frame';
import type { FrameBubble, FrameMoment, FrameScene } from '../compose/frame-scene';
import { createComposition, stageFrame } from '../compose/stage-frame';
import { normalizeCursorSettings } from '../cursor/cursor-settings';
import { createFrameMoment, createFrameScene } from '../testing/frame-scene';
import { getBackgroundPictureUrl } from '../wallpaper/wallpapers';
import { drawSampleScreen, SCREEN_HEIGHT, SCREEN_WIDTH } from './sample-screen';

export const plainBackground: BackgroundSettings = {
  type: 'solid',
  color: '#222222',
  secondaryColor: '#16213e',
  gradientAngle: 135,
  pattern: 'none',
  patternOpacity: 0.1,
};

export const defaultSettings: ProjectSettings = {
  background: { ...plainBackground, wallpaperId: 'mac-1' },
  video: {
    aspectRatio: '16:9',
    customCanvasWidth: 1280,
    customCanvasHeight: 720,
    padding: 96,
    borderRadius: 24,
    videoScale: 100,
    horizontalAlignment: 'center',
    verticalAlignment: 'middle',
    stroke: { enabled: false, width: 2, color: '#000000' },
    shadow: { enabled: true, opacity: 60, size: 50 },
    exportFps: 30,
  },
};

export interface Scene extends Partial<Omit<FrameScene, 'cursorData' | 'cursorSettings'>> {
  zoom?: Zoom;
  /** Zoom of the previous frame. If it differs, the frame gets motion blur. */
  zoomBefore?: Zoom;
  /** Position of the cursor in fractions of the video, and the time since its click. */
  cursor?: { x: number; y: number; pressedForMs?: number };
  bubble?: FrameBubble;
}

/** A zoom level, and its centre in fractions of the video. */
interface Zoom {
  level: number;
  x: number;
  y: number;
}

export const loadPicture = async (background: BackgroundSettings): Promise<ImageBitmap | null> => {
  const url = getBackgroundPictureUrl(background);
  return url ? createImageBitmap(await (await fetch(url)).blob()) : null;
};

/** Creates the track of a resting cursor, with an optional click. */
const recordCursor = ({ x, y, pressedForMs }: NonNullable<Scene['cursor']>, nowMs: number): CursorData => {
  const clickMs = nowMs - (pressedForMs ?? -400);
  const times = [0, clickMs, clickMs + 200, nowMs + 2000];
  return { positions: times.map((timestamp) => ({ x, y, timestamp, pressed: timestamp === clickMs })) };
};

/** Draws the sample screen as an export would. */
export const drawScene = async (scene: Scene, time = 1, width = 1920, height = 1080): Promise<OffscreenCanvas> => {
  const settings = scene.settings ?? defaultSettings;
  const layoutScale = height / 1080;
  const context = new OffscreenCanvas(width, height).getContext('2d', { alpha: false })!;
  const composition = createComposition(context, {
    ...createFrameScene(settings, layoutScale),
    wallpaper: await loadPicture(settings.background),
    cursorData: scene.cursor ? recordCursor(scene.cursor, 1000 * time) : null,
    cursorSettings: normalizeCursorSettings({ mode: 'smooth', size: 2, clickEffect: true }),
    ...scene,
  });
  const sourceRect = { x: 0, y: 0, width: SCREEN_WIDTH, height: SCREEN_HEIGHT };
  const momentOf = (seconds: number, { level, x, y }: Zoom = { level: 1, x: 0.5, y: 0.5 }): FrameMoment => {
    const moment = createFrameMoment(composition.scene, seconds);
    const edge = { snapToVideoEdge: level > 1, snapToVideoEdgePadding: -80, cameraOverlayBlend: 1 };
    return { ...moment, zoomState: { ...moment.zoomState, ...edge, zoomLevel: level, centerX: x, centerY: y } };
  };
  if (scene.zoomBefore) {
    stageFrame(composition, momentOf(time - 0.03, scene.zoomBefore), sourceRect);
    // Makes the zoom jump to its target in one frame instead of moving on its spring.
    composition.camera.initialized = false;
  }
  const pictures = { source: await drawSampleScreen(), sourceRect, bubble: scene.bubble };
  composeFrame(composition, momentOf(time, scene.zoom), pictures, { motionBlur: 'smear' });
  return context.canvas;
};

/** Shows a canvas at its real size, whatever the screen's pixel density. */
const showCanvas = (drawn: OffscreenCanvas): HTMLCanvasElement => {
  const canvas = document.createElement('canvas');
  canvas.width = drawn.width;
  canvas.height = drawn.height;
  canvas.style.cssText = `display: block; width: ${drawn.width / devicePixelRatio}px`;
  canvas.getContext('2d')!.drawImage(drawn, 0, 0);
  return canvas;
};

/** Creates a picture of the gallery from a canvas. */
export const picture = (draw: () => Promise<OffscreenCanvas>, width = 1920, height = 1080) => ({
  width: Math.round(width / devicePixelRatio),
  height: Math.round(height / devicePixelRatio),
  show: async () => {
    document.body.style.margin = '0';
    return showCanvas(await draw());
  },
});

/** Shows four pictures of half the size side by side. */
export const sheet = (values: readonly number[], draw: (value: number) => Promise<OffscreenCanvas>) =>
  picture(async () => {
    const context = new OffscreenCanvas(1920, 1080).getContext('2d')!;
    for (const [index, value] of values.entries()) {
      context.drawImage(await draw(value), (index % 2) * 960, Math.floor(index / 2) * 540);
    }
    return context.canvas;
  });

/** Shows several moments of a scene. */
export const moments = (times: readonly number[], scene: Scene) =>
  sheet(times, (time) => drawScene(scene, time, 960, 540));
