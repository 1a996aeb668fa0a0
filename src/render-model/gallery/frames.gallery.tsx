/*
 * Defines the gallery's pictures of rendered frames, by name. Small builders turn the few values
 * that matter for a case into a scene, and `frame`, `moments` or `sheet` wrap it into an object
 * with a size and a `show` function. Most cases then run through `drawScene`; the cursor sheet,
 * the title cards and the screenshot draw on canvases of their own. Positions on the sample screen
 * are written in its pixels and converted into fractions by `onScreen`.
 */
import type { Rectangle } from '#contracts/base/geometry';
import { type CameraSettings, DEFAULT_CAMERA_SETTINGS } from '#contracts/capture/camera-bubble';
import type { WallpaperEffectsSettings } from '#contracts/project/background-settings';
import type { FillerBlock } from '#contracts/project/filler-block';
import type { ImageOverlay } from '#contracts/project/overlays';
import type { ProjectSettings } from '#contracts/project/project-settings';
import type { SubtitlePreset } from '#contracts/project/subtitles';
import { drawCursor } from '../cursor/cursor-drawing';
import { normalizeCursorSettings } from '../cursor/cursor-settings';
import { type CursorGlyphKey, cursorShapes, GLYPH_BOX } from '../cursor/cursor-shapes';
import { type CameraTransition, computeCameraOverlayPlacement } from '../frame/camera-bubble-layout';
import { getDefaultPreset } from '../text/subtitle-presets';
import { normalizeTextOverlayGeometry } from '../text/text-overlay-geometry';
import { createTitleCardPainter } from '../title-cards/title-card-drawing';
import { renderWallpaperBackgroundToBlob } from '../wallpaper/wallpaper-rasters';
import { getWallpaperFullUrl } from '../wallpaper/wallpapers';
import {
  defaultSettings,
  drawScene,
  loadPicture,
  moments,
  picture,
  plainBackground,
  type Scene,
  sheet,
} from './compose';
import { composeScreenshot } from './compose-screenshot';
import { SCREEN_HEIGHT, SCREEN_WIDTH } from './sample-screen';

/**
 * Without a time, `drawScene` takes the moment at 1 second.
 */
const frame = (scene: Scene, time?: number) => picture(() => drawScene(scene, time));

/**
 * Starts from the plain background, which names no wallpaper, so a case has to name its own. The
 * merge is one level deep: a `stroke` or `shadow` given here replaces the default object as a
 * whole, so it needs all its required fields.
 */
const onBackground = (
  background: Partial<ProjectSettings['background']>,
  video: Partial<ProjectSettings['video']> = {},
) => ({
  settings: {
    background: { ...plainBackground, ...background },
    video: { ...defaultSettings.video, ...video },
  },
});

/**
 * Renders the wallpaper with its effects into a file, then shows that file as an uploaded
 * wallpaper.
 */
const withEffects = (effects: WallpaperEffectsSettings, wallpaperId = 'library-blue-ridge') =>
  picture(async () => {
    const wallpaperUrl = getWallpaperFullUrl(wallpaperId);
    const file = await renderWallpaperBackgroundToBlob({
      background: { ...plainBackground, effects },
      width: 1920,
      height: 1080,
      wallpaperUrl,
    });
    // The effects are left out of these settings because the file already contains them; passing
    // them on as well would ask for them twice.
    return drawScene(onBackground({ wallpaperUploadUrl: URL.createObjectURL(file) }));
  });

/**
 * `extra` holds what only some effects have, such as a seed or an opacity. It is spread last, so
 * it could also replace the amount.
 */
const on = (amount: number, extra = {}) => ({ enabled: true, amount, ...extra });

/**
 * Overlays with this span last from 1 to 4 seconds. Sheets therefore use times such as 1.05 and
 * 3.9 to catch them shortly after they appear and shortly before they go.
 */
const span = { id: 'overlay', startTime: 1, endTime: 4 };

/** Converts a rectangle in pixels of the sample screen into fractions. */
const onScreen = (x: number, y: number, width: number, height: number): Rectangle => ({
  x: x / SCREEN_WIDTH,
  y: y / SCREEN_HEIGHT,
  width: width / SCREEN_WIDTH,
  height: height / SCREEN_HEIGHT,
});

/**
 * The circle has a radius of 290 in a canvas of 600, which leaves 10 transparent pixels on each
 * side, so its edge is not cut off.
 */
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
  // `src` is no address here but the key under which `images` holds the badge; both have to stay
  // the same. The area is square in pixels of the sample screen, like the badge itself.
  const overlay: ImageOverlay = { ...span, ...onScreen(420, 428, 196, 196), src: 'badge', animation };
  return moments(times, { imageOverlays: [overlay], images: new Map([['badge', drawBadge()]]) });
};

/**
 * The words also serve as ids in the caption, so each may occur only once.
 */
const words = 'Here you see how revenue grew'.split(' ');
/**
 * A word starts every 0.5 seconds and lasts 0.4, which leaves gaps of 0.1. At the default time of
 * 1.2 seconds the third word, from 1.0 to 1.4, is being spoken; at 0.05 the first has just begun.
 */
const caption = {
  id: 'caption',
  startTime: 0,
  endTime: 4,
  lines: [words.map((text, index) => ({ id: text, text, timelineStart: index * 0.5, timelineEnd: index * 0.5 + 0.4 }))],
};

const withCaption = (preset: Partial<SubtitlePreset>, time = 1.2) =>
  frame({ subtitleCaptions: [caption], subtitlePreset: { ...getDefaultPreset(), ...preset } }, time);

/** Creates a pen stroke. `getPoint` returns its path in pixels of the sample screen, for values from 0 to 1. */
const createStroke = (startedAt: number, completedAt: number, getPoint: (way: number) => [x: number, y: number]) => ({
  id: `from-${startedAt}`,
  color: '#FF3B30',
  points: Array.from({ length: 49 }, (_, index) => {
    // 49 points make 48 steps, so the path includes both ends, 0 and 1, and also exactly 0.5,
    // where the arrowhead has its tip.
    const [x, y] = getPoint(index / 48);
    const { x: fromLeft, y: fromTop } = onScreen(x, y, 0, 0);
    // The points are spread evenly over the stroke's time, in milliseconds, so a frame in between
    // finds the stroke partly drawn.
    return { x: fromLeft, y: fromTop, timestamp: startedAt + (index / 48) * (completedAt - startedAt) };
  }),
  startedAt,
  completedAt,
});

/** Draws a circle around a number and an arrow along the chart within 1.5 seconds. */
const withStrokes = (time: number) => {
  // The three strokes are the circle, the arrow's shaft and its head. The shaft ends at (780 + 380
  // + 90, 560 - 250 + 130) = (1250, 440). Both halves of the head meet there at 0.5: 1206 + 44 and
  // 1295 - 45 are 1250, 396 + 44 and 415 + 25 are 440. Whoever moves the shaft's end has to move
  // the head too. At 1.0 seconds the shaft, drawn from 800 to 1220 ms, is not quite half done.
  const strokes = [
    createStroke(0, 720, (way) => {
      // Seven radians are more than a full turn of about 6.28, so the end runs past the start. The
      // radii grow on the way, from 140 to 152 and from 64 to 72, so it passes outside the first
      // line as a hand-drawn circle would.
      const angle = way * 7 - 2.2;
      return [470 + (140 + 12 * way) * Math.cos(angle), 252 + (64 + 8 * way) * Math.sin(angle)];
    }),
    createStroke(800, 1220, (way) => [780 + 380 * way + 90 * way * way, 560 - 250 * way + 130 * way * way]),
    createStroke(1280, 1440, (way) =>
      way < 0.5 ? [1206 + 88 * way, 396 + 88 * way] : [1295 - 90 * way, 415 + 50 * way],
    ),
  ];
  const annotationData = {
    version: 1,
    coordinateSpace: 'video-normalized',
    sourceWidth: 1280,
    sourceHeight: 720,
    strokes,
  } as const;
  return frame({ annotationData }, time);
};

/**
 * A wallpaper takes the place of the camera picture. `loadPicture` returns null for a background
 * without a picture, so the wallpaper id must be one that has a file.
 */
const withBubble = (settings: Partial<CameraSettings>, transition?: CameraTransition) =>
  picture(async () =>
    drawScene({
      bubble: {
        picture: (await loadPicture({ ...plainBackground, wallpaperId: 'library-blue-ridge' }))!,
        // The placement is a function because it depends on the canvas and the video's position,
        // which are known only when the frame is composed.
        place: (canvas, video) =>
          computeCameraOverlayPlacement({
            settings: { ...DEFAULT_CAMERA_SETTINGS, ...settings },
            canvas,
            video,
            blend: 0,
            transition,
          }),
      },
    }),
  );

/** Shows four frames of a title card between two segments. */
const titleCard = (card: Partial<FillerBlock>, frames: readonly number[]) =>
  sheet(frames, async (frameIndex) => {
    // Each frame gets its own canvas and painter, of the size of one cell in the sheet.
    const context = new OffscreenCanvas(960, 540).getContext('2d')!;
    // At 30 frames per second, 3 seconds make frames 0 to 89, so the numbers passed to `titleCard`
    // must stay below 90 unless the card sets another duration. `card` comes last and can replace
    // each of these values.
    const filler = {
      id: 'card',
      sequenceIndex: 1,
      duration: 3,
      text: 'Revenue grew\nfor the third time',
      textFontSize: 120,
      ...card,
    };
    const startFrameSource = await drawScene({}, 1, 960, 540);
    // The card's lengths are halved along with the canvas: 540 / 1080 = 0.5, the same scale that
    // `drawScene` uses for the frame before the card.
    const job = { filler, fps: 30, sequenceCount: 2, pictures: new Map(), startFrameSource, layoutScale: 0.5 };
    createTitleCardPainter(context, job)(frameIndex);
    return context.canvas;
  });

/** Draws every cursor in every style, on a light and a dark background. */
const drawCursorSheet = (): OffscreenCanvas => {
  // Pixels per unit of the glyph box. It belongs to the cursor size of 2.5 used below; if only one
  // of the two changes, the cursors no longer sit in the middle of their cells.
  const glyphUnitPx = 3.75;
  const context = new OffscreenCanvas(1920, 1080).getContext('2d')!;
  for (const [row, style] of ['default', 'shadow', 'soft', 'contrast'].entries()) {
    for (const [column, type] of Object.keys(cursorShapes).entries()) {
      const x = (column % 8) * 240;
      // Each style has a band of 270 pixels with two lines of eight cells. That holds 16 shapes; a
      // 17th would be painted over by the next style, or fall off the canvas in the last one.
      const y = row * 270 + Math.floor(column / 8) * 135;
      // Adding the line number shifts the colours by one cell in the second line, which gives a
      // checkerboard instead of stripes.
      context.fillStyle = (column + Math.floor(column / 8)) % 2 ? '#2B2F3A' : '#F4F5F8';
      context.fillRect(x, y, 240, 135);
      const { hotspot } = cursorShapes[type as CursorGlyphKey];
      const toPixels = (units: number) => (units - GLYPH_BOX / 2) * glyphUnitPx;
      // `drawCursor` gets the point of the hotspot, not of the glyph's middle. The hotspot's
      // distance from the middle of the box is therefore added to the cell's centre; a hotspot
      // exactly in the middle adds 0.
      const point = { x: x + 120 + toPixels(hotspot.x), y: y + 67 + toPixels(hotspot.y) };
      drawCursor(context, point, { cursorSettings: normalizeCursorSettings({ style, size: 2.5 }), cursorType: type });
    }
  }
  return context.canvas;
};

/**
 * The keys are the names of the pictures. Their sizes and the badge canvases are made while the
 * module loads, so it needs a browser already then; the scenes themselves are drawn only when
 * `show` is called. The two motion blur cases differ in what changes from the frame before: the
 * first keeps the level at 1.8 and moves the centre, the second changes the level as well.
 */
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
  'zoom-and-cursor': frame({ zoom: { level: 2, x: 0.84, y: 0.18 }, cursor: { x: 0.961, y: 0.122 } }),
  'cursor-click': frame({ zoom: { level: 2.5, x: 0.84, y: 0.18 }, cursor: { x: 0.961, y: 0.122, pressedForMs: 60 } }),
  'cursor-styles': picture(async () => drawCursorSheet()),
  'motion-blur-pan': frame({ zoom: { level: 1.8, x: 0.5, y: 0.5 }, zoomBefore: { level: 1.8, x: 0.465, y: 0.52 } }),
  'motion-blur-zoom': frame({ zoom: { level: 1.5, x: 0.6, y: 0.4 }, zoomBefore: { level: 1.46, x: 0.59, y: 0.41 } }),
  'text-fade': moments([1.05, 1.1, 2, 3.9], {
    textOverlays: [
      normalizeTextOverlayGeometry(
        {
          ...span,
          ...onScreen(362, 418, 450, 140),
          text: 'Revenue is up\nfor the third time',
          fontSize: 42,
          fontWeight: 700,
          backgroundEnabled: true,
          backgroundColor: '#101426',
          backgroundRadius: 16,
          backgroundPadding: 20,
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
        ...onScreen(34, 480, 250, 110),
        text: 'All reports\nin one place',
        textAlign: 'left',
        color: '#4F6BFF',
        fontSize: 40,
      },
    ],
  }),
  'image-fade': withBadge('fade', [1.05, 1.15, 2, 3.9]),
  'image-blur': withBadge('blur', [1.05, 1.15, 2, 3.9]),
  'image-shake': withBadge('shake', [1.03, 1.1, 1.2, 2]),
  'image-scale': withBadge('scale', [1.03, 1.08, 2, 3.95]),
  'blurred-area': moments([1.05, 1.1, 2, 3.95], {
    blurOverlays: [{ ...span, ...onScreen(1392, 424, 458, 560), cornerRadius: 6, animationStyle: 'fade' }],
  }),
  'camera-bubble': withBubble({ shape: '16:9' }),
  'camera-bubble-moving': withBubble(
    { horizontalAlignment: 'left' },
    { previousSettings: DEFAULT_CAMERA_SETTINGS, mode: 'corner-to-corner', progress: 0.2 },
  ),
  'title-card-slide': titleCard(
    { animationStyle: 'slide', backgroundColor: '#2D3A8C', backgroundSecondaryColor: '#E0336B' },
    [12, 18, 45, 76],
  ),
  'title-card-stagger': titleCard({ animationDuration: 0.2, textAnimation: 'stagger' }, [3, 6, 10, 45]),
  'caption-default': withCaption({}),
  'caption-box': withCaption({ backgroundEnabled: true, strokeEnabled: false, highlightMode: 'single', maxWidth: 900 }),
  'caption-arriving': withCaption({ backgroundEnabled: true, maxWidth: 900 }, 0.05),
  strokes: withStrokes(1.5),
  'strokes-halfway': withStrokes(1.0),
  screenshot: picture(
    async () => {
      // Only the settings are needed, since `composeScreenshot` draws no scene. The size of 1220 ×
      // 812 below is not taken from the finished canvas, so it has to be adapted by hand when the
      // cut-out, the padding or the inset changes.
      const { settings } = onBackground(
        { wallpaperId: 'mac-15' },
        { inset: { enabled: true, width: 20 }, stroke: { enabled: true, width: 1, color: '#1C2333', opacity: 12 } },
      );
      return composeScreenshot(settings, await loadPicture(settings.background));
    },
    1220,
    812,
  ),
  'strokes-fading': withStrokes(2.25),
};
