/*
 * Times the cursor, zoom and drawing code against the cost of drawing one plain picture, and
 * returns rows for a benchmark table. That cost is measured once and handed to three groups, so
 * their ratios share one unit; the row for the longest frame is the exception and divides by 16
 * ms. Work too short to time singly runs in batches, and the result is divided by the batch size.
 */
import type { CursorData } from '#contracts/capture/cursor-data';
import type { ZoomPoint } from '#contracts/project/zoom-point';
import { drawCursor } from '../cursor/cursor-drawing';
import { getCursorAtTime } from '../cursor/cursor-interpolation';
import { normalizeCursorSettings } from '../cursor/cursor-settings';
import { buildSpringSmoothedCursorData } from '../cursor/cursor-smoothing';
import {
  applyCurrentFrameMotionBlur,
  computeMotionBlurComponents,
  type MotionBlurSnapshot,
} from '../motion/motion-blur';
import { getZoomStateAtTime } from '../zoom/zoom-state';
import {
  type BenchRow,
  createPicture,
  createSoftwareCanvas,
  FRAME_HEIGHT,
  FRAME_WIDTH,
  HOUR_MS,
  measureMs,
  measurePlainPictureMs,
  recordAnHour,
} from './measure';

const settings = normalizeCursorSettings({ hideWhenIdle: true });

const createZoom = (index: number, startTime: number, endTime: number): ZoomPoint => ({
  id: `${index}`,
  startTime,
  endTime,
  zoomLevel: 2,
  mode: 'auto',
  centerX: 0.5,
  centerY: 0.5,
  animationDuration: 1,
});

const benchTracks = (plainMs: number): BenchRow[] => {
  const hour = recordAnHour();
  // Changes with each run, from 0.11 in the warm-up to 0.16 in the fifth measured run, so that no
  // run can reuse a result remembered for equal settings.
  let smoothing = 0.1;
  const smooth = () => {
    smoothing += 0.01;
    buildSpringSmoothedCursorData(hour, { ...settings, smoothing });
  };
  const atRest: CursorData = {
    positions: hour.positions.map((sample) => ({ ...sample, x: 0.5, y: 0.5, pressed: false })),
  };
  // Asks for 1000 moments in the last second of the track, where the whole hour of rest lies
  // before them. A search back for the last movement would be slowest here.
  const restingFrames = () => {
    for (let frame = 0; frame < 1000; frame++) getCursorAtTime(atRest, HOUR_MS - 1 - frame, settings);
  };
  return [
    { name: 'smoothing the cursor track of an hour', ratio: measureMs(smooth, 5) / plainMs, limit: 800 },
    { name: 'the cursor after an hour at rest', ratio: measureMs(restingFrames, 5) / 1000 / plainMs, limit: 0.05 },
  ];
};

const benchZooms = (plainMs: number): BenchRow[] => {
  const hour = recordAnHour();
  // Zoom 99 runs from 3564 to 3584 s, so the list fills the recorded hour, with gaps of 16 s.
  const zooms = Array.from({ length: 100 }, (_, index) => createZoom(index, index * 36, index * 36 + 20));
  const stateAt = (time: number) => getZoomStateAtTime(zooms, time, { cursorData: hour, cursorSettings: settings });
  // Calculates the views of some zooms in advance, as an editor does in idle time.
  for (const { startTime, endTime } of zooms.slice(-10)) stateAt((startTime + endTime) / 2);
  // These times, 3565 to 3574.99 s, lie within the last zoom, which a search from the front of the
  // list reaches last.
  const lookUp = () => {
    for (let frame = 0; frame < 1000; frame++) stateAt(3565 + frame / 100);
  };

  // Steps through 75 frames at 60 per second, from 5 frames before a zoom starts to 69/60 s after
  // it. Keeps the slowest one, because an average would hide a single stutter.
  const longestFramesMs = zooms.slice(-10).map(({ startTime }) => {
    const framesMs = Array.from({ length: 75 }, (_, index) => {
      const start = performance.now();
      stateAt(startTime + (index - 5) / 60);
      return performance.now() - start;
    });
    return Math.max(...framesMs);
  });
  // The median of ten zooms, since other processes can slow one of them down.
  const longestFrameMs = longestFramesMs.sort((a, b) => a - b)[5]!;

  // A new zoom level for each run keeps a remembered camera path from answering in place of the
  // planning.
  let level = 1.5;
  const plan = () => {
    level += 0.01;
    getZoomStateAtTime([{ ...createZoom(0, 0, 600), zoomLevel: level }], 300, { cursorData: hour });
  };
  return [
    { name: 'the zoom among 100', ratio: measureMs(lookUp, 9) / 1000 / plainMs, limit: 0.05 },
    { name: 'longest frame as a zoom begins, in 16 ms', ratio: longestFrameMs / 16, limit: 1 },
    { name: 'planning the camera of a 10-minute zoom', ratio: measureMs(plan, 5) / plainMs, limit: 1500 },
  ];
};

const benchDrawing = (plainMs: number): BenchRow[] => {
  const context = createSoftwareCanvas();
  const picture = createPicture();
  const finish = () => context.getImageData(0, 0, 1, 1);
  const current: MotionBlurSnapshot = { time: 1, zoomCenterX: 960, zoomCenterY: 540, zoomLevel: 1.5 };
  const blurFrom = (previous: Partial<MotionBlurSnapshot>) => {
    // The earlier view is 30 ms older. With a centre of 800 instead of 960, the view pans by 160
    // pixels in that time.
    const from = { ...current, time: 0.97, ...previous };
    const components = computeMotionBlurComponents(from, current, FRAME_WIDTH, FRAME_HEIGHT);
    const draw = () =>
      applyCurrentFrameMotionBlur(context, picture, components, { x: 0, y: 0, w: FRAME_WIDTH, h: FRAME_HEIGHT });
    return measureMs(draw, 7, finish) / plainMs;
  };
  // The step of 100.3 puts most cursors at fractions of a pixel, such as 400.3 and 500.6.
  const drawTenCursors = () => {
    for (let index = 0; index < 10; index++) {
      drawCursor(context, { x: 300 + index * 100.3, y: 500 }, { cursorSettings: settings });
    }
  };
  return [
    { name: 'a cursor', ratio: measureMs(drawTenCursors, 15, finish) / 10 / plainMs, limit: 1.5 },
    { name: 'motion blur of a fast pan', ratio: blurFrom({ zoomCenterX: 800 }), limit: 60 },
    { name: 'motion blur of a fast pan and zoom', ratio: blurFrom({ zoomCenterX: 800, zoomLevel: 1.4 }), limit: 100 },
  ];
};

/** Measures how fast a page calculates times, zooms and cursors, with a canvas in main memory. */
export const benchTimeAndMotion = (): BenchRow[] => {
  const plainMs = measurePlainPictureMs();
  return [...benchTracks(plainMs), ...benchZooms(plainMs), ...benchDrawing(plainMs)];
};
