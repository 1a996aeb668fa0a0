/*
 * Drives BubbleMotion with explicit clock times, so that moves and fades can be checked at exact
 * moments without waiting. A step function made by setUp keeps one BubbleMotion across its calls,
 * as the results depend on earlier steps. The document, the playhead and the card are rebuilt from
 * the arguments each time.
 */
import { expect, test } from 'vitest';
import { type CameraSettings, DEFAULT_CAMERA_SETTINGS } from '#contracts/capture/camera-bubble';
import { createRecordingProject } from '../../document/recording-project';
import { createEditor } from '../../editor/editor';
import { findCameraClip } from '../playback/camera-sync';
import { readPreviewInputs } from '../preview-inputs';
import { BubbleMotion } from './bubble-motion';

const segment = { id: 'video', startTime: 0, endTime: 8 };
const card = { filler: { id: 'card', sequenceIndex: 1, duration: 5 }, offsetSeconds: 1 };
/**
 * The id matters: 'from 4' is the key under which the second clip finds its settings.
 */
const clipAt = (start: number) => ({
  ...{ id: `from ${start}`, startTime: start, endTime: start + 4, videoUrl: 'camera' },
  ...{ recordingStartTime: start, originalStartTime: start, originalEndTime: start + 4 },
});

/** Sets up two camera clips. `look` changes the settings of the second one. */
function setUp(prefersReducedMotion = false) {
  const motion = new BubbleMotion();
  return (
    nowMs: number,
    { look = {} as Partial<CameraSettings>, time = 6, isOnCard = false, isPlaying = false } = {},
  ) => {
    // A new editor for each step is enough to simulate an edit, because BubbleMotion compares clip
    // ids and settings, not editors.
    const editor = createEditor({
      ...createRecordingProject(),
      cameraSegments: [clipAt(0), clipAt(4)],
      cameraSettingsById: { 'from 4': { ...DEFAULT_CAMERA_SETTINGS, ...look } },
    });
    const inputs = { ...readPreviewInputs(editor.getState()), prefersReducedMotion };
    const position = { segment, time, card: isOnCard ? card : null };
    return motion.step(inputs, position, findCameraClip(inputs.document, time), { isPlaying, nowMs });
  };
}

test.each([
  [{ horizontalAlignment: 'left' }, 'corner-to-corner', 500],
  [{ scale: 150 }, 'position', 400],
] as const)('an edit of %o moves the paused bubble', (look, mode, ms) => {
  const step = setUp();
  // The first step only records the clip and its settings. Without it the edit at 1000 ms would
  // have nothing to move from.
  step(0);
  step(1000, { look });
  expect(step(1000 + ms / 2, { look })).toMatchObject({ transition: { mode, progress: 0.5 }, isAnimating: true });
  expect(step(1000 + ms, { look })).toMatchObject({ transition: null, isAnimating: false });
});

test('into a clip with another corner it moves while playing, and jumps while paused', () => {
  const place = { look: { horizontalAlignment: 'left' }, time: 4.25 } as const;
  const step = setUp();
  // At 3 s the first clip is active, so the next step, at 4.25 s, crosses into the second one.
  step(0, { ...place, time: 3 });
  expect(step(10, place).transition).toBeNull();
  // The clock has advanced just 10 ms, yet the progress is 0.5: it comes from the video's time,
  // 0.25 s after the clip's start at 4 s.
  expect(step(20, { ...place, isPlaying: true }).transition).toMatchObject({ progress: 0.5 });
});

test.each([
  [false, [1, 0.5, 0, 0, 0.5, 1]],
  [true, [0, 0, 0, 1, 1, 1]],
])('it fades out for a card and in after it; reduced motion: %s', (prefersReducedMotion, expected) => {
  const step = setUp(prefersReducedMotion);
  // The card is shown until 1000 ms. The step at 0 ms still returns 1, because it starts the fade;
  // 110 ms is half of 220 ms.
  expect([0, 110, 220, 1000, 1110, 1220].map((ms) => step(ms, { isOnCard: ms < 1000 }).opacity)).toEqual(expected);
});
