/*
 * Tests how `planJob` places a scene's clips on the frames of the output, by asking `frameAt` what
 * a chosen frame shows. One test compares the result with the plan that `createRenderPlan` makes
 * on its own, the other with times calculated from the clip.
 */
import { expect, test } from 'vitest';
import { frameAt } from '#export-engine/plan/frame-at';
import { createRenderPlan } from '#export-engine/plan/render-plan';
import { createSampleScene, createSampleSettings } from '#export-engine/testing/sample-scene';
import { applyCropToCanvasReferenceDimensions } from '#render-model/frame/canvas-reference';
import { planJob } from './render-job';

test('a cropped recording is planned as in the application: its canvas, and where an automatic zoom looks', () => {
  const size = { width: 1920, height: 1080 };
  const scene = createSampleScene(['video.mp4'], {
    settings: createSampleSettings({ aspectRatio: 'fit' }),
    canvasReferenceDimensions: size,
    cropRegion: { x: 0.5, y: 0, width: 0.5, height: 1 },
    videoSegments: [{ id: 'whole', startTime: 0, endTime: 8 }],
    zoomPoints: [{ id: 'zoom', startTime: 1, endTime: 8, zoomLevel: 2, mode: 'auto', centerX: 0.5, centerY: 0.5 }],
    cursorData: {
      positions: Array.from({ length: 500 }, (_, index) => ({ x: 0.6, y: 0.5, timestamp: 16 * index })),
    },
  });
  const referenceSize = applyCropToCanvasReferenceDimensions(size, scene.cropRegion)!;
  const times = { sourceStartTime: 0, sourceEndTime: 8, outputStartTime: 0, outputEndTime: 8 };
  const clips = [{ segmentId: 'whole', sourceIndex: 0, ...times }];
  // `planJob` receives the size after cropping, 960 x 1080, while `createRenderPlan` receives the
  // full size along with the crop. Both must arrive at the same canvas.
  const [own, other] = [planJob({ scene, clips, referenceSize }), createRenderPlan(scene, size)];
  expect(own).toMatchObject({ encodedSize: other.encodedSize, layoutScale: other.layoutScale });
  expect(frameAt(own, 0, 150)).toEqual(frameAt(other, 0, 150));
  // The cursor at 0.6 of the full width is at (0.6 - 0.5) / 0.5 = 0.2 of the cropped one. A zoom
  // that ignored the crop would look too far right.
  expect(frameAt(own, 0, 150).zoomState.centerX).toBeLessThan(0.4);
});

test('camera and cursor show the same moment as the video after a cut between two frames', () => {
  const size = { width: 1920, height: 1080 };
  const videoSegments = [
    { id: 'first', startTime: 0, endTime: 1.01 },
    { id: 'fast', startTime: 5, endTime: 7, speed: 2 },
  ];
  // Each `segmentId` must match a segment, because `planJob` looks clips up by it. At double
  // speed, the second clip's 2 seconds of source fill 1 second of output.
  const clips = [
    {
      segmentId: 'first',
      sourceIndex: 0,
      sourceStartTime: 0,
      sourceEndTime: 1.01,
      outputStartTime: 0,
      outputEndTime: 1.01,
    },
    {
      segmentId: 'fast',
      sourceIndex: 0,
      speed: 2,
      sourceStartTime: 5,
      sourceEndTime: 7,
      outputStartTime: 1.01,
      outputEndTime: 2.01,
    },
  ];
  const plan = planJob({ scene: createSampleScene(['video.mp4'], { videoSegments }), clips, referenceSize: size });
  const { outputTime, mediaSourceTime, sequenceTime, effectSourceTime } = frameAt(plan, 1, 3);
  // At 30 fps, for example, the first frame after the cut is at 31 / 30 = 1.0333 s, so the source
  // starts 2 * 0.0233 = 0.0467 s after 5.
  expect(mediaSourceTime).toBeCloseTo(5 + 2 * (outputTime - 1.01), 9);
  // Fails if `planJob` moves only the video by the skipped time and not the segment and effect
  // start times as well.
  expect([sequenceTime, effectSourceTime]).toEqual([mediaSourceTime, mediaSourceTime]);
});
