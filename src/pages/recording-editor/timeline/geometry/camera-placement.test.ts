/*
 * Places camera clips on a timeline of 1000 seconds and compares their boxes, converted from
 * percent to pixels. Clips with the same voiceover id are widened together, and those without an
 * id keep their true width.
 */
import { expect, test } from 'vitest';
import type { CameraSegment } from '#contracts/capture/camera-bubble';
import { item, scaleOf } from '../testing/sample-scale';
import { placeCameraSegments } from './camera-placement';

/**
 * The original range equals the clip's own range. Without a voiceover id the key is left out, so
 * the clip joins no group.
 */
const camera = (startTime: number, endTime: number, voiceoverSegmentId?: string): CameraSegment => ({
  ...item(`${startTime}`, startTime, endTime),
  ...{ videoUrl: 'camera.webm', recordingStartTime: 0, originalStartTime: startTime, originalEndTime: endTime },
  ...(voiceoverSegmentId && { voiceoverSegmentId }),
});

// A pixel is a second.
test.each([
  ['is as wide as the block of its voiceover', [camera(100, 104, 'voice')], [[100, 30]]],
  [
    'grows with all its clips',
    [camera(100, 104, 'voice'), camera(104, 106, 'voice')],
    [
      [100, 16],
      [116, 14],
    ],
  ],
  ['stays inside the timeline', [camera(1000, 1000.05, 'voice')], [[970, 30]]],
  [
    'stays as it is if it is long',
    [camera(100, 130, 'voice'), camera(130, 132, 'voice')],
    [
      [100, 30],
      [130, 2],
    ],
  ],
  [
    "leaves the recording's own camera as it is",
    [camera(0, 4), camera(4, 8)],
    [
      [0, 4],
      [4, 4],
    ],
  ],
])('the camera of a short voiceover %s', (_what, cameras, expected) => {
  const boxes = placeCameraSegments(scaleOf([item('a', 0, 1000)]), cameras).map((placement) => placement!.box);
  // A percent is 10 pixels here. Clips of 4 and 2 px must grow to 30 px together, so each gains
  // 12: the first becomes 16 wide, and the second starts at 116 and is 14 wide.
  expect(boxes.map(({ left, width }) => [Math.round(left * 10), Math.round(width * 10)])).toEqual(expected);
});
