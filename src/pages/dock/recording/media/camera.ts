import { stopTracks } from '#page-services/media/stop-tracks';
import { getPageBridge, hasPageBridge } from '#page-services/page-bridge';
import { updateAppPreferences } from '#page-services/preferences/preferences-store';
import type { WarmCamera } from '../../dock-fields';
import { type DockState, showsRecording } from '../../dock-state';
import type { Dock } from '../../dock-store';
import { quietly } from '../../quietly';
import { recordRecorderDuration } from '../performance-run';
import { HiddenVideo } from './hidden-video';
import { probeCameraSettle, waitForVideoReady } from './video-frames';

const CAMERA_FRAME_RATE = 30;
/** Time in milliseconds after which a camera's frame rate is stable. */
const SETTLED_AFTER_MS = 2500;
/** Time in milliseconds after which an unused camera is closed. */
const IDLE_RELEASE_MS = 180_000;
const PICKER_RELEASE_MS = 15_000;

export const hasLiveVideo = (stream: MediaStream): boolean =>
  stream.getVideoTracks().some(({ readyState }) => readyState === 'live');

/** Opens a camera and stores its stream. Returns null if the camera isn't needed any more. */
async function openCamera(dock: Dock, camera: WarmCamera): Promise<MediaStream | null> {
  const startMs = performance.now();
  let success = false;
  try {
    const stream = await navigator.mediaDevices.getUserMedia({
      audio: false,
      video: { deviceId: { exact: camera.deviceId }, frameRate: { ideal: CAMERA_FRAME_RATE, max: CAMERA_FRAME_RATE } },
    });
    await waitForVideoReady(stream);
    if (dock.fields.warmCamera !== camera) {
      stopTracks(stream);
      return null;
    }
    camera.stream = stream;
    camera.viewer = new HiddenVideo(stream);
    camera.readyAtMs = performance.now();
    success = true;
    return stream;
  } catch (error) {
    if (dock.fields.warmCamera === camera) dock.fields.warmCamera = null;
    throw error;
  } finally {
    if (dock.fields.performanceRun) {
      const details = { hasCamera: true, success, source: 'record-start' };
      recordRecorderDuration(dock, 'record-camera-warmup', startMs, details);
    }
  }
}

/**
 * Drops the reference to the camera that was opened in advance, but doesn't close it, because a recorder uses its
 * stream.
 */
export function forgetWarmCamera({ fields }: Dock): void {
  fields.warmCamera?.viewer?.end();
  fields.warmCamera = null;
}

function closeWarmCamera(dock: Dock): void {
  stopTracks(dock.fields.warmCamera?.stream);
  forgetWarmCamera(dock);
}

/**
 * Opens a camera before a recording needs it, because this takes time and the first frames are poor. Returns null if
 * the camera isn't needed any more once it is open.
 */
export async function warmCamera(dock: Dock, deviceId: string): Promise<MediaStream | null> {
  const { warmCamera: warm } = dock.fields;
  if (warm?.deviceId === deviceId && (!warm.stream || hasLiveVideo(warm.stream))) return warm.opened;
  closeWarmCamera(dock);
  const camera: WarmCamera = { deviceId, opened: Promise.resolve(null), stream: null, readyAtMs: 0, viewer: null };
  dock.fields.warmCamera = camera;
  camera.opened = openCamera(dock, camera);
  return camera.opened;
}

/** Closes the camera that was opened in advance, unless a recording is about to use it. */
export function releaseWarmCamera(dock: Dock): void {
  if (!dock.fields.cameraArming) closeWarmCamera(dock);
}

/** Opens a camera ahead of a possible recording, and closes it after the given delay. */
function warmCameraTemporarily(dock: Dock, deviceId: string, delayMs: number): void {
  warmCamera(dock, deviceId).catch((error) => console.warn('[camera] It could not be opened ahead of time:', error));
  clearTimeout(dock.fields.warmCameraTimer);
  // Sets no timer during a countdown: the camera stays open until the recording starts or the countdown is cancelled.
  if (dock.state.countdownActive) return;
  dock.fields.warmCameraTimer = setTimeout(() => releaseWarmCamera(dock), delayMs);
}

/** Whether a recording may start soon, even if a picker has replaced the dock. */
function isNearRecording(state: Readonly<DockState>): boolean {
  const { view, intent, dockOnScreen, sourcePickerOpen, countdownActive, dockState } = state;
  if (view !== 'controls' || intent !== 'record') return false;
  return countdownActive || (dockState === 'idle' && (dockOnScreen || sourcePickerOpen));
}

/** Keeps the selected camera open while a recording may start soon. Returns a function that stops this. */
export function keepCameraWarm(dock: Dock): () => void {
  const stopWatching = dock.watch(
    (state) => [state.selectedCameraId, isNearRecording(state), state.countdownActive],
    (cameraId, isNear, _isCounting) => {
      if (!isNear || cameraId === null || dock.fields.cameraArming) releaseWarmCamera(dock);
      else warmCameraTemporarily(dock, cameraId, IDLE_RELEASE_MS);
    },
  );
  return () => {
    stopWatching();
    clearTimeout(dock.fields.warmCameraTimer);
    releaseWarmCamera(dock);
  };
}

/** Opens the selected camera when the pointer moves over the dock. */
export function warmSelectedCamera(dock: Dock): void {
  const { selectedCameraId, dockOnScreen } = dock.state;
  if (selectedCameraId === null || !dockOnScreen || !isNearRecording(dock.state) || dock.fields.cameraArming) return;
  warmCameraTemporarily(dock, selectedCameraId, IDLE_RELEASE_MS);
}

/** Opens the most likely camera when the user opens the camera menu. */
export function warmCameraForPicker(dock: Dock): void {
  const { selectedCameraId, prefetchedCameraDevices, appPreferences } = dock.state;
  if (selectedCameraId !== null) return;
  const devices = prefetchedCameraDevices ?? [];
  const likeliest = devices.find(({ id }) => id === appPreferences?.lastCameraDeviceId) ?? devices[0];
  if (likeliest) warmCameraTemporarily(dock, likeliest.id, PICKER_RELEASE_MS);
}

/** Waits until the camera has a stable frame rate. */
export async function settleCamera(dock: Dock, stream: MediaStream): Promise<void> {
  const startMs = performance.now();
  const { warmCamera: warm } = dock.fields;
  const streamAgeMs = warm?.stream === stream ? Math.round(startMs - warm.readyAtMs) : 0;
  const record = (details: Record<string, unknown>) =>
    recordRecorderDuration(dock, 'record-camera-settle', startMs, { hasCamera: true, streamAgeMs, ...details });
  if (streamAgeMs >= SETTLED_AFTER_MS) {
    record({ skipped: true });
    return;
  }
  const { medianIntervalMs, ...result } = await probeCameraSettle(stream, SETTLED_AFTER_MS);
  record({ skipped: false, ...result, medianIntervalMs: medianIntervalMs && Math.round(medianIntervalMs) });
}

/** Selects a camera, or none. The last camera is remembered. */
export function selectCamera(dock: Dock, cameraId: string | null): void {
  dock.fields.isCameraDecided = true;
  dock.update({ selectedCameraId: cameraId });
  if (cameraId !== null) void quietly(updateAppPreferences({ lastCameraDeviceId: cameraId }));
}

const isNearOrInRecording = (state: Readonly<DockState>) => isNearRecording(state) || showsRecording(state);

/**
 * Shows a preview of the selected camera, if enabled. Hidden without the recording controls, since nothing else can
 * turn the camera off. Returns a function that stops this.
 */
export function followCameraBubble(dock: Dock): () => void {
  if (!hasPageBridge()) return () => {};
  const bridge = getPageBridge();
  const stopWatching = dock.watch(
    (state) => [state.showCameraPreviewEnabled && isNearOrInRecording(state) ? state.selectedCameraId : null],
    (cameraId) => void quietly(cameraId === null ? bridge.hideCameraPreview() : bridge.showCameraPreview(cameraId)),
  );
  return () => {
    stopWatching();
    void quietly(bridge.hideCameraPreview());
  };
}
