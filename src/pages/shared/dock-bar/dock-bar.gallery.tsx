/*
 * Lists pictures of the dock in its various states for the gallery. Each entry renders the dock
 * shell with the usual props plus a few overrides, and gives the size of the picture. Some entries
 * also name elements to press, hover or focus, as selectors that match the visible text or the
 * `aria-label` of a control. Renaming such a label in the dock therefore means changing it here
 * too.
 */
import type { Pictures } from '#ui-kit/gallery/picture.ts';
import { RecordCaptureDockShell, type RecordCaptureDockShellProps } from './record-capture-dock-shell';
import { usualBar } from './testing/usual-bar';

const nothing = () => {};
const ground = 'linear-gradient(135deg, #24406b, #7a4a7c 60%, #c98a6b)';

/**
 * Spreads `props` last, so they win over `usualBar`. An explicit `undefined` counts as well:
 * `onOpenLibrary: undefined` removes the usual handler.
 */
const dock = (props: Partial<RecordCaptureDockShellProps>) => () => (
  <div style={{ display: 'grid', placeItems: 'end center', height: '100vh', paddingBottom: 24, background: ground }}>
    <RecordCaptureDockShell {...usualBar} {...props} />
  </div>
);

/**
 * Covers an ordinary name, one that is too long for a narrow row, and a device without a label.
 */
const cameras = [
  { id: 'a', label: 'FaceTime HD Camera' },
  { id: 'b', label: 'Studio Display Camera with a very long name' },
  { id: 'c', label: '' },
];
const withCameras: Partial<RecordCaptureDockShellProps> = {
  selectedCameraId: 'a',
  prefetchedCameraDevices: cameras,
  // Resolves with the same array as the prefetched one, so the list looks the same before and
  // after loading.
  loadCameraDevices: async () => cameras,
};
/**
 * The selected ID has to match the ID of the loaded device, or no row would count as chosen.
 */
const withMicrophone: Partial<RecordCaptureDockShellProps> = {
  selectedMicId: 'a',
  loadMicrophoneDevices: async () => [{ id: 'a', label: 'MacBook Pro Microphone' }],
};
/**
 * The crash report row is left out of the menu unless the flag and both callbacks are present,
 * hence the callbacks that do nothing.
 */
const alerts: Partial<RecordCaptureDockShellProps> = {
  showSettingsAlert: true,
  crashReportAvailable: true,
  onOpenCrashReport: nothing,
  onDismissCrashReport: nothing,
};
/**
 * The time is in milliseconds, so 65,000 stands for 1 minute and 5 seconds.
 */
const recording: Partial<RecordCaptureDockShellProps> = { view: 'recording', elapsedMs: 65_000 };

/**
 * The dock sits at the bottom of the picture and its popovers open upwards, so pictures with an
 * open menu need more height.
 */
const bar = { width: 720, height: 140 };
const menu = { width: 720, height: 260 };
const tall = { width: 720, height: 560 };
const more = '[aria-label="More controls"]';

/**
 * In `microphones-loading`, `new Promise(nothing)` never settles, so the request stays pending for
 * as long as the picture is shown.
 */
export default {
  picker: { ...bar, show: dock({ view: 'picker' }) },
  'picker-without-dashboard': { ...bar, show: dock({ view: 'picker', onOpenLibrary: undefined }) },
  'picker-focus': { ...bar, show: dock({ view: 'picker' }), focus: 'text="Record"' },
  record: { ...bar, show: dock({}) },
  'record-with-devices': { ...bar, show: dock({ ...withCameras, ...withMicrophone, showSettingsAlert: true }) },
  'record-without-microphone': {
    ...bar,
    show: dock({ microphoneSupported: false }),
    hover: '[aria-label="No microphone"]',
    waitMs: 900,
  },
  capture: { ...bar, show: dock({ intent: 'capture', captureMode: 'area' }) },
  tooltip: { ...bar, show: dock({}), hover: '[aria-label="Window"]', waitMs: 900 },
  'tooltip-close': { ...bar, show: dock({}), hover: '[aria-label="Close"]', waitMs: 900 },
  counting: { ...bar, show: dock({ countdown: 3, ...withMicrophone }) },
  cameras: { ...menu, show: dock(withCameras), press: '[aria-label="Camera"]', waitMs: 300 },
  microphones: { ...menu, show: dock(withMicrophone), press: '[aria-label="Microphone"]', waitMs: 300 },
  'microphones-loading': {
    ...menu,
    show: dock({ loadMicrophoneDevices: () => new Promise(nothing) }),
    press: '[aria-label="No microphone"]',
    waitMs: 300,
  },
  options: { ...tall, show: dock(alerts), press: 'text="Options"', hover: 'text="Frame rate"', waitMs: 300 },
  'options-resolution': { ...tall, show: dock({}), press: ['text="Options"', 'text="Resolution"'], waitMs: 300 },
  'options-capture': { ...tall, show: dock({ intent: 'capture' }), press: 'text="Options"', waitMs: 300 },
  recording: { ...bar, show: dock(recording) },
  'recording-more': { ...bar, show: dock(recording), press: more, hover: '[aria-label="Draw"]', waitMs: 1100 },
  'recording-paused': { ...bar, show: dock({ ...recording, isPaused: true }), press: more, waitMs: 500 },
  'recording-starts': { ...bar, show: dock({ ...recording, elapsedMs: 0, recordingControlsDisabled: true }) },
  'recording-draws': { ...bar, show: dock({ ...recording, isDrawing: true }), press: more, waitMs: 500 },
  'recording-draws-white': { ...bar, show: dock({ ...recording, isDrawing: true, drawingColor: '#FFFFFF' }) },
} satisfies Pictures;
