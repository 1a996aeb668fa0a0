/*
 * Checks when a camera is opened ahead of a recording, when it is closed again, and when its
 * preview bubble shows. The tests change the dock's state or call the camera functions, then look
 * at the fake streams or at the calls to the main process.
 */
import { expect, test, vi } from 'vitest';
import type { DockState } from '../../dock-state';
import { openRecordingDock, openTestStream, provideStreams } from '../../testing/open-recording-dock';
import { selectCamera, warmCameraForPicker, warmSelectedCamera } from './camera';

/** Fakes the cameras, and returns functions that list the opened ones. */
function provideCameras() {
  // Streams stay listed after they are closed, in the order of opening, so `live` returns one
  // entry for each camera ever opened.
  const streams: MediaStream[] = [];
  const getUserMedia = provideStreams(() => {
    const stream = openTestStream();
    streams.push(stream);
    return stream;
  });
  return {
    opened: () =>
      getUserMedia.mock.calls.map(
        ([constraints]) => (constraints!.video as { deviceId: { exact: string } }).deviceId.exact,
      ),
    live: () => streams.map((stream) => stream.getTracks().every(({ readyState }) => readyState === 'live')),
  };
}

test('the chosen camera is open while a recording may be near, and no longer', async () => {
  const cameras = provideCameras();
  const { dock } = openRecordingDock();
  selectCamera(dock, 'one');
  await vi.waitFor(() => expect(dock.fields.warmCamera?.stream).toBeTruthy());
  // The camera is already open, so its stream is reused. That is why 'one' appears only once among
  // the opened cameras.
  warmSelectedCamera(dock);
  selectCamera(dock, 'two');
  await vi.waitFor(() => expect(dock.fields.warmCamera?.deviceId).toBe('two'));
  await vi.waitFor(() => expect(dock.fields.warmCamera?.stream).toBeTruthy());
  expect(cameras.opened()).toEqual(['one', 'two']);
  expect(cameras.live()).toEqual([false, true]);

  dock.update({ dockOnScreen: false });
  await vi.waitFor(() => expect(cameras.live()).toEqual([false, false]));
});

test('a camera that is open too late is closed at once', async () => {
  const cameras = provideCameras();
  const { dock } = openRecordingDock({ selectedCameraId: 'one' });
  await vi.waitFor(() => expect(cameras.opened()).toEqual(['one']));
  // The camera has been requested, but its stream may not be stored yet. In that case `openCamera`
  // finds that `warmCamera` has changed and stops the new stream itself.
  dock.update({ intent: 'capture' });
  await vi.waitFor(() => expect(cameras.live()).toEqual([false]));
  expect(dock.fields.warmCamera).toBeNull();
});

test('a camera is closed after three minutes in which nobody comes to record', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const cameras = provideCameras();
  const { dock } = openRecordingDock({ selectedCameraId: 'one' });
  await vi.waitUntil(() => dock.fields.warmCamera?.stream);
  vi.advanceTimersByTime(179_000);
  // Restarts the 180 seconds. The camera therefore survives another 179 seconds, and closes with
  // the one second that follows.
  warmSelectedCamera(dock);
  vi.advanceTimersByTime(179_000);
  expect(cameras.live()).toEqual([true]);
  vi.advanceTimersByTime(1000);
  expect(cameras.live()).toEqual([false]);

  // The closed camera can't be reused, so a second stream is opened, and the list of live streams
  // grows to two.
  warmSelectedCamera(dock);
  await vi.waitUntil(() => dock.fields.warmCamera?.stream);
  vi.advanceTimersByTime(180_000);
  expect(cameras.live()).toEqual([false, false]);
});

test("the camera's menu opens the likeliest camera for a moment", async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const cameras = provideCameras();
  // No camera is selected here, so the menu picks from the prefetched devices, and the only one is
  // taken. It stays open for 15 seconds instead of 180.
  const { dock } = openRecordingDock({ prefetchedCameraDevices: [{ id: 'first', label: '' }] });
  warmCameraForPicker(dock);
  await vi.waitUntil(() => dock.fields.warmCamera?.stream);
  expect(cameras.opened()).toEqual(['first']);
  vi.advanceTimersByTime(15_000);
  expect(cameras.live()).toEqual([false]);
});

test('the camera’s bubble goes with the controls for recordings, but stays for a recording', async () => {
  provideCameras();
  const { dock, main } = openRecordingDock({ selectedCameraId: 'one', showCameraPreviewEnabled: true });
  const shown = async (changes: Partial<DockState>) => {
    dock.update(changes);
    await Promise.resolve();
    // Showing and hiding both match the pattern, so the latest such call tells whether the bubble
    // is visible.
    return main.calls.findLast(({ member }) => /CameraPreview/.test(member))?.member === 'showCameraPreview';
  };
  expect(await shown({})).toBe(true);
  expect(await shown({ dockState: 'recording', dockOnScreen: false })).toBe(true);
  // Changes add up between these steps: the dock is still off screen from the step before, so
  // without a recording the bubble has to go.
  expect(await shown({ dockState: 'idle' })).toBe(false);
  expect(await shown({ dockOnScreen: true })).toBe(true);
  expect(await shown({ intent: 'capture' })).toBe(false);
});
