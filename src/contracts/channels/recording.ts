import { defineIncoming, definePushes, everyRole, signature } from './define';

export const recordingIncoming = defineIncoming({
  'get-primary-screen-source-id': { member: 'getPrimaryScreenSourceId', call: signature<() => unknown>() },
  'get-primary-display-bounds': { member: 'getPrimaryDisplayBounds', call: signature<() => unknown>() },
  'get-display-id': { member: 'getDisplayId', call: signature<() => unknown>() },
  'recording-stream:begin': {
    member: 'recordingStreamBegin',
    ...everyRole,
    call: signature<(data: unknown) => unknown>(1),
  },
  'recording-stream:append': {
    member: 'recordingStreamAppend',
    ...everyRole,
    call: signature<(token: string, chunk: unknown) => unknown>(2),
  },
  'recording-stream:finish': {
    member: 'recordingStreamFinish',
    ...everyRole,
    call: signature<(data: unknown) => unknown>(1),
  },
  'recording-stream:abort': {
    member: 'recordingStreamAbort',
    ...everyRole,
    call: signature<(token: string) => unknown>(1),
  },
  'recording:play-sound': { member: 'playRecordingSound', ...everyRole, call: signature<() => unknown>() },
  'start-cursor-tracking': { member: 'startCursorTracking', call: signature<(captureRect: unknown) => unknown>(1) },
  'stop-cursor-tracking': { member: 'stopCursorTracking', call: signature<() => unknown>() },
  'pause-cursor-tracking': { member: 'pauseCursorTracking', call: signature<() => unknown>() },
  'resume-cursor-tracking': { member: 'resumeCursorTracking', call: signature<() => unknown>() },
  'save-cursor-data': {
    member: 'saveCursorData',
    ...everyRole,
    call: signature<(cursorDataJson: string) => unknown>(1),
  },
  'get-native-capture-capabilities': { member: 'getNativeCaptureCapabilities', call: signature<() => unknown>() },
  'get-native-microphone-devices': { member: 'getNativeMicrophoneDevices', call: signature<() => unknown>() },
  'ensure-microphone-access': { member: 'ensureMicrophoneAccess', call: signature<() => unknown>() },
  'ensure-screen-recording-access': {
    member: 'ensureScreenRecordingAccess',
    ...everyRole,
    call: signature<() => unknown>(),
  },
  'sck:available': { member: 'sckAvailable', call: signature<() => unknown>() },
  'sck:start': { member: 'sckStart', ...everyRole, call: signature<(config: unknown) => unknown>(1) },
  'sck:stop': { member: 'sckStop', ...everyRole, call: signature<() => unknown>() },
  'sck:terminate': { member: 'sckTerminate', ...everyRole, call: signature<() => unknown>() },
  'sck:pause': { member: 'sckPause', ...everyRole, call: signature<() => unknown>() },
  'sck:resume': { member: 'sckResume', ...everyRole, call: signature<() => unknown>() },
  'prepare-camera-preview': {
    member: 'prepareCameraPreview',
    call: signature<(deviceId: string | null) => unknown>(1),
  },
  'show-camera-preview': { member: 'showCameraPreview', call: signature<(deviceId: string | null) => unknown>(1) },
  'hide-camera-preview': { member: 'hideCameraPreview', call: signature<() => unknown>() },
  'camera-preview-ready': { oneWay: true, call: signature<() => void>() },
});

export const recordingPushes = definePushes({
  'cursor-position-batch': { member: 'onCursorPositionBatch', call: signature<(points: unknown) => void>(1) },
  'sck:status': { member: 'onSckStatus', call: signature<(payload: unknown) => void>(1) },
  'camera-preview-device': { member: 'onCameraPreviewDevice', call: signature<(deviceId: string | null) => void>(1) },
});
