/*
 * Declares the calls that record the screen, the cursor, the microphone and the camera preview.
 * There are two ways to record: a page can stream its own data in chunks through the
 * `recording-stream` calls, or the `sck` calls can run a native recording that returns its output
 * path at the start and its result at the stop. Cursor tracking runs beside either one and hands
 * over its points when it stops. The pushes carry cursor points, native status and the preview's
 * device while this goes on.
 */
import type { GlobalRectangle } from '../base/geometry';
import type { CursorPoint } from '../capture/cursor-data';
import type {
  NativeCaptureCapabilities,
  NativeMicrophoneDevice,
  NativeRecordingConfig,
  NativeRecordingResult,
  RecordedStream,
  RecordingStreamEnd,
  RecordingStreamStart,
  SCKStatusEvent,
} from '../capture/recording';
import { defineIncoming, definePushes, everyRole, signature } from './define';

/**
 * `recording-stream:begin` returns the token that later calls need, and a stream ends with either
 * `finish` or `abort`. Unlike `export-output:write`, an append carries no position, so chunks must
 * be sent in order. To give `start-cursor-tracking` a start time without a rectangle, pass null
 * first, as in `(null, 1000)`. Stopping returns the points as objects, but `save-cursor-data`
 * takes a string, so the caller has to serialize them in between. `get-primary-screen-source-id`
 * can return null even when a display id is given. `camera-preview-ready` has no `member` and
 * expects no answer.
 */
export const recordingIncoming = defineIncoming({
  /** Returns the id of the given display's capture source, or of the primary display's. */
  'get-primary-screen-source-id': {
    member: 'getPrimaryScreenSourceId',
    call: signature<(displayId?: number) => string | null>(1),
  },
  'get-primary-display-bounds': { member: 'getPrimaryDisplayBounds', call: signature<() => GlobalRectangle>() },
  'get-display-id': { member: 'getDisplayId', call: signature<() => number>() },
  'recording-stream:begin': {
    member: 'recordingStreamBegin',
    ...everyRole,
    call: signature<(start: RecordingStreamStart) => string>(1),
  },
  'recording-stream:append': {
    member: 'recordingStreamAppend',
    ...everyRole,
    call: signature<(token: string, chunk: ArrayBuffer) => void>(2),
  },
  'recording-stream:finish': {
    member: 'recordingStreamFinish',
    ...everyRole,
    call: signature<(end: RecordingStreamEnd) => RecordedStream>(1),
  },
  'recording-stream:abort': {
    member: 'recordingStreamAbort',
    ...everyRole,
    call: signature<(token: string) => void>(1),
  },
  'recording:play-sound': { member: 'playRecordingSound', ...everyRole, call: signature<() => void>() },
  /** Starts recording the cursor's positions. `startedAtEpochMs` is only set if the page itself records the screen. */
  'start-cursor-tracking': {
    member: 'startCursorTracking',
    call: signature<(captureRect?: GlobalRectangle | null, startedAtEpochMs?: number) => void>(2),
  },
  'stop-cursor-tracking': { member: 'stopCursorTracking', call: signature<() => CursorPoint[]>() },
  'pause-cursor-tracking': { member: 'pauseCursorTracking', call: signature<() => void>() },
  'resume-cursor-tracking': { member: 'resumeCursorTracking', call: signature<() => void>() },
  'save-cursor-data': {
    member: 'saveCursorData',
    ...everyRole,
    call: signature<(cursorDataJson: string) => string>(1),
  },
  'get-native-capture-capabilities': {
    member: 'getNativeCaptureCapabilities',
    call: signature<() => NativeCaptureCapabilities>(),
  },
  'get-native-microphone-devices': {
    member: 'getNativeMicrophoneDevices',
    call: signature<() => NativeMicrophoneDevice[]>(),
  },
  'ensure-microphone-access': { member: 'ensureMicrophoneAccess', call: signature<() => boolean>() },
  'ensure-screen-recording-access': {
    member: 'ensureScreenRecordingAccess',
    ...everyRole,
    call: signature<() => boolean>(),
  },
  'sck:available': { member: 'sckAvailable', call: signature<() => boolean>() },
  'sck:start': {
    member: 'sckStart',
    ...everyRole,
    call: signature<(config: NativeRecordingConfig) => { outputPath: string }>(1),
  },
  'sck:stop': { member: 'sckStop', ...everyRole, call: signature<() => NativeRecordingResult>() },
  'sck:terminate': { member: 'sckTerminate', ...everyRole, call: signature<() => void>() },
  'sck:pause': { member: 'sckPause', ...everyRole, call: signature<() => void>() },
  'sck:resume': { member: 'sckResume', ...everyRole, call: signature<() => void>() },
  'prepare-camera-preview': {
    member: 'prepareCameraPreview',
    call: signature<(deviceId: string | null) => void>(1),
  },
  'show-camera-preview': { member: 'showCameraPreview', call: signature<(deviceId: string | null) => void>(1) },
  'hide-camera-preview': { member: 'hideCameraPreview', call: signature<() => void>() },
  'camera-preview-ready': { oneWay: true, call: signature<() => void>() },
});

/**
 * Cursor points arrive in batches, so a listener has to go through the array and not just take one
 * point. The preview's device can be null, as in the calls that prepare and show the preview, so a
 * listener must accept having no device id.
 */
export const recordingPushes = definePushes({
  'cursor-position-batch': { member: 'onCursorPositionBatch', call: signature<(points: CursorPoint[]) => void>(1) },
  'sck:status': { member: 'onSckStatus', call: signature<(event: SCKStatusEvent) => void>(1) },
  'camera-preview-device': { member: 'onCameraPreviewDevice', call: signature<(deviceId: string | null) => void>(1) },
});
