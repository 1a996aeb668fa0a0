/*
 * Runs the dock's recording logic in a test against a fake main process and generated video
 * streams. openRecordingDock installs the fake bridge, puts a new dock into the controls view and
 * attaches followRecording to it. The test then changes the dock's state and inspects the calls
 * that reached the fake. openTestStream and provideStreams stand in for camera input.
 * openRecordingDock and openTestStream register their cleanup with onTestFinished, so they must be
 * called while a test is running.
 */
import { onTestFinished, vi } from 'vitest';
import { type BridgeAnswers, installFakePageBridge } from '#page-services/testing/fake-page-bridge';
import type { DockState } from '../dock-state';
import { createDock } from '../dock-store';
import { followRecording } from '../recording/follow-recording';

const nothing = () => {};

/** Answers of a main process with one display and a working recorder. */
const workingAnswers = (): BridgeAnswers => ({
  getDisplays: () => [
    { id: 1, x: 0, y: 0, width: 1600, height: 1000, scaleFactor: 1, internal: true, primary: true, label: 'Display 1' },
  ],
  getDisplayId: () => 1,
  // This display starts at x 1600, where display 1 ends with its width of 1600, so an area lies on
  // a different display than the one with ID 1.
  getAreaDisplay: () => ({ id: 2, bounds: { x: 1600, y: 0, width: 1280, height: 800 } }),
  getPrimaryScreenSourceId: () => 'screen:1:0',
  getNativeCaptureCapabilities: () => ({ sckAvailable: true, sckMicrophoneAvailable: true }),
  getNativeMicrophoneDevices: () => [{ id: 'mic', label: 'Microphone', isDefault: true }],
  ensureScreenRecordingAccess: () => true,
  ensureMicrophoneAccess: () => true,
  // Answers with just the preferences that were passed, without merging them into earlier ones.
  updateAppPreferences: (preferences) => preferences as never,
  warmCurrentDesktopWallpaper: () => ({ ok: true }),
  playRecordingSound: nothing,

  sckStart: () => ({ outputPath: '/tmp/screen.mp4' }),
  sckStop: () => ({ videoPath: '/tmp/screen.mp4', duration: 1, backend: 'test' }),
  sckPause: nothing,
  sckResume: nothing,
  sckTerminate: nothing,
  startCursorTracking: nothing,
  stopCursorTracking: () => [],
  pauseCursorTracking: nothing,
  resumeCursorTracking: nothing,
  saveCursorData: () => '/tmp/cursor.json',
  // The kind of a stream serves as its token. Finishing with the token "camera" gives
  // /tmp/camera.mp4, so a path tells which stream it came from.
  recordingStreamBegin: ({ kind }) => kind,
  recordingStreamAppend: nothing,
  recordingStreamFinish: ({ token }) => ({ videoPath: `/tmp/${token}.mp4`, filePath: `/tmp/${token}.mp4` }),
  recordingStreamAbort: nothing,
  startAnnotationRecording: () => null,
  stopAnnotationRecording: () => null,
  pauseAnnotationRecording: nothing,
  resumeAnnotationRecording: nothing,
  terminateAnnotationRecording: nothing,
  openEditorWindow: nothing,

  showDock: nothing,
  minimizeDock: nothing,
  hideDesktopIcons: nothing,
  openAreaOverlay: nothing,
  closeAreaOverlay: nothing,
  hideAreaOverlay: nothing,
  lockAreaOverlay: nothing,
  unlockAreaOverlay: nothing,
  openWindowSelect: nothing,
  closeWindowSelect: nothing,
  hideWindowSelect: nothing,
  openDisplaySelect: nothing,
  closeDisplaySelect: nothing,
  hideDisplaySelect: nothing,
  prepareDrawOverlay: nothing,
  openDrawOverlay: nothing,
  closeDrawOverlay: nothing,
  finishDrawOverlay: nothing,
  setDrawColor: nothing,
  setRecordingDrawShortcutActive: () => true,
  showCameraPreview: nothing,
  hideCameraPreview: nothing,
});

/** Creates a dock with the recording controls and a fake main process. */
export function openRecordingDock(state: Partial<DockState> = {}, answers: BridgeAnswers = {}) {
  // The test's answers come last, so a single entry replaces the working one, for example to make
  // one call fail.
  const main = installFakePageBridge({ ...workingAnswers(), ...answers });
  const dock = createDock();
  // The given state wins over these defaults. It is set before followRecording starts, so the
  // listeners begin with it.
  dock.update({ view: 'controls', nativeRecorderEnabled: true, countInSeconds: null, ...state });
  const stop = followRecording(dock);
  for (const method of ['error', 'warn', 'log'] as const) vi.spyOn(console, method).mockImplementation(nothing);
  // Stops the listeners first, while the console is still silenced. Restoring the mocks also
  // removes spies that the test added itself, such as the one from provideStreams.
  onTestFinished(() => {
    stop();
    vi.restoreAllMocks();
    vi.useRealTimers();
  });
  /** Returns the data that was passed to editors. */
  const openedRecordings = () => main.callsOf('openEditorWindow').map(([json]) => JSON.parse(json));
  return { dock, main, openedRecordings };
}

/** Creates a video stream whose content changes all the time, as a fake camera or screen. */
export function openTestStream(): MediaStream {
  const canvas = Object.assign(document.createElement('canvas'), { width: 320, height: 180 });
  const context = canvas.getContext('2d')!;
  // A canvas stream delivers a new frame only after the canvas was painted, so without this
  // repainting a recorder would get almost no data.
  const drawing = setInterval(() => {
    context.fillStyle = `hsl(${Math.random() * 360} 90% 50%)`;
    context.fillRect(0, 0, canvas.width, canvas.height);
  }, 30);
  onTestFinished(() => clearInterval(drawing));
  return canvas.captureStream(30);
}

/** Fakes `getUserMedia`, which then returns a new stream for each call. */
export function provideStreams(open: () => MediaStream | Promise<MediaStream> = openTestStream) {
  // The async function turns an error thrown by `open` into a rejected promise, which is how a
  // browser reports denied access.
  return vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockImplementation(async () => open());
}
