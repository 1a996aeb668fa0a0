import type { CursorData } from '#contracts/capture/cursor-data';
import type { BackgroundSettings } from '#contracts/project/background-settings';
import type { ProjectSettings } from '#contracts/project/project-settings';
import { drawProjectedCursorOverlay } from '../cursor/cursor-drawing';
import { getCursorAtTime } from '../cursor/cursor-interpolation';
import { normalizeCursorSettings } from '../cursor/cursor-settings';
import { computeContainFitLayout } from '../frame/contain-fit-layout';
import { FrameBackdrop } from '../frame/frame-backdrop';
import { drawFramedVideo, type FramedVideo } from '../frame/framed-video';
import { applyCurrentFrameMotionBlur, computeMotionBlurComponents } from '../motion/motion-blur';
import { getBackgroundPictureUrl } from '../wallpaper/wallpapers';
import { clampZoomCenterToVideoFrame } from '../zoom/zoom-settings';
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

export interface Scene
  extends Partial<Pick<FramedVideo, 'blurOverlays' | 'imageOverlays' | 'images' | 'textOverlays'>> {
  settings?: ProjectSettings;
  /** Zoom level and centre in fractions of the video. */
  zoom?: { level: number; x: number; y: number };
  /** Where the cursor points, in fractions of the video, and how long ago it clicked. */
  cursor?: { x: number; y: number; pressedForMs?: number; size?: number; style?: string; type?: string };
  /** The camera of the frame before, in canvas pixels: the frame is smeared. */
  cameraBefore?: { x: number; y: number; zoom: number };
  drawOnVideo?: (context: OffscreenCanvasRenderingContext2D, frame: FramedVideo['frame']) => void;
}

export const loadPicture = async (background: BackgroundSettings): Promise<ImageBitmap | null> => {
  const url = getBackgroundPictureUrl(background);
  return url ? createImageBitmap(await (await fetch(url)).blob()) : null;
};

/** A click after half a second, at a cursor that rests. */
const recordClick = (x: number, y: number, cursorType: string): CursorData => ({
  positions: [0, 500, 700, 2000].map((timestamp) => ({ x, y, timestamp, cursorType, pressed: timestamp === 500 })),
});

/** Draws a frame as an export does: video, cursor, motion blur. */
export const composeFrame = async (scene: Scene, time = 1, width = 1920, height = 1080): Promise<OffscreenCanvas> => {
  const settings = scene.settings ?? defaultSettings;
  const layoutScale = height / 1080;
  const context = new OffscreenCanvas(width, height).getContext('2d', { alpha: false })!;
  context.imageSmoothingQuality = 'high';
  const padding = settings.video.padding * layoutScale;
  const layout = computeContainFitLayout({
    sourceWidth: SCREEN_WIDTH,
    sourceHeight: SCREEN_HEIGHT,
    canvasWidth: width,
    canvasHeight: height,
    padding,
    aspectRatioMode: settings.video.aspectRatio,
  });
  const frame = { x: layout.videoX, y: layout.videoY, width: layout.drawWidth, height: layout.drawHeight };
  const { level, x, y } = scene.zoom ?? { level: 1, x: 0.5, y: 0.5 };
  const camera = {
    canvasWidth: width,
    canvasHeight: height,
    zoom: level,
    ...clampZoomCenterToVideoFrame({
      ...layout,
      canvasWidth: width,
      canvasHeight: height,
      zoom: level,
      centerX: x,
      centerY: y,
      snapToVideoEdge: level > 1,
      edgePaddingPx: -80,
      blend: 1,
    }),
  };
  drawFramedVideo(context, new FrameBackdrop(), {
    ...scene,
    canvas: { width, height },
    camera,
    frame,
    padding,
    borderRadius: settings.video.borderRadius * layoutScale,
    settings,
    layoutScale,
    wallpaper: await loadPicture(settings.background),
    source: await drawSampleScreen(),
    sourceRect: { x: 0, y: 0, width: SCREEN_WIDTH, height: SCREEN_HEIGHT },
    time,
    drawOnVideo: () => scene.drawOnVideo?.(context, frame),
  });
  if (scene.cameraBefore) {
    const { x: zoomCenterX, y: zoomCenterY, zoom: zoomLevel } = scene.cameraBefore;
    const current = { time: 1, zoomCenterX: camera.centerX, zoomCenterY: camera.centerY, zoomLevel: level };
    const previous = { time: 0.97, zoomCenterX, zoomCenterY, zoomLevel };
    const components = computeMotionBlurComponents(previous, current, width, height);
    applyCurrentFrameMotionBlur(context, context.canvas, components, 0, 0, width, height);
  }
  if (scene.cursor) {
    const { x: fromLeft, y: fromTop, pressedForMs, size = 2, style = 'default', type = 'default' } = scene.cursor;
    const cursorSettings = normalizeCursorSettings({ mode: 'smooth', size, style, clickEffect: true });
    const timeMs = pressedForMs === undefined ? 100 : 500 + pressedForMs;
    const state = getCursorAtTime(recordClick(fromLeft, fromTop, type), timeMs, cursorSettings);
    drawProjectedCursorOverlay(context, frame.x + state.x * frame.width, frame.y + state.y * frame.height, camera, {
      ...state,
      cursorSettings,
      timeMs,
    });
  }
  return context.canvas;
};

/** Shows a canvas pixel by pixel, whatever the screen's scale. */
const showCanvas = (drawn: OffscreenCanvas): HTMLCanvasElement => {
  const canvas = document.createElement('canvas');
  canvas.width = drawn.width;
  canvas.height = drawn.height;
  canvas.style.cssText = `display: block; width: ${drawn.width / devicePixelRatio}px`;
  canvas.getContext('2d')!.drawImage(drawn, 0, 0);
  return canvas;
};

/** A picture of the gallery. */
export const picture = (draw: () => Promise<OffscreenCanvas>, width = 1920, height = 1080) => ({
  width: Math.round(width / devicePixelRatio),
  height: Math.round(height / devicePixelRatio),
  show: async () => {
    document.body.style.margin = '0';
    return showCanvas(await draw());
  },
});

/** Several moments of one scene side by side. */
export const moments = (times: readonly number[], scene: Scene) =>
  picture(async () => {
    const sheet = new OffscreenCanvas(1920, 1080);
    const context = sheet.getContext('2d')!;
    for (const [index, time] of times.entries()) {
      context.drawImage(await composeFrame(scene, time, 960, 540), (index % 2) * 960, Math.floor(index / 2) * 540);
    }
    return sheet;
  });
