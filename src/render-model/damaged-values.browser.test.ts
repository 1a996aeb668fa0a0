/*
 * Feeds damaged values to the drawing functions and checks that they neither throw nor leave the
 * canvas in a changed state. Each case holds a name, a set of complete values and a callback that
 * passes them to one function. The generator walks through these values and yields one copy per
 * damage, each with a path that says what was replaced. Every copy is drawn on a canvas of its
 * own, and the problems are collected, so that one run reports all of them.
 */
import { expect, test } from 'vitest';
import { drawInRoundedRectangle } from './base/smooth-clip';
import { drawProjectedCursorOverlay } from './cursor/cursor-drawing';
import { normalizeCursorSettings } from './cursor/cursor-settings';
import { drawStrokedFrame } from './frame/framed-video';
import { drawFrameShadow } from './frame/shadow-geometry';
import { DEFAULT_ANNOTATION_BRUSH, renderAnnotations } from './overlays/annotation-render';
import { applyBlurOverlaysToCanvas } from './overlays/blur-overlay-render';
import { drawCroppedImage } from './overlays/image-crop';
import { applyImageOverlaysToCanvasWithSources } from './overlays/image-overlay-render';
import { createTestCanvas } from './testing/canvas';
import { getDefaultPreset } from './text/subtitle-presets';
import { drawSubtitlesAtTime } from './text/subtitle-render';
import { applyTextOverlaysToCanvas } from './text/text-overlay-render';
import { drawFillerBackground } from './timeline/filler-blocks';
import { drawWallpaperBackground } from './wallpaper/wallpaper-background';
import { drawWallpaperCover } from './wallpaper/wallpaper-cover';
import { applyWallpaperEffects } from './wallpaper/wallpaper-effects';

/**
 * Stand in for numbers, but also for booleans, null and undefined, as everything that isn't a
 * string, array or object gets this list.
 */
const badNumbers = [Number.NaN, Number.POSITIVE_INFINITY, -7, 0, null, undefined];
const badTexts = ['', 'nonsense', null, undefined];

/** Yields copies of a record with one damaged value each, and the value's path. */
function* damage(value: unknown, path = ''): Generator<[path: string, damaged: unknown]> {
  // Arrays must be tested before objects, because typeof gives 'object' for both and the object
  // branch would spread an array into a plain object.
  if (Array.isArray(value)) {
    // An array is also emptied as a whole, to cover code that relies on a first item. Objects are
    // not replaced themselves; only the values in them are.
    yield [`${path} = []`, []];
    for (const [index, item] of value.entries()) {
      // The recursion damages the item, and each level puts the result into a copy of its own
      // container. The original stays as it is, but its undamaged parts are shared by all copies,
      // so a draw callback must not write to its values.
      for (const [where, damaged] of damage(item, `${path}[${index}]`)) yield [where, value.with(index, damaged)];
    }
  } else if (typeof value === 'object' && value !== null) {
    for (const [key, item] of Object.entries(value)) {
      // The path grows on the way down, for example to '.document.strokes[0].points[2].x = NaN'.
      for (const [where, damaged] of damage(item, `${path}.${key}`)) yield [where, { ...value, [key]: damaged }];
    }
  } else {
    // One yield per bad value, so a case has six copies per number and four per string. The
    // rounded rectangle has five numbers, the four of its frame and the radius, and thus 30
    // copies.
    for (const bad of typeof value === 'string' ? badTexts : badNumbers) yield [`${path} = ${String(bad)}`, bad];
  }
}

/**
 * Callbacks use this picture directly instead of taking it from their values, so it is never
 * damaged. Its 40 × 20 pixels match the source size in the case of the protected areas.
 */
const picture = createTestCanvas(40, 20, '#FF0000').canvas;
const box = { x: 10, y: 10, width: 100, height: 50 };
const destination = { destX: 0, destY: 0, destWidth: 200, destHeight: 100 };
/**
 * Starts just before time 1, at which the cases with overlays are drawn, so the undamaged overlay
 * is within its time span.
 */
const overlay = { id: 'a', startTime: 0.95, endTime: 5, x: 0.1, y: 0.1, width: 0.5, height: 0.5 };
const words = [{ id: 'w', text: 'Hello', timelineStart: 1, timelineEnd: 2 }];
/**
 * Four points from x = 0 to 0.75, a second apart. The last timestamp, 3, is also the time at which
 * the pen strokes are drawn.
 */
const points = [0, 1, 2, 3].map((index) => ({ x: index / 4, y: 0.5, timestamp: index }));

type Context = OffscreenCanvasRenderingContext2D;
/**
 * The type parameter checks each callback against the values of its own case. The cast then drops
 * that type, so that cases with different values fit into one table, and so that the test may pass
 * damaged copies that no longer match it.
 */
const drawing = <Values>(name: string, values: Values, draw: (context: Context, values: Values) => void) =>
  [name, values, draw as (context: Context, values: unknown) => void] as const;

// Whatever should be damaged must be part of a case's values; what a callback adds itself, such as
// the map of sources or the normalized cursor settings, stays intact. A callback must also survive
// the damage until it reaches the function under test: the wallpaper's sizes have defaults of 0
// because their array is emptied too.
test.each([
  drawing('cropped picture', { crop: { x: 0.2, y: 0.2, width: 0.5, height: 0.5 }, box }, (context, { crop, box }) =>
    drawCroppedImage(context, picture, crop, box),
  ),
  drawing(
    'shadow',
    { frame: box, radius: 8, scale: 1, shadow: { enabled: true, color: '#000', opacity: 50, size: 50 } },
    (context, { frame, radius, shadow, scale }) => drawFrameShadow(context, frame, radius, shadow, scale),
  ),
  drawing(
    'stroke around a frame',
    { frame: box, radius: 8, scale: 1, stroke: { enabled: true, width: 2, color: '#000', opacity: 50 } },
    (context, { frame, radius, stroke, scale }) => drawStrokedFrame(context, frame, radius, stroke, scale, () => {}),
  ),
  drawing('rounded rectangle', { frame: box, radius: 8 }, (context, { frame, radius }) =>
    drawInRoundedRectangle(context, frame, radius, () => context.fillRect(0, 0, 50, 50)),
  ),
  drawing(
    'text',
    {
      ...destination,
      time: 1,
      overlays: [
        {
          ...overlay,
          text: 'Hello there',
          fontFamily: 'Arial',
          fontSize: 200,
          fontWeight: 700,
          textWidth: 500,
          color: '#000',
          opacity: 90,
          textAlign: 'left' as const,
          animationStyle: 'fade' as const,
          backgroundEnabled: true,
          backgroundColor: '#FFF',
          backgroundOpacity: 50,
          backgroundRadius: 10,
          backgroundPadding: 10,
        },
      ],
    },
    (ctx, values) => applyTextOverlaysToCanvas({ ctx, ...values }),
  ),
  drawing(
    'pictures',
    {
      ...destination,
      time: 1,
      overlays: [
        {
          ...overlay,
          src: 'a',
          crop: { x: 0, y: 0, width: 0.5, height: 1 },
          animation: 'blur',
          animationDuration: 1,
          animationSettings: { duration: 1, blur: 5, delay: 0 },
        },
      ],
    },
    (ctx, values) => applyImageOverlaysToCanvasWithSources({ ctx, sources: new Map([['a', picture]]), ...values }),
  ),
  drawing(
    'protected areas',
    {
      ...destination,
      sourceX: 0,
      sourceY: 0,
      sourceWidth: 40,
      sourceHeight: 20,
      time: 1,
      useOverlayRenderScale: true,
      overlays: [{ ...overlay, pixelSize: 9, cornerRadius: 5, renderScale: 2, animationStyle: 'fade' as const }],
    },
    (ctx, values) => applyBlurOverlaysToCanvas({ ctx, source: picture, ...values }),
  ),
  drawing(
    'captions',
    {
      canvas: { width: 200, height: 100 },
      time: 1,
      captions: [{ id: 'c', startTime: 0.95, endTime: 5, lines: [words] }],
      preset: { ...getDefaultPreset(), backgroundEnabled: true, positionX: 0.5, positionY: 0.5 },
    },
    (context, { canvas, time, captions, preset }) => drawSubtitlesAtTime(context, captions, time, { canvas, preset }),
  ),
  drawing(
    'pen strokes',
    {
      time: 3,
      frame: box,
      cropRegion: { x: 0, y: 0, width: 0.9, height: 1 },
      document: {
        version: 1 as const,
        coordinateSpace: 'video-normalized' as const,
        brush: { ...DEFAULT_ANNOTATION_BRUSH, opacity: 1 },
        sourceWidth: 200,
        sourceHeight: 100,
        strokes: [
          { id: 'a', color: '#F00', points, startedAt: 0, completedAt: 3, forceFadeStartedAt: 2 },
          { id: 'b', color: '#F00', points: points.slice(0, 1), startedAt: 0, completedAt: null },
        ],
      },
    },
    (context, { document, time, frame, cropRegion }) =>
      renderAnnotations(context, document, time, frame, { cropRegion }),
  ),
  drawing(
    'background',
    {
      width: 200,
      height: 100,
      background: {
        type: 'gradient' as const,
        color: '#F00',
        secondaryColor: '#00F',
        gradientAngle: 45,
        gradientStops: [0, 100].map((position) => ({ color: '#0F0', position })),
        pattern: 'none',
        patternOpacity: 0,
      },
    },
    (context, { background, width, height }) => drawWallpaperBackground(context, background, { width, height }),
  ),
  drawing(
    'wallpaper',
    { size: [40, 20, 200, 100] as const, transform: { scale: 1.5, focalX: 0.2, focalY: 0.2 } },
    (context, { size: [width = 0, height = 0, targetWidth = 0, targetHeight = 0], transform }) =>
      drawWallpaperCover(
        context,
        { picture, size: { width, height } },
        { width: targetWidth, height: targetHeight },
        transform,
      ),
  ),
  drawing(
    'wallpaper effects',
    Object.fromEntries(
      ['blur', 'noise', 'dither', 'ascii', 'pixelate', 'monochrome'].map((name) => [
        name,
        { enabled: true, amount: 50, opacity: 50, seed: 5 },
      ]),
    ),
    (context, effects) => applyWallpaperEffects(context, 200, 100, effects),
  ),
  drawing(
    'title card',
    {
      id: 'a',
      sequenceIndex: 0,
      duration: 2,
      backgroundColor: '#F00',
      backgroundSecondaryColor: '#00F',
      backgroundGradientAngle: 45,
      backgroundGradientStops: [0, 100].map((position) => ({ color: '#0F0', position })),
    },
    (context, card) => drawFillerBackground(context, card as never, { width: 200, height: 100 }, '#FFF'),
  ),
  drawing(
    'cursor',
    {
      point: { x: 50, y: 50 },
      camera: { canvasWidth: 200, canvasHeight: 100, centerX: 100, centerY: 50, zoom: 1.5 },
      options: { cursorType: 'pointer', opacity: 0.5, scale: 1, rotation: 0.1 },
    },
    (context, { point, camera, options }) =>
      drawProjectedCursorOverlay(context, point, camera, {
        ...options,
        cursorSettings: normalizeCursorSettings(),
      }),
  ),
])('%s: a damaged value never stops the drawing and leaves the canvas as usable as before', (_, values, draw) => {
  const failures: string[] = [];
  for (const [where, damaged] of damage(values)) {
    // A new canvas for each copy keeps settings left behind by one drawing from being blamed on
    // the next.
    const { context } = createTestCanvas(200, 100);
    try {
      draw(context, damaged);
    } catch (error) {
      // The loop goes on after an error, and the canvas is still checked below. A drawing that
      // throws between save and restore can therefore add two entries.
      failures.push(`${where}: ${error}`);
    }
    const { globalAlpha, filter, globalCompositeOperation } = context;
    // Compares these settings with the defaults of a new context. Colors, line widths and the clip
    // aren't compared, so a drawing may leave those changed without failing here.
    const isClean = context.getTransform().isIdentity && globalAlpha === 1 && filter === 'none';
    if (!isClean || globalCompositeOperation !== 'source-over') failures.push(`${where}: left its settings`);
  }
  // Comparing with an empty list, rather than counting, makes the failure message show every path.
  expect(failures).toEqual([]);
});
