import type { WallpaperEffectsSettings } from '#contracts/background-settings';
import type { ImageOverlay } from '#contracts/overlays';
import type { ProjectSettings } from '#contracts/project-settings';
import type { SubtitlePreset } from '#contracts/subtitles';
import { cursorShapes } from '../cursor-shapes';
import {
  drawCursor,
  drawSubtitlesAtTime,
  getDefaultPreset,
  getWallpaperFullUrl,
  normalizeCursorSettings,
  normalizeTextOverlayGeometry,
  renderAnnotations,
  renderWallpaperBackgroundToBlob,
} from '../index';
import { composeFrame, defaultSettings, loadPicture, moments, picture, plainBackground, type Scene } from './compose';
import { composeScreenshot } from './compose-screenshot';

const frame = (scene: Scene, time?: number) => picture(() => composeFrame(scene, time));

const onBackground = (
  background: Partial<ProjectSettings['background']>,
  video: Partial<ProjectSettings['video']> = {},
) => ({
  settings: {
    background: { ...plainBackground, ...background },
    video: { ...defaultSettings.video, ...video },
  },
});

const withEffects = (effects: WallpaperEffectsSettings, wallpaperId = 'library-blue-ridge') =>
  picture(async () => {
    const wallpaperUrl = getWallpaperFullUrl(wallpaperId);
    const file = await renderWallpaperBackgroundToBlob({
      background: { ...plainBackground, effects },
      width: 1920,
      height: 1080,
      wallpaperUrl,
    });
    return composeFrame(onBackground({ wallpaperUploadUrl: URL.createObjectURL(file) }));
  });

const on = (amount: number, extra = {}) => ({ enabled: true, amount, ...extra });

const span = { id: 'overlay', startTime: 1, endTime: 4 };

const drawBadge = (): OffscreenCanvas => {
  const context = new OffscreenCanvas(600, 600).getContext('2d')!;
  const gradient = context.createLinearGradient(0, 0, 600, 600);
  gradient.addColorStop(0, '#FF8A3D');
  gradient.addColorStop(1, '#E0336B');
  context.fillStyle = gradient;
  context.beginPath();
  context.arc(300, 300, 290, 0, 2 * Math.PI);
  context.fill();
  context.strokeStyle = '#FFFFFF';
  context.lineWidth = 46;
  context.lineCap = 'round';
  context.lineJoin = 'round';
  context.stroke(new Path2D('M170 310 L262 402 L432 212'));
  return context.canvas;
};

const withBadge = (animation: string, times: readonly number[]) => {
  const overlay: ImageOverlay = { ...span, x: 0.4, y: 0.32, width: 0.2, height: 0.3556, src: 'badge', animation };
  return moments(times, { imageOverlays: [overlay], images: new Map([['badge', drawBadge()]]) });
};

const words = 'Here you see how revenue grew'.split(' ');
const caption = {
  id: 'caption',
  startTime: 0,
  endTime: 4,
  lines: [words.map((text, index) => ({ id: text, text, timelineStart: index * 0.5, timelineEnd: index * 0.5 + 0.4 }))],
};

const withCaption = (preset: Partial<SubtitlePreset>, time = 1.2) =>
  picture(async () => {
    const canvas = await composeFrame({});
    const context = canvas.getContext('2d')!;
    drawSubtitlesAtTime(context, [caption], time, 0, 0, 1920, 1080, { ...getDefaultPreset(), ...preset });
    return canvas;
  });

/** A loop around a number and an arrow to it, drawn in a second and a half. */
const drawStrokes = (timeMs: number): NonNullable<Scene['drawOnVideo']> => {
  const loop = Array.from({ length: 60 }, (_, index) => ({
    x: 0.255 + 0.088 * Math.cos(index / 9.2 - 2),
    y: 0.25 + 0.085 * Math.sin(index / 9.2 - 2),
    timestamp: index * 12,
  }));
  const arrow = Array.from({ length: 30 }, (_, index) => ({
    x: 0.5 - index * 0.0048,
    y: 0.5 - index * 0.006 + 0.02 * Math.sin(index / 9),
    timestamp: 800 + index * 14,
  }));
  const strokes = [
    { id: 'loop', color: '#FF3B30', points: loop, startedAt: 0, completedAt: 720 },
    { id: 'arrow', color: '#2F7BFF', points: arrow, startedAt: 800, completedAt: 1220 },
  ];
  return (context, destination) =>
    renderAnnotations(
      context,
      { version: 1, coordinateSpace: 'video-normalized', sourceWidth: 1280, sourceHeight: 720, strokes },
      timeMs,
      destination,
    );
};

/** Every cursor in every style, on light and on dark. */
const drawCursorSheet = (): OffscreenCanvas => {
  const context = new OffscreenCanvas(1920, 1080).getContext('2d')!;
  for (const [row, style] of ['default', 'shadow', 'soft', 'contrast'].entries()) {
    for (const [column, type] of Object.keys(cursorShapes).entries()) {
      const x = (column % 8) * 240;
      const y = row * 270 + Math.floor(column / 8) * 135;
      context.fillStyle = (column + Math.floor(column / 8)) % 2 ? '#2B2F3A' : '#F4F5F8';
      context.fillRect(x, y, 240, 135);
      drawCursor(context, x + 110, y + 60, normalizeCursorSettings({ style, size: 2.5 }), false, type);
    }
  }
  return context.canvas;
};

export default {
  'background-color': frame(onBackground({ color: '#2D3A8C' })),
  'background-gradient': frame(
    onBackground({
      type: 'gradient',
      gradientStops: [
        { color: '#0F2027', position: 0 },
        { color: '#2C7DA0', position: 55 },
        { color: '#F6BD60', position: 100 },
      ],
    }),
  ),
  'background-wallpaper': frame(onBackground({ wallpaperId: 'mac-3' })),
  'background-crop': frame(
    onBackground({
      wallpaperUploadUrl: '/wallpapers/library/moonlit-peak.webp',
      wallpaperTransform: { scale: 1.8, focalX: 0.9, focalY: 0.1 },
    }),
  ),
  'effect-blur': withEffects({ blur: on(50) }),
  'effect-noise': withEffects({ noise: on(60, { seed: 7 }) }),
  'effect-dither': withEffects({ dither: on(70) }),
  'effect-ascii': withEffects({ ascii: on(25, { opacity: 60 }) }, 'mac-2'),
  'effect-pixelate': withEffects({ pixelate: on(50) }),
  'effect-monochrome': withEffects({ monochrome: on(100) }, 'mac-1'),
  'stroke-and-large-shadow': frame(
    onBackground(
      { wallpaperId: 'mac-9' },
      {
        stroke: { enabled: true, width: 6, color: '#FFFFFF', opacity: 80 },
        shadow: { enabled: true, size: 100, opacity: 80 },
      },
    ),
  ),
  'zoom-and-cursor': frame({ zoom: { level: 2, x: 0.84, y: 0.18 }, cursor: { x: 0.93, y: 0.115 } }),
  'cursor-click': frame({ zoom: { level: 2.5, x: 0.84, y: 0.18 }, cursor: { x: 0.93, y: 0.115, pressedForMs: 60 } }),
  'cursor-styles': picture(async () => drawCursorSheet()),
  'motion-blur-pan': frame({ zoom: { level: 1.8, x: 0.5, y: 0.5 }, cameraBefore: { x: 900, y: 560, zoom: 1.8 } }),
  'motion-blur-zoom': frame({ zoom: { level: 1.5, x: 0.6, y: 0.4 }, cameraBefore: { x: 1040, y: 470, zoom: 1.46 } }),
  'text-fade': moments([1.05, 1.1, 2, 3.9], {
    textOverlays: [
      normalizeTextOverlayGeometry(
        {
          ...span,
          x: 0.1,
          y: 0.36,
          width: 0.8,
          height: 0.28,
          text: 'Revenue is up\nfor the third time',
          fontSize: 110,
          fontWeight: 700,
          backgroundEnabled: true,
          backgroundColor: '#101426',
          backgroundOpacity: 85,
          backgroundRadius: 32,
          backgroundPadding: 30,
        },
        16 / 9,
      ),
    ],
  }),
  'text-plain': frame({
    textOverlays: [
      {
        ...span,
        startTime: 0,
        x: 0.36,
        y: 0.045,
        width: 0.4,
        height: 0.13,
        text: 'Third quarter',
        color: '#4F6BFF',
        fontSize: 64,
      },
    ],
  }),
  'image-fade': withBadge('fade', [1.05, 1.15, 2, 3.9]),
  'image-blur': withBadge('blur', [1.05, 1.15, 2, 3.9]),
  'image-shake': withBadge('shake', [1.03, 1.1, 1.2, 2]),
  'image-scale': withBadge('scale', [1.03, 1.08, 2, 3.95]),
  'blurred-area': moments([1.05, 1.1, 2, 3.95], {
    blurOverlays: [{ ...span, x: 0.735, y: 0.39, width: 0.22, height: 0.52, cornerRadius: 14, animationStyle: 'fade' }],
  }),
  'caption-default': withCaption({}),
  'caption-box': withCaption({ backgroundEnabled: true, strokeEnabled: false, highlightMode: 'single', maxWidth: 900 }),
  'caption-arriving': withCaption({ backgroundEnabled: true, maxWidth: 900 }, 0.05),
  strokes: frame({ drawOnVideo: drawStrokes(1500) }),
  'strokes-halfway': frame({ drawOnVideo: drawStrokes(1000) }),
  screenshot: picture(
    async () => {
      const { settings } = onBackground(
        { wallpaperId: 'mac-15' },
        { inset: { enabled: true, width: 20 }, stroke: { enabled: true, width: 1, color: '#1C2333', opacity: 12 } },
      );
      return composeScreenshot(settings, await loadPicture(settings.background));
    },
    1220,
    812,
  ),
  'strokes-fading': frame({ drawOnVideo: drawStrokes(2250) }),
};
