import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { readdirSync } from 'node:fs';
import path from 'node:path';
import type { CameraSegment } from '../../src/contracts/capture/camera-bubble';
import type { VideoSegment } from '../../src/contracts/project/video-segment';
import { until } from '../../stand-ins/desktop/remote/deadline';
import { playVideo } from '../../stand-ins/video';
import { median } from '../support/bench';
import { EDITOR_ROOT } from '../support/editor-handle';
import { type CameraPicture, readCovered, watchCamera, watchedPictures } from '../support/fake-camera';
import { type FrameNumber, readFrameNumbers } from '../support/numbered-video';
import { untilLoaded } from '../support/open-editor';
import { scenario } from '../support/scenario';
import { showOnScreen } from '../support/show-on-screen';

const LARGEST_LAG_MS = 40;
/** Time after which the clock on the recorded screen starts again. */
const CLOCK_MS = 2 ** 14;

const button = (name: string) => ({ role: 'button', name });
const choice = (name: string) => ({ role: 'menuitemradio', name });

function hasSound(filePath: string): boolean {
  const options = ['-v', 'error', '-select_streams', 'a', '-show_entries', 'stream=codec_name', '-of', 'csv=p=0'];
  return execFileSync('ffprobe', [...options, filePath], { encoding: 'utf8' }).trim() !== '';
}

/** Combines each picture of a video file with its time in milliseconds and what it shows. */
async function readPictures<Shown>(filePath: string, shown: Shown[]): Promise<{ ms: number; shown: Shown }[]> {
  const { frames } = await playVideo(filePath);
  assert.equal(frames.length, shown.length);
  return frames.map(({ seconds }, index) => ({ ms: seconds * 1000, shown: shown[index]! }));
}

/** Returns the shortest difference between two times of the repeating clock. */
const betweenClockTimes = (from: number, to: number): number => {
  const distance = (((to - from) % CLOCK_MS) + CLOCK_MS) % CLOCK_MS;
  return distance < CLOCK_MS / 2 ? distance : distance - CLOCK_MS;
};

/** Returns the value that most others are close to. */
function findDensest(values: number[]): number {
  const sorted = values.toSorted((one, other) => one - other);
  const counts = sorted.map((from) => sorted.filter((value) => value >= from && value < from + 3).length);
  return sorted[counts.indexOf(Math.max(...counts))] ?? Number.NaN;
}

interface Videos {
  /** Pictures of the screen with the time that the clock shows. */
  screen: { ms: number; shown: FrameNumber | null }[];
  /**
   * Pictures of the camera, which shows a disc behind a moving hand, with the share of the disc that the hand covers.
   */
  camera: { ms: number; shown: number }[];
  /** Camera pictures that a page has watched during the recording, with their real times. */
  seen: CameraPicture[];
}

/**
 * Returns how late the camera's picture is compared with the screen, at the start and at the end of a segment, in
 * milliseconds.
 */
function measureLags(
  { screen, camera, seen }: Videos,
  { startTime, endTime, recordingStartTime }: CameraSegment,
): number[] {
  const isInside = (ms: number) => ms > startTime * 1000 + 50 && ms < endTime * 1000 - 50;
  const clocks = screen.flatMap(({ ms, shown }) => (shown && isInside(ms) ? [shown.frame - ms] : []));
  const zero = clocks[0]! + median(clocks.map((clock) => betweenClockTimes(clocks[0]!, clock)));
  const lags = camera.flatMap(({ ms, shown }) => {
    const shownAt = ms + (startTime - recordingStartTime) * 1000;
    if (!isInside(shownAt)) return [];
    const alike = seen.filter(({ covered }) => Math.abs(covered - shown) < 0.001);
    // Counts only near matches, because the hand in the camera's picture is almost at the same position again after 600
    // ms.
    return alike.map((picture) => betweenClockTimes(picture.ms, zero + shownAt)).filter((lag) => Math.abs(lag) < 300);
  });
  const middle = lags.length / 2;
  return [lags.slice(0, middle), lags.slice(middle)].map((part) => Math.round(findDensest(part)));
}

/** A person records the display with camera and microphone, and pauses once. */
await scenario(
  'recording-with-camera',
  async (machine) => {
    const lumarek = await machine.start();
    await showOnScreen(machine, 'screen-clock');
    const dock = await lumarek.window('/dock');
    await dock.waitUntilShown();
    await dock.click(button('Record'));
    await dock.click(button('No camera'));
    await dock.click(choice('fake_device_0'));
    await dock.click(button('No microphone'));
    await dock.click(choice('Built-in Microphone'));
    await dock.click(button('Options'));
    await dock.click({ role: 'menuitem', name: 'Show camera preview No' });
    await dock.click(choice('Yes'));
    await dock.click(button('Options'));
    const bubble = await lumarek.window('/camera-preview');
    await until('the camera in its bubble', async () => {
      const width = Number(await bubble.evaluate('document.querySelector("video")?.videoWidth'));
      return (bubble.record.isShown && width > 0) || undefined;
    });
    await watchCamera(bubble);

    const untilRecorded = (time: string) =>
      until(`${time} to be recorded`, async () => (await dock.text({ role: 'timer' })) >= time || undefined);
    await dock.click(button('Record'));
    await dock.waitFor(button('Stop recording'));
    await untilRecorded('0:04');
    machine.keep('recording.png', await lumarek.picture());
    await dock.click(button('More controls'));
    await dock.click(button('Pause'));
    await dock.click(button('Resume'));
    await dock.waitFor(button('Pause'));
    await untilRecorded('0:09');
    const seen = await watchedPictures(bubble);
    await dock.click(button('Stop recording'));
    const editor = await lumarek.window('/');
    await untilLoaded(editor);
    for (const text of ['Camera Clips', 'Audio Clips']) await editor.waitFor({ text });
    machine.keep('editor.png', await lumarek.picture());
    assert.equal(bubble.isOpen, false);

    const folder = path.join(machine.unsavedWork, 'lumarek-recordings');
    const names = readdirSync(folder);
    const pathOf = (start: string) => path.join(folder, names.find((name) => name.startsWith(start)) ?? start);
    assert.ok(hasSound(pathOf('sck')));
    const screen = await readPictures(pathOf('sck'), await readFrameNumbers(pathOf('sck')));
    const camera = await readPictures(pathOf('camera'), readCovered(pathOf('camera')));
    const { videoSegments, cameraSegments } = (await editor.evaluate(
      `(({ videoSegments, cameraSegments }) => ({ videoSegments, cameraSegments }))(${EDITOR_ROOT}.editor.getDocument())`,
    )) as { videoSegments: VideoSegment[]; cameraSegments: CameraSegment[] };
    assert.deepEqual([videoSegments.length, cameraSegments.length], [2, 2]);

    // Compares the camera with the screen at both ends of a segment, because a stretched video may match at only one.
    const lags = cameraSegments.flatMap((segment) => measureLags({ screen, camera, seen }, segment));
    const isInStep = lags.every((lag) => Math.abs(lag) < LARGEST_LAG_MS);
    assert.ok(isInStep, `The camera is late by ${lags.join(', ')} ms`);
  },
  { displays: ['1280x800'] },
);
