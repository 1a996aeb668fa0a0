/*
 * Checks that a video and its cursor track agree on when the pointer moved and its button was
 * pressed, both for a single video file and for one file per segment. A program on the recorded
 * screen shows the pointer's place and button as colours. `moveAndClick` causes the changes before
 * and after a pause, `playAll` joins the recorded files into one timeline, and `changesOf` reduces
 * pictures and track points to the times of their changes. `assertSameMoments` then compares these
 * lists pair by pair.
 */
import assert from 'node:assert/strict';
import { setTimeout as sleep } from 'node:timers/promises';
import type { CursorPoint } from '../../src/contracts/capture/cursor-data';
import { until } from '../../stand-ins/desktop/remote/deadline';
import type { RemoteDesktop } from '../../stand-ins/desktop/remote/remote-desktop';
import { updateSystemState } from '../../stand-ins/tools/system-state';
import { playVideo, type VideoFrame } from '../../stand-ins/video';
import { median } from '../support/bench';
import { DockRecorder } from '../support/dock-recorder';
import { scenario } from '../support/scenario';
import { showOnScreen } from '../support/show-on-screen';

const FPS = 30;
/**
 * Largest accepted difference between the video and the cursor track. A picture can be late by up to one frame
 * interval.
 */
const LARGEST_OFFSET_MS = 1000 / FPS + 1;
/**
 * Largest accepted number of pictures from one key frame to the next, which is a third of a second
 * at 30 pictures per second.
 */
const KEY_FRAME_DISTANCE = 10;
/** Time after the first picture in which a busy machine may take no others, because the encoder is starting. */
const ENCODER_START_MS = 1000;

/**
 * On the display's width of 900, the two places are at about 0.22 and 0.78, on either side of the
 * 0.5 that divides the track's positions.
 */
const left = { x: 200, y: 200 };
const right = { x: 700, y: 200 };

/** Returns the times in milliseconds at which the test `is` changes its result. */
function changesOf<Sample>(
  samples: readonly Sample[],
  timeOf: (sample: Sample) => number,
  is: (sample: Sample) => boolean,
) {
  // The first sample has no predecessor and never counts as a change. Results of false, true,
  // true, false at 0, 33, 67 and 100 ms give [33, 100].
  return samples.flatMap((sample, index) => {
    const previous = samples[index - 1];
    return previous !== undefined && is(previous) !== is(sample) ? [timeOf(sample)] : [];
  });
}

const frameTime = ({ seconds }: VideoFrame) => seconds * 1000;
const pointTime = ({ timestamp }: CursorPoint) => timestamp;
/**
 * Green pictures don't count as white. Presses happen on the left, where the picture isn't white
 * anyway, so they add no changes of place.
 */
const isWhite = ({ red, green }: VideoFrame) => red > 128 && green > 128;
const isGreen = ({ red, green }: VideoFrame) => red < 128 && green > 128;

/**
 * Checks that changes in the video and in the cursor track happen at the same times. Compares the medians before and
 * after the pause, since single pictures are late on a busy machine.
 */
function assertSameMoments(what: string, inVideo: number[], inTrack: number[]): void {
  // Changes are paired by their index, so a single missing one would shift all pairs after it. The
  // lengths must match before offsets mean anything.
  assert.equal(
    inTrack.length,
    inVideo.length,
    `${what}: ${inTrack.length} changes in the track, ${inVideo.length} in the video`,
  );
  const offsets = inTrack.map((time, index) => Math.round(time - inVideo[index]!));
  // Each run of `moveAndClick` causes six changes of place and six of the button. Two runs give
  // 12, so the cut after the sixth falls into the pause.
  const middle = offsets.length / 2;
  for (const part of [offsets.slice(0, middle), offsets.slice(middle)]) {
    // The median lets single late pictures pass: offsets of 10, 12 and 90 ms count as 12, below
    // the limit of about 34 ms.
    assert.ok(Math.abs(median(part)) <= LARGEST_OFFSET_MS, `${what}: the track is off by ${offsets.join(', ')} ms`);
  }
}

/**
 * Ends as it began, on the left with the button released, so that a second run causes the same
 * number of changes.
 */
async function moveAndClick(desktop: RemoteDesktop, recorder: DockRecorder): Promise<void> {
  const clicksBefore = await recorder.countClicks();
  await sleep(ENCODER_START_MS);
  for (const place of [right, left, right, left, right, left]) {
    // Waits of 220 to 280 ms leave room for several pictures of each place, and let the moves fall
    // at varying points between two pictures.
    await sleep(220 + 60 * Math.random());
    await desktop.movePointer(place);
  }
  for (let count = 0; count < 3; count += 1) {
    const press = { ...left, button: 'left' } as const;
    await sleep(180 + 60 * Math.random());
    await desktop.call('sendPointer', { ...press, type: 'down', buttons: 1 });
    await sleep(180 + 60 * Math.random());
    await desktop.call('sendPointer', { ...press, type: 'up', buttons: 0 });
  }
  // The caller pauses or stops right afterwards, so all three clicks must be in the track by then.
  await until('the clicks in the track', async () => (await recorder.countClicks()) === clicksBefore + 3 || undefined);
}

/** Reads the videos of a recording as if played one after another. */
async function playAll(filePaths: string[]): Promise<VideoFrame[]> {
  let start = 0;
  const frames: VideoFrame[] = [];
  for (const filePath of filePaths) {
    const video = await playVideo(filePath);
    // The end of the video counts as a last key frame, so that the pictures after the real last
    // one are checked, too. Key frames at 0, 10 and 18 in a video of 25 pictures give distances of
    // 10, 8 and 7.
    const keyFrames = [...video.keyFrameIndices, video.frames.length];
    const distances = keyFrames.slice(1).map((index, position) => index - keyFrames[position]!);
    assert.ok(Math.max(...distances) <= KEY_FRAME_DISTANCE, `${Math.max(...distances)} frames without a key frame`);
    frames.push(...video.frames.map((frame) => ({ ...frame, seconds: frame.seconds + start })));
    // Uses the video's whole length, not the time of its last picture. After a file of 5.2 s, a
    // picture at 0.1 s of the next one gets the time 5.3 s.
    start += video.seconds;
  }
  return frames;
}

await scenario(
  'recording-fits-the-cursor',
  async (machine) => {
    const { desktop } = await machine.start();
    const dock = await desktop.window('/dock');
    await dock.waitUntilShown();
    await showOnScreen(machine, 'pointer-lamp');
    const recorder = new DockRecorder(dock);

    for (const recordsSegments of [false, true]) {
      updateSystemState(machine.system, { recordsSegments });
      // The first move goes to the right, and is a change only if the recording starts with the
      // pointer on the left.
      await desktop.movePointer(left);
      await recorder.start({ type: 'display', displayId: 1, fps: FPS, resolution: '720p' });
      await moveAndClick(desktop, recorder);
      await recorder.pause();
      await sleep(1000);
      await recorder.resume();
      await moveAndClick(desktop, recorder);
      const { videoPath, videoPaths = [videoPath], positions } = await recorder.stop();

      assert.equal(videoPaths.length, recordsSegments ? 2 : 1);
      const frames = await playAll(videoPaths);
      const places = changesOf(frames, frameTime, isWhite);
      const presses = changesOf(frames, frameTime, isGreen);
      assertSameMoments(
        'place',
        places,
        changesOf(positions, pointTime, ({ x }) => x >= 0.5),
      );
      // The cursor is expected to have the shape `text` exactly while it is on the right, so the
      // changes of place in the video serve for this check as well.
      assertSameMoments(
        'shape',
        places,
        changesOf(positions, pointTime, ({ cursorType }) => cursorType === 'text'),
      );
      assertSameMoments(
        'button',
        presses,
        changesOf(positions, pointTime, ({ pressed }) => pressed === true),
      );
    }
  },
  { displays: ['900x600'] },
);
