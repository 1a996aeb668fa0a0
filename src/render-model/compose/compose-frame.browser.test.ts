/*
 * Checks composed frames by drawing them on real canvases and reading the pixels back. Each test
 * gets its own canvas, scene and composition from one helper, whose draw function keeps using the
 * same composition. Later frames therefore depend on earlier ones, which the tests of motion blur
 * and of skipped frames need. Unless a test sets another layout scale, the canvas measures 480 ×
 * 270, a quarter of the reference size.
 */
import { expect, test } from 'vitest';
import { DEFAULT_CAMERA_SETTINGS } from '#contracts/capture/camera-bubble';
import type { FrameSettings } from '#contracts/project/project-settings';
import { drawInRoundedRectangle } from '../base/smooth-clip';
import { computeCameraOverlayPlacement } from '../frame/camera-bubble-layout';
import { defaultSettings, plainBackground } from '../gallery/compose';
import { createTestCanvas } from '../testing/canvas';
import { createFrameMoment, createFrameScene } from '../testing/frame-scene';
import { type ComposeOptions, composeFrame } from './compose-frame';
import type { FrameMoment, FramePictures, FrameScene } from './frame-scene';
import { createComposition } from './stage-frame';

const [white, red, blue] = [
  [255, 255, 255],
  [255, 0, 0],
  [0, 0, 255],
];
const sourceRect = { x: 0, y: 0, width: 320, height: 180 };
const whiteSource = createTestCanvas(320, 180).canvas;
/**
 * Red on the left and blue on the right, so that a swapped or shifted picture shows in single
 * pixels.
 */
const halves = createTestCanvas(320, 180, '#FF0000');
halves.context.fillStyle = '#0000FF';
halves.context.fillRect(160, 0, 160, 180);

/**
 * Background and default source are both white and the shadow is off, so an empty drawn box means
 * that nothing was drawn on top of the video. Changes to the scene are spread last and win over
 * the defaults.
 */
const setUp = (changes: Partial<FrameScene> = {}, video: Partial<FrameSettings> = {}) => {
  const { layoutScale = 0.25 } = changes;
  const surface = createTestCanvas(1920 * layoutScale, 1080 * layoutScale);
  const settings = {
    background: { ...plainBackground, color: '#FFFFFF' },
    video: { ...defaultSettings.video, shadow: { enabled: false }, ...video },
  };
  const composition = createComposition(surface.context, { ...createFrameScene(settings, layoutScale), ...changes });
  const draw = (
    seconds: number,
    pictures: Partial<FramePictures> = {},
    options: ComposeOptions = {},
    moment: Partial<FrameMoment> = {},
  ) =>
    composeFrame(
      composition,
      { ...createFrameMoment(composition.scene, seconds), ...moment },
      { source: whiteSource, sourceRect, ...pictures },
      options,
    );
  return { ...surface, draw, rest: createFrameMoment(composition.scene, 0).zoomState };
};

/**
 * Two equal samples, at 0 and 9000 ms, keep the cursor still for all times the tests draw.
 */
const restingAt = (x: number, y: number) => ({ positions: [0, 9000].map((timestamp) => ({ x, y, timestamp })) });

test('a video pinned to a corner of a custom canvas shows there', () => {
  const pinned = {
    aspectRatio: 'custom',
    videoScale: 50,
    horizontalAlignment: 'left',
    verticalAlignment: 'top',
  } as const;
  // The padding of 108 becomes 27 at a quarter of the size. This leaves a height of 270 − 54 =
  // 216, half of which is 108, and 16:9 makes the width 192. The edges are inclusive: 27 + 192 − 1
  // = 218 and 27 + 108 − 1 = 134.
  const { draw, drawnBox } = setUp({}, { ...pinned, padding: 108, borderRadius: 0 });
  draw(0, { source: halves.canvas });
  expect(drawnBox()).toEqual({ left: 27, top: 27, right: 218, bottom: 134 });
});

test('nothing of an earlier frame stays where the camera looks beyond the canvas', () => {
  const { draw, pixel, context, rest } = setUp({}, { padding: 0 });
  // Green stands for the earlier frame. It would still show at (5, 5) if the new frame left the
  // area beyond the canvas unpainted.
  context.fillStyle = '#00FF00';
  context.fillRect(0, 0, 480, 270);
  const edge = { snapToVideoEdge: true, snapToVideoEdgePadding: -80, cameraOverlayBlend: 1 };
  draw(0, { source: halves.canvas }, {}, { zoomState: { ...rest, ...edge, zoomLevel: 2, centerX: 0, centerY: 0 } });
  expect([pixel(5, 5), pixel(100, 100)]).toEqual([white, red]);
});

test('the cursor grows with the resolution, and is left out beside the crop and under a title card', () => {
  const cursorBox = (changes: Partial<FrameScene>, options: ComposeOptions = {}) => {
    const { draw, drawnBox } = setUp({ cursorData: restingAt(0.5, 0.5), ...changes });
    draw(1, {}, options);
    return drawnBox();
  };
  const [small, large] = [cursorBox({ layoutScale: 0.5 })!, cursorBox({ layoutScale: 1 })!];
  // A precision of 0 accepts a difference below 0.5, which leaves room for boxes measured in whole
  // pixels.
  expect((large.bottom - large.top) / (small.bottom - small.top)).toBeCloseTo(2, 0);
  // The cursor at 0.5 lies exactly on the left edge of this crop and still counts as inside. The
  // next crop starts at 0.501, just past it.
  expect(cursorBox({ cropRegion: { x: 0.5, y: 0, width: 0.5, height: 1 } })).not.toBeNull();
  expect(cursorBox({ cropRegion: { x: 0.501, y: 0, width: 0.4, height: 1 } })).toBeNull();
  expect(cursorBox({}, { isEdge: true })).toBeNull();
});

// Blocks of 192 pixels divide a width of 1920 into 10 colours at any resolution. Zoom 2 shows 480
// to 1440, which is block 2.5 to 7.5, so the blocks 2 to 7 are visible: 6 colours.
test.each([
  ['720p', 2 / 3, 1, 10],
  ['4K', 2, 1, 10],
  ['4K under a zoom to the middle half', 2, 2, 6],
])('a blurred area of 1920 pixels leaves as many colours in %s', (_, layoutScale, zoomLevel, expected) => {
  const ramp = createTestCanvas(320, 180);
  const colors = ramp.context.createLinearGradient(0, 0, 320, 0);
  colors.addColorStop(0, 'black');
  colors.addColorStop(1, 'white');
  ramp.context.fillStyle = colors;
  ramp.context.fillRect(0, 0, 320, 180);
  const blur = { id: 'blur', startTime: 0, endTime: 9, x: 0, y: 0, width: 1, height: 1, pixelSize: 192 };
  // Without padding and round corners the video fills the canvas, so no background colour enters
  // the count.
  const { draw, context, canvas, rest } = setUp({ layoutScale, blurOverlays: [blur] }, { padding: 0, borderRadius: 0 });
  draw(1, { source: ramp.canvas }, {}, { zoomState: { ...rest, zoomLevel }, snapCamera: true });
  const { data } = context.getImageData(0, 400, canvas.width, 1);
  // The ramp is grey, so the red value, every fourth byte, is enough to tell colours apart.
  expect(new Set(data.filter((_level, at) => at % 4 === 0)).size).toBe(expected);
});

test('a mirrored bubble swaps its sides and keeps its round corners', () => {
  const { draw, pixel, drawnBox } = setUp({ layoutScale: 0.5 });
  const settings = { ...DEFAULT_CAMERA_SETTINGS, radius: 60 };
  draw(0, {
    bubble: {
      picture: halves.canvas,
      mirrored: true,
      place: (canvas, video) => computeCameraOverlayPlacement({ settings, canvas, video, blend: 0 }),
    },
  });
  // The bubble is 135 pixels wide and high and ends 16 pixels from the right and bottom edges of
  // the 960 × 540 canvas.
  expect(drawnBox()).toEqual({ left: 809, top: 389, right: 943, bottom: 523 });
  // Blue now lies on the left. The last point is 2 pixels inside the corner of the box and stays
  // white because the rounding cuts it off.
  expect([pixel(820, 450), pixel(930, 450), pixel(811, 391)]).toEqual([blue, red, white]);
});

test('corners are round under a mirroring transform too', () => {
  const { context, pixel } = createTestCanvas(100, 100);
  // Maps x to 100 − x, so the rectangle from 10 to 70 appears from 30 to 90. The first two points
  // checked lie just inside opposite corners of that area.
  context.setTransform(-1, 0, 0, 1, 100, 0);
  context.fillStyle = '#FF0000';
  // The fill covers the whole canvas, so the clip alone gives the shape.
  drawInRoundedRectangle(context, { x: 10, y: 10, width: 60, height: 60 }, 20, () => context.fillRect(0, 0, 100, 100));
  expect([pixel(31, 11), pixel(88, 68), pixel(60, 40)]).toEqual([white, white, red]);
});

test.each<[ComposeOptions, Partial<FrameMoment>, boolean]>([
  [{ motionBlur: 'smear' }, {}, true],
  [{ motionBlur: 'smear' }, { isAutoZoom: true }, false],
  [{ motionBlur: 'smear' }, { snapCamera: true }, false],
  [{ motionBlur: 'ghosts' }, { isAutoZoom: true }, true],
])('a pan with %j and %j is blurred: %s', (options, moment, isBlurred) => {
  // Draws the same pan with and without motion blur and compares the middle row of the last
  // frames.
  const [blurred, sharp] = [options, {}].map((chosen) => {
    const { draw, context, rest } = setUp();
    // The target stays at 0.7 for the third frame. A camera that snaps has stopped by then and
    // leaves nothing to blur, while one that trails its target is still moving.
    for (const [index, centerX] of [0.3, 0.7, 0.7].entries()) {
      draw(index / 20, { source: halves.canvas }, chosen, { ...moment, zoomState: { ...rest, zoomLevel: 2, centerX } });
    }
    return context.getImageData(0, 135, 480, 1).data.join();
  });
  expect(blurred !== sharp).toBe(isBlurred);
});

test('a pan shows nothing of a blurred area beside the mosaic', () => {
  // The area covers 144 to 176 by 81 to 99 in the source picture. The red patch, 148 to 172 by 84
  // to 96, lies fully inside it, so red beside the mosaic could come only from a ghost.
  const blur = { id: 'blur', startTime: 0, endTime: 9, x: 0.45, y: 0.45, width: 0.1, height: 0.1 };
  const secret = createTestCanvas(320, 180);
  secret.context.fillStyle = '#FF0000';
  secret.context.fillRect(148, 84, 24, 12);
  const [moving, resting] = [{ motionBlur: 'ghosts' } as const, {}].map((options) => {
    const { draw, drawnBox, rest } = setUp({ blurOverlays: [blur] }, { padding: 0 });
    for (const [index, centerY] of [0.4, 0.5, 0.6].entries()) {
      draw(index / 30, { source: secret.canvas }, options, { zoomState: { ...rest, zoomLevel: 2, centerY } });
    }
    return drawnBox();
  });
  // Both runs end with the same view, so a ghost that uncovered the patch would enlarge the drawn
  // box of the moving run.
  expect(moving).toEqual(resting);
});

test('a frame is drawn again only when its picture or what lies on it has changed', () => {
  const text = {
    id: 'text',
    text: 'Look',
    startTime: 2,
    endTime: 4,
    x: 0,
    y: 0,
    width: 0.5,
    height: 0.5,
    animationStyle: 'fade',
  } as const;
  const { draw } = setUp({ textOverlays: [text], cursorData: restingAt(0.5, 0.5) });
  // The picture changes at 1.2. At 2.1 the text is fading in, by 2.5 it has reached another
  // opacity, and 2.6 looks the same as 2.5. At 4.5 the text is gone, which needs a new drawing
  // although the picture is the same.
  const frames = [
    [1, 'a'],
    [1.1, 'a'],
    [1.2, 'b'],
    [2.1, 'b'],
    [2.5, 'b'],
    [2.6, 'b'],
    [4.5, 'b'],
  ] as const;
  expect(frames.map(([time, sourceKey]) => draw(time, { sourceKey }).isDrawn)).toEqual([
    true,
    false,
    true,
    true,
    true,
    false,
    true,
  ]);
});
