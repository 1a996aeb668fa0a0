/*
 * Runs `ScreenMediaRecorder` on a test stream, with a fake page bridge that receives the chunks
 * the application would write to disk. The tests compare the times the recorder reports with the
 * clock and with the length of the resulting video, and make a write fail to see how it ends. The
 * recorder creates a file only if there is a page bridge, so each test calls `keepRecording`
 * before `start()`.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { installFakePageBridge } from '#page-services/testing/fake-page-bridge';
import { openTestStream } from '../../testing/open-recording-dock';
import { ScreenMediaRecorder } from './screen-media-recorder';

/**
 * Also sets the tolerance for the length of the video, which is half of it. If the pause ended up
 * in the video, the length would be about 2000 ms off and exceed the 1000 ms allowed.
 */
const PAUSE_MS = 2000;
const MOST_DELIVERY_MS = 2000;
const HOUR_MS = 60 * 60 * 1000;
const sleep = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

function keepRecording(appended: (chunk: ArrayBuffer) => void) {
  return installFakePageBridge({
    recordingStreamBegin: () => 'token',
    recordingStreamAppend: (_token, chunk) => appended(chunk),
    recordingStreamFinish: () => ({ videoPath: '/tmp/video', filePath: '/tmp/video' }),
  });
}

async function lengthOf(recorded: Blob): Promise<number> {
  const video = document.createElement('video');
  video.src = URL.createObjectURL(recorded);
  await new Promise((resolve, reject) => {
    video.onloadedmetadata = resolve;
    video.onerror = () => reject(video.error);
  });
  URL.revokeObjectURL(video.src);
  return video.duration;
}

test('a video is on disk but for its last moments, and is as long as it was recorded', async () => {
  const chunks: ArrayBuffer[] = [];
  keepRecording((chunk) => chunks.push(chunk));
  const recorder = new ScreenMediaRecorder(openTestStream(), { kind: 'screen', frameRate: 30 });
  recorder.start();
  const startedAt = performance.now();
  // A second chunk before `stop()` proves that data is passed on while recording, not only at the
  // end.
  await vi.waitFor(() => expect(chunks.length).toBeGreaterThan(1), 10_000);
  // Both calls are enclosed by clock readings. If `pause()` runs between 100 and 130 and
  // `resume()` between 2130 and 2150, `pausedMs` must lie between 2000 and 2050.
  const beforePause = Date.now();
  recorder.pause();
  const afterPause = Date.now();
  await sleep(PAUSE_MS);
  const beforeResume = Date.now();
  recorder.resume();
  const afterResume = Date.now();
  await sleep(500);
  await recorder.stop();
  const recordedMs = performance.now() - startedAt - recorder.pausedMs;
  // Compares with a range, since each call may take long on a busy machine.
  expect(recorder.pausedMs).toBeGreaterThanOrEqual(beforeResume - afterPause);
  expect(recorder.pausedMs).toBeLessThanOrEqual(afterResume - beforePause);
  expect(await recorder.file!.finish()).toMatchObject({ filePath: '/tmp/video' });
  const seconds = await lengthOf(new Blob(chunks, { type: recorder.mimeType }));
  // Allows for missing frames at the beginning and the end, as on a busy machine.
  expect(Math.abs(seconds * 1000 - recordedMs)).toBeLessThan(PAUSE_MS / 2);
});

test('pictures have the time of the wall clock, though the machine has slept', async () => {
  keepRecording(() => {});
  // Puts the page's clock one hour behind the wall clock, as after sleep. Times calculated from
  // `timeOrigin` would be an hour too early and fail the order check below.
  const origin = vi.spyOn(performance, 'timeOrigin', 'get').mockReturnValue(performance.timeOrigin - HOUR_MS);
  onTestFinished(() => origin.mockRestore());
  const recorder = new ScreenMediaRecorder(openTestStream(), { kind: 'camera', frameRate: 30 });
  const before = Date.now();
  recorder.start();
  // Must come after `start()`, which sets the start time. The array is the one the recorder keeps
  // adding to, so it fills up while the test waits.
  const { startedAtEpochMs, takenAtEpochMs } = recorder.pictureTimes;
  await vi.waitFor(() => expect(takenAtEpochMs.length).toBeGreaterThan(3), 10_000);
  expect(startedAtEpochMs).toBeGreaterThanOrEqual(before);
  // Starts a little earlier, because the first frame may have been captured shortly before the recorder started.
  const times = [before - MOST_DELIVERY_MS, ...takenAtEpochMs, Date.now()];
  // One comparison checks both limits and the order of the frames. Equal times pass.
  expect(times).toEqual(times.toSorted((one, other) => one - other));
  await recorder.stop();
});

test('a recorder whose video can not be written ends, and keeps what was written', async () => {
  let writes = 0;
  const main = keepRecording(() => {
    // The first write succeeds, so there is something to keep. The second one fails.
    writes += 1;
    if (writes > 1) throw new Error('ENOSPC');
  });
  const recorder = new ScreenMediaRecorder(openTestStream(), { kind: 'screen', frameRate: 30 });
  recorder.start();
  // Nothing here calls `stop()`. The recorder must end by itself because of the failed write.
  await recorder.ended;
  expect(recorder.file!.failure?.message).toBe('ENOSPC');
  expect(await recorder.file!.finish()).toMatchObject({ filePath: '/tmp/video' });
  // The failed write is the last one, even if the browser delivers more data while stopping.
  expect(main.callsOf('recordingStreamAppend')).toHaveLength(2);
});
