/*
 * Measures how long drawing takes and returns rows with a ratio and its limit. Frame times are
 * divided by the time of one plain `drawImage` of the same picture, so that the ratios depend less
 * on the speed of the machine. The crop of a screenshot is compared with a fixed duration instead.
 * The scenarios draw on one shared context, one after the other.
 */
import type { Overlay } from '#contracts/project/overlays';
import type { ProjectSettings } from '#contracts/project/project-settings';
import { drawProjectedCursorOverlay } from '../cursor/cursor-drawing';
import { normalizeCursorSettings } from '../cursor/cursor-settings';
import { computeCursorSwayRotation } from '../cursor/cursor-sway';
import { FrameBackdrop } from '../frame/frame-backdrop';
import { drawFramedVideo, type FramedVideo } from '../frame/framed-video';
import { renderAnnotations } from '../overlays/annotation-render';
import { analyzeBalancedCropFromBitmap } from '../screenshot/balanced-crop';
import { type BenchRow, createPicture, createSoftwareCanvas, FRAME_HEIGHT, FRAME_WIDTH, measureMs } from './measure';

const canvas = { width: FRAME_WIDTH, height: FRAME_HEIGHT };
/**
 * Has its centre at the camera's centre: 96 + 1728 / 2 = 960 and 54 + 972 / 2 = 540.
 */
const frame = { x: 96, y: 54, width: 1728, height: 972 };
const still = { canvasWidth: FRAME_WIDTH, canvasHeight: FRAME_HEIGHT, centerX: 960, centerY: 540, zoom: 1 };
const cursorSettings = normalizeCursorSettings();

const settings: ProjectSettings = {
  background: {
    type: 'gradient',
    color: '#2D3A8C',
    secondaryColor: '#E0336B',
    gradientAngle: 45,
    pattern: 'none',
    patternOpacity: 0.1,
  },
  video: {
    aspectRatio: '16:9',
    customCanvasWidth: 1280,
    customCanvasHeight: 720,
    padding: 54,
    borderRadius: 24,
    videoScale: 100,
    horizontalAlignment: 'center',
    verticalAlignment: 'middle',
    stroke: { enabled: false, width: 2, color: '#000000' },
    shadow: { enabled: true },
    exportFps: 30,
  },
};

/**
 * Fills rows of four. Index 5, for example, is in the second column and row, at x 0.27 and y 0.4.
 * Each call starts at index 0 again, so overlays of different kinds cover each other.
 */
const placeOverlays = <Extra>(count: number, extra: Extra): (Overlay & Extra)[] =>
  Array.from({ length: count }, (_, index) => ({
    id: `${index}`,
    startTime: 0,
    endTime: 60,
    x: 0.05 + 0.22 * (index % 4),
    y: 0.1 + 0.3 * Math.floor(index / 4),
    width: 0.2,
    height: 0.15,
    ...extra,
  }));

/** Pen strokes drawn throughout a long recording, of which only the last are still visible. */
const drawManyStrokes = (): Parameters<typeof renderAnnotations>[1] => ({
  version: 1,
  coordinateSpace: 'video-normalized',
  strokes: Array.from({ length: 200 }, (_, index) => ({
    id: `${index}`,
    color: '#FF3B30',
    startedAt: index * 1000,
    completedAt: index * 1000 + 800,
    points: Array.from({ length: 80 }, (__, point) => ({
      x: 0.1 + point / 100,
      y: 0.5 + 0.2 * Math.sin(point / 9 + index),
      timestamp: index * 1000 + point * 10,
    })),
  })),
});

/** Measures frames of a recording. The picture for comparison is drawn at the same place as the video. */
export const benchFrames = (): BenchRow[] => {
  const context = createSoftwareCanvas();
  const source = createPicture();
  // Reading a pixel back forces the canvas to finish the drawing that is still queued, which would
  // otherwise be missing from the measured time.
  const finish = () => context.getImageData(0, 0, 1, 1);
  const drawPlainly = () => context.drawImage(source, frame.x, frame.y, frame.width, frame.height);
  const plainMs = measureMs(drawPlainly, 25, finish);

  const measureFrames = (getFrame: (index: number) => Partial<FramedVideo>): number => {
    // A new backdrop for each scenario, so that none starts with what another one has left in it.
    const backdrop = new FrameBackdrop();
    let index = 0;
    const draw = () => {
      // The fields from `getFrame` come last and replace the defaults, such as the still camera.
      const video: FramedVideo = {
        canvas,
        camera: still,
        frame,
        padding: settings.video.padding,
        borderRadius: settings.video.borderRadius,
        settings,
        layoutScale: 1,
        source,
        sourceRect: { x: 0, y: 0, ...canvas },
        time: 1 + index / 60,
        ...getFrame(index),
      };
      drawFramedVideo(context, backdrop, video);
      // Moves the cursor by one pixel per frame, so that its position is never the same twice.
      const point = { x: 700 + index, y: 500 };
      const rotation = computeCursorSwayRotation(context, point.x, point.y, index * 16, cursorSettings);
      // Takes the camera from `video`, not `still`, so that the cursor follows a zoom set by the
      // scenario.
      drawProjectedCursorOverlay(context, point, video.camera, { cursorSettings, rotation });
      index++;
    };
    // Draws one frame before the measurement, so that the cost of the first frame isn't counted.
    // The measured frames start at index 1.
    draw();
    // A result of 3 means that a frame takes as long as three plain draws.
    return measureMs(draw, 25, finish) / plainMs;
  };

  // The `src` of the image overlays must be a key of `images`, which maps it to the picture.
  const overlays = {
    textOverlays: placeOverlays(4, { text: 'Revenue is up', backgroundEnabled: true }),
    blurOverlays: placeOverlays(3, { pixelSize: 14 }),
    imageOverlays: placeOverlays(3, { src: 'picture' }),
    images: new Map([['picture', source]]),
  };
  const strokes = drawManyStrokes();
  // At 200,000 ms all strokes are complete: the last one starts at 199,000 and ends at 199,800.
  const drawStrokes = () => renderAnnotations(context, strokes, 200_000, frame);
  // The zooming scenario adds 0.0005 to the zoom in each frame, so no frame can reuse the camera
  // of the one before.
  return [
    { name: 'a still frame', ratio: measureFrames(() => ({})), limit: 3 },
    {
      name: 'a frame while the camera zooms',
      ratio: measureFrames((index) => ({ camera: { ...still, zoom: 1.02 + index / 2000 } })),
      limit: 8,
    },
    { name: 'a frame with ten overlays', ratio: measureFrames(() => overlays), limit: 8 },
    { name: 'a recording with 200 old strokes', ratio: measureMs(drawStrokes, 15, finish) / plainMs, limit: 25 },
  ];
};

/** Measures the automatic crop of a screenshot with a width of 5,000 pixels. */
export const benchBalancedCrop = (): BenchRow[] => {
  const screenshot = new OffscreenCanvas(5120, 2880);
  const context = screenshot.getContext('2d')!;
  context.fillStyle = '#DDE2E8';
  context.fillRect(0, 0, 5120, 2880);
  // Leaves a plain border of uneven width around the content: 800 pixels on the left, 720 on the
  // right, 400 at the top and 480 at the bottom.
  context.drawImage(createPicture(), 800, 400, 3600, 2000);
  // Must come after all drawing, because it takes the pixels away from the canvas and leaves it
  // blank. It runs once, outside the measured function.
  const bitmap = screenshot.transferToImageBitmap();
  const durationMs = measureMs(() => analyzeBalancedCropFromBitmap(bitmap), 5);
  // The ratio is the share of 500 ms that was used, so 250 ms gives 0.5 and the limit of 1 stands
  // for the full time.
  return [{ name: 'finding the content of a 5K screenshot, in 500 ms', ratio: durationMs / 500, limit: 1 }];
};
