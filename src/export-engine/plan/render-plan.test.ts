/*
 * Checks the arithmetic of an export plan without encoding a video. The tests build a scene from a
 * one-second segment at 30 frames per second and a recording of 1366 × 768, and state only what
 * differs from it. Some read sizes, slots and frame counts straight from the plan, others pass the
 * plan to `frameAt` to look at a single moment, and the last one goes on to stage a frame and
 * compares the video's edges with the canvas.
 */
import { expect, test, vi } from 'vitest';
import type { Size } from '#contracts/base/geometry';
import type { FrameSettings } from '#contracts/project/project-settings';
import type { VideoSegment } from '#contracts/project/video-segment';
import type { DrawingContext } from '#render-model/base/canvas';
import { createComposition, stageFrame } from '#render-model/compose/stage-frame';
import { DEFAULT_CURSOR_SETTINGS } from '#render-model/cursor/cursor-settings';
import { defaultSettings } from '#render-model/gallery/compose';
import { createFrameMoment, createFrameScene } from '#render-model/testing/frame-scene';
import { planFrameAlignedSegments } from './frame-aligned-segments';
import { frameAt } from './frame-at';
import { resolveExportFrameRate } from './output-size';
import { createRenderPlan, type PlannedScene } from './render-plan';

/**
 * Lays segments one behind another from time 0, so lengths of 1 and 0 give a segment from 0 to 1
 * and an empty one from 1 to 1. Ids restart at `segment-0` with each call.
 */
const endToEnd = (lengths: readonly number[]): VideoSegment[] => {
  let time = 0;
  return lengths.map((length, index) => {
    time += length;
    return { id: `segment-${index}`, startTime: time - length, endTime: time };
  });
};

/**
 * `video` is merged into the default video settings, while `changes` replaces whole fields of the
 * scene. It is spread last, so a test that passes its own `settings` overrides `video` as well.
 */
const plan = (changes: Partial<PlannedScene>, video: Partial<FrameSettings> = {}) =>
  createRenderPlan(
    {
      settings: { ...defaultSettings, video: { ...defaultSettings.video, ...video } },
      exportSettings: { format: 'mp4', frameRate: 30, resolution: '720p', compression: 'web' },
      canvasReferenceDimensions: null,
      cropRegion: null,
      canvasCropRegion: null,
      videoSegments: endToEnd([1]),
      fillerBlocks: [],
      segmentPaddingById: {},
      zoomPoints: [],
      cursorData: null,
      cursorSettings: DEFAULT_CURSOR_SETTINGS,
      hiddenCursorSegmentIds: [],
      ...changes,
    },
    { width: 1366, height: 768 },
  );

test.each([
  { lengths: [1 / 3, 1 / 3, 1 / 3], frames: [10, 10, 10], warnings: 0 },
  { lengths: [0.35, 0.35, 0.35], frames: [11, 10, 11], warnings: 0 },
  { lengths: [0.01, 0.01, 2], frames: [1, 1, 59], warnings: 0 },
  { lengths: [0.1000005, 0.0666672], frames: [3, 2], warnings: 0 },
  { lengths: [0.02, 0.01], frames: [1, 1], warnings: 1 },
])('segments of $lengths s get $frames frames', ({ lengths, frames, warnings }) => {
  // Restored at the end of each row, so that the calls of one row don't count in the next.
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const { frameAlignedSegments } = planFrameAlignedSegments(endToEnd(lengths), 30);
  expect(frameAlignedSegments.map(({ frameCount }) => frameCount)).toEqual(frames);
  expect(warn).toHaveBeenCalledTimes(warnings);
  warn.mockRestore();
});

// The longer side becomes 1280. Half the width of the recording is 683 × 768, a ratio of about
// 0.889, so the shorter side is 1138. The canvas crop in the last row is taken from the finished
// 1280 × 720: 0.333 of the width is 426 whole pixels.
test.each<[Partial<FrameSettings>, Partial<PlannedScene>, number, number]>([
  [{ aspectRatio: '9:16' }, {}, 720, 1280],
  [{ aspectRatio: '4:5' }, {}, 1024, 1280],
  [{ aspectRatio: 'custom', customCanvasWidth: 1001, customCanvasHeight: 1001 }, {}, 1280, 1280],
  [{ aspectRatio: 'fit' }, {}, 1280, 720],
  [{ aspectRatio: 'fit' }, { cropRegion: { x: 0, y: 0, width: 0.5, height: 1 } }, 1138, 1280],
  [{ aspectRatio: '16:9' }, { canvasCropRegion: { x: 0.1, y: 0, width: 0.333, height: 0.5 } }, 426, 360],
])('%j with %j is encoded at %i × %i', (video, changes, width, height) => {
  expect(plan(changes, video).encodedSize).toEqual({ width, height });
});

test('a frame rate is a whole number from 1 to 240', () => {
  // Rounding comes before the limits: 0.4 becomes 0 and is then raised to 1. A missing rate gets
  // the default of 30.
  expect([0.4, 500, 29.97, undefined].map(resolveExportFrameRate)).toEqual([1, 240, 30, 30]);
});

test('slots count the segments that play, and a card beyond them is dropped', () => {
  const { fillersBySlot, titleCardFrames, totalFrames } = plan({
    videoSegments: [...endToEnd([1, 0]), { id: 'no-speed', startTime: 1, endTime: 2, speed: 0 }],
    fillerBlocks: [
      { id: 'beyond', sequenceIndex: 3, duration: 1 },
      { id: 'second', sequenceIndex: 2, sequenceOrder: 1, duration: 0.01 },
      { id: 'first', sequenceIndex: 2.5, duration: 1, text: '  ', textFontSize: 300 },
      { id: 'empty', sequenceIndex: 0, duration: 0 },
    ],
  });
  expect(fillersBySlot).toMatchObject([
    [],
    [],
    [{ id: 'first', text: 'Type your text...', textFontSize: 240 }, { id: 'second' }],
  ]);
  // Segment frames and card frames are counted apart: twice 30 for the segments, and 30 + 1 for
  // the cards, as even 0.01 s takes a frame.
  expect([totalFrames, titleCardFrames]).toEqual([60, 31]);
});

test('a frame of a moved, faster segment after a title card reads each clock', () => {
  const moved = {
    id: 'moved',
    startTime: 3,
    endTime: 5,
    speed: 2,
    sourceIndex: 1,
    sourceStartTime: 7,
    sourceEndTime: 9,
  };
  // The moved segment is listed first but starts later, so the plan sorts it to index 1.
  const rendered = plan({
    videoSegments: [{ ...moved, sourceTimelineStartTime: 20 }, ...endToEnd([1])],
    fillerBlocks: [{ id: 'card', sequenceIndex: 1, duration: 2 }],
    zoomPoints: [{ id: 'zoom', startTime: 18, endTime: 30, zoomLevel: 2, mode: 'manual', centerX: 0.5, centerY: 0.5 }],
    hiddenCursorSegmentIds: ['moved'],
  });
  // Frame 15 is 0.5 s into the segment, which at double speed is 1 s of footage. The media file is
  // then at 7 + 1, the timeline at 3 + 1 and the effects at 20 + 1 seconds, while the output is at
  // 1 + 2 + 0.5. The zoom covers 21 s but not 4 s, which shows that it follows the effect clock.
  expect(frameAt(rendered, 1, 15)).toMatchObject({
    sourceIndex: 1,
    mediaSourceTime: 8,
    timeMs: 4000,
    effectTimeMs: 21_000,
    outputTime: 3.5,
    zoomState: { zoomLevel: 2 },
    hidden: true,
    transitionStartTimeMs: null,
    padding: 64,
    snapCamera: false,
  });
});

test.each<[string, boolean, Partial<VideoSegment>, Partial<PlannedScene>]>([
  ['a split', false, {}, {}],
  ['a split that changes the speed', false, { speed: 2 }, {}],
  ['a cut', true, { sourceStartTime: 1.1, sourceEndTime: 2.1, sourceTimelineStartTime: 1.1 }, {}],
  ['another source', true, { sourceIndex: 1 }, {}],
  ['a title card', true, {}, { fillerBlocks: [{ id: 'card', sequenceIndex: 1, duration: 2 }] }],
])('at %s the zoom camera jumps, and a cursor goes without fading: %s', (_, jumps, second, changes) => {
  const [before, after] = endToEnd([1, 1]);
  const rendered = plan({
    videoSegments: [before!, { ...after!, ...second }],
    hiddenCursorSegmentIds: [after!.id],
    ...changes,
  });
  // The first frame of the video has no footage before it, so the camera jumps there in each row.
  expect([0, 1].map((segment) => frameAt(rendered, segment, 0).snapCamera)).toEqual([true, jumps]);
  expect(frameAt(rendered, 1, 0)).toMatchObject({ hidden: true, transitionType: jumps ? null : 'hide' });
});

test('after a move, held zooms are connected where the recording plays on, and not over a cut', () => {
  const cutsAt = (firstEnd: number, secondStart: number): VideoSegment[] =>
    [
      { id: 'later', startTime: 0, endTime: 5, from: 20 },
      { id: 'first', startTime: 5, endTime: 5 + firstEnd, from: 0 },
      { id: 'second', startTime: 5 + firstEnd, endTime: 15 + firstEnd - secondStart, from: secondStart },
    ].map(({ from, ...segment }) => ({
      ...segment,
      sourceStartTime: from,
      sourceEndTime: from + segment.endTime - segment.startTime,
      sourceTimelineStartTime: from,
    }));
  const zoom = { zoomLevel: 2, mode: 'manual', centerX: 0.3, centerY: 0.5, holdZoom: true } as const;
  const zoomPoints = [
    { ...zoom, id: 'held', startTime: 2, endTime: 4.5 },
    { ...zoom, id: 'next', startTime: 5.5, endTime: 8, centerX: 0.7 },
  ];
  // Frame 30 × 4.8 shows second 4.8 of the recording, inside the gap. A center beyond 0.31 means
  // that the camera is already moving from 0.3 towards 0.7.
  const isConnected = (videoSegments: VideoSegment[]) =>
    frameAt(plan({ videoSegments, zoomPoints }), 1, 30 * 4.8).zoomState.centerX > 0.31;
  expect([isConnected(cutsAt(4.9, 5.1)), isConnected(cutsAt(7, 7))]).toEqual([false, true]);
});

// Without padding and rounded corners, a bare edge can come only from rounding. The 30 side
// lengths from 300 to 3722 are combined to 900 sizes, and the comparison allows no tolerance.
test('a video of any size fills its frames up to their edges', () => {
  const video = { ...defaultSettings.video, aspectRatio: 'fit' as const, padding: 0, borderRadius: 0 };
  const settings = { ...defaultSettings, video };
  const sides = Array.from({ length: 30 }, (_, index) => 300 + 118 * index);
  const sizes = sides.flatMap((width) => sides.map((height) => ({ width, height })));
  const isCovered = (size: Size) => {
    const { outputSize, layoutScale } = plan({ settings, canvasReferenceDimensions: size });
    const scene = createFrameScene(settings, layoutScale);
    const composition = createComposition({ canvas: outputSize } as DrawingContext, scene);
    const staged = stageFrame(composition, createFrameMoment(scene, 0), size)!;
    return staged.video.width === staged.canvas.width && staged.video.height === staged.canvas.height;
  };
  expect(sizes.filter((size) => !isCovered(size))).toEqual([]);
});
